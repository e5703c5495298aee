#pragma once

#include <QString>

#include <vector>

// What is rounded to zero has no sign.
QString FormatFixed(double value, int decimals);

// The marks of a scale: at whole multiples of 1, 2 or 5 times a power of ten.
struct SScale {
    double step = 0; // 0: there are no marks
    std::vector<double> marks;

    // As many decimals as the step needs.
    QString Format(double value) const;
};

// The finest scale between the ends whose marks are at least so many pixels apart.
SScale ChooseScale(double minimum, double maximum, double pixels, double pixelsApart);
