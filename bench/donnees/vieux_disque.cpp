/*
 * Puts a slow disk under SQLite by wrapping the system's own file layer (VFS): the real reads and
 * writes still happen, but some wait first. A Memoire per file name remembers which 4 KiB pages
 * have been read or written; a read of other pages, and a sync, queue for the single arm in
 * attendre_le_bras(), which sleeps for the delay. One lock guards the memories, the arm and the
 * counts. installer() has to come before the bases are opened. Apart from this,
 * ralentir_le_processeur() limits the processor through Linux control groups.
 */
#include "donnees/vieux_disque.h"

#include <sqlite3.h>
#include <unistd.h>
#include <algorithm>
#include <condition_variable>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <map>
#include <memory>
#include <mutex>
#include <new>
#include <set>
#include <string>
#include <thread>
#include <vector>

using namespace std::chrono_literals;

namespace {

constexpr std::int64_t PAGE = 4096, D_AVANCE_MAX = 32;  // pages that a system reads ahead at most
constexpr auto BRAS = 8ms, ECRITURE = 15ms;
constexpr auto PAR_PAGE = 40us;  // 100 MB a second

/// What the memory of the machine holds of a file.
struct Memoire {
    std::vector<bool> pages;
    bool a(std::int64_t page) const { return page < std::ssize(pages) && pages[static_cast<std::size_t>(page)]; }
    void mettre(std::int64_t page) {
        if (page >= std::ssize(pages)) pages.resize(static_cast<std::size_t>(page) * 5 / 4 + 64);
        pages[static_cast<std::size_t>(page)] = true;
    }
};

std::mutex verrou;  // of all that follows
std::condition_variable tour;
// Entries are never removed: a Fichier keeps a bare pointer to its Memoire, and a file that is
// closed and opened again finds its pages still in memory.
std::map<std::string, std::shared_ptr<Memoire>> memoires;
std::uint64_t dernier_ticket = 0, servi = 0;  // who came first is served first
// Where the arm is: the file here, and in place the page after the last one read. It is null after
// a sync, so that the next read pays for a move.
const Memoire* sous_le_bras = nullptr;
std::int64_t place = 0;
vieux_disque::Travail fait;

// SQLite allocates szOsFile bytes for each file; this struct takes the first of them and the
// system's own file object the rest, just after it, where vrai() finds it.
struct Fichier : sqlite3_file {
    Memoire* memoire;
    std::int64_t suivante, d_avance;  // of a file that is read in its order
    sqlite3_file* vrai() { return reinterpret_cast<sqlite3_file*>(this + 1); }
};
Fichier& de(sqlite3_file* f) {
    return *static_cast<Fichier*>(f);
}

template <class Agir>
void attendre_le_bras(std::unique_lock<std::mutex>& tenu, const Agir& agir) {
    // Tickets are given out under the lock and served in order. The lock is let go during the
    // sleep, so others can find pages in memory or take a ticket, but servi moves only afterwards,
    // which keeps the arm busy. The caller holds the lock before and after.
    const auto ticket = dernier_ticket++;
    tour.wait(tenu, [&] { return servi == ticket; });
    const auto duree = agir();
    tenu.unlock();
    std::this_thread::sleep_for(duree);
    tenu.lock();
    ++servi;
    fait.dernier = std::chrono::steady_clock::now();
    // Each waiter wants its own ticket, so waking just one could wake the wrong one and leave all
    // asleep.
    tour.notify_all();
}

void lire(Fichier& f, std::int64_t debut, std::int64_t octets) {
    std::unique_lock tenu(verrou);
    // fin is one past the last page: 8192 bytes from 4096 give pages 1 and 2, with fin = 3.
    const std::int64_t premiere = debut / PAGE, fin = (debut + octets - 1) / PAGE + 1;
    for (std::int64_t p = premiere; p < fin; ++p) {
        if (f.memoire->a(p)) continue;
        attendre_le_bras(tenu, [&]() -> std::chrono::microseconds {
            if (f.memoire->a(p)) return 0us;  // another one has read it meanwhile
            // Reading on from where the last read ended widens the window to 4, 8, 16, then 32
            // pages; a jump brings it back to 1.
            f.d_avance = p == f.suivante ? std::clamp(f.d_avance * 2, std::int64_t{4}, D_AVANCE_MAX) : 1;
            const std::int64_t n = std::max(fin - p, f.d_avance);
            for (std::int64_t i = 0; i < n; ++i) f.memoire->mettre(p + i);
            const bool plus_loin = sous_le_bras != f.memoire || place != p;
            sous_le_bras = f.memoire;
            place = f.suivante = p + n;
            ++fait.lectures;
            fait.pages += n;
            return PAR_PAGE * n + (plus_loin ? BRAS : 0ms);
        });
    }
    // While a window is open, suivante already lies beyond it and must stay there.
    if (f.d_avance > 1 || fin - premiere > 1) return;
    f.suivante = fin;  // whoever reads the next page now seems to go on
}

sqlite3_vfs* systeme;
sqlite3_vfs lent;

const sqlite3_io_methods METHODES = {
    .iVersion = 2,  // no memory maps
    .xClose = [](sqlite3_file* f) { return de(f).vrai()->pMethods->xClose(de(f).vrai()); },
    .xRead =
        [](sqlite3_file* f, void* ou, int n, sqlite3_int64 debut) {
            lire(de(f), debut, n);
            return de(f).vrai()->pMethods->xRead(de(f).vrai(), ou, n, debut);
        },
    .xWrite =
        [](sqlite3_file* f, const void* quoi, int n, sqlite3_int64 debut) {
            {
                // Written pages are in memory at once and wait for nothing here; the disk's time
                // for them is paid in xSync.
                const std::scoped_lock tenu(verrou);
                for (auto p = debut / PAGE; p <= (debut + n - 1) / PAGE; ++p) de(f).memoire->mettre(p);
            }
            return de(f).vrai()->pMethods->xWrite(de(f).vrai(), quoi, n, debut);
        },
    .xTruncate = [](sqlite3_file* f, sqlite3_int64 n) { return de(f).vrai()->pMethods->xTruncate(de(f).vrai(), n); },
    .xSync =
        [](sqlite3_file* f, int comment) {
            std::unique_lock tenu(verrou);
            attendre_le_bras(tenu, [] {
                sous_le_bras = nullptr;
                return ECRITURE;
            });
            tenu.unlock();
            return de(f).vrai()->pMethods->xSync(de(f).vrai(), comment);
        },
    .xFileSize = [](sqlite3_file* f, sqlite3_int64* n) { return de(f).vrai()->pMethods->xFileSize(de(f).vrai(), n); },
    .xLock = [](sqlite3_file* f, int quoi) { return de(f).vrai()->pMethods->xLock(de(f).vrai(), quoi); },
    .xUnlock = [](sqlite3_file* f, int quoi) { return de(f).vrai()->pMethods->xUnlock(de(f).vrai(), quoi); },
    .xCheckReservedLock = [](sqlite3_file* f, int* ou) { return de(f).vrai()->pMethods->xCheckReservedLock(de(f).vrai(), ou); },
    .xFileControl = [](sqlite3_file* f, int quoi,
                       void* ou) { return de(f).vrai()->pMethods->xFileControl(de(f).vrai(), quoi, ou); },
    .xSectorSize = [](sqlite3_file* f) { return de(f).vrai()->pMethods->xSectorSize(de(f).vrai()); },
    .xDeviceCharacteristics = [](sqlite3_file* f) { return de(f).vrai()->pMethods->xDeviceCharacteristics(de(f).vrai()); },
    .xShmMap = [](sqlite3_file* f, int i, int n, int plus,
                  void volatile** ou) { return de(f).vrai()->pMethods->xShmMap(de(f).vrai(), i, n, plus, ou); },
    .xShmLock = [](sqlite3_file* f, int i, int n,
                   int comment) { return de(f).vrai()->pMethods->xShmLock(de(f).vrai(), i, n, comment); },
    .xShmBarrier = [](sqlite3_file* f) { de(f).vrai()->pMethods->xShmBarrier(de(f).vrai()); },
    .xShmUnmap = [](sqlite3_file* f, int efface) { return de(f).vrai()->pMethods->xShmUnmap(de(f).vrai(), efface); },
    .xFetch = nullptr,
    .xUnfetch = nullptr,
};

int ouvrir(sqlite3_vfs*, const char* nom, sqlite3_file* f, int comment, int* ouvert) {
    auto* fichier = new (f) Fichier;
    const int code = systeme->xOpen(systeme, nom, fichier->vrai(), comment, ouvert);
    // SQLite calls xClose even after a failed open, unless pMethods is null.
    fichier->pMethods = code == SQLITE_OK ? &METHODES : nullptr;
    fichier->suivante = -1;
    fichier->d_avance = 1;
    const std::scoped_lock tenu(verrou);
    auto& memoire = memoires[nom ? nom : ""];
    if (!memoire) memoire = std::make_shared<Memoire>();
    fichier->memoire = memoire.get();
    return code;
}

}  // namespace

void vieux_disque::installer() {
    // To be called once: after sqlite3_vfs_register() the default is lent itself, which would then
    // end up calling itself.
    systeme = sqlite3_vfs_find(nullptr);
    lent = *systeme;
    lent.zName = "vieux_disque";
    lent.szOsFile += static_cast<int>(sizeof(Fichier));
    lent.xOpen = ouvrir;
    sqlite3_vfs_register(&lent, 1);
}

void vieux_disque::oublier() {
    const std::scoped_lock tenu(verrou);
    // Only the marks are cleared, since open files still point to these objects.
    for (auto& [nom, memoire] : memoires) memoire->pages.clear();
}

vieux_disque::Travail vieux_disque::travail() {
    const std::scoped_lock tenu(verrou);
    return fait;
}

bool vieux_disque::ralentir_le_processeur() {
    namespace fs = std::filesystem;
    // The flush sends the text before the stream is tested, so a value that the kernel refuses
    // counts as a failure.
    const auto ecrire = [](const fs::path& ou, const std::string& quoi) { return bool(std::ofstream(ou) << quoi << std::flush); };
    const auto coeur = [&](const fs::path& groupe) {
        constexpr const char *QUART = "2500", *PERIODE = "10000";  // in slices that nobody sees
        std::error_code erreur;
        fs::create_directory(groupe, erreur);
        if (erreur) return false;
        // What else this machine does must not take any of it.
        ecrire(groupe / "cpu.weight", "10000");
        ecrire(groupe / "cpu.shares", "262144");
        if (fs::exists(groupe / "cpu.max")) return ecrire(groupe / "cpu.max", std::string(QUART) + " " + PERIODE);
        return ecrire(groupe / "cpu.cfs_period_us", PERIODE) && ecrire(groupe / "cpu.cfs_quota_us", QUART);
    };
    // Each measure has its own: two at a time would share a quarter.
    const std::string principal = std::to_string(getpid());
    const fs::path un_par_fil = "/sys/fs/cgroup/cpu", fenetres = un_par_fil / ("vernalis_fenetres_" + principal),
                   fond = un_par_fil / ("vernalis_fond_" + principal), ensemble = "/sys/fs/cgroup/vernalis_vieux_pc_" + principal;
    std::error_code rien;
    // rmdir fails on a group that still has processes, so those of other measures still running
    // stay.
    for (const fs::path& racine : {un_par_fil, ensemble.parent_path()})
        for (const auto& groupe : fs::directory_iterator(racine, rien))
            if (groupe.path().filename().string().starts_with("vernalis_")) rmdir(groupe.path().c_str());  // of those that ended
    // The first way puts single threads into groups; the number of the process is also that of its
    // main thread, which must be the caller. Otherwise the whole process goes into one group,
    // where "0" means the process that writes.
    if (!fs::exists(un_par_fil) || !coeur(fenetres) || !coeur(fond) || !ecrire(fenetres / "tasks", principal))
        return coeur(ensemble) && ecrire(ensemble / "cgroup.procs", "0");
    // A thread begins where the one that started it runs.
    static const std::jthread aiguilleur([=](const std::stop_token& arret) {
        // The main thread is known from the start, so it stays in its own group; other threads,
        // this one included, are moved when a pass, made about every 2 ms, first sees them.
        for (std::set<std::string> connus{principal}; !arret.stop_requested(); std::this_thread::sleep_for(2ms)) {
            std::error_code erreur;
            for (const auto& fil : fs::directory_iterator("/proc/self/task", erreur))
                if (const std::string numero = fil.path().filename(); connus.insert(numero).second)
                    ecrire(fond / "tasks", numero);
        }
    });
    return true;
}
