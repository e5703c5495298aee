/*
 * Fills the areas around the pages from m_face and from what the DTM answers, and can do so again
 * when the language changes. BuildNavigationLayout runs through the buttons, the identification,
 * the tool bar and then the tree, and renews texts where an entry or button exists already.
 * m_isTreeUnwanted holds the user's wish about the tree and is used by the tool bar and by both
 * methods that show or hide it.
 */
#include "DevicePages/WindowFace.h"

#include "Platform/Text/Variant.h"
#include "UIFramework/Control/AreaInterfaces.h"
#include "UIFramework/Display/SharedIcons.h"
#include "UIFramework/Pages/PageFields.h"
#include "UIFramework/Widgets/Look.h"

#include <QTreeWidgetItem>

void CWindowFace::BuildNavigationLayout()
{
    InitActionArea();
    InitIdentificationArea();
    InitToolbar();
    INavigationArea& navigation = *m_controller.GetNavigationArea();
    // Asked before the loop, which adds entries itself. Only a tree that was empty is expanded and
    // set to the first page below.
    const bool isNew = navigation.GetRootItem() == nullptr;
    // A parent has to stand before its children in the list, because its item is looked up in the
    // tree as built so far.
    for (const SPageEntry& page : m_face.pages) {
        if (page.label == nullptr)
            continue;
        // Entries that are there keep what is open and selected.
        if (auto* item = navigation.FindItemByViewId(page.viewId))
            item->setText(0, Translate(page.label));
        else
            navigation.AddEntry(page.viewId, Translate(page.label), navigation.FindItemByViewId(page.parent));
    }
    if (!isNew)
        return;
    navigation.ExpandAll();
    navigation.OnViewStateChanged(m_face.pages.front().viewId); // of pages that are open already
}

void CWindowFace::ShowUserView()
{
    // The copy keeps the fallback on the same page even if selecting changes m_userView.
    const std::int32_t viewId = m_userView;
    if (!m_controller.GetNavigationArea()->SelectView(viewId))
        m_controller.ActivateView(viewId);
}

void CWindowFace::ShowNavigation(bool show)
{
    m_controller.HideToolbar(!show);
    // Both conditions count: with show true and the tree unwanted, the tool bar returns but the
    // tree stays hidden.
    m_controller.HideNavigationArea(!show || m_isTreeUnwanted);
}

void CWindowFace::ToggleNavigationArea()
{
    m_isTreeUnwanted = !m_isTreeUnwanted;
    m_controller.HideNavigationArea(m_isTreeUnwanted);
    // Icon and tip of the first button depend on the flag that has just changed.
    InitToolbar();
}

void CWindowFace::InitToolbar()
{
    IToolbarArea& toolbar = *m_controller.GetToolbarArea();
    const struct {
        ETool tool;
        int icon;
        QString tip;
    } buttons[] = {
        { ToggleTree, m_isTreeUnwanted ? CSharedIcons::ShowTree : CSharedIcons::HideTree,
            Translate(m_isTreeUnwanted ? "Show navigation tree." : "Hide navigation tree.") },
        { Print, CSharedIcons::Print, GetText("TOOLBAR_PRINT_UI") },
        { Help, CSharedIcons::Help, Translate("Show help!") },
    };
    // Deleting all of them first keeps a repeated call from adding buttons twice.
    for (const auto& button : buttons)
        toolbar.DeleteButton(button.tool);
    for (const auto& button : buttons)
        toolbar.AddButtonIcon(button.tool, CSharedIcons::GetIcon(button.icon), IToolbarArea::EButton::Push, button.tip);
}

void CWindowFace::InitActionArea()
{
    IActionArea& actions = *m_controller.GetActionArea();
    for (const SWindowFace::SButton& button : m_face.buttons) {
        // A button that exists gets just its new text and keeps its enabled state; isUsedFromStart
        // counts only when it is added.
        if (actions.SetButtonText(button.action, GetText(button.textKey)))
            continue;
        actions.AddButton(button.action, GetText(button.textKey), IActionArea::EAlignment::Right);
        actions.EnableButton(button.action, button.isUsedFromStart);
    }
    actions.SetMainButton(m_face.mainButton);
    if (!actions.SetCaptionBitmap(GetItem(u"BrandLogoPath"))) {
        QFont font(QStringLiteral("Liberation Sans"));
        font.setPixelSize(16);
        font.setBold(true);
        actions.SetCaptionText(QStringLiteral("Y6 PA"), font, Colours::Ink);
    }
}

void CWindowFace::InitIdentificationArea()
{
    IIdentificationArea& identification = *m_controller.GetIdentificationArea();
    identification.SetLinkImageFile(GetItem(u"CompanyLogoPath"), ToQString(GetItem(u"CompanyAddress")));
    identification.SetImageFile(GetItem(u"DeviceImagePath"));
    identification.SetSecondLine(ToQString(GetItem(u"DeviceCategory")));
    identification.SetThirdLine(ToQString(GetItem(u"Manufacturer")));
}

_bstr_t CWindowFace::GetItem(const _bstr_t& name) const
{
    _variant_t value;
    // A failed call becomes an empty text, so the callers pass the result on without a test.
    return SUCCEEDED(m_dtm->GetItem(name.GetBSTR(), &value)) ? value.ToText() : _bstr_t();
}

QString CWindowFace::Translate(const char* caption) const
{
    return TranslateCaption(m_controller.GetTextResource(), QString::fromLatin1(caption));
}

QString CWindowFace::GetText(const char* key) const
{
    return m_controller.GetTextResource().GetText(QString::fromLatin1(key));
}
