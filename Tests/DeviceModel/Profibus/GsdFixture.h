/*
 * Gives a test a temporary folder to write GSD files into and an extractor to load them with.
 */
#pragma once

#include "DeviceModel/Profibus/Gsd/GsdExtractor.h"
#include "Tests/TemporaryFolder.h"

#include <fstream>
#include <string_view>

// A GSD file of the test's own.
class CGsdFixture {
public:
    _bstr_t Write(std::string_view text, const _bstr_t& name = u"test.gsd") const
    {
        const _bstr_t path = m_folder / name;
        // Binary mode keeps line ends as given, and the stream closes before the path is returned.
        std::ofstream(Platform::ToFileSystemPath(path), std::ios::binary) << text;
        return path;
    }
    bool Load(std::string_view text) { return gsd.Load(Write(text)); }

    CGsdExtractor gsd;

private:
    TemporaryFolder m_folder;
};
