#include "base/throw_calls.h"

#include "base/throw_site.h"

#include <windows.h>

#include <cstdlib>

namespace {

// Windows shows each exception to a handler of the whole process before it looks for who catches it.
LONG CALLBACK note_calls(EXCEPTION_POINTERS* exception) {
    constexpr DWORD thrown_by_gcc = 0x20474343;
    if (exception->ExceptionRecord->ExceptionCode != thrown_by_gcc) return EXCEPTION_CONTINUE_SEARCH;
    CONTEXT at = *exception->ContextRecord;
    ThrowCalls& calls = calls_to_last_throw();
    for (calls.count = 0; at.Rip != 0 && calls.count < calls.at.size();) {
        calls.at[calls.count++] = at.Rip - 1;
        DWORD64 image = 0, frame = 0;
        void* data = nullptr;
        RUNTIME_FUNCTION* const function = RtlLookupFunctionEntry(at.Rip, &image, nullptr);
        if (!function) break;
        RtlVirtualUnwind(UNW_FLAG_NHANDLER, image, at.Rip, function, &at, &data, &frame, nullptr);
    }
    return EXCEPTION_CONTINUE_SEARCH;
}
const void* const noting = AddVectoredExceptionHandler(1, note_calls);

}

ThrowSiteProbe::~ThrowSiteProbe() = default;

const char* file_with_line_tables() { return _pgmptr; }  // under Wine the library would look at Wine's own
