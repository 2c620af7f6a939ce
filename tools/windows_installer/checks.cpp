// What the installer asks before it installs anything. `make` puts windows.h in front, which the others need.
#include <msi.h>
#include <msiquery.h>
#include <stdlib.h>
#include <wchar.h>

static UINT refuse(MSIHANDLE installer, const wchar_t* reason) {
    PMSIHANDLE message = MsiCreateRecord(0);
    MsiRecordSetStringW(message, 0, reason);
    MsiProcessMessage(installer, INSTALLMESSAGE_ERROR, message);
    return ERROR_INSTALL_FAILURE;
}

extern "C" __declspec(dllexport) UINT __stdcall require_avx2(MSIHANDLE installer) {
    __builtin_cpu_init();
    if (__builtin_cpu_supports("avx2")) return ERROR_SUCCESS;
    return refuse(installer,
                  L"Corvex Lumora needs a processor with AVX2: Intel Core of the 4th generation (2013) or "
                  L"newer, or AMD Ryzen.");
}

// A running program is never replaced.
extern "C" __declspec(dllexport) UINT __stdcall wait_for_program(MSIHANDLE installer) {
    wchar_t number[16] = L"";
    DWORD size = 16;
    MsiGetPropertyW(installer, L"PREDECESSOR", number, &size);
    const HANDLE program =
        OpenProcess(SYNCHRONIZE | PROCESS_QUERY_LIMITED_INFORMATION, FALSE, (DWORD)_wtoi(number));
    if (!program) return ERROR_SUCCESS;  // it has ended
    // Until somebody has found the administrator's password, another process may have got its number.
    static wchar_t file[32'768];
    size = 32'768;
    const bool is_another =
        QueryFullProcessImageNameW(program, 0, file, &size) && !wcsstr(file, L"corvex_lumora.exe");
    const DWORD ended = is_another ? WAIT_OBJECT_0 : WaitForSingleObject(program, 60'000);
    CloseHandle(program);
    return ended == WAIT_OBJECT_0
               ? ERROR_SUCCESS
               : refuse(installer, L"Corvex Lumora is still running, and was not replaced.");
}
