// What a shop does with its articles: a page of the list, the sheet of one, a photo from a phone. On a real display.

#include "base/fichiers.h"
#include "donnees/grande_base.h"
#include "fenetres.h"
#include "images/photos.h"
#include "migrations/schema.h"
#include "modules/modeles.h"
#include "services/droits/rbac.h"
#include "ui/articles/article_dialog.h"
#include "ui/navigation/ecrans.h"
#include "ui/outils/application.h"
#include "ui/outils/ecran.h"

#include <wx/evtloop.h>
#include <wx/image.h>
#include <wx/mstream.h>

namespace {

/// 12 megapixels, lying on their side.
std::string photo_de_telephone() {
    // The false leaves the pixel memory unset, which is fine because the loop writes each of its
    // 36,000,000 bytes.
    wxImage image(4000, 3000, false);
    // A fixed seed gives the same photo in every run, so figures can be compared.
    std::uint32_t hasard = 1;
    for (std::size_t i = 0; i < 4000u * 3000 * 3; ++i) {
        // Unsigned 32-bit arithmetic wraps around, and the generator relies on it.
        hasard = hasard * 1664525 + 1013904223;
        // The band goes from 0 to 199 and the top five bits add noise from 0 to 31, so the sum is
        // at most 230 and fits a byte. Without noise the picture would compress far better than a
        // real photo.
        image.GetData()[i] = static_cast<unsigned char>((i / 9000 % 200) + (hasard >> 27));
    }
    wxMemoryOutputStream flux;
    image.SaveFile(flux, wxBITMAP_TYPE_JPEG);
    std::string octets(flux.GetSize(), '\0');
    flux.CopyTo(octets.data(), octets.size());
    // The block goes in right after the two bytes that open a JPEG. Its length is given because it
    // contains zero bytes, and the literal is cut before "Exif" because the E would be read as
    // part of the hexadecimal escape.
    return octets.insert(2, std::string("\xFF\xE1\0\x22"
                                        "Exif\0\0MM\0\x2A\0\0\0\x08\0\x01\x01\x12\0\x03\0\0\0\x01\0\x06\0\0\0\0\0\0",
                                        36));
}

void mesurer_photo() {
    const fichiers::DossierTemporaire dossier("vnl_mesure_");
    fichiers::ecrire(dossier / "photo.jpg", photo_de_telephone());
    // Both steps count: the lighter file is written, then read back from disk to make the
    // thumbnail.
    figure("photo", duree([&] {
                        const auto fichier = photos::alleger(dossier / "photo.jpg", dossier / "legere");
                        garder(photos::miniature(fichiers::lire(fichier).value()));
                    }) * 1000,
           "ms");
}

void mesurer_liste(DatabaseWorker& db) {
    auto* cadre = new ui::Frame(nullptr, "Mesures");
    cadre->SetClientSize(1600, 900);
    cadre->Show();
    // Lets the window appear before anything is timed.
    wxTheApp->Yield();
    auto* liste = dynamic_cast<BaseCrudPanel*>(ecrans::creer("stock", "", cadre, db));
    liste->SetSize(cadre->GetClientSize());
    geste("liste", cadre, [&] { liste->recharger(); });
    // The list is a child of the frame and goes with it. A top-level window is deleted later, from
    // the event loop, hence the Yield that follows.
    cadre->Destroy();
    wxTheApp->Yield();
}

void mesurer_fiche(DatabaseWorker& db) {
    // Comes before the first dialog is shown, since nothing below closes them.
    fermer_une_fois_dessinees();
    std::int64_t i = 0;
    // Each pass opens another article, with an id from 1 to 50,000: 7920 first, then 15839. As
    // 7919 shares no factor with 50,000, no id comes back before 50,000 passes.
    figure("fiche", duree([&] { ArticleDialog(nullptr, db, 1 + ++i * 7919 % 50'000).montrer(); }) * 1000, "ms");
    figure("fiche_nouvelle", duree([&] { ArticleDialog(nullptr, db).montrer(); }) * 1000, "ms");
}

}  // namespace

int main(int argc, char** argv) {
    wxApp::SetInstance(new ui::Application);
    if (!wxEntryStart(argc, argv) || !wxTheApp->CallOnInit()) return 1;
    mesurer_photo();
    DatabaseWorker db(Moteur::SQLITE, {{"database", fichiers::en_texte(grande_base::chemin())}});
    appliquer_schema(db);
    rbac().login(db, modeles::par_code(db, UTILISATEURS, "admin")->valeurs());
    mesurer_fiche(db);
    wxGUIEventLoop boucle;
    // wxTheApp->Yield works through the active event loop, so one is made active before the list
    // is measured. It is declared after the loop and so lets go of it first.
    const wxEventLoopActivator active(&boucle);
    mesurer_liste(db);
    return 0;
}
