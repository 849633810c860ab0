#pragma once
// The service manager of each system, for the Firebird services of a station. They run programs through a `Systeme`, and
// so work, and are tried, on any of them. Screens use `firebird_service.h`.

#include "base/processus.h"

#include <chrono>
#include <functional>
#include <memory>
#include <optional>

struct ServiceSysteme {
    std::string nom;
    std::string libelle;
    std::string etat;        // "RUNNING", "STOPPED", "START_PENDING" …; "?" when it can't be read
    std::string executable;  // with its arguments; empty when unknown
};

struct IssueCommande {
    bool reussie = false;
    std::string message;           // ready to show
    std::optional<int> code = {};  // of a script that ran to its end
};

/// What a manager asks of the machine.
struct Systeme {
    using Delai = std::chrono::seconds;
    /// Windows' launch with administrator's rights: why it did not start, else its exit code.
    struct Elevation {
        int erreur = 0, code = 0;
    };
    std::function<processus::Resultat(const std::vector<std::string>& arguments, Delai delai)> executer;
    std::function<bool(const std::string& programme)> possede;
    std::function<Elevation(const std::vector<std::string>& arguments)> elever;
    bool est_administrateur = false;

    static Systeme reel();
};

class GestionnaireServices {
public:
    explicit GestionnaireServices(Systeme systeme) : systeme_(std::move(systeme)) {}
    virtual ~GestionnaireServices() = default;

    virtual std::vector<ServiceSysteme> lister() = 0;
    /// Empty when it can't be read.
    virtual std::string etat(const std::string& service) = 0;
    enum class Acte { DEMARRER, ARRETER };
    virtual IssueCommande agir(Acte acte, const std::string& service) = 0;
    virtual IssueCommande lancer_script(const std::string& script, bool eleve, Systeme::Delai delai) = 0;

    virtual const char* libelle() const = 0;
    virtual const char* libelle_elevation() const = 0;

protected:
    Systeme systeme_;
};

std::unique_ptr<GestionnaireServices> gestionnaire_windows(Systeme systeme);
std::unique_ptr<GestionnaireServices> gestionnaire_systemd(Systeme systeme);
/// `dossiers` hold the descriptions of its services.
std::unique_ptr<GestionnaireServices> gestionnaire_launchd(Systeme systeme,
                                                           std::vector<std::filesystem::path> dossiers = {
                                                               "/Library/LaunchDaemons", "/Library/LaunchAgents"});
