/*
 * Shows a PDF through the web engine of the desktop and prints it with a command of the system.
 * creer_vue either gives a widget or throws, and the constructor turns the exception into a
 * message inside the window. Printing starts from the file alone, so it works without a view.
 */
#include "ui/outils/apercu_web_dialog.h"

#include "base/bibliotheque.h"
#include "base/fichiers.h"
#include "base/processus.h"
#include "utils/langues.h"

#include <wx/filename.h>
#include <wx/filesys.h>

#ifdef __WXGTK__
#include <gtk/gtk.h>
#include <wx/nativewin.h>
#elif defined(__WXOSX__)
#include <wx/webview.h>
#endif
#ifdef _WIN32
#include <windows.h>

#include <shellapi.h>
#endif

/// Throws when the desktop has no web engine.
static wxWindow* creer_vue([[maybe_unused]] wxWindow* parent, [[maybe_unused]] const wxString& adresse) {
#ifdef __WXGTK__
    // Loaded here alone: linked to the program, the engine would slow down every start.
    GtkWidget* (*creer)() = nullptr;
    // The pointers carry the signatures of the WebKit functions, since no header declares them
    // here.
    void (*ouvrir)(GtkWidget*, const char*) = nullptr;
    const Bibliotheque webkit("libwebkit2gtk-4.1.so.0");
    webkit.trouver(creer, "webkit_web_view_new");
    webkit.trouver(ouvrir, "webkit_web_view_load_uri");
    GtkWidget* vue = creer();
    ouvrir(vue, adresse.utf8_str());
    return new wxNativeWindow(parent, wxID_ANY, vue);
#elif defined(__WXOSX__)
    // New gives null when no engine can be made; throwing brings this case to the same message as
    // the others.
    wxWebView* vue = wxWebView::New(parent, wxID_ANY, adresse);
    if (!vue) throw std::runtime_error("wxWebView");
    return vue;
#else
    throw std::runtime_error("pdfium.dll");  // the web engine of Windows shows no PDF
#endif
}

ApercuWebDialog::ApercuWebDialog(wxWindow* parent, const std::filesystem::path& pdf, std::string_view titre)
    : FenetrePdf(parent, pdf, titre) {
    wxWindow* vue = nullptr;
    try {
        // The engine loads an address, not a path, hence the conversion to a file URL.
        vue = creer_vue(this, wxFileSystem::FileNameToURL(wxFileName(en_wx(fichiers::en_texte(pdf)))));
    } catch (const std::exception& e) {
        auto* panneau = new ui::Panel(this);
        auto* sizer = new wxBoxSizer(wxVERTICAL);
        auto* message = new ui::StaticText(panneau, tr("Impossible d'afficher le PDF :\n{exc}", {{"exc", e.what()}}));
        sizer->Add(message, 0, wxALL, FromDIP(20));
        panneau->SetSizer(sizer);
        vue = panneau;
    }
    // No bar of our own goes above the view.
    disposer(nullptr, vue);
}

void ApercuWebDialog::imprimer() {
#ifdef _WIN32
    // ShellExecuteW reports success with a value above 32; a result of 2 becomes the text
    // "ShellExecute 2".
    const auto code = reinterpret_cast<INT_PTR>(ShellExecuteW(GetHWND(), L"print", pdf().c_str(), nullptr, nullptr, SW_HIDE));
    const std::string erreur = code > 32 ? "" : "ShellExecute " + std::to_string(code);
#else
#ifdef __APPLE__
    constexpr const char* COMMANDE = "lpr";
#else
    constexpr const char* COMMANDE = "lp";
#endif
    const wxBusyCursor sablier;
    const auto resultat = processus::executer({COMMANDE, fichiers::en_texte(pdf())});
    // An empty text means success. A failed command is reported by its output, or by its own name
    // when it said nothing, so that a failure is never mistaken for success.
    const std::string erreur = resultat.reussi() ? "" : resultat.sortie.empty() ? COMMANDE : resultat.sortie;
#endif
    if (!erreur.empty())
        ui::messageBox(tr("Erreur lors de l'impression :\n{exc}", {{"exc", erreur}}), "Impression", wxOK | wxICON_ERROR, this);
}
