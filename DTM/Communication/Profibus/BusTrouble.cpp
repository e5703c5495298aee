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
    const auto isOver = [&](const SRequest& failed) {
        return failed.parameterId == request.parameterId && failed.isWrite == request.isWrite;
    };
    std::erase_if(m_refused, isOver);
    // The device holds another value now. The same one may be the question of a page, of which every second is lost.
    std::erase_if(m_unwritten, [&](const SRequest& lost) { return isOver(lost) && lost.values != request.values; });
}
