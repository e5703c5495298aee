#include "DevicePages/ActuatorSizes.h"

#include "UIFramework/Pages/PageFields.h"

QStringList GetActuatorSizes(const ITextResource& texts)
{
    // Diaphragm, piston, rotary and double-acting actuators, each in the same steps.
    static constexpr char16_t Families[] = { u'M', u'P', u'R', u'D' };
    static constexpr int Sizes[] = { 10, 12, 16, 20, 25, 32, 40, 50, 63, 80, 100, 125, 160, 200, 250, 320, 400, 500,
        630, 800, 1000, 1250, 1600, 2000 };
    QStringList names { TranslateCaption(texts, QStringLiteral("Not defined")) };
    for (const char16_t family : Families) {
        for (const int size : Sizes)
            names.append(QChar(family) + QString::number(size));
    }
    names.append(TranslateCaption(texts, QStringLiteral("Other")));
    return names;
}
