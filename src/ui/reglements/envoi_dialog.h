#pragma once
// Sending a document or a reminder: the user reviews the message and chooses its way before anything leaves.
//
//     envoyer_document(this, db, "FAV-2026-000012");
//     relancer_client(this, db, client_id);

#include "services/tiers/envoi_service.h"
#include "ui/outils/formulaire.h"

enum class CanalEnvoi { COURRIEL, WHATSAPP };

class EnvoiDialog : public ui::Dialog {
public:
    EnvoiDialog(wxWindow* parent, DatabaseWorker& db, envoi_service::Message message, const std::string& titre,
                std::optional<CanalEnvoi> canal = {});

    /// How and to whom it went.
    CanalEnvoi canal_choisi() const { return canal_; }
    std::string destinataire() const { return a_->valeur(); }

private:
    void changer_canal(CanalEnvoi canal);
    void envoyer();
    void par_courriel(const std::filesystem::path& pdf);
    void par_whatsapp(const std::filesystem::path& pdf);
    std::string objet_journal() const;

    DatabaseWorker& db_;
    envoi_service::Message message_;
    CanalEnvoi canal_ = CanalEnvoi::COURRIEL;
    ui::Choice* choix_;
    FormField *a_, *objet_, *texte_;
    ui::StaticText* note_;
};

/// True once it was sent. What forbids it is said over `parent`.
bool envoyer_document(wxWindow* parent, DatabaseWorker& db, const std::string& numero, std::optional<CanalEnvoi> canal = {});
bool relancer_client(wxWindow* parent, DatabaseWorker& db, std::int64_t client_id,
                     PerimetreVentes perimetre = PerimetreVentes::TOUT);
