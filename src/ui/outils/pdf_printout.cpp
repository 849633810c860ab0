#include "ui/outils/pdf_printout.h"

#include "ui/outils/messages.h"
#include "ui/outils/textes_wx.h"
#include "utils/journal.h"

#include <wx/dc.h>
#include <wx/image.h>
#ifdef __WXGTK__
#include <gtk/gtk.h>
#endif
#include <cmath>
#include <optional>

static const Journal LOG("ui.outils.pdf_printout");
/// What a page is rendered at: finer printers enlarge it.
static constexpr int DPI_IMPRESSION_MAX = 300;

#ifdef __WXGTK__
/// The toolkit announces as many pages as were chosen, and GTK looks for the chosen ones among these: of pages 5 and 6
/// it would print none. While this lives, all pages are announced after the toolkit has spoken.
class ToutesLesPages {
public:
    explicit ToutesLesPages(int nombre) : nombre_(nombre) {
        g_type_class_unref(g_type_class_ref(GTK_TYPE_PRINT_OPERATION));  // its signals exist from then on
        signal_ = g_signal_lookup("begin-print", GTK_TYPE_PRINT_OPERATION);
        crochet_ = g_signal_add_emission_hook(signal_, 0, au_debut, this, nullptr);
    }
    ~ToutesLesPages() { g_signal_remove_emission_hook(signal_, crochet_); }

private:
    static gboolean au_debut(GSignalInvocationHint*, guint, const GValue* parametres, void* moi) {
        g_signal_connect(g_value_get_object(parametres), "paginate", G_CALLBACK(annoncer), moi);
        return true;
    }
    static gboolean annoncer(GtkPrintOperation* operation, GtkPrintContext*, const ToutesLesPages* moi) {
        gtk_print_operation_set_n_pages(operation, moi->nombre_);
        return true;
    }

    int nombre_;
    unsigned signal_;
    unsigned long crochet_;
};

/// The desktop's print box offers a preview, for which it closes and looks for a program of its own. The pages are on
/// screen already: while this lives, the box comes without that button.
class SansApercu {
public:
    SansApercu()
        : signal_(g_signal_lookup("show", GTK_TYPE_WIDGET)),
          crochet_(g_signal_add_emission_hook(signal_, 0, au_montrer, nullptr, nullptr)) {}
    ~SansApercu() { g_signal_remove_emission_hook(signal_, crochet_); }

private:
    static gboolean au_montrer(GSignalInvocationHint*, guint, const GValue* parametres, void*) {
        GObject* boite = static_cast<GObject*>(g_value_get_object(parametres));
        if (std::string_view(G_OBJECT_TYPE_NAME(boite)) != "GtkPrintUnixDialog") return true;
        if (GtkWidget* apercu = gtk_dialog_get_widget_for_response(GTK_DIALOG(boite), GTK_RESPONSE_APPLY)) {
            // Each printer that is chosen would bring it back.
            g_signal_connect(apercu, "show", G_CALLBACK(gtk_widget_hide), nullptr);
            gtk_widget_hide(apercu);
        }
        return true;
    }

    unsigned signal_;
    unsigned long crochet_;
};
#else
struct ToutesLesPages {
    explicit ToutesLesPages(int) {}
};
struct SansApercu {};
#endif

bool PdfPrintout::imprimer(wxWindow* parent, const DocumentPdf& document, const std::string& titre) {
    // Every print begins with the printer, paper and options of the last one.
    static wxPrintData reglages = [] {
        wxPrintData premiers;
        premiers.SetPaperId(wxPAPER_A4);
        return premiers;
    }();
    if (document.nb_pages() == 0) return false;
    const auto& page = document.pages().front();
    reglages.SetOrientation(page.largeur > page.hauteur ? wxLANDSCAPE : wxPORTRAIT);

    wxPrintDialogData choix(reglages);
    choix.SetMinPage(1);
    choix.SetMaxPage(document.nb_pages());
    choix.SetFromPage(1);
    choix.SetToPage(document.nb_pages());
    choix.EnablePageNumbers(document.nb_pages() > 1);
    wxPrinter imprimante(&choix);
    PdfPrintout travail(document, titre);
    const ToutesLesPages annonce(document.nb_pages());
    const SansApercu boite;
    if (imprimante.Print(parent, &travail, true)) {
        reglages = imprimante.GetPrintDialogData().GetPrintData();
        action("Impression : %s", {titre});
        return true;
    }
    if (wxPrinter::GetLastError() == wxPRINTER_ERROR) {
        action("Impression échouée : %s", {titre}, {.echec = true});
        ui::messageBox("L'impression a échoué. Vérifiez l'imprimante.", "Impression", wxOK | wxICON_ERROR, parent);
    }
    return false;
}

PdfPrintout::PdfPrintout(const DocumentPdf& document, const std::string& titre) : wxPrintout(en_wx(titre)), document_(document) {}

void PdfPrintout::GetPageInfo(int* premiere, int* derniere, int* de, int* a) {
    *premiere = *de = 1;
    *derniere = *a = document_.nb_pages();
}

bool PdfPrintout::OnPrintPage(int page) {
    // No error may cross the desktop's own code.
    try {
        int ppi = 0, vertical = 0, largeur_page = 0, hauteur_page = 0;
        GetPPIPrinter(&ppi, &vertical);
        if (ppi <= 0) ppi = DPI_IMPRESSION_MAX;
        GetPageSizePixels(&largeur_page, &hauteur_page);
        wxDC& dc = *GetDC();
        const double f = largeur_page > 0 ? static_cast<double>(dc.GetSize().x) / largeur_page : 1;
        const int resolution = std::min(ppi, DPI_IMPRESSION_MAX);
        auto rendue = document_.rendre(page - 1, resolution / 72.0);

        // At its real size from the corner of the sheet, smaller when the sheet is.
        const wxRect feuille = GetPaperRectPixels();
        const auto& taille = document_.pages()[static_cast<std::size_t>(page - 1)];
        const double k =
            std::min({1.0, feuille.width / (taille.largeur / 72 * ppi), feuille.height / (taille.hauteur / 72 * ppi)});
        dc.SetDeviceOrigin(static_cast<int>(std::lround(feuille.x * f)), static_cast<int>(std::lround(feuille.y * f)));
        const double echelle = static_cast<double>(ppi) / resolution * k * f;
        dc.SetUserScale(echelle, echelle);
        dc.DrawBitmap(wxBitmap(wxImage(rendue.largeur, rendue.hauteur, rendue.pixels.data(), true)), 0, 0);
        return true;
    } catch (...) {
        LOG.exception(Journal::ERREUR, "Page %d non imprimée", {page});
        return false;
    }
}
