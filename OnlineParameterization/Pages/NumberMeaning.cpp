#include "OnlineParameterization/Pages/NumberMeaning.h"

#include <algorithm>
#include <iterator>

void CNumberMeaning::OnParameter(std::uint32_t parameter)
{
    if (m_untold.erase(parameter) != 0 && IsKnown())
        onChange();
}

void CNumberMeaning::Refresh()
{
    if (GetPage().IsOld()) // it may be another device that answers next
        Forget(m_parameters);
}

void CNumberMeaning::Forget(const std::set<std::uint32_t>& parameters)
{
    const bool wasKnown = IsKnown();
    std::ranges::set_intersection(parameters, m_parameters, std::inserter(m_untold, m_untold.end()));
    if (wasKnown && !IsKnown())
        onChange();
}
