#pragma once

class QString;
class QWidget;

// Leaves a picture of the widget in the build folder's "pictures", at 100 % and at 200 %, for people to look at.
void SavePicture(QWidget& widget, const QString& name);
