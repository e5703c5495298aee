/*
 * Declares the band that identifies the device; the child widgets are made once in the
 * constructor, and the setters change what they show.
 */
#pragma once

#include "UIFramework/Control/AreaInterfaces.h"
#include "UIFramework/Control/UserInterface.h"

#include <QWidget>

class CLabel;
class CPicture;

class CIdentificationArea final : public QWidget, public IIdentificationArea {
public:
    CIdentificationArea(QWidget* parent, IUIController& controller);

    void SetFirstLine(const QString& text) override;
    void SetSecondLine(const QString& text) override;
    void SetThirdLine(const QString& text) override;
    void SetImage(const QPixmap& image) override;
    void SetImageFile(const _bstr_t& path) override;
    void SetLinkImage(const QPixmap& image, const QString& link) override;
    void SetLinkImageFile(const _bstr_t& path, const QString& link) override;

private:
    /* Sets picture, link, cursor and tip together, so that none is left over from the former logo. */
    void ShowLogo(const QPixmap& image, const QString& link);
    void OpenLink() const;

    IUIController& m_controller;
    CPicture* m_image = nullptr;
    CPicture* m_logo = nullptr;
    CLabel* m_lines[3] = {};
    /* Kept as given, even if it is no web address; OpenLink checks it again. */
    QString m_link;
};
