#pragma once

#include <QPoint>
#include <QSize>

#include <cstdint>

// What a layout moves: a field with its label, as one rectangle in pixels of its page.
class ILayoutItem {
public:
    virtual ~ILayoutItem() = default;

    virtual QSize GetSize() const = 0;
    virtual QPoint GetPosition() const = 0;
    virtual void MoveTo(const QPoint& corner) = 0;

    std::int32_t GetLayoutHint() const { return m_group; }
    void SetLayoutHint(std::int32_t group) { m_group = group; }
    bool IsNewRow() const { return m_isNewRow; }
    void SetNewRow(bool isNewRow) { m_isNewRow = isNewRow; }
    std::int32_t GetColumn() const { return m_column; }
    void SetColumn(std::int32_t column) { m_column = column; }

private:
    std::int32_t m_group = 0; // items of one group may share a row; 0: none
    bool m_isNewRow = true;
    std::int32_t m_column = 0;
};
