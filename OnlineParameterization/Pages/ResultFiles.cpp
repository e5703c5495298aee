/*
 * Has the user choose a file, hands its path to a function of the page and tells how that went.
 * Save and Open both lead to Ask, which checks what the frame permits and then takes the path from
 * the test hook at once or from a dialog later. Finish runs the function, and success takes the
 * page out of the set of unsaved pages that the device's state holds.
 */
#include "OnlineParameterization/Pages/ResultFiles.h"

#include "DTM/Foundation/Failures/FailureFrames.h"
#include "Platform/Files/Files.h"
#include "UIFramework/Widgets/Notice.h"

#include <QFile>
#include <QFileDialog>
#include <QFileInfo>
#include <QLineEdit>

namespace {

// The toolkit takes what follows any dot for the extension. It has to be there before the toolkit looks whether the
// file exists.
class CSaveDialog final : public QFileDialog {
public:
    using QFileDialog::QFileDialog;

protected:
    // With the suffix "rat", "ramp.v2" becomes "ramp.v2.rat", while "ramp.RAT" stays as it is.
    // Under the second filter this adds nothing.
    void accept() override
    {
        auto* name = findChild<QLineEdit*>();
        const QString extension = u'.' + defaultSuffix();
        const bool isOfType = selectedNameFilter() == nameFilters().first();
        const bool isFolder = QFileInfo(directory(), name->text()).isDir(); // which the user wants to open
        if (isOfType && !isFolder && !name->text().endsWith(extension, Qt::CaseInsensitive))
            name->setText(name->text() + extension);
        QFileDialog::accept();
    }
};

}

void CResultFiles::Save(Function function) { Ask(m_type.saveTitle, true, function); }
void CResultFiles::Open(Function function) { Ask(m_type.openTitle, false, function); }

void CResultFiles::SetUnsaved(bool isUnsaved)
{
    // A set of view ids, so marking a page twice or clearing one that is not in it does no harm.
    std::set<std::int32_t>& pages = GetContext().state.m_unsavedPages;
    if (isUnsaved)
        pages.insert(GetPage().GetViewId());
    else
        pages.erase(GetPage().GetViewId());
}

bool CResultFiles::IsAllowed() const
{
    const bool isAllowed = GetPage().GetController().IsPrivateDialogEnabled();
    const QString refusal = m_type.isBrief
        ? QStringLiteral("Current frame application setting do not permit to execute this function (private dialogs).")
        : CDeviceUIState::GetPrivateDialogsMessage();
    if (!isAllowed && onMessage)
        onMessage(TranslateCaption(GetPage().GetController().GetTextResource(), refusal));
    return isAllowed;
}

void CResultFiles::Ask(const char* titleText, bool isSaving, const Function& function)
{
    if (!IsAllowed())
        return;
    const ITextResource& texts = GetPage().GetController().GetTextResource();
    const QString title = TranslateCaption(texts, QString::fromLatin1(titleText));
    if (choose) {
        if (const QString path = choose(title); !path.isEmpty())
            Finish(path, isSaving, function);
        return;
    }
    // One dialog at a time. The pointer becomes null by itself once the dialog has been deleted.
    if (m_dialog != nullptr)
        return;
    const QString extension = QString::fromLatin1(m_type.extension);
    m_dialog = isSaving ? new CSaveDialog(&GetPage(), title) : new QFileDialog(&GetPage(), title);
    // CSaveDialog looks for the line edit among its child widgets, which a native dialog does not
    // have.
    m_dialog->setOption(QFileDialog::DontUseNativeDialog);
    m_dialog->setAttribute(Qt::WA_DeleteOnClose);
    m_dialog->setAcceptMode(isSaving ? QFileDialog::AcceptSave : QFileDialog::AcceptOpen); // asks before it replaces
    m_dialog->setFileMode(isSaving ? QFileDialog::AnyFile : QFileDialog::ExistingFile);
    m_dialog->setDefaultSuffix(extension);
    // The type has to come first: CSaveDialog compares the selected filter with the first one.
    m_dialog->setNameFilters(
        { QStringLiteral("%1 (*.%2)").arg(TranslateCaption(texts, QString::fromLatin1(m_type.name)), extension),
            TranslateCaption(texts, QStringLiteral("All Files")) + QStringLiteral(" (*)") });
    QObject::connect(m_dialog, &QFileDialog::fileSelected, &GetPage(),
        [=, this](const QString& path) { RunHandler(&GetPage(), [&] { Finish(path, isSaving, function); }); });
    // Returns at once, so the connected lambda holds its own copies of the function and the
    // title's direction.
    m_dialog->open();
}

void CResultFiles::Finish(const QString& path, bool isSaving, const Function& function)
{
    // Stays false unless the function returns true; the mark for unsaved results then remains.
    bool isDone = false;
    LogFailureOf(u"A result file could not be used.", HERE, [&] { isDone = function(path); });
    if (isDone)
        SetUnsaved(false);
    if (isSaving)
        Tell(isDone ? "%1 has been saved." : "%1 could not be saved.", path);
    else
        Tell(isDone ? "%1 has been opened." : "%1 cannot be read or holds something else.", path);
}

void CResultFiles::Tell(const char* text, const QString& path) const
{
    if (onMessage)
        onMessage(TranslateCaption(GetPage().GetController().GetTextResource(), QString::fromLatin1(text))
                      .arg(QFileInfo(path).fileName()));
}

void CResultFiles::OnLeave()
{
    // A rejected dialog emits no fileSelected, so the function is not called.
    if (m_dialog != nullptr)
        m_dialog->reject();
}

bool CResultFiles::Write(const QString& path, const QByteArray& content)
{
    return Platform::ReplaceFiles({ { path.toStdString(), content.toStdString() } });
}

std::optional<QByteArray> CResultFiles::Read(const QString& path, qint64 longest)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return {};
    // One byte more than allowed shows that a file is too long: with a limit of 100, 101 bytes are
    // refused and 100 pass. An empty file gives empty content, not none.
    const QByteArray content = file.read(longest + 1); // its size may be unknown
    if (content.size() > longest || file.error() != QFileDevice::NoError)
        return {};
    return content;
}
