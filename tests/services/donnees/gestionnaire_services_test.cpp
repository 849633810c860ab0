/*
 * Checks the service managers for Windows, systemd and launchd by giving each a Systeme that
 * answers from memory. A test writes down the output of a command under its exact words, calls
 * lister, agir or lancer_script, then compares the services read, the outcome or the commands
 * launched. No process is started, so a manager can be tested away from its own platform, and a
 * command worded otherwise than expected shows up as one that wasn't found.
 */
#include "services/donnees/gestionnaire_services.h"

#include "aide/dossier.h"
#include "base/textes.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::HasSubstr;
using Acte = GestionnaireServices::Acte;

namespace {

/// A machine that answers each command with a text that is written down, and notes what it was asked to run.
struct Machine {
    // The key is the whole command joined by single spaces, so a changed option or order no longer
    // finds its answer.
    std::map<std::string, processus::Resultat> reponses;  // by the words of the command
    std::vector<std::string> lancees;
    // Returned for every elevated launch: first the error of the launch itself, then the exit code
    // of the program.
    Systeme::Elevation elevation;

    // The functions keep a pointer to this Machine, which must therefore stay in place as long as
    // the manager that uses them. With false, pkexec is the one program reported as missing.
    Systeme systeme(bool avec_pkexec = true) {
        return {.executer =
                    [this](const std::vector<std::string>& arguments, Systeme::Delai) {
                        lancees.push_back(joindre(arguments, " "));
                        const auto connue = reponses.find(lancees.back());
                        // 127 is the code a shell gives for a command that isn't found.
                        return connue == reponses.end() ? processus::Resultat{127, "", false} : connue->second;
                    },
                .possede = [avec_pkexec](const std::string& nom) { return avec_pkexec || nom != "pkexec"; },
                .elever =
                    [this](const std::vector<std::string>& arguments) {
                        lancees.push_back("runas " + processus::ligne_windows(arguments));
                        return elevation;
                    }};
    }
};

}  // namespace

TEST(GestionnaireServices, windows) {
    Machine machine;
    // Of the two services only the second is kept, recognised as Firebird although its short name,
    // FbInst, doesn't contain the word.
    machine.reponses["sc query type= service state= all"].sortie =
        "\r\nSERVICE_NAME: Spooler\r\nDISPLAY_NAME: Spouleur d'impression\r\n        STATE              : 4  RUNNING\r\n"
        "\r\nSERVICE_NAME: FbInst\r\nDISPLAY_NAME: Firebird Server - Compta\r\n        TYPE               : 10  "
        "WIN32_OWN_PROCESS\r\n"
        "        STATE              : 1  STOPPED\r\n";
    machine.reponses["sc qc FbInst"].sortie =
        "        BINARY_PATH_NAME   : \"C:\\Program Files\\Firebird\\firebird.exe\" -s Compta\r\n";
    const auto windows = gestionnaire_windows(machine.systeme());
    const auto services = windows->lister();
    ASSERT_EQ(services.size(), 1u);
    EXPECT_EQ(services[0].nom + "|" + services[0].etat, "FbInst|STOPPED");
    EXPECT_EQ(services[0].executable, "\"C:\\Program Files\\Firebird\\firebird.exe\" -s Compta");

    // Forgets the listing commands, so that the final comparison sees the elevated ones alone.
    machine.lancees.clear();
    EXPECT_TRUE(windows->agir(Acte::DEMARRER, "Firebird Server").reussie);
    // 1223 is the Windows error for an operation cancelled by the user. The script never ran, so
    // the outcome must carry no exit code.
    machine.elevation = {1223, 0};
    const IssueCommande annulee = windows->lancer_script("C:\\Users\\R&D\\Temp\\regler.cmd", true, {});
    EXPECT_THAT(annulee.message, HasSubstr("invite UAC annulée"));
    EXPECT_FALSE(annulee.code);
    machine.elevation = {0, 5};
    EXPECT_EQ(windows->lancer_script("x.cmd", true, {}).code, 5);
    // With /s, cmd removes the first and the last quote of the line. The doubled quotes leave one
    // pair around the path, without which the & in R&D would split the command.
    EXPECT_THAT(machine.lancees,
                ElementsAre("runas sc.exe start \"Firebird Server\"",
                            "runas cmd.exe /s /c \"\"C:\\Users\\R&D\\Temp\\regler.cmd\"\"", "runas cmd.exe /s /c \"\"x.cmd\"\""));
}

TEST(GestionnaireServices, linux) {
    Machine machine;
    // The loaded units come first, then the installed files. firebird4.0 is in both answers and
    // must be listed once; firebird3.0 is known only from the second.
    machine.reponses["systemctl list-units --all --type=service --plain --no-legend --no-pager *firebird*"].sortie =
        "firebird4.0.service loaded active running Firebird Database Server ( SuperServer )\n";
    machine.reponses["systemctl list-unit-files --type=service --no-legend --no-pager *firebird*"].sortie =
        "firebird3.0.service disabled enabled\nfirebird4.0.service enabled enabled\n";
    // The properties come back in another order than they were asked for, so they have to be read
    // by name. From ExecStart only the path is kept.
    machine.reponses["systemctl show firebird4.0.service --no-pager -p ActiveState -p Description -p ExecStart"].sortie =
        "ExecStart={ path=/usr/sbin/fbguard ; argv[]=/usr/sbin/fbguard -daemon }\nDescription=Firebird\nActiveState=active\n";
    machine.reponses["systemctl show firebird3.0.service --no-pager -p ActiveState -p Description -p ExecStart"].sortie =
        "ActiveState=inactive\n";
    const auto systemd = gestionnaire_systemd(machine.systeme());
    std::vector<std::string> services;
    for (const auto& s : systemd->lister()) services.push_back(s.nom + "|" + s.etat + "|" + s.executable);
    EXPECT_THAT(services, ElementsAre("firebird4.0.service|RUNNING|/usr/sbin/fbguard", "firebird3.0.service|STOPPED|"));

    // pkexec ends with 126 when the user dismisses the authorisation, whereas the 3 further down
    // is the script's own code and its output becomes the message.
    machine.reponses["pkexec systemctl stop firebird4.0.service"].code = 126;
    EXPECT_THAT(systemd->agir(Acte::ARRETER, "firebird4.0.service").message, HasSubstr("Élévation refusée ou annulée"));
    machine.reponses["pkexec sh /tmp/regler.sh"] = {3, "mkdir: refusé\n"};
    const IssueCommande script = systemd->lancer_script("/tmp/regler.sh", true, {});
    EXPECT_EQ(script.message, "mkdir: refusé");
    EXPECT_EQ(script.code, 3);
    // Without pkexec nothing can be elevated, so the message ends with the command to type by
    // hand.
    EXPECT_THAT(gestionnaire_systemd(machine.systeme(false))->agir(Acte::DEMARRER, "f.service").message,
                testing::EndsWith("\n  sudo systemctl start f.service"));
}

TEST(GestionnaireServices, macos) {
    const DossierDeTest dossier;
    const std::string plist = dossier.poser("L'usine/org.Firebird.server.plist", "").string();
    dossier.poser("L'usine/org.autre.plist", "");
    Machine machine;
    machine.reponses["launchctl print system/org.Firebird.server"].sortie =
        "system/org.Firebird.server = {\n\tstate = running\n}\n";
    // The first folder doesn't exist and must simply be passed over; in the second, the plist
    // without Firebird in its name is left out.
    const auto launchd = gestionnaire_launchd(machine.systeme(), {dossier / "absent", dossier / "L'usine"});
    const auto services = launchd->lister();
    ASSERT_EQ(services.size(), 1u);
    EXPECT_EQ(services[0].nom + "|" + services[0].etat + "|" + services[0].libelle, "org.Firebird.server|RUNNING|" + plist);

    machine.lancees.clear();
    launchd->agir(Acte::DEMARRER, "org.Firebird.server");
    launchd->lancer_script("/tmp/un \"nom\"/r.sh", true, {});
    // Two layers of quoting meet here. For the shell, an apostrophe closes the quotes, is escaped
    // and opens them again; for AppleScript, each backslash and double quote of that text is
    // escaped once more.
    EXPECT_THAT(machine.lancees,
                ElementsAre("osascript -e do shell script \"launchctl bootstrap system '" + remplacer(plist, "'", "'\\\\''") +
                                "'; launchctl kickstart 'system/org.Firebird.server'\" with administrator privileges",
                            "osascript -e do shell script \"sh '/tmp/un \\\"nom\\\"/r.sh'\" with administrator privileges"));
}
