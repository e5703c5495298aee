#include "DevicePages/MakerLists.h"

#include "UIFramework/Pages/PageFields.h"

namespace {

QStringList MakeList(const ITextResource& texts, const QStringList& names)
{
    return QStringList(TranslateCaption(texts, QStringLiteral("Not defined"))) + names
        + QStringList(TranslateCaption(texts, QStringLiteral("Other")));
}

}

QStringList GetActuatorSizes(const ITextResource& texts)
{
    // Diaphragm, piston, rotary and double-acting actuators, each in the same steps.
    static constexpr char16_t Families[] = { u'M', u'P', u'R', u'D' };
    static constexpr int Sizes[] = { 10, 12, 16, 20, 25, 32, 40, 50, 63, 80, 100, 125, 160, 200, 250, 320, 400, 500,
        630, 800, 1000, 1250, 1600, 2000 };
    QStringList names;
    for (const char16_t family : Families) {
        for (const int size : Sizes)
            names.append(QChar(family) + QString::number(size));
    }
    return MakeList(texts, names);
}

QStringList GetValveModels(const ITextResource& texts)
{
    // Globe, angle, three-way, butterfly, ball and plug valves, light and heavy.
    return MakeList(
        texts, QStringLiteral("VG100,VG300,VA100,VA300,VT100,VT300,VB100,VB300,VK100,VK300,VP100,VP300").split(u','));
}

QStringList GetValveBrands(const ITextResource&)
{
    return QStringLiteral("Not defined,Harbelon,Harbelon Control,Harbelon Rotary,Harbelon Severe,Harbelon Clean,Other")
        .split(u',');
}
