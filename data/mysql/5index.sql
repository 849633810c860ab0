-- What this engine has in a way of its own, and what an old base may refuse: made last, one by one.

CREATE INDEX idx_entetes_statut_date ON entetes_documents (type_document, statut, archive, date_document, date_echeance);
CREATE INDEX idx_entetes_restant ON entetes_documents (type_document, montant_restant, statut, deleted, archive, date_echeance, date_document, tiers_id);

-- Old bases kept six decimals: three times a third of ten must be ten.
ALTER TABLE lignes_documents MODIFY COLUMN coefficient_stock DOUBLE PRECISION DEFAULT 1 NOT NULL;
ALTER TABLE lignes_tickets_pos MODIFY COLUMN coefficient_stock DOUBLE PRECISION DEFAULT 1 NOT NULL;

-- The dashboard and the reports add up a year, and the whole stock. What they read is in the index itself: no row is fetched.
CREATE INDEX idx_entetes_liste ON entetes_documents (type_document, date_document, id, statut, deleted, tiers_id, numero, total_net_ht, total_taxes, total_ttc, montant_regle, montant_restant, deja_facture);
CREATE INDEX idx_lignes_document ON lignes_documents (document_numero, numero_ligne, article_code, type_ligne, deleted, quantite_facturee, coefficient_stock, total_ligne_ht, total_ligne_ttc, ligne_parent_id);
CREATE INDEX idx_reglements_date ON reglements (date_reglement, numero, sens, statut, mode_paiement_code, montant);
-- What `modules/dettes.cpp` reads of payments.
CREATE INDEX idx_reglements_ouverts ON reglements (tiers_type, tiers_id, sens, statut, montant, montant_disponible, montant_rendu, numero);
CREATE INDEX idx_affectations_reglement ON affectations_reglements (reglement_numero, montant_affecte);
CREATE INDEX idx_articles_code_famille ON articles (code, famille_code);
CREATE INDEX idx_stocks_article ON stocks (article_code, quantite_reelle, quantite_reservee, quantite_commandee, valeur_stock, prix_moyen_pondere);

-- Names in the order of a dictionary, which lists ask for. An index follows the order of its column.
ALTER TABLE entetes_documents MODIFY COLUMN tiers_nom VARCHAR(255) COLLATE utf8mb4_unicode_ci NOT NULL;
ALTER TABLE familles_articles MODIFY COLUMN libelle VARCHAR(255) COLLATE utf8mb4_unicode_ci NOT NULL;
ALTER TABLE articles MODIFY COLUMN designation VARCHAR(255) COLLATE utf8mb4_unicode_ci NOT NULL;
ALTER TABLE clients MODIFY COLUMN raison_sociale VARCHAR(255) COLLATE utf8mb4_unicode_ci NOT NULL;
ALTER TABLE fournisseurs MODIFY COLUMN raison_sociale VARCHAR(255) COLLATE utf8mb4_unicode_ci NOT NULL;
ALTER TABLE reglements MODIFY COLUMN tiers_nom VARCHAR(255) COLLATE utf8mb4_unicode_ci;
ALTER TABLE tickets_pos MODIFY COLUMN client_nom VARCHAR(255) COLLATE utf8mb4_unicode_ci;
ALTER TABLE employes MODIFY COLUMN nom VARCHAR(255) COLLATE utf8mb4_unicode_ci NOT NULL;
ALTER TABLE livraisons MODIFY COLUMN livreur VARCHAR(100) COLLATE utf8mb4_unicode_ci;
CREATE INDEX idx_entetes_par_tiers ON entetes_documents (type_document, archive, tiers_nom);
CREATE INDEX idx_entetes_par_total ON entetes_documents (type_document, archive, total_ttc);
CREATE INDEX idx_entetes_tiers_nom ON entetes_documents (tiers_nom, numero);
CREATE INDEX idx_familles_libelle ON familles_articles (libelle);
CREATE INDEX idx_articles_designation ON articles (designation, code);
CREATE INDEX idx_clients_raison_sociale ON clients (raison_sociale);
CREATE INDEX idx_fournisseurs_raison_sociale ON fournisseurs (raison_sociale);
CREATE INDEX idx_reglements_tiers_nom ON reglements (tiers_nom);
CREATE INDEX idx_tickets_client_nom ON tickets_pos (client_nom);
CREATE INDEX idx_employes_nom ON employes (nom);
CREATE INDEX idx_livraisons_livreur ON livraisons (livreur);

-- The columns in which documents, payments and tickets are searched: their texts stand closely together in a table, and a part of a
-- word is found among millions without reading whole rows.
CREATE VIRTUAL TABLE texte_entetes_documents (numero, tiers_nom, reference_externe, objet);
CREATE VIRTUAL TABLE texte_reglements (numero, type_reglement, sens, date_reglement, date_valeur, tiers_nom, reference_paiement);
CREATE VIRTUAL TABLE texte_tickets_pos (numero, client_nom, facture_numero);

-- Whether a code differs from another by its capitals alone: an import asks it for each article.
ALTER TABLE articles
    ADD COLUMN code_humain VARCHAR(50) COLLATE utf8mb4_unicode_ci GENERATED ALWAYS AS (code) VIRTUAL INVISIBLE,
    ADD INDEX idx_articles_code_humain (code_humain);

-- Two stations can't open one register twice.
ALTER TABLE sessions_caisse
    ADD COLUMN caisse_active BIGINT GENERATED ALWAYS AS (CASE WHEN statut <> 'CLOTUREE' THEN caisse_id END) VIRTUAL INVISIBLE,
    ADD UNIQUE INDEX uq_sess_caisse_active (caisse_active);
