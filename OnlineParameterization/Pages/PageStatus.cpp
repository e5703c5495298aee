#include "OnlineParameterization/Pages/PageStatus.h"

#include "UIFramework/Widgets/Label.h"

#include <QProgressBar>

CPageStatus::CPageStatus(CDeviceView& page, int label, int bar)
    : CPagePart(page)
    , m_label(label)
    , m_bar(bar)
    , m_sweep(page)
{
}

void CPageStatus::Show(const QString& text, const QStringList& arguments)
{
    m_text = text;
    m_arguments = arguments;
    Refresh();
}

void CPageStatus::Refresh()
{
    QString text = TranslateCaption(GetPage().GetController().GetTextResource(), m_text);
    for (const QString& argument : m_arguments)
        text = text.arg(argument);
    GetFields().Get<CLabel>(m_label).setText(text);
}

void CPageStatus::StartBar(std::chrono::milliseconds step)
{
    auto& bar = GetFields().Get<QProgressBar>(m_bar);
    bar.setValue(0);
    bar.show();
    m_sweep.CallEach(step, [&bar] { bar.setValue(bar.value() < 100 ? bar.value() + 5 : 0); });
}

void CPageStatus::StopBar()
{
    m_sweep.Stop();
    GetFields().Get<QProgressBar>(m_bar).hide();
}
