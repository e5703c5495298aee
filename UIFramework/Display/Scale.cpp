/*
 * Chooses round steps for a scale and formats numbers to suit them, with small tolerances against
 * rounding errors in logarithms and divisions.
 */
#include "UIFramework/Display/Scale.h"

#include <algorithm>
#include <cmath>

QString FormatFixed(double value, int decimals)
{
    const QString text = QString::number(value, 'f', decimals);
    return text.toDouble() == 0 ? QString::number(0.0, 'f', decimals) : text;
}

QString SScale::Format(double value) const
{
    // A step of 0.05 gives ceil(1.3) = 2 decimals, one of 20 gives none.
    const int decimals = step > 0 ? std::clamp(int(std::ceil(-std::log10(step) - 1e-9)), 0, 9) : 0;
    return QString::number(value, 'f', decimals);
}

SScale ChooseScale(double minimum, double maximum, double pixels, double pixelsApart)
{
    const double finest = (maximum - minimum) * pixelsApart / pixels;
    // The negated test also catches NaN, as from 0 / 0.
    if (!(finest > 0) || !std::isfinite(finest))
        return {};
    const double power = std::pow(10, std::floor(std::log10(finest)));
    SScale scale;
    // Ends 0 and 100 on 200 pixels, 28 apart, give a finest step of 14 and a power of 10, so 20 is
    // taken.
    for (const double factor : { 1, 2, 5, 10 }) {
        scale.step = factor * power;
        if (scale.step >= finest * (1 - 1e-9))
            break;
    }
    const double first = std::ceil(minimum / scale.step - 1e-6);
    const double last = std::floor(maximum / scale.step + 1e-6);
    // Ends far from zero leave no room for whole steps between them.
    if (!(last - first <= pixels))
        return {};
    // Far from zero, one more may be the same number.
    for (int index = 0; index <= int(last - first); ++index)
        scale.marks.push_back((first + index) * scale.step + 0.0);
    return scale;
}
