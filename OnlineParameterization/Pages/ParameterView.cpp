#include "OnlineParameterization/Pages/ParameterView.h"

#include "OnlineParameterization/ControlFace.h"
#include "UIFramework/Areas/AreaInterfaces.h"
#include "UIFramework/Widgets/Button.h"
#include "UIFramework/Widgets/Focus.h"

#include <QApplication>

#include <utility>

using namespace std::chrono_literals;

namespace {

constexpr auto LongestSilence = 3s; // then what is missing is asked for again
constexpr auto LastWait = 7s;

}

CParameterView::CParameterView(std::int32_t viewId, const SPageContext& context, const SParameterPage& page)
    : CDeviceView(viewId, context, page.table)
    , m_page(page)
    , m_parameters(GetFields(), page.parameters, context.device.GetDescriptions(), DataSource::Online, GetTexts())
{
    m_parameters.FillLists();
    m_parameters.onChange = [this] { UpdateEditability(); };
}

void CParameterView::Activate()
{
    CDeviceView::Activate();
    m_parameters.ForgetRefusals();
    ReadLater();
}

void CParameterView::Deactivate()
{
    CDeviceView::Deactivate();
    ShowActivity({});
}

void CParameterView::BeginReading()
{
    if (m_isLoaded)
        m_lastField = GetPage().focusWidget();
    m_isLoaded = false;
    m_isReading = true;
    UpdateEditability();
}

void CParameterView::ReadLater()
{
    BeginReading();
    SetTimer(ReadTimer, m_page.readDelay);
}

void CParameterView::OnRead()
{
    m_parameters.ForgetRefusals();
    Read();
}

void CParameterView::Read()
{
    BeginReading();
    m_missing.clear();
    for (const SParameterField& field : m_page.parameters.fields)
        m_missing.insert(field.parameter);
    m_hasAskedAgain = false;
    SetTimer(SilenceTimer, LongestSilence);
    for (const SParameterField& field : m_page.parameters.fields)
        GetContext().device.RequestRead(field.parameter);
}

void CParameterView::OnTimer(std::int32_t id)
{
    CDeviceView::OnTimer(id);
    if (id == ReadTimer) {
        KillTimer(id);
        Read();
    } else if (id == SilenceTimer) {
        KillTimer(id);
        OnSilence();
    }
}

// The bus has lost a value, the DTM had no place for the request, or it still keeps what a failed write has left.
void CParameterView::OnSilence()
{
    if (std::exchange(m_hasAskedAgain, true))
        return GiveUp();
    SetTimer(SilenceTimer, LastWait);
    for (const std::uint32_t parameter : m_missing)
        GetContext().device.RequestRead(parameter);
}

void CParameterView::GiveUp()
{
    m_isReading = false;
    for (const std::uint32_t parameter : m_missing)
        m_parameters.ShowAsUnknown(
            parameter, TranslateCaption(GetTexts(), QStringLiteral("This value could not be read")));
    UpdateEditability();
}

void CParameterView::OnParameter(std::uint32_t parameter)
{
    // What the user is changing stays as one set, whoever else has the device read.
    if (!m_parameters.Has(parameter) || (m_isLoaded && m_parameters.IsChanged()))
        return;
    m_parameters.Show(parameter);
    if (m_missing.erase(parameter) == 0)
        return;
    if (m_missing.empty()) {
        KillTimer(SilenceTimer);
        m_isReading = false;
        m_isLoaded = true;
        UpdateEditability();
        ReturnFocus();
    } else if (m_isReading) {
        SetTimer(SilenceTimer, LongestSilence);
    }
}

// It was moved on when the fields were disabled, unless the user is elsewhere.
void CParameterView::ReturnFocus()
{
    const QWidget* focused = QApplication::focusWidget();
    if (focused != nullptr && !GetPage().isAncestorOf(focused))
        return;
    const bool hasField = m_lastField != nullptr && dynamic_cast<CButton*>(m_lastField.data()) == nullptr;
    QWidget* field = hasField ? m_lastField.data() : GetFields().Find(m_page.parameters.fields.front().field);
    const CProgramFocus scope(*field);
    field->setFocus();
}

void CParameterView::OnWriteFailed(std::uint32_t parameter)
{
    m_parameters.SetRefused(
        parameter, TranslateCaption(GetTexts(), QStringLiteral("The device has not taken this value")));
}

void CParameterView::OnDefault()
{
    if (!IsEditable())
        return;
    m_parameters.ShowStandardValues();
    UpdateEditability();
}

void CParameterView::OnApply()
{
    if (!IsEditable() || !m_parameters.IsValid())
        return;
    m_parameters.Write([this](std::uint32_t parameter, const QString& value) { return Write(parameter, value); });
    ReadLater();
}

QString CParameterView::Write(std::uint32_t parameter, const QString& value) const
{
    QString refusal = TranslateCaption(GetTexts(), QStringLiteral("This value could not be written"));
    LogFailureOf(u"A value could not be given to the device.", HERE,
        [&] { refusal = GetContext().device.Write(parameter, value); });
    return refusal;
}

void CParameterView::ApplyTexts()
{
    CDeviceView::ApplyTexts();
    m_parameters.FillLists();
}

void CParameterView::RefreshControls()
{
    CDeviceView::RefreshControls();
    if (IsActive())
        UpdateEditability();
}

void CParameterView::UpdateEditability()
{
    m_parameters.Enable(IsEditable());
    const bool canRead = !m_isReading && GetController().GetUserLevel() != QStringLiteral("observer");
    EnablePageButtons(GetController(), canRead, m_isLoaded, m_isLoaded && m_parameters.IsValid());
    ShowActivity(
        m_isReading ? TranslateCaption(GetTexts(), QStringLiteral("Reading the values of this page")) : QString());
}

void CParameterView::ShowActivity(const QString& text) const
{
    if (IStatusArea* status = GetController().GetStatusArea())
        status->SetText(text);
}
