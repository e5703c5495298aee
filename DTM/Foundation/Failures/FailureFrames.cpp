/*
 * Sorts the exception in flight by its type, either into a CBaseException for the caller or into a
 * log entry. Both functions throw it again to let the catch clauses pick the type, so they must
 * run inside a catch block; elsewhere the bare throw would end the process.
 */
#include "DTM/Foundation/Failures/FailureFrames.h"

#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Failures/Logger.h"
#include "DTM/Foundation/Text/Conversions.h"

CBaseException TranslateCurrentException(const _bstr_t& location)
{
    try {
        throw;
    } catch (const CBaseException& error) {
        return { location, error };
    } catch (const _com_error& error) {
        return { location, error };
    } catch (const _bstr_t& text) {
        // A thrown text becomes the error text itself, with the code NotSpecified and no
        // description.
        return { location, text, _bstr_t() };
    } catch (const std::exception& error) {
        return { location, error };
    } catch (const IBaseExceptionAdapter& error) {
        return { location, error };
    } catch (...) {
        return { location, ErrorCode::UnknownError, _bstr_t() };
    }
}

void LogCurrentException(const _bstr_t& message, const SourceLocation& here) noexcept
{
    CLogger& logger = GetLogger();
    // Tested first, so that no text is formatted for an entry that would be dropped.
    if (!logger.IsLogged(LOG_LEVEL_ERROR))
        return;
    const auto log = [&](const _bstr_t& source, const _bstr_t& errorText, const _bstr_t& details) {
        logger.Log(LOG_LEVEL_ERROR, message, source, errorText, details);
    };
    // A failure of logging a failure, such as a lack of memory, ends here.
    try {
        try {
            throw;
        } catch (const CBaseException& error) {
            // Our own failures and those of adapters bring their source along. The other kinds
            // carry none, so their entries name the place that caught them.
            log(error.GetSource(), error.GetErrorText(), error.GetDescription());
        } catch (const _com_error& error) {
            log(here.LogText(), u"COM exception", FormatComErrorReport(error));
        } catch (const _bstr_t& text) {
            log(here.LogText(), text, {});
        } catch (const std::exception& error) {
            log(here.LogText(), u"C++ Exception", error.what());
        } catch (const IBaseExceptionAdapter& error) {
            log(error.GetSource(),
                u"IBaseExceptionAdapter Exception, ErrorCode=" + CConversions::ToString(error.GetErrorCode()),
                error.GetDescription());
        } catch (...) {
            log(here.LogText(), u"Unhandled Exception", {});
        }
    } catch (...) {
    }
}
