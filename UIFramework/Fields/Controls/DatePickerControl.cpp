#include "UIFramework/Fields/Controls/DatePickerControl.h"

#include "UIFramework/Fields/Validators.h"

#include <QCalendarWidget>
#include <QLineEdit>

CFdtDatePickerControl::CFdtDatePickerControl(const SFieldContext& context)
    : CDataControlBase(context)
    , m_edit(new CField<QDateEdit>(&GetRoot()))
{
    m_edit->setCalendarPopup(true);
    m_edit->setDisplayFormat(QStringLiteral("yyyy-MM-dd"));
    m_received = m_sent = m_edit->date();
    SetEntry(*m_edit, ReadSize(context.description, QSize(EntryWidth, RowHeight)));
    m_edit->onLeave = [this] { Commit(); };
    QObject::connect(m_edit->findChild<QLineEdit*>(), &QLineEdit::returnPressed, m_edit, [this] { Commit(); });
    QObject::connect(m_edit->calendarWidget(), &QCalendarWidget::clicked, m_edit, [this] { Commit(); });
}

QString CFdtDatePickerControl::GetDateText() const { return m_edit->date().toString(Qt::ISODate); }

void CFdtDatePickerControl::Commit()
{
    RunHandler(m_edit, [&] {
        if (m_edit->date() == m_sent)
            return;
        UpdateState();
        if (!FindFault().isEmpty())
            return;
        m_sent = m_edit->date();
        Send<CGenericSetEvent>(GetDateText(), true);
    });
}

void CFdtDatePickerControl::ReadValue(const IXMLDOMNodePtr& controlData)
{
    m_validator = CreateValidator(controlData, GetController().GetTextResource());
    const auto value = ReadText(controlData, u"./@value");
    if (!value)
        return;
    QDate date = QDate::fromString(*value, Qt::ISODate);
    // The field cannot be empty: the date of today then only stands in for one.
    if (!date.isValid()) {
        SetAvailable(false);
        date = GetController().GetClock().GetLocalTime().date();
    }
    // The user's own date stays while he is typing, half of it too.
    const bool isTyping = m_edit->hasFocus() && m_edit->text() != m_sent.toString(Qt::ISODate);
    if (!isTyping) {
        m_edit->setDate(date);
        date = m_edit->date();
    }
    m_received = m_sent = date;
}

void CFdtDatePickerControl::AllowEntry(bool isAllowed) { m_edit->setEnabled(isAllowed); }

QString CFdtDatePickerControl::FindFault()
{
    return m_validator == nullptr || m_validator->Validate(GetDateText()) ? QString() : m_validator->GetErrorText();
}
