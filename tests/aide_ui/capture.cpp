/*
 * Under GTK a window's widget draws itself into a memory surface, whose pixels are then copied
 * into an image; elsewhere the pixels are copied from a device context. The functions that write a
 * file create its folder first.
 */
#include "aide_ui/capture.h"

#include "base/fichiers.h"
#include "ui/outils/textes_wx.h"

#include <wx/window.h>

#ifdef __WXGTK__
#include <gtk/gtk.h>

wxImage capturer(wxWindow& fenetre) {
    auto* widget = static_cast<GtkWidget*>(fenetre.GetHandle());
    const int echelle = gtk_widget_get_scale_factor(widget);
    // GTK counts in logical units: 400 x 300 at scale 2 needs 800 x 600 pixels, and the device
    // scale below makes the drawing fill them.
    const int largeur = gtk_widget_get_allocated_width(widget) * echelle,
              hauteur = gtk_widget_get_allocated_height(widget) * echelle;
    cairo_surface_t* surface = cairo_image_surface_create(CAIRO_FORMAT_RGB24, largeur, hauteur);
    cairo_surface_set_device_scale(surface, echelle, echelle);
    cairo_t* dessin = cairo_create(surface);
    gtk_widget_draw(widget, dessin);
    cairo_destroy(dessin);
    cairo_surface_flush(surface);

    wxImage image(largeur, hauteur, false);
    // Rows are `stride` bytes apart, so the offset is added before the cast. Each pixel is a
    // 32-bit number with red in bits 16 to 23: 0x00FF8000 gives 255, 128, 0.
    for (int y = 0; y < hauteur; ++y) {
        const auto* ligne = reinterpret_cast<const std::uint32_t*>(
            cairo_image_surface_get_data(surface) + static_cast<std::ptrdiff_t>(y) * cairo_image_surface_get_stride(surface));
        for (int x = 0; x < largeur; ++x) image.SetRGB(x, y, ligne[x] >> 16 & 0xFF, ligne[x] >> 8 & 0xFF, ligne[x] & 0xFF);
    }
    cairo_surface_destroy(surface);
    return image;
}

void photographier_ecran(const std::filesystem::path& fichier) {
    std::filesystem::create_directories(fichier.parent_path());
    GdkWindow* ecran = gdk_get_default_root_window();
    GdkPixbuf* image = gdk_pixbuf_get_from_window(ecran, 0, 0, gdk_window_get_width(ecran), gdk_window_get_height(ecran));
    gdk_pixbuf_save(image, fichier.c_str(), "png", nullptr, "compression", "3", nullptr);
    g_object_unref(image);
}
#else
#include <wx/dcclient.h>
#include <wx/dcmemory.h>
#include <wx/dcscreen.h>

static wxImage copier(wxDC& source, wxSize taille) {
    wxBitmap image(taille, 24);
    // The temporary context lets go of the bitmap at the end of this statement, before the
    // conversion reads it.
    wxMemoryDC(image).Blit({0, 0}, taille, &source, {0, 0});
    return image.ConvertToImage();
}

wxImage capturer(wxWindow& fenetre) {
    // Paints what is still pending, since the copy takes only what is already drawn.
    fenetre.Update();
    wxClientDC source(&fenetre);
    return copier(source, fenetre.GetClientSize());
}

void photographier_ecran(const std::filesystem::path& fichier) {
    std::filesystem::create_directories(fichier.parent_path());
    wxScreenDC ecran;
    copier(ecran, ecran.GetSize()).SaveFile(en_wx(fichiers::en_texte(fichier)), wxBITMAP_TYPE_PNG);
}
#endif

// wxWidgets must have its PNG handler registered before this saves.
void capturer(wxWindow& fenetre, const std::filesystem::path& fichier) {
    std::filesystem::create_directories(fichier.parent_path());
    capturer(fenetre).SaveFile(en_wx(fichiers::en_texte(fichier)), wxBITMAP_TYPE_PNG);
}
