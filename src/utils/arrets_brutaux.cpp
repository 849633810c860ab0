/*
 * Writes a last line and the call stack to the log when the program crashes, then lets the system
 * end it as usual. `noter_dans` has to be called beforehand, while allocating is still allowed: it
 * keeps the path and the clock's offset in static storage and installs `noter`. At the crash,
 * `noter` works from these and from buffers on the stack, and `composer` makes the line. Windows
 * calls it as an exception filter, other systems as a signal handler.
 */
#include "utils/arrets_brutaux.h"

#include "base/dates.h"
#include "config/version.h"

#include <chrono>
#include <csignal>
#include <cstdio>
#include <cstring>
#include <ctime>

#ifdef _WIN32
#include <windows.h>
#else
#include <fcntl.h>
#include <unistd.h>
#endif
#ifdef __GLIBC__
#include <execinfo.h>
#endif

namespace arrets_brutaux {

// What is called from here on may neither allocate nor wait: another thread may hold the locks of that.

/// "2027-01-02 07:45:22,000 CRITICAL vernalis.exception — Arrêt brutal (11), version 1.0.0"
static int composer(char* ligne, std::size_t place, long code, std::chrono::seconds decalage) {
    using namespace std::chrono;
    // The date is worked out by arithmetic alone, as the usual local time functions may take a
    // lock.
    const sys_seconds ici{seconds(std::time(nullptr)) + decalage};
    const auto jour = floor<days>(ici);
    const year_month_day date(jour);
    const hh_mm_ss heure(ici - jour);
    // The result is the length the line needs, and callers write that many bytes: a longer text
    // here must still fit their 200.
    return std::snprintf(ligne, place,
                         "%04d-%02u-%02u %02d:%02d:%02d,000 CRITICAL vernalis.exception — Arrêt brutal (%#lx), version %s\n",
                         static_cast<int>(date.year()), static_cast<unsigned>(date.month()), static_cast<unsigned>(date.day()),
                         static_cast<int>(heure.hours().count()), static_cast<int>(heure.minutes().count()),
                         static_cast<int>(heure.seconds().count()), code, APP_VERSION);
}

static std::chrono::seconds decalage;  // of the clock that people read

static void lire_decalage() {
    const auto local = lire_instant(maintenant()).value().time_since_epoch();
    // The two clocks are read one after the other, so the difference may be slightly off: 3599
    // seconds are rounded to 60 minutes.
    decalage = std::chrono::round<std::chrono::minutes>(local - std::chrono::seconds(std::time(nullptr)));
}

#ifdef _WIN32

static wchar_t fichier[MAX_PATH * 4];

static LONG WINAPI noter(EXCEPTION_POINTERS* quoi) {
    const HANDLE journal =
        CreateFileW(fichier, FILE_APPEND_DATA, FILE_SHARE_READ | FILE_SHARE_WRITE, nullptr, OPEN_ALWAYS, 0, nullptr);
    char ligne[200];
    DWORD ecrits = 0;
    const auto ecrire = [&](int n) { WriteFile(journal, ligne, static_cast<DWORD>(n), &ecrits, nullptr); };
    ecrire(composer(ligne, sizeof ligne, static_cast<long>(quoi->ExceptionRecord->ExceptionCode), decalage));
    void* adresses[48];
    // The program may be loaded at another address each time; less this base, an address means the
    // same in every run.
    const auto programme = reinterpret_cast<std::uintptr_t>(GetModuleHandleW(nullptr));
    const auto dire = [&](void* adresse) {
        ecrire(std::snprintf(ligne, sizeof ligne, "  +0x%llx\n",
                             static_cast<unsigned long long>(reinterpret_cast<std::uintptr_t>(adresse) - programme)));
    };
    // The address of the fault goes first, because the stack captured below begins in this filter.
    dire(quoi->ExceptionRecord->ExceptionAddress);
    for (int i = 0, n = RtlCaptureStackBackTrace(0, 48, adresses, nullptr); i < n; ++i) dire(adresses[i]);
    CloseHandle(journal);
    return EXCEPTION_CONTINUE_SEARCH;
}

void noter_dans(const std::filesystem::path& journal) {
    lire_decalage();
    // One place less than the buffer has: the last character stays zero and closes a path that is
    // too long.
    std::wcsncpy(fichier, journal.c_str(), std::size(fichier) - 1);
    SetUnhandledExceptionFilter(noter);
}

#else

static char fichier[4096];

static void noter(int signal) {
    if (const int journal = ::open(fichier, O_WRONLY | O_APPEND | O_CREAT, 0644); journal >= 0) {
        char ligne[200];
        std::ignore = ::write(journal, ligne, static_cast<std::size_t>(composer(ligne, sizeof ligne, signal, decalage)));
#ifdef __GLIBC__
        void* adresses[48];
        // Writes straight to the file, where `backtrace_symbols` would allocate.
        backtrace_symbols_fd(adresses, backtrace(adresses, 48), journal);
#endif
        ::close(journal);
    }
    std::raise(signal);  // which now does what it always did
}

void noter_dans(const std::filesystem::path& journal) {
#if defined(__SANITIZE_ADDRESS__)
    return;  // which tells more by itself
#endif
    lire_decalage();
    std::strncpy(fichier, journal.c_str(), sizeof fichier - 1);
#ifdef __GLIBC__
    void* premiere[1];
    backtrace(premiere, 1);  // loads what it needs
#endif
    // A stack that is full needs another one.
    static char pile[1 << 16];
    // The system uses this stack after the function has returned, so it must be static. It serves
    // the calling thread only.
    const stack_t autre{.ss_sp = pile, .ss_flags = 0, .ss_size = sizeof pile};
    ::sigaltstack(&autre, nullptr);
    struct sigaction action{};
    action.sa_handler = noter;
    // SA_RESETHAND restores the default action before `noter` runs, so that raising the signal
    // again ends the program instead of looping. SA_NODEFER lets that second signal through at
    // once, and SA_ONSTACK puts the handler on `pile`.
    action.sa_flags = SA_RESETHAND | SA_NODEFER | SA_ONSTACK;
    for (const int signal : {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT}) ::sigaction(signal, &action, nullptr);
}

#endif

}  // namespace arrets_brutaux
