#pragma once
// The ticket printer of this station: how it is reached, and sending to it. Its settings lie in the section `[ticket]` of
// `config/user.ini`, read anew for each print.
//
// All that speaks to the printer may wait for it, some seconds at most: never on the interface thread.

#include "base/erreurs.h"
#include "impression/escpos.h"

namespace imprimante_tickets {

/// A refused setting, or a print that failed. Nothing is sent twice.
class Echec : public ErreurMetier {
public:
    using ErreurMetier::ErreurMetier;
};

enum Liaison { SYSTEME, RESEAU, PERIPHERIQUE };

struct Reglages {
    bool direct = false;          // else a PDF is shown
    Liaison liaison = SYSTEME;    // each keeps its own fields while another one is used
    std::string imprimante = {};  // installed on this station
    std::string hote = {};
    int port = 9100;
    std::string peripherique = {};  // "/dev/usb/lp0", "COM3"
    escpos::Papier papier = {};
    bool tiroir = true;  // opened by each sale paid in cash
};
inline constexpr int COLONNES[] = {48, 42, 32};

/// What the connection in use reaches: "192.168.1.20:9100", "/dev/usb/lp0", the name of a printer.
std::string cible(const Reglages& reglages);

/// Never fails: what can't be read has its default.
Reglages lire();
/// Throws Echec when one can't print with these.
void verifier(const Reglages& reglages);
void enregistrer(const Reglages& reglages);

/// The printers that the system knows, by name; none when it doesn't say.
std::vector<std::string> installees();

/// The title names the job in the system's queue.
void envoyer(std::string_view octets, const Reglages& reglages, const std::string& titre);
void ouvrir_tiroir(const Reglages& reglages);

/// Shows width, accents, bold and cut.
Rouleau page_essai(const Reglages& reglages);

}  // namespace imprimante_tickets
