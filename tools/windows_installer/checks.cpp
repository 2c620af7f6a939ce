// What the installer asks before it installs anything. `make` puts windows.h in front, which the others need.
#include <msi.h>
#include <msiquery.h>

extern "C" __declspec(dllexport) UINT __stdcall require_avx2(MSIHANDLE installer) {
    __builtin_cpu_init();
    if (__builtin_cpu_supports("avx2")) return ERROR_SUCCESS;
    PMSIHANDLE message = MsiCreateRecord(0);
    MsiRecordSetStringW(
        message, 0,
        L"Corvex Lumora needs a processor with AVX2: Intel Core of the 4th generation (2013) or "
        L"newer, or AMD Ryzen.");
    MsiProcessMessage(installer, INSTALLMESSAGE_ERROR, message);
    return ERROR_INSTALL_FAILURE;
}
