#pragma once
// A mail server on the loopback, which refuses the password "faux" and the addresses that begin with "refus".

#include "aide/dossier.h"
#include "aide/processus_de_test.h"
#include "config/chemins.h"

#include <nlohmann/json.hpp>

class CourrielDeTest {
public:
    /// "aucune", "starttls" or "tls".
    explicit CourrielDeTest(const char* securite)
        : processus_({"/usr/bin/python3", resource_path("tests/aide/serveur_courriel.py").string(), dossier_.chemin().string(),
                      securite}),
          port(std::stoi(processus_.ligne())) {}

    /// Its certificates, "localhost" being its name.
    std::string autorite() const { return (dossier_ / "autorite.pem").string(); }
    /// The next message that it took.
    nlohmann::json recu() { return nlohmann::json::parse(processus_.ligne()); }

private:
    DossierDeTest dossier_;
    ProcessusDeTest processus_;

public:
    const int port;
};
