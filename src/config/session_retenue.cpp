/*
 * Remembers one login in the preferences file and its password in the credential store, under a
 * key made of login and company; a file that can't be read counts as no login.
 */
#include "config/session_retenue.h"

#include "base/ini.h"
#include "config/trousseau.h"
#include "config/user_prefs.h"
#include "utils/journal.h"

static std::string cle(const std::string& login, const std::string& base) {
    return "SESSION|" + login + "|" + base;
}

static std::string login_retenu() {
    return sans_echec("config.session_retenue", std::string(),
                      [] { return FichierIni::lire(fichier_preferences()).texte("session", "remembered_login"); });
}

SessionRetenue lire_session_retenue(const std::string& base) {
    SessionRetenue session{.login = login_retenu()};
    if (session.login.empty()) return session;
    session.mot_de_passe = trousseau::lire(cle(session.login, base));
    return session;
}

void retenir_session(const std::string& base, const SessionRetenue& session) {
    // Read before the file changes: the key to erase is made from the former login, which the next
    // step overwrites.
    const std::string avant = login_retenu();
    if (!avant.empty() && avant != session.login) trousseau::retenir(cle(avant, base), "");
    FichierIni::modifier(fichier_preferences(),
                         [&](FichierIni& ini) { ini.mettre("session", "remembered_login", session.login); });
    // Without a login there is no key to write under; an empty password erases the entry.
    if (!session.login.empty()) trousseau::retenir(cle(session.login, base), session.mot_de_passe);
}
