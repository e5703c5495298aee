/*
 * Turns a message document of a DTM into a dialog and the user's click into the answer document.
 * The constructor takes title, lines and the names of kind, buttons and default out of the XML;
 * Show translates the names through the tables below and hands the chosen one to MakeAnswer.
 */
#include "Frame/Window/UserMessage.h"

#include "Frame/Window/MessageBox.h"
#include "Platform/Xml/Dom.h"
#include "UIFramework/Control/Texts.h"

#include <algorithm>

namespace {

const struct {
    const OLECHAR* name;
    QMessageBox::Icon icon;
} Icons[] = {
    { u"messageExclamation", QMessageBox::Warning },
    { u"messageInformation", QMessageBox::Information },
    { u"messageQuestion", QMessageBox::Question },
    { u"messageStop", QMessageBox::Critical },
};

const struct {
    const OLECHAR* name;
    QMessageBox::StandardButtons buttons;
} ButtonSets[] = {
    { u"buttonsAbortRetryIgnore", QMessageBox::Abort | QMessageBox::Retry | QMessageBox::Ignore },
    { u"buttonsOk", QMessageBox::Ok },
    { u"buttonsOkCancel", QMessageBox::Ok | QMessageBox::Cancel },
    { u"buttonsRetryCancel", QMessageBox::Retry | QMessageBox::Cancel },
    { u"buttonsYesNo", QMessageBox::Yes | QMessageBox::No },
    { u"buttonsYesNoCancel", QMessageBox::Yes | QMessageBox::No | QMessageBox::Cancel },
};

// Read in both directions: from the name to the default button, and from the button clicked to the
// name in the answer.
const struct {
    const OLECHAR* name;
    QMessageBox::StandardButton button;
} Buttons[] = {
    { u"buttonAbort", QMessageBox::Abort },
    { u"buttonRetry", QMessageBox::Retry },
    { u"buttonIgnore", QMessageBox::Ignore },
    { u"buttonOk", QMessageBox::Ok },
    { u"buttonCancel", QMessageBox::Cancel },
    { u"buttonYes", QMessageBox::Yes },
    { u"buttonNo", QMessageBox::No },
};

}

// A document that can't be parsed leaves all fields empty, and so does a missing attribute with
// its own field.
CUserMessage::CUserMessage(const _bstr_t& document)
{
    const IXMLDOMDocument2Ptr message = CreateDomDocument();
    if (!message->loadXML(document))
        return;
    const auto get = [&](const OLECHAR* query) {
        const IXMLDOMNodePtr node = message->selectSingleNode(query);
        return node ? node->text() : _bstr_t();
    };
    m_title = ToQString(get(u"//FDTUserMessage/@title"));
    m_type = get(u"//FDTUserMessage/@messageType");
    m_buttons = get(u"//FDTUserMessage/@messageButtons");
    m_default = get(u"//FDTUserMessage/@messageDefault");
    const IXMLDOMNodeListPtr lines = message->selectNodes(u"//TextLine/@fdt:string");
    // The break goes before each line but the first: "A" and "B" become "A\nB".
    while (const IXMLDOMNodePtr line = lines->nextNode())
        m_text += (m_text.isEmpty() ? QString() : QStringLiteral("\n")) + ToQString(line->text());
}

_bstr_t CUserMessage::Show(QWidget* parent, const QString& sender) const
{
    const auto* kind = std::ranges::find_if(Icons, [this](const auto& each) { return m_type == each.name; });
    // The sender "P1" and the title "Check" give "P1: Check". An unknown kind is shown as
    // information.
    CMessageBox box(parent, m_title.isEmpty() ? sender : sender + QStringLiteral(": ") + m_title, m_text,
        kind != std::end(Icons) ? kind->icon : QMessageBox::Information);
    for (const auto& [name, buttons] : ButtonSets) {
        if (m_buttons == name)
            box.setStandardButtons(buttons);
    }
    // Comes after the buttons are set, as Qt accepts only a button that the box already has as its
    // default.
    for (const auto& [name, button] : Buttons) {
        if (m_default == name)
            box.setDefaultButton(button);
    }
    const int answer = box.Ask();
    for (const auto& [name, button] : Buttons) {
        if (answer == button)
            return MakeAnswer(name);
    }
    // The dialog ended without one of the buttons in the table.
    return {};
}

// The name is inserted without escaping, so it must be one from the button table.
_bstr_t CUserMessage::MakeAnswer(const _bstr_t& button)
{
    return u"<FDT xmlns='x-schema:FDTUserMessageSchema.xml'><FDTUserMessageResponse resultMessage='" + button
        + u"'/></FDT>";
}
