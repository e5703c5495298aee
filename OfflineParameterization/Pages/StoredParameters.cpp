/*
 * Shows the parameters of one page description, keeps what the user enters and writes it to the
 * data set on apply. Each change clears the last message and passes the state of the fields to the
 * view. Activation and a completed apply both end in RefreshControls, which shows the values again
 * and sets whether they can be edited.
 */
#include "OfflineParameterization/Pages/StoredParameters.h"

#include "DTM/Foundation/Failures/FailureFrames.h"

namespace Offline {

CStoredParameters::CStoredParameters(std::int32_t viewId, const SPageContext& context, const SStoredPage& page)
    : CStoredView(viewId, context, page.table)
    , m_hint(GetFields().Find(page.hint))
    , m_parameters(GetFields(), page.parameters, context.data.GetDescriptions(), DataSource::Offline, GetTexts())
    , m_message(GetPage(), GetTexts())
{
    m_parameters.FillLists();
    m_parameters.onChange = [this] {
        m_message.Clear();
        SetState(m_parameters.GetState());
    };
}

void CStoredParameters::Activate()
{
    CStoredView::Activate();
    RefreshControls();
}

void CStoredParameters::RefreshControls()
{
    CStoredView::RefreshControls();
    m_parameters.ShowAll();
    m_parameters.Enable(GetController().IsEditAllowed());
    if (m_hint != nullptr)
        m_hint->setVisible(GetController().IsEditAllowed());
    SetState(m_parameters.GetState());
}

void CStoredParameters::OnApply()
{
    // One invalid entry holds back the whole page: nothing is written, not even the valid values.
    if (!GetController().IsEditAllowed() || !m_parameters.IsValid())
        return;
    const auto [accepted, refused]
        = m_parameters.Write([this](std::uint32_t parameter, const QString& value) { return Write(parameter, value); });
    // With 3 accepted and 2 refused the text says 2 of 5. When both counts are 0, no message is
    // set.
    if (refused > 0)
        m_message.Show(CPageMessage::EKind::Failure,
            QStringLiteral("Not stored: %1 of %2 values. The marked fields tell why."),
            { QString::number(refused), QString::number(accepted + refused) });
    else if (accepted > 0)
        m_message.Show(CPageMessage::EKind::Success, QStringLiteral("Stored"));
    RefreshControls();
}

QString CStoredParameters::Write(std::uint32_t parameter, const QString& value) const
{
    // Set beforehand, so that the field still gets a reason when Enter fails and assigns nothing.
    QString refusal = TranslateCaption(GetTexts(), QStringLiteral("The data set has not taken this value"));
    LogFailureOf(u"A value could not be given to the data set.", HERE,
        [&] { refusal = GetContext().data.Enter(parameter, value); });
    return refusal;
}

void CStoredParameters::ApplyTexts()
{
    CStoredView::ApplyTexts();
    m_parameters.FillLists();
    m_message.ApplyTexts();
}

}
