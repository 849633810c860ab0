/*
 * Three windows stand here: one pairs a phone through a QR code, one turns counts sent by phones
 * into stock corrections, and one imports the records that a phone made. Each constructor builds
 * the controls, then calls the method that fills them (`nouveau_code`, `remplir`, `compter`),
 * which the handlers call again after a change. The services do the writing to the database. When
 * a write is refused, its reason is shown and the window stays open with its state. When it
 * succeeds, the window ends with `wxID_OK`.
 */
#include "ui/passerelle/fenetres_mobiles.h"

#include "base/bibliotheque.h"
#include "base/dates.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "config/chemins.h"
#include "passerelle/imports.h"
#include "services/droits/rbac.h"
#include "services/stock/inventaire_service.h"
#include "ui/outils/refus.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <qrencode.h>
#include <wx/dcmemory.h>
#include <wx/statbmp.h>

#include <cmath>

namespace {

using ui::C;

constexpr const char* ECARTE = "—";  // stands in the row of a count when another was kept
// Counted before scaling: both uses pass through `FromDIP`, so `dessiner_qr` receives real pixels.
constexpr int TAILLE_QR = 280;
constexpr int MARGE_QR = 4;  // modules of white around it, without which phones don't see it

/// Null without the library, which is loaded for the first phone: the address stands under the image.
std::shared_ptr<const QRcode> coder(const std::string& texte) {
    return sans_echec("ui.passerelle", std::shared_ptr<const QRcode>(), [&] {
        // Static, because the deleter of each returned code is a function inside this library,
        // which has to stay loaded for as long as a code lives. If its constructor throws, the
        // language leaves the static unset and the next call tries again.
        static const Bibliotheque bibliotheque(chemins::bibliotheque(Bibliotheque::fichier("qrencode", "4").c_str()));
        decltype(&QRcode_encodeString8bit) encoder = nullptr;
        decltype(&QRcode_free) liberer = nullptr;
        bibliotheque.trouver(encoder, "QRcode_encodeString8bit");
        bibliotheque.trouver(liberer, "QRcode_free");
        // Version 0 lets qrencode take the smallest symbol that holds the text. If encoding fails,
        // the null it returns gives a pointer that tests as null, so `dessiner_qr` treats it just
        // like a missing library. The memory belongs to qrencode and goes back through its own
        // `QRcode_free`.
        return std::shared_ptr<const QRcode>(encoder(texte.c_str(), 0, QR_ECLEVEL_M), liberer);
    });
}

// Gives a white square of the asked size whatever happens, so the layout keeps its place when
// there is no code to draw.
wxBitmap dessiner_qr(const std::string& texte, int taille) {
    wxBitmap image(taille, taille);
    wxMemoryDC dc(image);
    dc.SetBackground(*wxWHITE_BRUSH);
    dc.Clear();
    const auto qr = coder(texte);
    if (!qr) return image;
    // Modules take a whole number of pixels so that all are equally large, and what the division
    // leaves over widens the border. With 280 pixels and a code of 29 modules: 280 / (29 + 8) = 7
    // pixels a module, and a border of (280 - 203) / 2 = 38, more than the 28 that four modules
    // need. The minimum of 1 keeps a very dense code from vanishing.
    const int module = std::max(1, taille / (qr->width + 2 * MARGE_QR)), bord = (taille - module * qr->width) / 2;
    dc.SetPen(*wxTRANSPARENT_PEN);
    dc.SetBrush(*wxBLACK_BRUSH);
    // `data` holds one byte per module, row after row, and only its lowest bit says black; the
    // others describe the kind of module. In the example above, x = 2 and y = 1 read byte 31 and
    // draw at pixel (52, 45).
    for (int y = 0; y < qr->width; ++y)
        for (int x = 0; x < qr->width; ++x)
            if (qr->data[y * qr->width + x] & 1) dc.DrawRectangle(bord + x * module, bord + y * module, module, module);
    return image;
}

/// A sentence that went through `tr`, on several lines.
ui::StaticText* paragraphe(wxWindow* parent, const std::string& texte, const wxColour& couleur, int largeur) {
    // `Wrap` breaks the text that the control holds at that moment, so it has to come after
    // `SetLabelText`.
    auto* zone = new ui::StaticText(parent, "", ui::font(10), couleur);
    zone->SetLabelText(texte);
    zone->Wrap(ui::a_l_echelle(parent, largeur));
    return zone;
}

// Rounds to three decimals. A tiny negative such as -0.0004 may come out as "-0", which is shown
// as "0". The point becomes a comma last, after `milliers` has worked on the number.
std::string quantite(double q) {
    std::string texte = nombre_en_texte(arrondi(q, 3));
    return texte == "-0" ? "0" : remplacer(milliers(texte), ".", ",");
}

std::string ou_tiret(const std::string& texte) {
    return texte.empty() ? "—" : texte;
}

}  // namespace

// A new phone ----------------------------------------------------------------------------------------------------------

AppairageDialog::AppairageDialog(wxWindow* parent, DatabaseWorker& db, const Passerelle& passerelle)
    : Dialog(parent, "Ajouter un téléphone", wxDEFAULT_DIALOG_STYLE),
      db_(db),
      passerelle_(passerelle) {
    auto* corps = new ui::Panel(this);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    mode_ = new ui::Choice(corps, {"Réseau local", "À distance"});
    // Set before `nouveau_code` runs below, since that reads the selection to know which kind of
    // pairing to prepare.
    mode_->SetSelection(0);
    // A pairing is prepared for one mode, so changing the mode asks for another code instead of
    // relabelling the one shown.
    mode_->Bind(wxEVT_CHOICE, [this](wxCommandEvent&) { nouveau_code(); });
    rangee->Add(new ui::StaticText(corps, "Connexion prévue"), 0, wxALIGN_CENTER_VERTICAL | wxRIGHT, FromDIP(ui::ECART));
    rangee->Add(mode_);
    image_ = new wxStaticBitmap(corps, wxID_ANY, wxBitmap(FromDIP(wxSize(TAILLE_QR, TAILLE_QR))));
    code_ = new ui::StaticText(corps, "", ui::black(16));
    consigne_ = new ui::StaticText(corps, "", ui::font(9.5), C::TEXT2, wxALIGN_CENTRE_HORIZONTAL);
    pile->Add(rangee, 0, wxALIGN_CENTER_HORIZONTAL);
    pile->Add(image_, 0, wxALIGN_CENTER_HORIZONTAL | wxTOP | wxBOTTOM, FromDIP(ui::ECART));
    pile->Add(code_, 0, wxALIGN_CENTER_HORIZONTAL);
    pile->Add(consigne_, 0, wxALIGN_CENTER_HORIZONTAL | wxTOP, FromDIP(ui::ECART));
    corps->SetSizer(pile);
    // The window is not on screen yet, so this call skips the `Layout` and `Fit` at the end of the
    // method.
    nouveau_code();
    composer(nullptr, corps, {new ui::Button(this, "Fermer", {.id = wxID_CANCEL})},
             new ui::Button(this, "Nouveau code", [this] { nouveau_code(); }));
    guet_.SetOwner(this);
    Bind(wxEVT_TIMER, [this](wxTimerEvent&) { guetter(); });
    // One look every two seconds, started last so that the first one finds the id of the pairing
    // already stored.
    guet_.Start(2000);
}

// Prepares a pairing, then shows it as an image, a code and instructions. On a refusal it returns
// before touching any member, so the code shown before and its id stay together and are still
// watched.
void AppairageDialog::nouveau_code() {
    appareils::Appairage appairage;
    try {
        // Only row 1 is remote; any other selection, including none, gives a local pairing.
        appairage = appareils::preparer(db_, mode_->GetSelection() == 1 ? appareils::DISTANT : appareils::LAN);
    } catch (const std::exception& e) {
        ui::messageBox(refus::raison(e), "Ajouter un téléphone", wxOK | wxICON_WARNING, this);
        return;
    }
    // `guetter` looks up this id alone, so from here on the window waits for the pairing just
    // prepared and forgets the one before.
    appareil_id_ = appairage.appareil_id;
    // 15 looks of two seconds: the explanation comes after about 30 seconds, and each new code
    // starts the wait again.
    avant_d_expliquer_ = 15;
    image_->SetBitmap(dessiner_qr(passerelle_.contenu_qr(appairage), FromDIP(TAILLE_QR)));
    code_->SetLabelText(appairage.code);
    const std::string dehors =
        mode_->GetSelection() == 1
            ? "\n\n" + tr("Scannez le code au magasin. Pour travailler dehors, la box du magasin doit renvoyer le port {port}\n"
                          "vers ce poste, et l'utilisateur avoir le droit « Mobile — connexion à distance ».",
                          {{"port", passerelle_.port()}})
            : "";
    // Replaces the whole text, and with it any explanation added for the former code. The hour is
    // cut out by position: "YYYY-MM-DD 09:35:00" gives "09:35". `expire_le` must have at least 11
    // characters, or `substr` throws.
    consigne_->SetLabelText(tr("Dans Vernalis Mobile : Se connecter au bureau ▸ Scanner.") + "\n" +
                            tr("Ou saisissez l'adresse {adresse} et ce code.", {{"adresse", passerelle_.adresse()}}) + "\n" +
                            tr("Code valable jusqu'à {heure}, une seule fois.", {{"heure", appairage.expire_le.substr(11, 5)}}) +
                            dehors);
    // The remote mode adds lines to the instructions, so a window already on screen has to be
    // measured again when the mode changes.
    if (IsShown()) {
        Layout();
        Fit();
    }
}

/// Who waits in vain learns why.
void AppairageDialog::expliquer() {
    // Added to the text read back from the control, so the address and the hour of expiry stay in
    // view.
    consigne_->SetLabelText(
        en_utf8(consigne_->GetLabelText()) + "\n\n" +
        tr("Le téléphone ne se connecte pas ? Il doit être sur le même réseau que ce poste,\net le pare-feu de "
           "ce poste laisser entrer Vernalis, port {port}.",
           {{"port", passerelle_.port()}}));
    Layout();
    Fit();
}

// Counts down before reading the database, so the explanation comes even when the reads fail. The
// counter then goes below zero, which is why `expliquer` runs only once for each code.
void AppairageDialog::guetter() {
    if (--avant_d_expliquer_ == 0) expliquer();
    std::optional<Row> appareil;
    try {
        appareil = db_.fetch_one("SELECT statut, nom FROM api_appareils WHERE id = ?", {appareil_id_});
    } catch (const std::exception&) {
        return;  // it will be read in two seconds
    }
    // A missing row or any other status means that no phone has finished pairing, and the timer
    // goes on.
    if (!appareil || appareil->texte("statut") != appareils::ACTIF) return;
    // Stopped before the message, which runs its own event loop: further ticks would find the same
    // active phone and open the message again on top.
    guet_.Stop();
    ui::messageBox(tr("Téléphone appairé : {nom}.", {{"nom", ou_tiret(appareil->texte("nom"))}}), "Ajouter un téléphone",
                   wxOK | wxICON_INFORMATION, this);
    EndModal(wxID_OK);
}

// Counts ---------------------------------------------------------------------------------------------------------------

ValidationComptagesDialog::ValidationComptagesDialog(wxWindow* parent, DatabaseWorker& db, std::set<std::int64_t> comptages,
                                                     comptages_service::Apercu apercu)
    : Dialog(parent, "Valider le comptage"),
      db_(db),
      comptages_(std::move(comptages)),
      apercu_(std::move(apercu)) {
    auto* corps = new ui::Panel(this);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(
        paragraphe(corps,
                   tr("L'écart est mesuré contre le stock à l'heure du comptage, puis appliqué au stock actuel : ce qui a été "
                      "vendu ou reçu depuis est conservé. Le coût moyen ne change pas."),
                   C::TEXT2, 920),
        0, wxBOTTOM, FromDIP(ui::ECART));
    liste_ = new TbListCtrl(corps);
    liste_->SetMinSize(FromDIP(wxSize(920, 250)));
    const auto DROITE = Alignement::DROITE;
    // `remplir` must give its nine cells in this order. Columns are numbered from 0, so the 8 in
    // `color_column` below is "Après validation".
    liste_->populate({{"Article", 95},
                      {"Désignation", 190},
                      {"Compté par", 95},
                      {"Compté le", 95},
                      {"Compté", 70, DROITE},
                      {"Stock à l'heure", 110, DROITE},
                      {"Écart", 70, DROITE},
                      {"Stock actuel", 95, DROITE},
                      {"Après validation", 115, DROITE}},
                     {});
    liste_->set_stretch_columns({1});
    // The colour is chosen from the text of the cell alone, so it is `ECARTE` itself that marks a
    // line set aside.
    liste_->color_column(8, [](const std::string& apres) -> wxColour { return apres == ECARTE ? C::TEXT2 : C::TEXT; });
    liste_->Bind(wxEVT_LIST_ITEM_ACTIVATED, [this](wxListEvent&) { choisir(liste_->get_selected_row()); });
    pile->Add(liste_, 1, wxEXPAND);

    // Built once, since the preview is constant for the life of the window; only the rows, the
    // summary and the button follow the choices.
    std::vector<std::string> remarques;
    if (!apercu_.doublons.empty())
        remarques.push_back(
            tr("{n} article(s) compté(s) plusieurs fois : double-cliquez sur la ligne à retenir (les quantités ne "
               "s'additionnent pas).",
               {{"n", apercu_.doublons.size()}}));
    for (const auto& [article, motif] : apercu_.ecartes)
        remarques.push_back(tr("Ignoré — {a} : {m}", {{"a", article}, {"m", motif}}));
    remarques.insert(remarques.end(), apercu_.alertes.begin(), apercu_.alertes.end());
    if (!remarques.empty())
        pile->Add(paragraphe(corps, joindre(remarques, "\n"), C::WARNING_TEXT, 920), 0, wxTOP, FromDIP(ui::ECART));
    resume_ = new ui::StaticText(corps, "", ui::bold(10));
    pile->Add(resume_, 0, wxTOP, FromDIP(ui::ECART));
    corps->SetSizer(pile);
    valider_ = new ui::Button(this, "Valider", {.action = [this] { valider(); }, .habit = ui::Habit::PRIMAIRE});
    composer(new ui::Entete(this, tr("Comptage reçu — dépôt {d}", {{"d", apercu_.depot_code}})), corps,
             {new ui::Button(this, "Annuler", {.id = wxID_CANCEL}), valider_});
    // Writes to `liste_`, `resume_` and `valider_`, so all three must exist by now.
    remplir();
    SetSize(FromDIP(wxSize(980, 600)));
}

bool ValidationComptagesDialog::est_retenue(const comptages_service::Ligne& ligne) const {
    const auto choisie = choix_.find(ligne.article_code);
    return !ligne.doublon || (choisie != choix_.end() && choisie->second == ligne.ligne_id);
}

// Rebuilds everything that depends on the choices. Rows follow the order of `apercu_.lignes`,
// without sorting or skipping, because `choisir` uses the row number as an index into it.
void ValidationComptagesDialog::remplir() {
    std::vector<TbListCtrl::Ligne> lignes;
    std::int64_t a_corriger = 0;
    for (const auto& l : apercu_.lignes) {
        const bool retenue = est_retenue(l);
        // A duplicate that isn't kept shows a dash once another line was chosen for its article,
        // and a blank while the choice is still open.
        const std::string sinon = choix_.contains(l.article_code) ? ECARTE : "";
        // Adds 1 or 0: only a kept line whose difference exceeds the tolerance, up or down, counts
        // as a correction.
        a_corriger += retenue && std::abs(l.ecart()) > inventaire_service::EPS;
        lignes.push_back({l.article_code, l.designation, ou_tiret(l.login), ou_tiret(fmt_moment(l.compte_le)),
                          quantite(l.quantite_comptee), quantite(l.stock_theorique()), retenue ? quantite(l.ecart()) : sinon,
                          quantite(l.stock_actuel), retenue ? quantite(l.stock_apres()) : sinon});
    }
    liste_->repopulate_rows(std::move(lignes));
    // One duplicated article without a choice is enough to keep the button off, so `valider` sends
    // a choice for each of them.
    std::vector<std::string> a_choisir;
    for (const auto& [article, ids] : apercu_.doublons)
        if (!choix_.contains(article)) a_choisir.push_back(article);
    resume_->SetLabelText(a_choisir.empty() ? tr("{n} article(s) à corriger.", {{"n", a_corriger}})
                                            : tr("À choisir : {codes}", {{"codes", joindre(a_choisir, ", ")}}));
    valider_->Enable(a_choisir.empty());
}

// A negative row means that nothing is selected. Lines without a duplicate are ignored, as there
// is nothing to choose.
void ValidationComptagesDialog::choisir(int ligne) {
    if (ligne < 0) return;
    const auto& choisie = apercu_.lignes[static_cast<std::size_t>(ligne)];
    if (!choisie.doublon) return;
    // Overwrites an earlier choice for the article, so the user can change their mind until
    // validating.
    choix_[choisie.article_code] = choisie.ligne_id;
    remplir();
    // `remplir` has just replaced the rows, so the selection is set again on the line that was
    // chosen.
    liste_->set_selected_row(ligne);
}

void ValidationComptagesDialog::valider() {
    comptages_service::Validation fait;
    try {
        // Lives only inside the `try`, so the normal cursor is back before either message opens.
        const wxBusyCursor attente;
        fait = comptages_service::valider_comptages(db_, comptages_, choix_, rbac().user().texte("employe_code"));
    } catch (const std::exception& e) {
        ui::messageBox(refus::raison(e), "Valider le comptage", wxOK | wxICON_WARNING, this);
        return;
    }
    // Zero movements is a success too: the counts matched the stock, and no inventory number is
    // shown.
    ui::messageBox(fait.mouvements
                       ? tr("Inventaire {numero} : {n} article(s) corrigé(s).", {{"numero", fait.numero}, {"n", fait.mouvements}})
                       : tr("Aucun écart : le stock n'a pas changé."),
                   "Valider le comptage", wxOK | wxICON_INFORMATION, this);
    EndModal(wxID_OK);
}

// Records --------------------------------------------------------------------------------------------------------------

static std::string nom_section(std::string_view section) {
    // Whatever isn't one of the first three is named as a supplier, so a section added to
    // `imports::SECTIONS` needs its own case here.
    return section == "familles"   ? tr("Famille")
           : section == "articles" ? tr("Article")
           : section == "clients"  ? tr("Client")
                                   : tr("Fournisseur");
}

ImportFichesDialog::ImportFichesDialog(wxWindow* parent, DatabaseWorker& db, std::int64_t lot)
    : Dialog(parent, "Fiches du téléphone"),
      db_(db),
      lot_(lot) {
    auto* corps = new ui::Panel(this);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(
        paragraphe(corps,
                   tr("Une fiche de même nom (ou, pour un article, de même code-barres) déjà au bureau est laissée telle quelle. "
                      "Les familles suivent le choix fait sur le téléphone : même famille, fusion, ou création sous le code "
                      "proposé. Décochez les fiches à ne pas importer : elles seront rejetées."),
                   C::TEXT2, 700),
        0, wxBOTTOM, FromDIP(ui::ECART));
    liste_ = new ListeACocher(corps, [this](int) { compter(); });
    liste_->SetMinSize(FromDIP(wxSize(700, 220)));
    liste_->populate({{"Fiche", 130}, {"Nom", 310}, {"À l'import", 260}}, {});
    liste_->set_stretch_columns({1});
    std::vector<TbListCtrl::Ligne> lignes;
    std::map<std::string, std::size_t> rangs;
    // Not caught here: if the preview throws, the exception leaves the constructor and the caller
    // has to handle it.
    for (const auto& prevue : imports::apercu(db, lot)) {
        lignes.push_back({nom_section(prevue.section), ou_tiret(prevue.nom), prevue.action});
        // The rank starts at 0 in each section and follows the order of the preview: two families
        // then an article get 0, 1, 0. `importer` names the records by it. Entry i also belongs to
        // row i of the list, so both must be filled together.
        rangees_.push_back({prevue.section, rangs[prevue.section]++});
    }
    liste_->remplir(std::move(lignes), std::vector<bool>(rangees_.size(), true));
    pile->Add(liste_, 1, wxEXPAND);
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    // `cochee` is captured by value, as the loop is long over when a button is pressed.
    for (const bool cochee : {true, false})
        rangee->Add(new ui::Button(corps, cochee ? "Tout cocher" : "Tout décocher", [this, cochee] { cocher_tout(cochee); }), 0,
                    wxRIGHT, FromDIP(ui::ECART));
    compte_ = new ui::StaticText(corps, "", ui::font(10), C::TEXT2);
    rangee->Add(compte_, 1, wxALIGN_CENTER_VERTICAL);
    pile->Add(rangee, 0, wxEXPAND | wxTOP, FromDIP(ui::ECART));
    corps->SetSizer(pile);
    importer_ = new ui::Button(this, "Importer", {.action = [this] { importer(); }, .habit = ui::Habit::PRIMAIRE});
    composer(nullptr, corps, {new ui::Button(this, "Fermer", {.id = wxID_CANCEL}), importer_});
    // Comes after `importer_` and `compte_` are made, because it writes to both.
    compter();
    SetSize(FromDIP(wxSize(760, 560)));
}

void ImportFichesDialog::cocher_tout(bool cochee) {
    for (std::size_t i = 0; i < rangees_.size(); ++i) liste_->cocher(static_cast<int>(i), cochee);
    liste_->Refresh();
    compter();
}

void ImportFichesDialog::compter() {
    std::size_t cochees = 0;
    for (std::size_t i = 0; i < rangees_.size(); ++i) cochees += liste_->est_cochee(static_cast<int>(i));
    compte_->SetLabelText(tr("{c} fiche(s) à importer sur {t}", {{"c", cochees}, {"t", rangees_.size()}}));
    // With nothing ticked the button is off, so a lot can't be rejected whole by way of an import.
    importer_->Enable(cochees > 0);
}

// Turns the ticks into sets of ranks by section. Unticked rows are only counted here, for the
// question; the service gets no list of them.
void ImportFichesDialog::importer() {
    imports::Choix choix;
    std::size_t rejetees = 0;
    for (std::size_t i = 0; i < rangees_.size(); ++i)
        if (liste_->est_cochee(static_cast<int>(i)))
            choix[rangees_[i].section].insert(rangees_[i].rang);
        else
            ++rejetees;
    // Asked only when something would be rejected. Any answer but yes returns before the database
    // is touched.
    if (rejetees && ui::messageBox(tr("{n} fiche(s) non cochée(s) seront rejetées. Continuer ?", {{"n", rejetees}}),
                                   "Fiches du téléphone", wxYES_NO | wxICON_QUESTION, this) != wxYES)
        return;
    std::vector<std::string> resume;
    try {
        const wxBusyCursor attente;
        const auto bilans = imports::importer(db_, lot_, choix);
        // `at` throws when a section is absent, so `imports::importer` has to return an entry for
        // each of `SECTIONS`, even an empty one.
        for (const char* section : imports::SECTIONS) {
            const imports::Bilan& b = bilans.at(section);
            // A section without a single record gets no line; when that is true of all, the final
            // message says that there was nothing to import.
            if (b.crees.empty() && b.passes.empty() && b.refuses.empty() && b.rejetes.empty()) continue;
            resume.push_back(
                tr("{fiche} : {c} créé(s), {p} déjà là, {r} refusé(s), {j} rejeté(s)", {{"fiche", nom_section(section)},
                                                                                        {"c", b.crees.size()},
                                                                                        {"p", b.passes.size()},
                                                                                        {"r", b.refuses.size()},
                                                                                        {"j", b.rejetes.size()}}));
            // Refused records are listed under the line of their section, each with its reason.
            for (const auto& [nom, motif] : b.refuses) resume.push_back("   • " + tr_valeur(nom, motif));
        }
    } catch (const std::exception& e) {
        ui::messageBox(tr("Import impossible :\n{e}", {{"e", refus::raison(e)}}), "Fiches du téléphone", wxOK | wxICON_WARNING,
                       this);
        return;
    }
    ui::messageBox(resume.empty() ? tr("Rien à importer.") : joindre(resume, "\n"), "Fiches importées", wxOK | wxICON_INFORMATION,
                   this);
    EndModal(wxID_OK);
}
