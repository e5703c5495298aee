#include "DTM/Communication/Profibus/BusTrouble.h"

constexpr auto LongestPause = std::chrono::seconds(30); // of a trouble that comes and goes

bool CBusTrouble::OnFailure(EKind kind, Clock::time_point now)
{
    const bool isSame = m_isPresent || (kind == m_kind && now < m_end);
    if (!isSame) {
        m_kind = kind;
        m_unwritten.clear();
    }
    m_isPresent = true;
    m_end = now + LongestPause;
    return !isSame;
}

void CBusTrouble::OnDone(const SRequest& request)
{
    std::erase_if(m_refused, [&](const SRequest& refused) {
        return refused.parameterId == request.parameterId && refused.isWrite == request.isWrite;
    });
}
