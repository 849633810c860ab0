#pragma once
// The client library of Firebird, for the files of this folder: its entry, and its errors as ErreurBase. Loaded by
// `firebird_client::preparer_connexion`, which comes first.

#include "db/garde.h"

#include <firebird/Interface.h>

namespace fb = Firebird;

namespace firebird_api {

/// The settings of a connection to a server: without the first the client loads the embedded engine as soon as the server fails;
/// with the second more rows come in one journey.
inline constexpr std::string_view PAR_LE_RESEAU = "Providers=Remote\nTcpRemoteBufferSize=32767";

fb::IMaster* maitre();

/// What each call of the client reports to; an error becomes an ErreurBase.
class Statut : public fb::BaseStatusWrapper<Statut> {
public:
    Statut() : BaseStatusWrapper<Statut>(maitre()->getStatus()) {}
    ~Statut() { status->dispose(); }
    static void clearException(Statut* statut) {
        statut->BaseStatusWrapper<Statut>::clearException();
        if (statut->garde) statut->garde->attendre();
    }
    static void checkException(Statut* statut) {
        if (statut->garde) statut->garde->recevoir();
        if (statut->isDirty() && statut->hasData()) statut->echouer();
    }
    /// A call met no base at the other end.
    bool est_perdue() const { return perdue_ || (garde && garde->a_coupe()); }

    std::unique_ptr<Garde> garde = {};

private:
    [[noreturn]] void echouer();

    bool perdue_ = false;
};

}  // namespace firebird_api
