/*
 * Builds a band of fixed height with a picture, three lines of text and a logo that can be
 * clicked. The setters write straight to the child widgets. Both ways of setting the logo go
 * through ShowLogo, which keeps the link until a click makes OpenLink read it. The two share the
 * same check of the address, so the hand cursor, the tip and the click agree on which links count.
 */
#include "UIFramework/Areas/IdentificationArea.h"

#include "UIFramework/Display/Picture.h"
#include "UIFramework/Widgets/Label.h"
#include "UIFramework/Widgets/Tips.h"

#include <QDesktopServices>
#include <QHBoxLayout>
#include <QUrl>

namespace {

constexpr int IdentificationHeight = 69;
constexpr int Margin = 3;

// Anything else than a web page could start a program.
bool IsWebAddress(const QUrl& url)
{
    // QUrl stores the scheme in lower case, so these comparisons also accept one written in
    // capitals. An address without a host fails even when its scheme fits.
    return url.isValid() && !url.host().isEmpty()
        && (url.scheme() == QStringLiteral("http") || url.scheme() == QStringLiteral("https"));
}

// Strict mode yields an invalid QUrl for a malformed text instead of repairing it, and
// IsWebAddress then refuses it.
QUrl ReadAddress(const QString& link) { return QUrl(link, QUrl::StrictMode); }

}

CIdentificationArea::CIdentificationArea(QWidget* parent, IUIController& controller)
    : QWidget(parent)
    , m_controller(controller)
    , m_image(new CPicture(this, IdentificationHeight - 2 * Margin))
    , m_logo(new CPicture(this, IdentificationHeight - 2 * Margin))
{
    setProperty("kind", "band");
    setAttribute(Qt::WA_StyledBackground);
    setFixedHeight(IdentificationHeight);
    m_logo->onClick = [this] { OpenLink(); };

    auto* lines = new QVBoxLayout;
    lines->setContentsMargins(17, 5, 17, 5);
    lines->setSpacing(2);
    // The reference stores each new label in the array, and comparing its address with the array's
    // start finds the first line.
    for (CLabel*& line : m_lines) {
        line = new CLabel(this);
        line->setProperty("kind", &line == m_lines ? "name" : "soft");
        line->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred); // a long name ends in "…"
        lines->addWidget(line);
    }
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(Margin, Margin, Margin, Margin);
    row->setSpacing(0);
    row->addWidget(m_image, 0, Qt::AlignTop);
    row->addLayout(lines, 1);
    row->addWidget(m_logo, 0, Qt::AlignTop);
}

void CIdentificationArea::SetFirstLine(const QString& text) { m_lines[0]->setText(text); }
void CIdentificationArea::SetSecondLine(const QString& text) { m_lines[1]->setText(text); }
void CIdentificationArea::SetThirdLine(const QString& text) { m_lines[2]->setText(text); }

void CIdentificationArea::SetImage(const QPixmap& image)
{
    // A null picture leaves the former one in place, whereas SetImageFile hands on whatever Load
    // returns.
    if (!image.isNull())
        m_image->SetPicture(image);
}

void CIdentificationArea::SetImageFile(const _bstr_t& path) { m_image->SetPicture(CPicture::Load(path)); }

void CIdentificationArea::SetLinkImage(const QPixmap& image, const QString& link)
{
    if (!image.isNull())
        ShowLogo(image, link);
}

void CIdentificationArea::SetLinkImageFile(const _bstr_t& path, const QString& link)
{
    ShowLogo(CPicture::Load(path), link);
}

void CIdentificationArea::ShowLogo(const QPixmap& image, const QString& link)
{
    m_logo->SetPicture(image);
    m_link = link;
    const bool isUsable = IsWebAddress(ReadAddress(link));
    m_logo->setCursor(isUsable ? Qt::PointingHandCursor : Qt::ArrowCursor);
    SetTip(*m_logo, isUsable ? link : QString());
}

void CIdentificationArea::OpenLink() const
{
    const QUrl address = ReadAddress(m_link);
    // The permission is asked at the click, so a change since ShowLogo counts.
    if (m_controller.IsPrivateDialogEnabled() && IsWebAddress(address))
        QDesktopServices::openUrl(address);
}
