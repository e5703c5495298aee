#include "DTM/Framework/DataSet/StorageHeader.h"

#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Failures/FailureFrames.h"

constexpr const OLECHAR* Magic = u"786733B6-1A38-4008-8279-35199C31106C";

void CStorageHeader::WriteToStream(CStreamWrapper& stream)
{
    m_version = CurrentVersion;
    stream.WriteString(Magic);
    stream.WriteDWORD(static_cast<std::uint32_t>(m_version));
    stream.WriteDWORD(static_cast<std::uint32_t>(m_count));
}

void CStorageHeader::ReadFromStream(CStreamWrapper& stream)
{
    stream.StoreSeekPointer();
    _bstr_t magic;
    IgnoreFailureOf([&] { magic = stream.ReadString(); });
    if (magic != Magic) {
        m_version = 0;
        stream.RestoreSeekPointer();
        return;
    }
    m_version = static_cast<std::int32_t>(stream.ReadDWORD());
    m_count = static_cast<std::int32_t>(stream.ReadDWORD());
    if (m_version < 1 || m_count < 0)
        throw CBaseException(HERE, ErrorCode::StreamError, u"Invalid header");
}
