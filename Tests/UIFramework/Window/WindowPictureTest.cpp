/*
 * Fills a whole control window with sample content and saves a picture of it for each of two
 * languages. CFilledControl loads the language file, lets the fake DTM answer from it, and fills
 * the areas when the model starts. Then it opens page 9 and places the fields of the Page table on
 * it. The test body compares nothing itself; it hands the finished window to SavePicture.
 */
#include "DTM/Foundation/Text/LanguageSupport.h"
#include "Platform/Files/Files.h"
#include "Tests/UIFramework/Picture.h"
#include "Tests/UIFramework/Window/TestControl.h"
#include "UIFramework/Areas/IdentificationArea.h"
#include "UIFramework/Display/SharedIcons.h"
#include "UIFramework/Pages/PageFields.h"
#include "UIFramework/Widgets/Look.h"

#include <QPainter>

#include <gtest/gtest.h>

namespace {

// Each line after the first places one field: its kind, an id or a dash, then left, top, width and
// height on a page of 447 by 308. The "Size:" label, for example, starts at 16 and is 70 wide, so
// it ends at 86, just before the choice at 88.
constexpr char Page[] = R"(
page 447 308
label     -   6  29 120  12  "Actuator" title
group     -   6  48 440 100  "Actuator"
label     -  16  66  70   9  "Size:" soft
choice    1  88  64 104  13  state
label     -  16  83  70   9  "Travel:" soft
entry     2  88  81 104  13  "38.0" right state
label     -  16 100  70   9  "Spring range:" soft
entry     3  88  98 104  13  "0.8 ... 2.4" right state
button    4 376 124  60  15  "Reset"
)";

// Only the Actuator entry names a view. Its 9 must match the page that the constructor activates
// and the test selects.
constexpr char16_t Layout[] = uR"(<UILayoutDescription><NavigationArea>
<Entry label="Y6 PA Online"><Entry label="Dashboard"/><Entry label="Alarms"><Entry label="Alarm Enabling Configuration"/>
<Entry label="Digital Output Alarm Configuration"/></Entry><Entry label="Diagnostics"><Entry label="Histogram"/></Entry>
<Entry label="Configuration"><Entry label="Information"><Entry label="Actuator" assignedApplicationViewId="9"/>
<Entry label="Valve"/></Entry></Entry></Entry></NavigationArea></UILayoutDescription>)";

QPixmap DrawValve()
{
    QPixmap picture(120, 120);
    // A new QPixmap has undefined content, so it is filled before anything is drawn.
    picture.fill(Qt::white);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(QColor(0x52, 0x61, 0x6F), 4, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.drawRoundedRect(30, 6, 60, 40, 8, 8);
    painter.drawLine(60, 46, 60, 85);
    // The outline passes through 60, 85 twice, which makes two triangles that meet tip to tip,
    // just where the line from above ends.
    painter.drawPolygon(QPolygon { { 20, 60 }, { 60, 85 }, { 100, 60 }, { 100, 110 }, { 60, 85 }, { 20, 110 } });
    return picture;
}

QPixmap DrawLogo()
{
    QPixmap picture(90, 60);
    picture.fill(Qt::white);
    QPainter painter(&picture);
    painter.setFont(GetLookFont(16, true));
    painter.setPen(Colours::Soft);
    painter.drawText(picture.rect(), Qt::AlignRight | Qt::AlignVCenter, QStringLiteral("Vantrosoft"));
    return picture;
}

// As the edit model of a device fills it.
struct CFilledControl : CTestControl {
    // The order is binding. Texts and callbacks must be in place before Init, which runs Fill
    // through onStart, and page 9 must have been activated before GetView(9) can return it for its
    // fields.
    explicit CFilledControl(const _bstr_t& language)
    {
        m_texts.SetLanguageFromFile(GetTexts(), language, false);
        // The same mark that the text provider takes for a missing text, so a key absent from the
        // file falls back on the provider's own text.
        m_texts.SetMissingTextPrefix(u"##");
        // This callback and the next keep a pointer to the object, which therefore must stay where
        // it was built.
        dtm->getText = [this](const _bstr_t& key) { return m_texts.GetText(key); };
        model->onStart = [this] { Fill(); };
        Init();
        GetController().ActivateView(9);
        CPageFields(GetController().GetView(9)->GetPage(), ReadPageTable(Page), GetController().GetTextResource());
        Show();
    }

private:
    static _bstr_t GetTexts()
    {
        // Found beside the program, so the test does not depend on the directory it is started
        // from.
        return Platform::FromFileSystemPath(
            std::filesystem::path(QApplication::applicationDirPath().toStdString()) / "NLS/Language.xml");
    }
    void Fill()
    {
        CUIController& controller = GetController();
        controller.SetSplitterProportion(0.25);
        auto& identification = *controller.GetIdentificationArea();
        identification.SetSecondLine(QStringLiteral("Valve Positioner"));
        identification.SetThirdLine(QStringLiteral("Vantrosoft"));
        identification.SetImage(DrawValve());
        identification.SetLinkImage(DrawLogo(), QStringLiteral("https://example.com/"));
        auto& toolbar = *controller.GetToolbarArea();
        for (const int icon : { CSharedIcons::HideTree, CSharedIcons::Print, CSharedIcons::Help })
            toolbar.AddButtonIcon(icon, CSharedIcons::GetIcon(icon), IToolbarArea::EButton::Push, {});
        auto& actions = *controller.GetActionArea();
        // Serves as the index into each pair below: false picks the first text, true the second,
        // so 1031 gives "Lesen" in place of "Read".
        const bool isGerman = m_texts.GetLanguage() == u"1031";
        const char* const labels[][2] = { { "Read", "Lesen" }, { "Default", "Vorgabewerte" }, { "Apply", "Übernehmen" },
            { "Close", "Schließen" } };
        int id = 300;
        // The exchange hands out the current id and moves on by 100: Read gets 300, Default 400,
        // Apply 500 and Close 600. The calls below thus make Apply the main button and disable
        // Default.
        for (const auto& label : labels)
            actions.AddButton(
                std::exchange(id, id + 100), QString::fromUtf8(label[isGerman]), IActionArea::EAlignment::Right);
        actions.SetMainButton(500);
        actions.EnableButton(400, false);
        actions.SetCaptionText(QStringLiteral("Y6 PA"), GetLookFont(16, true), Colours::Ink);
        auto& status = *controller.GetStatusArea();
        status.SetCommunicating(true);
        status.SetLockState(IStatusArea::ELock::DataSetLocked);
        status.SetDataSetState(IStatusArea::EDataSet::ValidModified);
        status.SetModifiedInDevice(true);
        status.SetDirectMode(true);
        status.SetDeviceStatus(IStatusArea::EDevice::Maintenance);
        // Comes before ExpandAll, which needs the entries to be there.
        controller.ParseLayoutDescription(Layout);
        auto& navigation = *controller.GetNavigationArea();
        navigation.ExpandAll();
        navigation.SetMode(INavigationArea::EMode::OfPages);
    }

    CLanguageSupportImpl m_texts;
};

TEST(ControlWindow, ShowsItself)
{
    // The control lives for one round, so the first window is gone before the second language is
    // loaded.
    for (const auto& [language, name] : { std::pair(u"1033", "window"), std::pair(u"1031", "window-de") }) {
        CFilledControl control(language);
        control.GetController().GetNavigationArea()->SelectView(9);
        control.GetController().GetView(9)->SetState(EDataState::Modified);
        SavePicture(control.GetWindow(), QString::fromLatin1(name));
    }
}

}
