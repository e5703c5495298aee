#pragma once

#include "OnlineParameterization/Pages/DeviceView.h"

#include <QStringList>

// One line that tells what becomes of the work of a page, in the language of now, and a bar that moves while it lasts.
class CPageStatus final : public CPagePart {
public:
    // Fields of the page.
    CPageStatus(CDeviceView& page, int label, int bar);

    // In English. The arguments take the places of %1, %2 and so on.
    void Show(const QString& text, const QStringList& arguments = {});
    void Show(const char* text) { Show(QString::fromLatin1(text)); }
    void StartBar(std::chrono::milliseconds step); // of twenty
    void StopBar();

    void Refresh() override;
    void OnLeave() override { StopBar(); }

private:
    const int m_label;
    const int m_bar;
    CPageTimer m_sweep;
    QString m_text;
    QStringList m_arguments;
};
