-- Company and options

CREATE TABLE IF NOT EXISTS parametres_societe (
    id                        INTEGER       PRIMARY KEY AUTOINCREMENT,
    raison_sociale            VARCHAR(255)  NOT NULL,
    nom_court                 VARCHAR(255),
    forme_juridique           VARCHAR(255),
    capital_social            REAL          DEFAULT 0 NOT NULL,
    numero_rccm               VARCHAR(255),
    numero_contribuable       VARCHAR(255),
    numero_cnss               VARCHAR(255),
    adresse_ligne1            VARCHAR(255),
    adresse_ligne2            VARCHAR(255),
    ville                     VARCHAR(255),
    code_postal               VARCHAR(255),
    pays                      VARCHAR(255)  DEFAULT 'Gabon',
    telephone1                VARCHAR(255),
    telephone2                VARCHAR(255),
    fax                       VARCHAR(255),
    email                     VARCHAR(255),
    site_web                  VARCHAR(255),
    logo_chemin               VARCHAR(255),
    repertoire_fichiers       VARCHAR(500)  DEFAULT 'data/fichiers',
    dossier_fichiers          VARCHAR(60),
    devise_code               VARCHAR(20)   DEFAULT 'XAF',
    devise_libelle            VARCHAR(255)  DEFAULT 'Franc CFA',
    devise_symbole            VARCHAR(20)   DEFAULT 'FCFA',
    nb_decimales_montant      INTEGER       DEFAULT 0 NOT NULL,
    nb_decimales_quantite     INTEGER       DEFAULT 3 NOT NULL,
    exercice_debut_mois       INTEGER       DEFAULT 1 NOT NULL,
    pied_facture_texte        VARCHAR(255),
    conditions_vente          VARCHAR(255),
    autoriser_vente_negative  SMALLINT      DEFAULT 0 NOT NULL,
    date_creation             VARCHAR(30)   DEFAULT (datetime('now','localtime')),
    date_modification         VARCHAR(30)   DEFAULT (datetime('now','localtime'))
);

CREATE TABLE IF NOT EXISTS options_logiciel (
    id                                 INTEGER      PRIMARY KEY AUTOINCREMENT,
    bundle                             VARCHAR(20)  DEFAULT 'normal',
    module_stock_actif                 SMALLINT     DEFAULT 1 NOT NULL,
    module_facturation_actif           SMALLINT     DEFAULT 1 NOT NULL,
    module_comptable_actif             SMALLINT     DEFAULT 1 NOT NULL,
    module_paie_rh_actif               SMALLINT     DEFAULT 1 NOT NULL,
    module_caisse_actif                SMALLINT     DEFAULT 1 NOT NULL,
    module_projets_actif               SMALLINT     DEFAULT 0 NOT NULL,
    module_pos_actif                   SMALLINT     DEFAULT 0 NOT NULL,
    module_abonnements_actif           SMALLINT     DEFAULT 0 NOT NULL,
    generation_auto_paiement_vente     SMALLINT     DEFAULT 0 NOT NULL,
    generation_auto_paiement_achat     SMALLINT     DEFAULT 0 NOT NULL,
    generation_auto_paiement_depense   SMALLINT     DEFAULT 0 NOT NULL,
    generation_auto_paiement_salaire   SMALLINT     DEFAULT 0 NOT NULL,
    vente_credit_interdite             SMALLINT     DEFAULT 0 NOT NULL,
    facturer_si_stock_negatif          SMALLINT     DEFAULT 0 NOT NULL,
    afficher_composants_saisie         SMALLINT     DEFAULT 1 NOT NULL,
    nb_jours_echeance_factures         INTEGER      DEFAULT 30 NOT NULL,
    mode_reglement_vente_defaut        VARCHAR(20),
    mode_reglement_achat_defaut        VARCHAR(20),
    mode_reglement_depense_defaut      VARCHAR(20),
    mode_reglement_salaire_defaut      VARCHAR(20),
    mode_paiement_defaut_clients       VARCHAR(20),
    mode_paiement_defaut_fournisseurs  VARCHAR(20),
    mode_paiement_defaut_app           VARCHAR(20),
    langue_impression                  VARCHAR(10)  DEFAULT 'fr',
    regime_taxes                       VARCHAR(20)  DEFAULT 'ASSUJETTI',
    taxe_exception_code                VARCHAR(20),
    taxe_exception_domaine             VARCHAR(20)  DEFAULT 'LES_DEUX',
    taxe_defaut_vente                  VARCHAR(20),
    taxe_defaut_achat                  VARCHAR(20),
    mode_application_remises           VARCHAR(20)  DEFAULT 'PRIORITE',
    remise_libre_max                   REAL         DEFAULT 0 NOT NULL,
    generation_auto_ref_article        SMALLINT     DEFAULT 0 NOT NULL,
    generation_auto_code_barres        SMALLINT     DEFAULT 0 NOT NULL,
    racine_code_barre                  VARCHAR(20),
    type_code_barres                   VARCHAR(20)  DEFAULT 'EAN13',
    generation_auto_code_client        SMALLINT     DEFAULT 0 NOT NULL,
    racine_code_client                 VARCHAR(20)  DEFAULT 'CLI-',
    longueur_code_client               INTEGER      DEFAULT 6 NOT NULL,
    generation_auto_code_fournisseur   SMALLINT     DEFAULT 0 NOT NULL,
    racine_code_fournisseur            VARCHAR(20)  DEFAULT 'FOU-',
    longueur_code_fournisseur          INTEGER      DEFAULT 6 NOT NULL,
    generation_auto_code_employe       SMALLINT     DEFAULT 0 NOT NULL,
    racine_code_employe                VARCHAR(20)  DEFAULT 'EMP-',
    longueur_code_employe              INTEGER      DEFAULT 3 NOT NULL,
    pos_mode_facturation               VARCHAR(20)  DEFAULT 'TICKET',
    pos_client_comptoir_code           VARCHAR(50),
    pos_mdp_caissier                   SMALLINT     DEFAULT 1 NOT NULL,
    pos_cumul_origine                  SMALLINT     DEFAULT 1 NOT NULL,
    paie_simplifiee                    SMALLINT     DEFAULT 0 NOT NULL,
    abo_unite_periode                  VARCHAR(20)  DEFAULT 'MOIS',
    abo_intervalle                     INTEGER      DEFAULT 1 NOT NULL,
    abo_terme                          VARCHAR(20)  DEFAULT 'A_ECHOIR',
    abo_delai_paiement_jours           INTEGER      DEFAULT 0 NOT NULL,
    abo_validation_auto                SMALLINT     DEFAULT 1 NOT NULL,
    abo_reconduction_tacite            SMALLINT     DEFAULT 0 NOT NULL,
    abo_duree_reconduction_mois        INTEGER      DEFAULT 12 NOT NULL,
    abo_preavis_jours                  INTEGER      DEFAULT 30 NOT NULL,
    abo_rappel_jours                   INTEGER      DEFAULT 5 NOT NULL,
    abo_alerte_fin_jours               INTEGER      DEFAULT 30 NOT NULL,
    abo_relance_intervalle_jours       INTEGER      DEFAULT 7 NOT NULL,
    abo_alertes_demarrage              SMALLINT     DEFAULT 1 NOT NULL,
    abo_articles_reserves              SMALLINT     DEFAULT 0 NOT NULL,
    abo_articles_visibles              SMALLINT     DEFAULT 0 NOT NULL,
    abo_activite_principale            SMALLINT     DEFAULT 0 NOT NULL,
    abo_ventes_classiques              VARCHAR(20)  DEFAULT 'ENSEMBLE',
    abo_prix_unite                     VARCHAR(20)  DEFAULT 'MOIS',
    abo_prix_intervalle                INTEGER      DEFAULT 1 NOT NULL,
    assistant_config_execute           SMALLINT     DEFAULT 0 NOT NULL,
    assistant_config_statut            VARCHAR(20),
    assistant_config_date              VARCHAR(30),
    assistant_config_masque            SMALLINT     DEFAULT 0 NOT NULL,
    base_test                          SMALLINT     DEFAULT 0 NOT NULL,
    date_modification                  VARCHAR(30)  DEFAULT (datetime('now','localtime')),
    CONSTRAINT fk_options_logiciel_mode_reglement_vente_defaut FOREIGN KEY (mode_reglement_vente_defaut) REFERENCES modes_paiement (code) ON DELETE SET NULL ON UPDATE CASCADE,
    CONSTRAINT fk_options_logiciel_mode_reglement_achat_defaut FOREIGN KEY (mode_reglement_achat_defaut) REFERENCES modes_paiement (code) ON DELETE SET NULL ON UPDATE CASCADE,
    CONSTRAINT fk_options_logiciel_mode_reglement_depense_defaut FOREIGN KEY (mode_reglement_depense_defaut) REFERENCES modes_paiement (code) ON DELETE SET NULL ON UPDATE CASCADE,
    CONSTRAINT fk_options_logiciel_mode_reglement_salaire_defaut FOREIGN KEY (mode_reglement_salaire_defaut) REFERENCES modes_paiement (code) ON DELETE SET NULL ON UPDATE CASCADE,
    CONSTRAINT fk_options_logiciel_mode_paiement_defaut_clients FOREIGN KEY (mode_paiement_defaut_clients) REFERENCES modes_paiement (code) ON DELETE SET NULL ON UPDATE CASCADE,
    CONSTRAINT fk_options_logiciel_mode_paiement_defaut_fournisseurs FOREIGN KEY (mode_paiement_defaut_fournisseurs) REFERENCES modes_paiement (code) ON DELETE SET NULL ON UPDATE CASCADE,
    CONSTRAINT fk_options_logiciel_mode_paiement_defaut_app FOREIGN KEY (mode_paiement_defaut_app) REFERENCES modes_paiement (code) ON DELETE SET NULL ON UPDATE CASCADE,
    CONSTRAINT fk_options_logiciel_taxe_exception_code FOREIGN KEY (taxe_exception_code) REFERENCES types_taxes (code) ON DELETE SET NULL ON UPDATE CASCADE,
    CONSTRAINT fk_options_logiciel_taxe_defaut_vente FOREIGN KEY (taxe_defaut_vente) REFERENCES types_taxes (code) ON DELETE SET NULL ON UPDATE CASCADE,
    CONSTRAINT fk_options_logiciel_taxe_defaut_achat FOREIGN KEY (taxe_defaut_achat) REFERENCES types_taxes (code) ON DELETE SET NULL ON UPDATE CASCADE,
    CONSTRAINT fk_options_logiciel_pos_client_comptoir_code FOREIGN KEY (pos_client_comptoir_code) REFERENCES clients (code) ON DELETE SET NULL ON UPDATE CASCADE
);

CREATE TABLE IF NOT EXISTS schema_version (
    id           INTEGER      PRIMARY KEY AUTOINCREMENT,
    version      VARCHAR(20)  NOT NULL,
    applique_le  VARCHAR(30),
    empreinte    VARCHAR(20)
);

-- What each connection committed last: a station whose answer was lost looks here.
CREATE TABLE IF NOT EXISTS temoins_ecriture (
    connexion  VARCHAR(40)  NOT NULL PRIMARY KEY,
    ecriture   BIGINT       DEFAULT 0 NOT NULL,
    ecrit_le   VARCHAR(30)
);

-- Documents and their numbers

CREATE TABLE IF NOT EXISTS types_documents (
    code                              VARCHAR(20)   NOT NULL PRIMARY KEY,
    libelle                           VARCHAR(255)  NOT NULL,
    accept_payment                    SMALLINT      DEFAULT 0 NOT NULL,
    impact_stock                      SMALLINT      DEFAULT 0 NOT NULL,
    impact_stock_reserve_ou_commande  SMALLINT      DEFAULT 0 NOT NULL,
    sens_impact_stock                 INTEGER       DEFAULT 0 NOT NULL,
    statut_defaut                     VARCHAR(20),
    est_visible                       SMALLINT      DEFAULT 1 NOT NULL,
    CONSTRAINT fk_types_documents_statut_defaut FOREIGN KEY (statut_defaut) REFERENCES statuts_documents (code) ON UPDATE CASCADE
);
CREATE INDEX IF NOT EXISTS idx_types_documents_statut_defaut ON types_documents (statut_defaut);

CREATE TABLE IF NOT EXISTS statuts_documents (
    code     VARCHAR(20)   NOT NULL PRIMARY KEY,
    libelle  VARCHAR(255)  NOT NULL
);

CREATE TABLE IF NOT EXISTS parametres_numerotation (
    id                   INTEGER       PRIMARY KEY AUTOINCREMENT,
    code_type            VARCHAR(20)   NOT NULL,
    libelle              VARCHAR(255)  NOT NULL,
    prefixe              VARCHAR(20),
    suffixe              VARCHAR(10),
    longueur_sequence    INTEGER       DEFAULT 6 NOT NULL,
    derniere_valeur      INTEGER       DEFAULT 0 NOT NULL,
    reinitialiser_annee  SMALLINT      DEFAULT 1 NOT NULL,
    reinitialiser_mois   SMALLINT      DEFAULT 0 NOT NULL,
    date_modification    VARCHAR(30),
    CONSTRAINT uq_parametres_numerotation_code_type UNIQUE (code_type),
    CONSTRAINT fk_parametres_numerotation_code_type FOREIGN KEY (code_type) REFERENCES types_documents (code) ON UPDATE CASCADE
);

CREATE TABLE IF NOT EXISTS entetes_documents (
    id                                INTEGER       PRIMARY KEY AUTOINCREMENT,
    numero                            VARCHAR(50)   NOT NULL,
    type_document                     VARCHAR(20)   NOT NULL,
    statut                            VARCHAR(20)   DEFAULT 'BROUILLON' NOT NULL,
    sens                              VARCHAR(20)   NOT NULL,
    date_document                     VARCHAR(30)   DEFAULT (date('now','localtime')) NOT NULL,
    date_echeance                     VARCHAR(30),
    date_validite                     VARCHAR(30),
    date_livraison_prevue             VARCHAR(30),
    date_livraison_reelle             VARCHAR(30),
    tiers_type                        VARCHAR(20)   NOT NULL,
    tiers_id                          INTEGER,
    tiers_nom                         VARCHAR(255)  NOT NULL,
    tiers_adresse                     VARCHAR(255),
    tiers_nif                         VARCHAR(255),
    adresse_livraison                 VARCHAR(255),
    tarif_code                        VARCHAR(20),
    categorie_comptable_code          VARCHAR(20),
    depot_code                        VARCHAR(20),
    depot_dest_code                   VARCHAR(20),
    mode_paiement_code                VARCHAR(20),
    condition_reglement_code          VARCHAR(20),
    total_ht                          REAL          DEFAULT 0 NOT NULL,
    total_remise                      REAL          DEFAULT 0 NOT NULL,
    total_net_ht                      REAL          DEFAULT 0 NOT NULL,
    total_taxes                       REAL          DEFAULT 0 NOT NULL,
    total_ttc                         REAL          DEFAULT 0 NOT NULL,
    montant_regle                     REAL          DEFAULT 0 NOT NULL,
    montant_restant                   REAL          DEFAULT 0 NOT NULL,
    taux_remise_global                REAL          DEFAULT 0 NOT NULL,
    montant_remise_global             REAL          DEFAULT 0 NOT NULL,
    document_origine_numero           VARCHAR(50),
    commercial_code                   VARCHAR(20),
    reference_externe                 VARCHAR(255),
    objet                             VARCHAR(255),
    mentions_legales                  VARCHAR(255),
    notes_internes                    TEXT,
    notes_impression                  TEXT,
    est_imprime                       SMALLINT      DEFAULT 0 NOT NULL,
    nb_impressions                    INTEGER       DEFAULT 0 NOT NULL,
    createur_login                    VARCHAR(50),
    date_creation                     VARCHAR(30)   DEFAULT (datetime('now','localtime')),
    date_validation                   VARCHAR(30),
    validateur_code                   VARCHAR(20),
    date_modification                 VARCHAR(30),
    impact_stock                      SMALLINT      DEFAULT 0 NOT NULL,
    impact_stock_reserve_ou_commande  SMALLINT      DEFAULT 0 NOT NULL,
    deleted                           SMALLINT      DEFAULT 0 NOT NULL,
    archive                           SMALLINT      DEFAULT 0 NOT NULL,
    projet_code                       VARCHAR(20),
    deja_facture                      SMALLINT      DEFAULT 0 NOT NULL,
    CONSTRAINT uq_entetes_documents_numero UNIQUE (numero),
    CONSTRAINT fk_entetes_documents_type_document FOREIGN KEY (type_document) REFERENCES types_documents (code) ON UPDATE CASCADE,
    CONSTRAINT fk_entetes_documents_tarif_code FOREIGN KEY (tarif_code) REFERENCES tarifs (code) ON UPDATE CASCADE,
    CONSTRAINT fk_entetes_documents_categorie_comptable_code FOREIGN KEY (categorie_comptable_code) REFERENCES categories_comptables (code) ON UPDATE CASCADE,
    CONSTRAINT fk_entetes_documents_depot_code FOREIGN KEY (depot_code) REFERENCES depots (code) ON UPDATE CASCADE,
    CONSTRAINT fk_entetes_documents_depot_dest_code FOREIGN KEY (depot_dest_code) REFERENCES depots (code) ON UPDATE CASCADE,
    CONSTRAINT fk_entetes_documents_mode_paiement_code FOREIGN KEY (mode_paiement_code) REFERENCES modes_paiement (code) ON UPDATE CASCADE,
    CONSTRAINT fk_entetes_documents_condition_reglement_code FOREIGN KEY (condition_reglement_code) REFERENCES conditions_reglement (code) ON UPDATE CASCADE,
    CONSTRAINT fk_entetes_documents_commercial_code FOREIGN KEY (commercial_code) REFERENCES employes (code) ON UPDATE CASCADE,
    CONSTRAINT fk_entetes_documents_createur_login FOREIGN KEY (createur_login) REFERENCES utilisateurs (login) ON UPDATE CASCADE,
    CONSTRAINT fk_entetes_documents_validateur_code FOREIGN KEY (validateur_code) REFERENCES employes (code) ON DELETE SET NULL ON UPDATE CASCADE,
    CONSTRAINT fk_entetes_documents_projet_code FOREIGN KEY (projet_code) REFERENCES projets (code) ON UPDATE CASCADE
);
CREATE INDEX IF NOT EXISTS idx_entetes_type ON entetes_documents (type_document, id);
CREATE INDEX IF NOT EXISTS idx_entetes_type_date ON entetes_documents (type_document, archive, date_document, statut, deja_facture);
CREATE INDEX IF NOT EXISTS idx_entetes_tiers_date ON entetes_documents (tiers_type, tiers_id, date_document, sens, type_document, statut, deleted, total_ttc, montant_restant);
CREATE INDEX IF NOT EXISTS idx_entetes_date_document ON entetes_documents (date_document);
CREATE INDEX IF NOT EXISTS idx_entetes_origine ON entetes_documents (document_origine_numero);
CREATE INDEX IF NOT EXISTS idx_entetes_tarif ON entetes_documents (tarif_code);
CREATE INDEX IF NOT EXISTS idx_entetes_categorie ON entetes_documents (categorie_comptable_code);
CREATE INDEX IF NOT EXISTS idx_entetes_depot ON entetes_documents (depot_code);
CREATE INDEX IF NOT EXISTS idx_entetes_depot_dest ON entetes_documents (depot_dest_code);
CREATE INDEX IF NOT EXISTS idx_entetes_mode_paiement ON entetes_documents (mode_paiement_code);
CREATE INDEX IF NOT EXISTS idx_entetes_condition ON entetes_documents (condition_reglement_code);
CREATE INDEX IF NOT EXISTS idx_entetes_commercial ON entetes_documents (commercial_code);
CREATE INDEX IF NOT EXISTS idx_entetes_createur ON entetes_documents (createur_login);
CREATE INDEX IF NOT EXISTS idx_entetes_validateur ON entetes_documents (validateur_code);
CREATE INDEX IF NOT EXISTS idx_entetes_projet ON entetes_documents (projet_code);
CREATE INDEX IF NOT EXISTS idx_entetes_total ON entetes_documents (total_ttc);
CREATE INDEX IF NOT EXISTS idx_entetes_par_numero ON entetes_documents (type_document, archive, numero);

CREATE TABLE IF NOT EXISTS lignes_documents (
    id                  INTEGER       PRIMARY KEY AUTOINCREMENT,
    document_numero     VARCHAR(50)   NOT NULL,
    numero_ligne        INTEGER       DEFAULT 0 NOT NULL,
    type_ligne          VARCHAR(20)   DEFAULT 'ARTICLE' NOT NULL,
    niveau_section      INTEGER       DEFAULT 0 NOT NULL,
    fin_section         INTEGER       DEFAULT 0 NOT NULL,
    article_code        VARCHAR(50),
    reference_article   VARCHAR(255),
    designation         VARCHAR(255),
    description         TEXT,
    conditionnement_id  INTEGER,
    depot_code          VARCHAR(20),
    emplacement_code    VARCHAR(20),
    quantite_commandee  REAL          DEFAULT 0 NOT NULL,
    quantite_livree     REAL          DEFAULT 0 NOT NULL,
    quantite_facturee   REAL          DEFAULT 0 NOT NULL,
    quantite_restante   REAL          DEFAULT 0 NOT NULL,
    unite_code          VARCHAR(20),
    prix_unitaire_ht    REAL          DEFAULT 0 NOT NULL,
    taux_remise         REAL          DEFAULT 0 NOT NULL,
    montant_remise      REAL          DEFAULT 0 NOT NULL,
    promotion_code      VARCHAR(20),
    prix_net_ht         REAL          DEFAULT 0 NOT NULL,
    total_ligne_ht      REAL          DEFAULT 0 NOT NULL,
    total_taxes_ligne   REAL          DEFAULT 0 NOT NULL,
    total_ligne_ttc     REAL          DEFAULT 0 NOT NULL,
    lot_numero          VARCHAR(50),
    numero_serie        VARCHAR(255),
    date_expiration     VARCHAR(30),
    notes               TEXT,
    deleted             SMALLINT      DEFAULT 0 NOT NULL,
    ligne_parent_id     INTEGER,
    ligne_origine_id    INTEGER,
    prix_facture_ht     REAL,
    tarif_code          VARCHAR(20),
    coefficient_stock   DOUBLE PRECISION  DEFAULT 1 NOT NULL,
    CONSTRAINT fk_lignes_documents_document_numero FOREIGN KEY (document_numero) REFERENCES entetes_documents (numero) ON UPDATE CASCADE,
    CONSTRAINT fk_lignes_documents_article_code FOREIGN KEY (article_code) REFERENCES articles (code) ON UPDATE CASCADE,
    CONSTRAINT fk_lignes_documents_conditionnement_id FOREIGN KEY (conditionnement_id) REFERENCES conditionnements (id),
    CONSTRAINT fk_lignes_documents_depot_code FOREIGN KEY (depot_code) REFERENCES depots (code) ON UPDATE CASCADE,
    CONSTRAINT fk_lignes_documents_emplacement_code FOREIGN KEY (emplacement_code) REFERENCES emplacements_depot (code) ON UPDATE CASCADE,
    CONSTRAINT fk_lignes_documents_unite_code FOREIGN KEY (unite_code) REFERENCES unites_mesure (code) ON UPDATE CASCADE,
    CONSTRAINT fk_lignes_documents_promotion_code FOREIGN KEY (promotion_code) REFERENCES promotions (code) ON UPDATE CASCADE,
    CONSTRAINT fk_lignes_documents_ligne_parent_id FOREIGN KEY (ligne_parent_id) REFERENCES lignes_documents (id) ON DELETE SET NULL,
    CONSTRAINT fk_lignes_documents_ligne_origine_id FOREIGN KEY (ligne_origine_id) REFERENCES lignes_documents (id) ON DELETE SET NULL
);
CREATE INDEX IF NOT EXISTS idx_lignes_article_lot ON lignes_documents (article_code, lot_numero);
CREATE INDEX IF NOT EXISTS idx_lignes_conditionnement ON lignes_documents (conditionnement_id);
CREATE INDEX IF NOT EXISTS idx_lignes_depot ON lignes_documents (depot_code);
CREATE INDEX IF NOT EXISTS idx_lignes_emplacement ON lignes_documents (emplacement_code);
CREATE INDEX IF NOT EXISTS idx_lignes_unite ON lignes_documents (unite_code);
CREATE INDEX IF NOT EXISTS idx_lignes_promotion ON lignes_documents (promotion_code);
CREATE INDEX IF NOT EXISTS idx_lignes_parent ON lignes_documents (ligne_parent_id);
CREATE INDEX IF NOT EXISTS idx_lignes_origine ON lignes_documents (ligne_origine_id);

CREATE TABLE IF NOT EXISTS taxes_lignes_documents (
    id                 INTEGER      PRIMARY KEY AUTOINCREMENT,
    ligne_document_id  INTEGER      NOT NULL,
    taxe_code          VARCHAR(20)  NOT NULL,
    taux_applique      REAL         DEFAULT 0 NOT NULL,
    base_calcul        REAL         DEFAULT 0 NOT NULL,
    montant_taxe       REAL         DEFAULT 0 NOT NULL,
    CONSTRAINT uq_taxes_lignes_documents_ligne_document_taxe UNIQUE (ligne_document_id, taxe_code),
    CONSTRAINT fk_taxes_lignes_documents_ligne_document_id FOREIGN KEY (ligne_document_id) REFERENCES lignes_documents (id) ON DELETE CASCADE,
    CONSTRAINT fk_taxes_lignes_documents_taxe_code FOREIGN KEY (taxe_code) REFERENCES types_taxes (code) ON UPDATE CASCADE
);
CREATE INDEX IF NOT EXISTS idx_taxes_lignes_taxe ON taxes_lignes_documents (taxe_code);

CREATE TABLE IF NOT EXISTS verrous_documents (
    id                 INTEGER       PRIMARY KEY AUTOINCREMENT,
    type_piece         VARCHAR(20)   NOT NULL,
    piece_cle          VARCHAR(80)   NOT NULL,
    libelle            VARCHAR(150),
    session_id         VARCHAR(32)   NOT NULL,
    poste              VARCHAR(100),
    utilisateur_login  VARCHAR(50),
    utilisateur_nom    VARCHAR(150),
    date_verrou        VARCHAR(30)   DEFAULT (datetime('now','localtime')) NOT NULL,
    CONSTRAINT uq_verrous_documents_type_piece_piece_cle UNIQUE (type_piece, piece_cle)
);
CREATE INDEX IF NOT EXISTS idx_verrous_session ON verrous_documents (session_id);

-- Prices, taxes, discounts

CREATE TABLE IF NOT EXISTS types_tarifs (
    id          INTEGER       PRIMARY KEY AUTOINCREMENT,
    code        VARCHAR(20)   NOT NULL,
    libelle     VARCHAR(100)  NOT NULL,
    est_ttc     SMALLINT      DEFAULT 0 NOT NULL,
    actif       SMALLINT      DEFAULT 1 NOT NULL,
    est_defaut  SMALLINT      DEFAULT 0 NOT NULL,
    CONSTRAINT uq_types_tarifs_code UNIQUE (code)
);

CREATE TABLE IF NOT EXISTS tarifs_articles (
    id            INTEGER      PRIMARY KEY AUTOINCREMENT,
    code_tarif    VARCHAR(20)  NOT NULL,
    code_article  VARCHAR(50)  NOT NULL,
    prix_ht       REAL         DEFAULT 0 NOT NULL,
    prix_ttc      REAL         DEFAULT 0 NOT NULL,
    CONSTRAINT uq_tarifs_articles_code_tarif_code_article UNIQUE (code_tarif, code_article),
    CONSTRAINT fk_tarifs_articles_code_tarif FOREIGN KEY (code_tarif) REFERENCES types_tarifs (code) ON DELETE CASCADE ON UPDATE CASCADE,
    CONSTRAINT fk_tarifs_articles_code_article FOREIGN KEY (code_article) REFERENCES articles (code) ON DELETE CASCADE ON UPDATE CASCADE
);
CREATE INDEX IF NOT EXISTS idx_tarifs_articles_code_article ON tarifs_articles (code_article);

CREATE TABLE IF NOT EXISTS tarifs_clients (
    id           INTEGER      PRIMARY KEY AUTOINCREMENT,
    code_tarif   VARCHAR(20)  NOT NULL,
    code_client  VARCHAR(50)  NOT NULL,
    CONSTRAINT uq_tarifs_clients_code_tarif_code_client UNIQUE (code_tarif, code_client),
    CONSTRAINT fk_tarifs_clients_code_tarif FOREIGN KEY (code_tarif) REFERENCES types_tarifs (code) ON DELETE CASCADE ON UPDATE CASCADE,
    CONSTRAINT fk_tarifs_clients_code_client FOREIGN KEY (code_client) REFERENCES clients (code) ON DELETE CASCADE ON UPDATE CASCADE
);
CREATE INDEX IF NOT EXISTS idx_tarifs_clients_code_client ON tarifs_clients (code_client);

CREATE TABLE IF NOT EXISTS tarifs (
    id                  INTEGER       PRIMARY KEY AUTOINCREMENT,
    code                VARCHAR(20)   NOT NULL,
    libelle             VARCHAR(255)  NOT NULL,
    description         VARCHAR(255),
    type_prix           VARCHAR(20)   DEFAULT 'HT',
    devise_code         VARCHAR(20)   DEFAULT 'XAF',
    taux_remise_global  REAL          DEFAULT 0 NOT NULL,
    date_debut          VARCHAR(30),
    date_fin            VARCHAR(30),
    est_defaut          SMALLINT      DEFAULT 0 NOT NULL,
    est_actif           SMALLINT      DEFAULT 1 NOT NULL,
    date_creation       VARCHAR(30)   DEFAULT (datetime('now','localtime')),
    notes               TEXT,
    CONSTRAINT uq_tarifs_code UNIQUE (code)
);

CREATE TABLE IF NOT EXISTS types_taxes (
    id                 INTEGER       PRIMARY KEY AUTOINCREMENT,
    code               VARCHAR(20)   NOT NULL,
    libelle            VARCHAR(255)  NOT NULL,
    description        VARCHAR(255),
    taux_defaut        REAL          DEFAULT 0 NOT NULL,
    type_calcul        VARCHAR(20)   DEFAULT 'POURCENTAGE',
    base_calcul        VARCHAR(20)   DEFAULT 'HT',
    base_assiette      REAL          DEFAULT 100 NOT NULL,
    est_recuperable    SMALLINT      DEFAULT 1 NOT NULL,
    s_applique_vente   SMALLINT      DEFAULT 1 NOT NULL,
    s_applique_achat   SMALLINT      DEFAULT 1 NOT NULL,
    compte_collecte    VARCHAR(20),
    compte_deductible  VARCHAR(20),
    est_actif          SMALLINT      DEFAULT 1 NOT NULL,
    date_creation      VARCHAR(30)   DEFAULT (datetime('now','localtime')),
    date_modification  VARCHAR(30)   DEFAULT (datetime('now','localtime')),
    CONSTRAINT uq_types_taxes_code UNIQUE (code)
);

CREATE TABLE IF NOT EXISTS taxes_articles (
    id                 INTEGER      PRIMARY KEY AUTOINCREMENT,
    article_code       VARCHAR(50)  NOT NULL,
    taxe_code          VARCHAR(20)  NOT NULL,
    taux_personnalise  REAL,
    s_applique_vente   SMALLINT     DEFAULT 1 NOT NULL,
    s_applique_achat   SMALLINT     DEFAULT 1 NOT NULL,
    est_actif          SMALLINT     DEFAULT 1 NOT NULL,
    CONSTRAINT uq_taxes_articles_article_taxe UNIQUE (article_code, taxe_code),
    CONSTRAINT fk_taxes_articles_article_code FOREIGN KEY (article_code) REFERENCES articles (code) ON DELETE CASCADE ON UPDATE CASCADE
);

CREATE TABLE IF NOT EXISTS taxes_familles (
    id                 INTEGER      PRIMARY KEY AUTOINCREMENT,
    famille_code       VARCHAR(20)  NOT NULL,
    taxe_code          VARCHAR(20)  NOT NULL,
    taux_personnalise  REAL,
    s_applique_vente   SMALLINT     DEFAULT 1 NOT NULL,
    s_applique_achat   SMALLINT     DEFAULT 1 NOT NULL,
    est_actif          SMALLINT     DEFAULT 1 NOT NULL,
    CONSTRAINT uq_taxes_familles_famille_taxe UNIQUE (famille_code, taxe_code),
    CONSTRAINT fk_taxes_familles_famille_code FOREIGN KEY (famille_code) REFERENCES familles_articles (code) ON DELETE CASCADE ON UPDATE CASCADE
);

CREATE TABLE IF NOT EXISTS promotions (
    id                        INTEGER       PRIMARY KEY AUTOINCREMENT,
    code                      VARCHAR(20)   NOT NULL,
    libelle                   VARCHAR(150)  NOT NULL,
    description               TEXT,
    type_operation            VARCHAR(20)   DEFAULT 'PROMOTION' NOT NULL,
    type_remise               VARCHAR(20)   DEFAULT 'POURCENTAGE' NOT NULL,
    valeur                    REAL          DEFAULT 0 NOT NULL,
    portee                    VARCHAR(20)   DEFAULT 'GLOBALE' NOT NULL,
    date_debut                VARCHAR(30)   NOT NULL,
    date_fin                  VARCHAR(30)   NOT NULL,
    priorite                  INTEGER       DEFAULT 0 NOT NULL,
    cumulable_remises_client  SMALLINT      DEFAULT 0 NOT NULL,
    est_actif                 SMALLINT      DEFAULT 1 NOT NULL,
    date_creation             VARCHAR(30)   DEFAULT (date('now','localtime')),
    date_modification         VARCHAR(30)   DEFAULT (datetime('now','localtime')),
    notes                     TEXT,
    CONSTRAINT uq_promotions_code UNIQUE (code)
);
CREATE INDEX IF NOT EXISTS idx_promotions_date_debut ON promotions (date_debut);

CREATE TABLE IF NOT EXISTS promotions_articles (
    id              INTEGER      PRIMARY KEY AUTOINCREMENT,
    promotion_code  VARCHAR(20)  NOT NULL,
    article_code    VARCHAR(50)  NOT NULL,
    CONSTRAINT uq_promotions_articles_promotion_article UNIQUE (promotion_code, article_code),
    CONSTRAINT fk_promotions_articles_promotion_code FOREIGN KEY (promotion_code) REFERENCES promotions (code) ON DELETE CASCADE ON UPDATE CASCADE,
    CONSTRAINT fk_promotions_articles_article_code FOREIGN KEY (article_code) REFERENCES articles (code) ON DELETE CASCADE ON UPDATE CASCADE
);
CREATE INDEX IF NOT EXISTS idx_promotions_articles_article ON promotions_articles (article_code);

CREATE TABLE IF NOT EXISTS promotions_familles (
    id              INTEGER      PRIMARY KEY AUTOINCREMENT,
    promotion_code  VARCHAR(20)  NOT NULL,
    famille_code    VARCHAR(20)  NOT NULL,
    CONSTRAINT uq_promotions_familles_promotion_famille UNIQUE (promotion_code, famille_code),
    CONSTRAINT fk_promotions_familles_promotion_code FOREIGN KEY (promotion_code) REFERENCES promotions (code) ON DELETE CASCADE ON UPDATE CASCADE,
    CONSTRAINT fk_promotions_familles_famille_code FOREIGN KEY (famille_code) REFERENCES familles_articles (code) ON DELETE CASCADE ON UPDATE CASCADE
);
CREATE INDEX IF NOT EXISTS idx_promotions_familles_famille ON promotions_familles (famille_code);

CREATE TABLE IF NOT EXISTS remises_clients_articles (
    id            INTEGER      PRIMARY KEY AUTOINCREMENT,
    client_code   VARCHAR(50)  NOT NULL,
    article_code  VARCHAR(50)  NOT NULL,
    taux_remise   REAL         DEFAULT 0 NOT NULL,
    est_actif     SMALLINT     DEFAULT 1 NOT NULL,
    CONSTRAINT uq_remises_clients_articles_client_article UNIQUE (client_code, article_code),
    CONSTRAINT fk_remises_clients_articles_client_code FOREIGN KEY (client_code) REFERENCES clients (code) ON DELETE CASCADE ON UPDATE CASCADE,
    CONSTRAINT fk_remises_clients_articles_article_code FOREIGN KEY (article_code) REFERENCES articles (code) ON DELETE CASCADE ON UPDATE CASCADE
);
CREATE INDEX IF NOT EXISTS idx_remises_articles_article ON remises_clients_articles (article_code);

CREATE TABLE IF NOT EXISTS remises_clients_familles (
    id            INTEGER      PRIMARY KEY AUTOINCREMENT,
    client_code   VARCHAR(50)  NOT NULL,
    famille_code  VARCHAR(20)  NOT NULL,
    taux_remise   REAL         DEFAULT 0 NOT NULL,
    est_actif     SMALLINT     DEFAULT 1 NOT NULL,
    CONSTRAINT uq_remises_clients_familles_client_famille UNIQUE (client_code, famille_code),
    CONSTRAINT fk_remises_clients_familles_client_code FOREIGN KEY (client_code) REFERENCES clients (code) ON DELETE CASCADE ON UPDATE CASCADE,
    CONSTRAINT fk_remises_clients_familles_famille_code FOREIGN KEY (famille_code) REFERENCES familles_articles (code) ON DELETE CASCADE ON UPDATE CASCADE
);
CREATE INDEX IF NOT EXISTS idx_remises_familles_famille ON remises_clients_familles (famille_code);

-- Articles

CREATE TABLE IF NOT EXISTS familles_articles (
    id                              INTEGER       PRIMARY KEY AUTOINCREMENT,
    code                            VARCHAR(20)   NOT NULL,
    libelle                         VARCHAR(255)  NOT NULL,
    description                     VARCHAR(255),
    famille_parente_code            VARCHAR(20),
    suivi_stock                     SMALLINT      DEFAULT 1 NOT NULL,
    methode_valorisation            VARCHAR(20)   DEFAULT 'CMUP' NOT NULL,
    taux_marge_defaut               REAL          DEFAULT 0 NOT NULL,
    unite_vente_defaut_code         VARCHAR(20),
    unite_achat_defaut_code         VARCHAR(20),
    vendre_en_negatif               SMALLINT      DEFAULT 1 NOT NULL,
    disponible_pos                  SMALLINT      DEFAULT 1 NOT NULL,
    code_type_tarif_defaut          VARCHAR(20),
    categorie_comptable_vente_code  VARCHAR(20),
    categorie_comptable_achat_code  VARCHAR(20),
    compte_vente                    VARCHAR(20),
    compte_achat                    VARCHAR(20),
    compte_stock                    VARCHAR(20),
    racine_reference                VARCHAR(20),
    racine_code_barres              VARCHAR(20),
    est_abonnement                  SMALLINT      DEFAULT 0 NOT NULL,
    est_actif                       SMALLINT      DEFAULT 1 NOT NULL,
    date_creation                   VARCHAR(30)   DEFAULT (datetime('now','localtime')),
    date_modification               VARCHAR(30)   DEFAULT (datetime('now','localtime')),
    notes                           TEXT,
    CONSTRAINT uq_familles_articles_code UNIQUE (code),
    CONSTRAINT fk_familles_articles_famille_parente_code FOREIGN KEY (famille_parente_code) REFERENCES familles_articles (code) ON UPDATE CASCADE,
    CONSTRAINT fk_familles_articles_unite_vente_defaut_code FOREIGN KEY (unite_vente_defaut_code) REFERENCES unites_mesure (code) ON DELETE SET NULL ON UPDATE CASCADE,
    CONSTRAINT fk_familles_articles_unite_achat_defaut_code FOREIGN KEY (unite_achat_defaut_code) REFERENCES unites_mesure (code) ON DELETE SET NULL ON UPDATE CASCADE,
    CONSTRAINT fk_familles_articles_code_type_tarif_defaut FOREIGN KEY (code_type_tarif_defaut) REFERENCES types_tarifs (code) ON DELETE SET NULL ON UPDATE CASCADE,
    CONSTRAINT fk_familles_articles_categorie_comptable_vente_code FOREIGN KEY (categorie_comptable_vente_code) REFERENCES categories_comptables (code) ON DELETE SET NULL ON UPDATE CASCADE,
    CONSTRAINT fk_familles_articles_categorie_comptable_achat_code FOREIGN KEY (categorie_comptable_achat_code) REFERENCES categories_comptables (code) ON DELETE SET NULL ON UPDATE CASCADE
);
CREATE INDEX IF NOT EXISTS idx_familles_parente ON familles_articles (famille_parente_code);
CREATE INDEX IF NOT EXISTS idx_familles_unite_vente_defaut ON familles_articles (unite_vente_defaut_code);
CREATE INDEX IF NOT EXISTS idx_familles_unite_achat_defaut ON familles_articles (unite_achat_defaut_code);
CREATE INDEX IF NOT EXISTS idx_familles_categorie_comptable_vente ON familles_articles (categorie_comptable_vente_code);
CREATE INDEX IF NOT EXISTS idx_familles_categorie_comptable_achat ON familles_articles (categorie_comptable_achat_code);
CREATE INDEX IF NOT EXISTS idx_familles_type_tarif ON familles_articles (code_type_tarif_defaut);

CREATE TABLE IF NOT EXISTS unites_mesure (
    id             INTEGER       PRIMARY KEY AUTOINCREMENT,
    code           VARCHAR(20)   NOT NULL,
    libelle        VARCHAR(255)  NOT NULL,
    libelle_court  VARCHAR(255),
    type_mesure    VARCHAR(255),
    est_actif      SMALLINT      DEFAULT 1 NOT NULL,
    CONSTRAINT uq_unites_mesure_code UNIQUE (code)
);

CREATE TABLE IF NOT EXISTS conditionnements (
    id                INTEGER       PRIMARY KEY AUTOINCREMENT,
    code              VARCHAR(50)   NOT NULL,
    libelle           VARCHAR(100)  NOT NULL,
    code_barre        VARCHAR(50),
    quantite_contenu  REAL          DEFAULT 1 NOT NULL,
    contenu_variable  SMALLINT      DEFAULT 0 NOT NULL,
    unite_code        VARCHAR(20),
    poids_brut        REAL          DEFAULT 0 NOT NULL,
    poids_net         REAL          DEFAULT 0 NOT NULL,
    longueur          REAL          DEFAULT 0 NOT NULL,
    largeur           REAL          DEFAULT 0 NOT NULL,
    hauteur           REAL          DEFAULT 0 NOT NULL,
    est_defaut        SMALLINT      DEFAULT 0 NOT NULL,
    est_actif         SMALLINT      DEFAULT 1 NOT NULL,
    CONSTRAINT uq_conditionnements_code UNIQUE (code),
    CONSTRAINT fk_conditionnements_unite_code FOREIGN KEY (unite_code) REFERENCES unites_mesure (code) ON UPDATE CASCADE
);
CREATE INDEX IF NOT EXISTS idx_conditionnements_unite ON conditionnements (unite_code);

CREATE TABLE IF NOT EXISTS articles (
    id                              INTEGER       PRIMARY KEY AUTOINCREMENT,
    code                            VARCHAR(50)   NOT NULL,
    code_barre                      VARCHAR(255),
    designation                     VARCHAR(255)  NOT NULL,
    designation_courte              VARCHAR(255),
    description                     VARCHAR(255),
    famille_code                    VARCHAR(20),
    type_article                    VARCHAR(20)   DEFAULT 'BIEN' NOT NULL,
    est_vendu                       SMALLINT      DEFAULT 1 NOT NULL,
    est_achete                      SMALLINT      DEFAULT 1 NOT NULL,
    est_actif                       SMALLINT      DEFAULT 1 NOT NULL,
    disponible_pos                  SMALLINT      DEFAULT 1 NOT NULL,
    afficher_composants             SMALLINT,
    unite_vente_code                VARCHAR(20),
    unite_achat_code                VARCHAR(20),
    coefficient_conversion          REAL          DEFAULT 1 NOT NULL,
    conditionnement_vente_defaut    VARCHAR(50),
    conditionnement_achat_defaut    VARCHAR(50),
    suivi_stock                     SMALLINT      DEFAULT 1 NOT NULL,
    vendre_en_negatif               SMALLINT      DEFAULT 1 NOT NULL,
    methode_valorisation            VARCHAR(20)   DEFAULT 'CMUP' NOT NULL,
    stock_mini                      REAL          DEFAULT 0 NOT NULL,
    stock_maxi                      REAL          DEFAULT 0 NOT NULL,
    stock_initial                   REAL          DEFAULT 0 NOT NULL,
    delai_reappro                   INTEGER       DEFAULT 0 NOT NULL,
    depot_defaut_code               VARCHAR(20),
    emplacement_defaut_code         VARCHAR(20),
    gere_lots                       SMALLINT      DEFAULT 0 NOT NULL,
    gere_peremption                 SMALLINT      DEFAULT 0 NOT NULL,
    duree_conservation_jours        INTEGER       DEFAULT 0 NOT NULL,
    delai_alerte_peremption_jours   INTEGER       DEFAULT 30 NOT NULL,
    fournisseur_principal_code      VARCHAR(50),
    reference_fournisseur           VARCHAR(255),
    prix_achat_ht                   REAL          DEFAULT 0 NOT NULL,
    prix_revient                    REAL          DEFAULT 0 NOT NULL,
    prix_vente_ht                   REAL          DEFAULT 0 NOT NULL,
    prix_vente_ht_gros              REAL          DEFAULT 0 NOT NULL,
    prix_vente_ht_demi_gros         REAL          DEFAULT 0 NOT NULL,
    taux_marge                      REAL          DEFAULT 0 NOT NULL,
    taux_remise_max                 REAL          DEFAULT 0 NOT NULL,
    code_type_tarif_defaut          VARCHAR(20),
    non_soumis_taxes                SMALLINT      DEFAULT 0 NOT NULL,
    categorie_comptable_vente_code  VARCHAR(20),
    categorie_comptable_achat_code  VARCHAR(20),
    compte_vente                    VARCHAR(20),
    compte_achat                    VARCHAR(20),
    compte_stock                    VARCHAR(20),
    image_chemin                    VARCHAR(255),
    image_principale                VARCHAR(300),
    image1                          VARCHAR(300),
    image2                          VARCHAR(300),
    image3                          VARCHAR(300),
    image4                          VARCHAR(300),
    image5                          VARCHAR(300),
    document_principal              VARCHAR(300),
    document1                       VARCHAR(300),
    document2                       VARCHAR(300),
    document3                       VARCHAR(300),
    document4                       VARCHAR(300),
    document5                       VARCHAR(300),
    date_creation                   VARCHAR(30)   DEFAULT (datetime('now','localtime')),
    date_modification               VARCHAR(30)   DEFAULT (datetime('now','localtime')),
    notes                           TEXT,
    CONSTRAINT uq_articles_code UNIQUE (code),
    CONSTRAINT fk_articles_famille_code FOREIGN KEY (famille_code) REFERENCES familles_articles (code) ON UPDATE CASCADE,
    CONSTRAINT fk_articles_unite_vente_code FOREIGN KEY (unite_vente_code) REFERENCES unites_mesure (code) ON UPDATE CASCADE,
    CONSTRAINT fk_articles_unite_achat_code FOREIGN KEY (unite_achat_code) REFERENCES unites_mesure (code) ON UPDATE CASCADE,
    CONSTRAINT fk_articles_conditionnement_vente_defaut FOREIGN KEY (conditionnement_vente_defaut) REFERENCES conditionnements (code) ON DELETE SET NULL ON UPDATE CASCADE,
    CONSTRAINT fk_articles_conditionnement_achat_defaut FOREIGN KEY (conditionnement_achat_defaut) REFERENCES conditionnements (code) ON DELETE SET NULL ON UPDATE CASCADE,
    CONSTRAINT fk_articles_depot_defaut_code FOREIGN KEY (depot_defaut_code) REFERENCES depots (code) ON DELETE SET NULL ON UPDATE CASCADE,
    CONSTRAINT fk_articles_emplacement_defaut_code FOREIGN KEY (emplacement_defaut_code) REFERENCES emplacements_depot (code) ON DELETE SET NULL ON UPDATE CASCADE,
    CONSTRAINT fk_articles_code_type_tarif_defaut FOREIGN KEY (code_type_tarif_defaut) REFERENCES types_tarifs (code) ON DELETE SET NULL ON UPDATE CASCADE,
    CONSTRAINT fk_articles_categorie_comptable_vente_code FOREIGN KEY (categorie_comptable_vente_code) REFERENCES categories_comptables (code) ON DELETE SET NULL ON UPDATE CASCADE,
    CONSTRAINT fk_articles_categorie_comptable_achat_code FOREIGN KEY (categorie_comptable_achat_code) REFERENCES categories_comptables (code) ON DELETE SET NULL ON UPDATE CASCADE
);
CREATE INDEX IF NOT EXISTS idx_articles_code_barre ON articles (code_barre);
CREATE INDEX IF NOT EXISTS idx_articles_fournisseur ON articles (fournisseur_principal_code);
CREATE INDEX IF NOT EXISTS idx_articles_famille ON articles (famille_code);
CREATE INDEX IF NOT EXISTS idx_articles_unite_vente ON articles (unite_vente_code);
CREATE INDEX IF NOT EXISTS idx_articles_unite_achat ON articles (unite_achat_code);
CREATE INDEX IF NOT EXISTS idx_articles_conditionnement_vente_defaut ON articles (conditionnement_vente_defaut);
CREATE INDEX IF NOT EXISTS idx_articles_conditionnement_achat_defaut ON articles (conditionnement_achat_defaut);
CREATE INDEX IF NOT EXISTS idx_articles_depot_defaut ON articles (depot_defaut_code);
CREATE INDEX IF NOT EXISTS idx_articles_emplacement_defaut ON articles (emplacement_defaut_code);
CREATE INDEX IF NOT EXISTS idx_articles_categorie_comptable_vente ON articles (categorie_comptable_vente_code);
CREATE INDEX IF NOT EXISTS idx_articles_categorie_comptable_achat ON articles (categorie_comptable_achat_code);
CREATE INDEX IF NOT EXISTS idx_articles_type_tarif ON articles (code_type_tarif_defaut);

CREATE TABLE IF NOT EXISTS articles_composes (
    id                    INTEGER      PRIMARY KEY AUTOINCREMENT,
    article_compose_code  VARCHAR(50)  NOT NULL,
    composant_code        VARCHAR(50)  NOT NULL,
    quantite              REAL         DEFAULT 1 NOT NULL,
    unite_code            VARCHAR(20),
    est_optionnel         SMALLINT     DEFAULT 0 NOT NULL,
    ordre                 INTEGER      DEFAULT 0 NOT NULL,
    notes                 TEXT,
    CONSTRAINT uq_articles_composes_article_compose_composant UNIQUE (article_compose_code, composant_code),
    CONSTRAINT fk_articles_composes_article_compose_code FOREIGN KEY (article_compose_code) REFERENCES articles (code) ON DELETE CASCADE ON UPDATE CASCADE,
    CONSTRAINT fk_articles_composes_composant_code FOREIGN KEY (composant_code) REFERENCES articles (code) ON UPDATE CASCADE,
    CONSTRAINT fk_articles_composes_unite_code FOREIGN KEY (unite_code) REFERENCES unites_mesure (code) ON UPDATE CASCADE
);
CREATE INDEX IF NOT EXISTS idx_articles_composes_composant ON articles_composes (composant_code);
CREATE INDEX IF NOT EXISTS idx_articles_composes_unite ON articles_composes (unite_code);

CREATE TABLE IF NOT EXISTS conditionnements_articles (
    id                    INTEGER      PRIMARY KEY AUTOINCREMENT,
    article_code          VARCHAR(50)  NOT NULL,
    conditionnement_code  VARCHAR(50)  NOT NULL,
    type_usage            VARCHAR(20)  DEFAULT 'TOUS' NOT NULL,
    quantite_contenu      REAL         DEFAULT 0 NOT NULL,
    prix_vente_ht         REAL         DEFAULT 0 NOT NULL,
    prix_achat_ht         REAL         DEFAULT 0 NOT NULL,
    code_barre            VARCHAR(50),
    est_actif             SMALLINT     DEFAULT 1 NOT NULL,
    CONSTRAINT uq_conditionnements_articles_article_conditionnement_type_usage UNIQUE (article_code, conditionnement_code, type_usage),
    CONSTRAINT fk_conditionnements_articles_article_code FOREIGN KEY (article_code) REFERENCES articles (code) ON DELETE CASCADE ON UPDATE CASCADE,
    CONSTRAINT fk_conditionnements_articles_conditionnement_code FOREIGN KEY (conditionnement_code) REFERENCES conditionnements (code) ON DELETE CASCADE ON UPDATE CASCADE
);
CREATE INDEX IF NOT EXISTS idx_cond_articles_conditionnement ON conditionnements_articles (conditionnement_code);
CREATE INDEX IF NOT EXISTS idx_cond_articles_code_barre ON conditionnements_articles (code_barre);

CREATE TABLE IF NOT EXISTS reprises_prix_achat (
    id             INTEGER      PRIMARY KEY AUTOINCREMENT,
    article_code   VARCHAR(50)  NOT NULL,
    prix_achat_ht  REAL         DEFAULT 0 NOT NULL,
    date_reprise   VARCHAR(30)  DEFAULT (date('now','localtime')),
    CONSTRAINT fk_reprises_prix_achat_article_code FOREIGN KEY (article_code) REFERENCES articles (code) ON DELETE CASCADE ON UPDATE CASCADE
);
CREATE INDEX IF NOT EXISTS idx_reprises_prix_achat_article ON reprises_prix_achat (article_code);

-- Stock

CREATE TABLE IF NOT EXISTS depots (
    id                INTEGER       PRIMARY KEY AUTOINCREMENT,
    code              VARCHAR(20)   NOT NULL,
    libelle           VARCHAR(255)  NOT NULL,
    description       VARCHAR(255),
    adresse_ligne1    VARCHAR(255),
    adresse_ligne2    VARCHAR(255),
    ville             VARCHAR(255),
    pays              VARCHAR(255),
    telephone         VARCHAR(255),
    responsable_code  VARCHAR(20),
    type_depot        VARCHAR(20)   DEFAULT 'PRINCIPAL' NOT NULL,
    est_actif         SMALLINT      DEFAULT 1 NOT NULL,
    est_par_defaut    SMALLINT      DEFAULT 0 NOT NULL,
    date_creation     VARCHAR(30)   DEFAULT (datetime('now','localtime')),
    notes             TEXT,
    CONSTRAINT uq_depots_code UNIQUE (code),
    CONSTRAINT fk_depots_responsable_code FOREIGN KEY (responsable_code) REFERENCES employes (code) ON DELETE SET NULL ON UPDATE CASCADE
);
CREATE INDEX IF NOT EXISTS idx_depots_responsable ON depots (responsable_code);

CREATE TABLE IF NOT EXISTS emplacements_depot (
    id                INTEGER       PRIMARY KEY AUTOINCREMENT,
    depot_code        VARCHAR(20)   NOT NULL,
    code              VARCHAR(20)   NOT NULL,
    libelle           VARCHAR(255)  NOT NULL,
    description       VARCHAR(255),
    type_emplacement  VARCHAR(255),
    capacite_max      REAL          DEFAULT 0 NOT NULL,
    est_actif         SMALLINT      DEFAULT 1 NOT NULL,
    CONSTRAINT uq_emplacements_depot_code UNIQUE (code),
    CONSTRAINT fk_emplacements_depot_depot_code FOREIGN KEY (depot_code) REFERENCES depots (code) ON DELETE CASCADE ON UPDATE CASCADE
);
CREATE INDEX IF NOT EXISTS idx_emplacements_depot ON emplacements_depot (depot_code);

CREATE TABLE IF NOT EXISTS stocks (
    id                       INTEGER      PRIMARY KEY AUTOINCREMENT,
    article_code             VARCHAR(50)  NOT NULL,
    depot_code               VARCHAR(20)  NOT NULL,
    emplacement_code         VARCHAR(20)  DEFAULT '' NOT NULL,
    quantite_reelle          REAL         DEFAULT 0 NOT NULL,
    quantite_reservee        REAL         DEFAULT 0 NOT NULL,
    quantite_commandee       REAL         DEFAULT 0 NOT NULL,
    prix_moyen_pondere       REAL         DEFAULT 0 NOT NULL,
    valeur_stock             REAL         DEFAULT 0 NOT NULL,
    date_dernier_mouvement   VARCHAR(30),
    date_dernier_inventaire  VARCHAR(30),
    quantite_inventaire      REAL         DEFAULT 0 NOT NULL,
    CONSTRAINT uq_stocks_article_depot_emplacement UNIQUE (article_code, depot_code, emplacement_code),
    CONSTRAINT fk_stocks_article_code FOREIGN KEY (article_code) REFERENCES articles (code) ON DELETE CASCADE ON UPDATE CASCADE,
    CONSTRAINT fk_stocks_depot_code FOREIGN KEY (depot_code) REFERENCES depots (code) ON UPDATE CASCADE
);
CREATE INDEX IF NOT EXISTS idx_stocks_depot ON stocks (depot_code);

CREATE TABLE IF NOT EXISTS mouvements_stock (
    id                            INTEGER       PRIMARY KEY AUTOINCREMENT,
    numero                        VARCHAR(80)   NOT NULL,
    article_code                  VARCHAR(50)   NOT NULL,
    depot_source_code             VARCHAR(20),
    emplacement_source_code       VARCHAR(20),
    depot_destination_code        VARCHAR(20),
    emplacement_destination_code  VARCHAR(20),
    type_mouvement                VARCHAR(20)   NOT NULL,
    sens                          VARCHAR(20)   NOT NULL,
    date_mouvement                VARCHAR(30)   DEFAULT (date('now','localtime')) NOT NULL,
    quantite                      REAL          DEFAULT 0 NOT NULL,
    unite_code                    VARCHAR(20),
    prix_unitaire_ht              REAL          DEFAULT 0 NOT NULL,
    valeur_totale_ht              REAL          DEFAULT 0 NOT NULL,
    prix_moyen_avant              REAL          DEFAULT 0 NOT NULL,
    prix_moyen_apres              REAL          DEFAULT 0 NOT NULL,
    stock_avant                   REAL          DEFAULT 0 NOT NULL,
    stock_apres                   REAL          DEFAULT 0 NOT NULL,
    document_type                 VARCHAR(20),
    document_numero               VARCHAR(50),
    lot_numero                    VARCHAR(50),
    numero_serie                  VARCHAR(255),
    date_expiration               VARCHAR(30),
    operateur_code                VARCHAR(20),
    motif                         VARCHAR(255),
    notes                         TEXT,
    date_creation                 VARCHAR(30)   DEFAULT (datetime('now','localtime')),
    projet_code                   VARCHAR(20),
    enregistre_le                 VARCHAR(30),
    fixe                          VARCHAR(20),
    CONSTRAINT uq_mouvements_stock_numero UNIQUE (numero),
    CONSTRAINT ck_mouvements_stock_sens CHECK (sens IN ('ENTREE', 'SORTIE')),
    CONSTRAINT fk_mouvements_stock_article_code FOREIGN KEY (article_code) REFERENCES articles (code) ON UPDATE CASCADE,
    CONSTRAINT fk_mouvements_stock_depot_source_code FOREIGN KEY (depot_source_code) REFERENCES depots (code) ON UPDATE CASCADE,
    CONSTRAINT fk_mouvements_stock_emplacement_source_code FOREIGN KEY (emplacement_source_code) REFERENCES emplacements_depot (code) ON DELETE SET NULL ON UPDATE CASCADE,
    CONSTRAINT fk_mouvements_stock_depot_destination_code FOREIGN KEY (depot_destination_code) REFERENCES depots (code) ON UPDATE CASCADE,
    CONSTRAINT fk_mouvements_stock_emplacement_destination_code FOREIGN KEY (emplacement_destination_code) REFERENCES emplacements_depot (code) ON DELETE SET NULL ON UPDATE CASCADE,
    CONSTRAINT fk_mouvements_stock_unite_code FOREIGN KEY (unite_code) REFERENCES unites_mesure (code) ON UPDATE CASCADE,
    CONSTRAINT fk_mouvements_stock_operateur_code FOREIGN KEY (operateur_code) REFERENCES employes (code) ON DELETE SET NULL ON UPDATE CASCADE,
    CONSTRAINT fk_mouvements_stock_projet_code FOREIGN KEY (projet_code) REFERENCES projets (code) ON UPDATE CASCADE
);
CREATE INDEX IF NOT EXISTS idx_mvt_stock_date ON mouvements_stock (date_mouvement, id);
CREATE INDEX IF NOT EXISTS idx_mvt_stock_article_date ON mouvements_stock (article_code, date_mouvement);
CREATE INDEX IF NOT EXISTS idx_mvt_stock_type_date ON mouvements_stock (type_mouvement, date_mouvement);
CREATE INDEX IF NOT EXISTS idx_mvt_stock_source_date ON mouvements_stock (depot_source_code, date_mouvement);
CREATE INDEX IF NOT EXISTS idx_mvt_stock_destination_date ON mouvements_stock (depot_destination_code, date_mouvement);
CREATE INDEX IF NOT EXISTS idx_mvt_stock_lot ON mouvements_stock (article_code, lot_numero);
CREATE INDEX IF NOT EXISTS idx_mvt_stock_document ON mouvements_stock (document_numero);
CREATE INDEX IF NOT EXISTS idx_mvt_stock_emplacement_source ON mouvements_stock (emplacement_source_code);
CREATE INDEX IF NOT EXISTS idx_mvt_stock_emplacement_destination ON mouvements_stock (emplacement_destination_code);
CREATE INDEX IF NOT EXISTS idx_mvt_stock_unite ON mouvements_stock (unite_code);
CREATE INDEX IF NOT EXISTS idx_mvt_stock_operateur ON mouvements_stock (operateur_code);
CREATE INDEX IF NOT EXISTS idx_mvt_stock_projet ON mouvements_stock (projet_code);

CREATE TABLE IF NOT EXISTS lots_articles (
    id                 INTEGER      PRIMARY KEY AUTOINCREMENT,
    numero_lot         VARCHAR(50)  NOT NULL,
    article_code       VARCHAR(50)  NOT NULL,
    date_fabrication   VARCHAR(30),
    date_peremption    VARCHAR(30),
    quantite_initiale  REAL         DEFAULT 0 NOT NULL,
    prix_achat_ht      REAL         DEFAULT 0 NOT NULL,
    depot_code         VARCHAR(20),
    fournisseur_code   VARCHAR(50),
    document_origine   VARCHAR(80),
    statut             VARCHAR(20)  DEFAULT 'ACTIF' NOT NULL,
    est_actif          SMALLINT     DEFAULT 1 NOT NULL,
    date_creation      VARCHAR(30)  DEFAULT (date('now','localtime')),
    date_modification  VARCHAR(30),
    notes              TEXT,
    CONSTRAINT uq_lots_articles_article_numero_lot UNIQUE (article_code, numero_lot),
    CONSTRAINT fk_lots_articles_article_code FOREIGN KEY (article_code) REFERENCES articles (code) ON DELETE CASCADE ON UPDATE CASCADE,
    CONSTRAINT fk_lots_articles_depot_code FOREIGN KEY (depot_code) REFERENCES depots (code) ON DELETE SET NULL ON UPDATE CASCADE,
    CONSTRAINT fk_lots_articles_fournisseur_code FOREIGN KEY (fournisseur_code) REFERENCES fournisseurs (code) ON DELETE SET NULL ON UPDATE CASCADE
);
CREATE INDEX IF NOT EXISTS idx_lots_date_peremption ON lots_articles (date_peremption);
CREATE INDEX IF NOT EXISTS idx_lots_depot ON lots_articles (depot_code);
CREATE INDEX IF NOT EXISTS idx_lots_fournisseur ON lots_articles (fournisseur_code);

-- What each depot holds of each lot; triggers keep it.
CREATE TABLE IF NOT EXISTS stocks_lots (
    id                      INTEGER      PRIMARY KEY AUTOINCREMENT,
    article_code            VARCHAR(50)  NOT NULL,
    lot_numero              VARCHAR(50)  NOT NULL,
    depot_code              VARCHAR(20)  NOT NULL,
    quantite                REAL         DEFAULT 0 NOT NULL,
    date_dernier_mouvement  VARCHAR(30),
    CONSTRAINT uq_stocks_lots_article_lot_depot UNIQUE (article_code, lot_numero, depot_code),
    CONSTRAINT fk_stocks_lots_article_code FOREIGN KEY (article_code) REFERENCES articles (code) ON DELETE CASCADE ON UPDATE CASCADE,
    CONSTRAINT fk_stocks_lots_depot_code FOREIGN KEY (depot_code) REFERENCES depots (code) ON UPDATE CASCADE
);
CREATE INDEX IF NOT EXISTS idx_stocks_lots_depot ON stocks_lots (depot_code);

-- Movements that were corrected or taken away, with the average cost that they had found: those after them are to be valued again.
CREATE TABLE IF NOT EXISTS stocks_a_revoir (
    id            INTEGER      PRIMARY KEY AUTOINCREMENT,
    mouvement_id  INTEGER      NOT NULL,
    article_code  VARCHAR(50)  NOT NULL,
    depot_code    VARCHAR(20)  NOT NULL,
    prix_moyen    REAL
);

-- The movements of a past day, added up when somebody first asks; a change of that day takes its rows away. One row has no type: it says
-- that the day was added up, even if nothing moved.
CREATE TABLE IF NOT EXISTS cumuls_mouvements (
    id                      INTEGER      PRIMARY KEY AUTOINCREMENT,
    jour                    VARCHAR(10)  NOT NULL,
    type_mouvement          VARCHAR(20)  DEFAULT '' NOT NULL,
    sens                    VARCHAR(20)  DEFAULT '' NOT NULL,
    depot_source_code       VARCHAR(20),
    depot_destination_code  VARCHAR(20),
    nombre                  INTEGER      DEFAULT 0 NOT NULL,
    quantite                REAL         DEFAULT 0 NOT NULL,
    valeur                  REAL         DEFAULT 0 NOT NULL
);
CREATE INDEX IF NOT EXISTS idx_cumuls_mouvements_jour ON cumuls_mouvements (jour);

CREATE TABLE IF NOT EXISTS inventaires_comptages (
    id                INTEGER       PRIMARY KEY AUTOINCREMENT,
    id_requete        VARCHAR(36)   NOT NULL,
    depot_code        VARCHAR(20)   NOT NULL,
    utilisateur_id    INTEGER,
    appareil_id       INTEGER,
    debut             VARCHAR(30),
    fin               VARCHAR(30),
    recu_le           VARCHAR(30)   DEFAULT (datetime('now','localtime')) NOT NULL,
    decalage_horloge  INTEGER,
    statut            VARCHAR(20)   DEFAULT 'RECU' NOT NULL,
    valide_par        VARCHAR(50),
    valide_le         VARCHAR(30),
    motif             VARCHAR(500),
    CONSTRAINT uq_inventaires_comptages_appareil_id_requete UNIQUE (appareil_id, id_requete),
    CONSTRAINT fk_inventaires_comptages_depot_code FOREIGN KEY (depot_code) REFERENCES depots (code) ON UPDATE CASCADE,
    CONSTRAINT fk_inventaires_comptages_utilisateur_id FOREIGN KEY (utilisateur_id) REFERENCES utilisateurs (id) ON DELETE SET NULL,
    CONSTRAINT fk_inventaires_comptages_appareil_id FOREIGN KEY (appareil_id) REFERENCES api_appareils (id) ON DELETE SET NULL
);
CREATE INDEX IF NOT EXISTS idx_comptages_statut ON inventaires_comptages (statut);
CREATE INDEX IF NOT EXISTS idx_comptages_depot ON inventaires_comptages (depot_code);
CREATE INDEX IF NOT EXISTS idx_comptages_utilisateur ON inventaires_comptages (utilisateur_id);

CREATE TABLE IF NOT EXISTS inventaires_comptages_lignes (
    id                INTEGER       PRIMARY KEY AUTOINCREMENT,
    comptage_id       INTEGER       NOT NULL,
    article_code      VARCHAR(50)   NOT NULL,
    quantite_comptee  REAL          DEFAULT 0 NOT NULL,
    compte_le         VARCHAR(30),
    note              VARCHAR(500),
    CONSTRAINT fk_inventaires_comptages_lignes_comptage_id FOREIGN KEY (comptage_id) REFERENCES inventaires_comptages (id) ON DELETE CASCADE
);
CREATE INDEX IF NOT EXISTS idx_comptages_lignes_comptage ON inventaires_comptages_lignes (comptage_id);

-- Parties and lists

CREATE TABLE IF NOT EXISTS clients (
    id                   INTEGER       PRIMARY KEY AUTOINCREMENT,
    code                 VARCHAR(50)   NOT NULL,
    type_tiers           VARCHAR(20)   DEFAULT 'CLIENT' NOT NULL,
    raison_sociale       VARCHAR(255)  NOT NULL,
    nom_court            VARCHAR(255),
    est_personne_morale  SMALLINT      DEFAULT 1 NOT NULL,
    civilite             VARCHAR(255),
    prenom               VARCHAR(255),
    forme_juridique      VARCHAR(255),
    categorie_code       VARCHAR(20),
    numero_contribuable  VARCHAR(255),
    numero_rccm          VARCHAR(255),
    numero_cnss          VARCHAR(255),
    adresse_ligne1       VARCHAR(255),
    adresse_ligne2       VARCHAR(255),
    quartier             VARCHAR(255),
    ville                VARCHAR(255),
    code_postal          VARCHAR(255),
    pays                 VARCHAR(255),
    boite_postale        VARCHAR(255),
    telephone1           VARCHAR(255),
    telephone2           VARCHAR(255),
    mobile               VARCHAR(255),
    fax                  VARCHAR(255),
    email                VARCHAR(255),
    email_comptabilite   VARCHAR(255),
    site_web             VARCHAR(255),
    contact_nom          VARCHAR(255),
    contact_prenom       VARCHAR(255),
    contact_poste        VARCHAR(255),
    contact_telephone    VARCHAR(255),
    contact_email        VARCHAR(255),
    mode_paiement_code   VARCHAR(20),
    delai_paiement       INTEGER       DEFAULT 30 NOT NULL,
    plafond_credit       REAL          DEFAULT 0 NOT NULL,
    encours_actuel       REAL          DEFAULT 0 NOT NULL,
    tarif_code           VARCHAR(20),
    code_type_tarif      VARCHAR(20),
    taux_remise_global   REAL          DEFAULT 0 NOT NULL,
    compte_tiers         VARCHAR(20),
    banque_nom           VARCHAR(255),
    banque_agence        VARCHAR(255),
    rib                  VARCHAR(255),
    iban                 VARCHAR(255),
    logo_chemin          VARCHAR(255),
    est_actif            SMALLINT      DEFAULT 1 NOT NULL,
    est_bloque           SMALLINT      DEFAULT 0 NOT NULL,
    est_exonere          SMALLINT      DEFAULT 0 NOT NULL,
    motif_blocage        VARCHAR(255),
    date_debut_relation  VARCHAR(30),
    date_creation        VARCHAR(30)   DEFAULT (datetime('now','localtime')),
    date_modification    VARCHAR(30),
    notes                TEXT,
    CONSTRAINT uq_clients_code UNIQUE (code),
    CONSTRAINT fk_clients_categorie_code FOREIGN KEY (categorie_code) REFERENCES categories_tiers (code) ON UPDATE CASCADE,
    CONSTRAINT fk_clients_mode_paiement_code FOREIGN KEY (mode_paiement_code) REFERENCES modes_paiement (code) ON UPDATE CASCADE,
    CONSTRAINT fk_clients_tarif_code FOREIGN KEY (tarif_code) REFERENCES tarifs (code) ON UPDATE CASCADE
);
CREATE INDEX IF NOT EXISTS idx_clients_categorie ON clients (categorie_code);
CREATE INDEX IF NOT EXISTS idx_clients_mode_paiement ON clients (mode_paiement_code);
CREATE INDEX IF NOT EXISTS idx_clients_tarif ON clients (tarif_code);

CREATE TABLE IF NOT EXISTS fournisseurs (
    id                   INTEGER       PRIMARY KEY AUTOINCREMENT,
    code                 VARCHAR(50)   NOT NULL,
    type_tiers           VARCHAR(20)   DEFAULT 'FOURNISSEUR' NOT NULL,
    raison_sociale       VARCHAR(255)  NOT NULL,
    nom_court            VARCHAR(255),
    est_personne_morale  SMALLINT      DEFAULT 1 NOT NULL,
    civilite             VARCHAR(255),
    prenom               VARCHAR(255),
    forme_juridique      VARCHAR(255),
    categorie_code       VARCHAR(20),
    numero_contribuable  VARCHAR(255),
    numero_rccm          VARCHAR(255),
    numero_cnss          VARCHAR(255),
    adresse_ligne1       VARCHAR(255),
    adresse_ligne2       VARCHAR(255),
    quartier             VARCHAR(255),
    ville                VARCHAR(255),
    code_postal          VARCHAR(255),
    pays                 VARCHAR(255),
    boite_postale        VARCHAR(255),
    telephone1           VARCHAR(255),
    telephone2           VARCHAR(255),
    mobile               VARCHAR(255),
    fax                  VARCHAR(255),
    email                VARCHAR(255),
    email_comptabilite   VARCHAR(255),
    site_web             VARCHAR(255),
    contact_nom          VARCHAR(255),
    contact_prenom       VARCHAR(255),
    contact_poste        VARCHAR(255),
    contact_telephone    VARCHAR(255),
    contact_email        VARCHAR(255),
    mode_paiement_code   VARCHAR(20),
    delai_paiement       INTEGER       DEFAULT 30 NOT NULL,
    plafond_credit       REAL          DEFAULT 0 NOT NULL,
    encours_actuel       REAL          DEFAULT 0 NOT NULL,
    compte_tiers         VARCHAR(20),
    banque_nom           VARCHAR(255),
    banque_agence        VARCHAR(255),
    rib                  VARCHAR(255),
    iban                 VARCHAR(255),
    logo_chemin          VARCHAR(255),
    est_actif            SMALLINT      DEFAULT 1 NOT NULL,
    est_bloque           SMALLINT      DEFAULT 0 NOT NULL,
    motif_blocage        VARCHAR(255),
    date_debut_relation  VARCHAR(30),
    date_creation        VARCHAR(30)   DEFAULT (datetime('now','localtime')),
    date_modification    VARCHAR(30),
    notes                TEXT,
    CONSTRAINT uq_fournisseurs_code UNIQUE (code),
    CONSTRAINT fk_fournisseurs_categorie_code FOREIGN KEY (categorie_code) REFERENCES categories_tiers (code) ON UPDATE CASCADE,
    CONSTRAINT fk_fournisseurs_mode_paiement_code FOREIGN KEY (mode_paiement_code) REFERENCES modes_paiement (code) ON UPDATE CASCADE
);
CREATE INDEX IF NOT EXISTS idx_fournisseurs_categorie ON fournisseurs (categorie_code);
CREATE INDEX IF NOT EXISTS idx_fournisseurs_mode_paiement ON fournisseurs (mode_paiement_code);

CREATE TABLE IF NOT EXISTS categories_tiers (
    id          INTEGER       PRIMARY KEY AUTOINCREMENT,
    code        VARCHAR(20)   NOT NULL,
    libelle     VARCHAR(255)  NOT NULL,
    type_tiers  VARCHAR(20)   NOT NULL,
    est_actif   SMALLINT      DEFAULT 1 NOT NULL,
    CONSTRAINT uq_categories_tiers_code UNIQUE (code)
);

CREATE TABLE IF NOT EXISTS modes_paiement (
    id                  INTEGER       PRIMARY KEY AUTOINCREMENT,
    code                VARCHAR(20)   NOT NULL,
    libelle             VARCHAR(255)  NOT NULL,
    type_paiement       VARCHAR(20)   NOT NULL,
    delai_encaissement  INTEGER       DEFAULT 0 NOT NULL,
    compte_banque       VARCHAR(255),
    banque_nom          VARCHAR(255),
    frais_pourcentage   REAL          DEFAULT 0 NOT NULL,
    frais_fixe          REAL          DEFAULT 0 NOT NULL,
    est_actif           SMALLINT      DEFAULT 1 NOT NULL,
    CONSTRAINT uq_modes_paiement_code UNIQUE (code),
    CONSTRAINT ck_modes_paiement_type_paiement CHECK (type_paiement IN ('ESPECES', 'CHEQUE', 'VIREMENT', 'CARTE_BANCAIRE', 'MOBILE_MONEY',
        'EFFET_COMMERCE', 'COMPENSATION', 'CREDIT', 'AUTRE'))
);

CREATE TABLE IF NOT EXISTS conditions_reglement (
    id             INTEGER       PRIMARY KEY AUTOINCREMENT,
    code           VARCHAR(20)   NOT NULL,
    libelle        VARCHAR(255)  NOT NULL,
    delai_jours    INTEGER       DEFAULT 0 NOT NULL,
    taux_escompte  REAL          DEFAULT 0 NOT NULL,
    est_actif      SMALLINT      DEFAULT 1 NOT NULL,
    CONSTRAINT uq_conditions_reglement_code UNIQUE (code)
);

CREATE TABLE IF NOT EXISTS categories_comptables (
    id                INTEGER       PRIMARY KEY AUTOINCREMENT,
    code              VARCHAR(20)   NOT NULL,
    libelle           VARCHAR(255)  NOT NULL,
    type_operation    VARCHAR(20)   NOT NULL,
    taxe_applicable   SMALLINT      DEFAULT 1 NOT NULL,
    compte_comptable  VARCHAR(20),
    description       TEXT,
    est_actif         SMALLINT      DEFAULT 1 NOT NULL,
    CONSTRAINT uq_categories_comptables_code UNIQUE (code)
);

-- Payments and expenses

-- `montant_rendu`, of a refund: what its shares come to, in coins; null until the program has added them up.
CREATE TABLE IF NOT EXISTS reglements (
    id                  INTEGER       PRIMARY KEY AUTOINCREMENT,
    numero              VARCHAR(50)   NOT NULL,
    type_reglement      VARCHAR(30)   NOT NULL,
    sens                VARCHAR(20)   NOT NULL,
    date_reglement      VARCHAR(30)   DEFAULT (date('now','localtime')) NOT NULL,
    date_valeur         VARCHAR(30),
    tiers_type          VARCHAR(20),
    tiers_id            INTEGER,
    tiers_nom           VARCHAR(255),
    mode_paiement_code  VARCHAR(20)   NOT NULL,
    reference_paiement  VARCHAR(255),
    banque_nom          VARCHAR(255),
    montant             REAL          DEFAULT 0 NOT NULL,
    montant_applique    REAL          DEFAULT 0 NOT NULL,
    montant_disponible  REAL          DEFAULT 0 NOT NULL,
    statut              VARCHAR(30)   DEFAULT 'EN_ATTENTE' NOT NULL,
    taxe_code           VARCHAR(20),
    periode_taxe        VARCHAR(255),
    notes               TEXT,
    createur_code       VARCHAR(20),
    date_creation       VARCHAR(30)   DEFAULT (datetime('now','localtime')),
    date_modification   VARCHAR(30),
    impact_tresorerie   INTEGER       DEFAULT 1 NOT NULL,
    projet_code         VARCHAR(20),
    montant_rendu       REAL,
    CONSTRAINT uq_reglements_numero UNIQUE (numero),
    CONSTRAINT fk_reglements_mode_paiement_code FOREIGN KEY (mode_paiement_code) REFERENCES modes_paiement (code) ON UPDATE CASCADE,
    CONSTRAINT fk_reglements_taxe_code FOREIGN KEY (taxe_code) REFERENCES types_taxes (code) ON UPDATE CASCADE,
    CONSTRAINT fk_reglements_createur_code FOREIGN KEY (createur_code) REFERENCES employes (code) ON DELETE SET NULL ON UPDATE CASCADE,
    CONSTRAINT fk_reglements_projet_code FOREIGN KEY (projet_code) REFERENCES projets (code) ON UPDATE CASCADE
);
CREATE INDEX IF NOT EXISTS idx_reglements_type_date ON reglements (type_reglement, date_reglement);
CREATE INDEX IF NOT EXISTS idx_reglements_tiers_date ON reglements (tiers_type, tiers_id, date_reglement, sens, statut, montant);
CREATE INDEX IF NOT EXISTS idx_reglements_mode_montant ON reglements (mode_paiement_code, sens, statut, montant);
CREATE INDEX IF NOT EXISTS idx_reglements_reference ON reglements (reference_paiement);
CREATE INDEX IF NOT EXISTS idx_reglements_taxe ON reglements (taxe_code);
CREATE INDEX IF NOT EXISTS idx_reglements_createur ON reglements (createur_code);
CREATE INDEX IF NOT EXISTS idx_reglements_projet ON reglements (projet_code);

CREATE TABLE IF NOT EXISTS affectations_reglements (
    id                INTEGER      PRIMARY KEY AUTOINCREMENT,
    reglement_numero  VARCHAR(50)  NOT NULL,
    document_numero   VARCHAR(50)  NOT NULL,
    montant_affecte   REAL         DEFAULT 0 NOT NULL,
    date_affectation  VARCHAR(30)  DEFAULT (date('now','localtime')) NOT NULL,
    notes             TEXT,
    CONSTRAINT uq_affectations_reglements_reglement_document UNIQUE (reglement_numero, document_numero),
    CONSTRAINT fk_affectations_reglements_reglement_numero FOREIGN KEY (reglement_numero) REFERENCES reglements (numero) ON UPDATE CASCADE,
    CONSTRAINT fk_affectations_reglements_document_numero FOREIGN KEY (document_numero) REFERENCES entetes_documents (numero) ON UPDATE CASCADE
);
CREATE INDEX IF NOT EXISTS idx_affectations_document ON affectations_reglements (document_numero);

CREATE TABLE IF NOT EXISTS operations_tresorerie (
    id                INTEGER      PRIMARY KEY AUTOINCREMENT,
    reglement_numero  VARCHAR(50)  NOT NULL,
    nature            VARCHAR(20)  NOT NULL,
    lien              VARCHAR(50),
    date_creation     VARCHAR(30)  DEFAULT (datetime('now','localtime')),
    CONSTRAINT uq_operations_tresorerie_reglement_numero UNIQUE (reglement_numero),
    CONSTRAINT fk_operations_tresorerie_reglement_numero FOREIGN KEY (reglement_numero) REFERENCES reglements (numero) ON DELETE CASCADE ON UPDATE CASCADE,
    CONSTRAINT fk_operations_tresorerie_lien FOREIGN KEY (lien) REFERENCES reglements (numero) ON DELETE SET NULL ON UPDATE CASCADE
);
CREATE INDEX IF NOT EXISTS idx_operations_lien ON operations_tresorerie (lien);

CREATE TABLE IF NOT EXISTS categories_depenses (
    id                INTEGER       PRIMARY KEY AUTOINCREMENT,
    code              VARCHAR(20)   NOT NULL,
    libelle           VARCHAR(255)  NOT NULL,
    description       TEXT,
    compte_comptable  VARCHAR(20),
    est_actif         SMALLINT      DEFAULT 1 NOT NULL,
    CONSTRAINT uq_categories_depenses_code UNIQUE (code)
);

CREATE TABLE IF NOT EXISTS depenses (
    id                   INTEGER       PRIMARY KEY AUTOINCREMENT,
    numero               VARCHAR(50)   NOT NULL,
    categorie_code       VARCHAR(20),
    date_depense         VARCHAR(30)   DEFAULT (date('now','localtime')) NOT NULL,
    libelle              VARCHAR(255)  NOT NULL,
    description          TEXT,
    beneficiaire         VARCHAR(255),
    tiers_id             INTEGER,
    montant_ht           REAL          DEFAULT 0 NOT NULL,
    taux_taxe            REAL          DEFAULT 0 NOT NULL,
    montant_taxe         REAL          DEFAULT 0 NOT NULL,
    montant_ttc          REAL          DEFAULT 0 NOT NULL,
    mode_paiement_code   VARCHAR(20),
    reference_paiement   VARCHAR(255),
    employe_code         VARCHAR(20),
    est_rembourse        SMALLINT      DEFAULT 0 NOT NULL,
    justificatif_chemin  VARCHAR(500),
    statut               VARCHAR(20)   DEFAULT 'BROUILLON' NOT NULL,
    notes                TEXT,
    date_creation        VARCHAR(30)   DEFAULT (datetime('now','localtime')),
    date_modification    VARCHAR(30),
    projet_code          VARCHAR(20),
    CONSTRAINT uq_depenses_numero UNIQUE (numero),
    CONSTRAINT fk_depenses_categorie_code FOREIGN KEY (categorie_code) REFERENCES categories_depenses (code) ON UPDATE CASCADE,
    CONSTRAINT fk_depenses_mode_paiement_code FOREIGN KEY (mode_paiement_code) REFERENCES modes_paiement (code) ON UPDATE CASCADE,
    CONSTRAINT fk_depenses_employe_code FOREIGN KEY (employe_code) REFERENCES employes (code) ON UPDATE CASCADE,
    CONSTRAINT fk_depenses_projet_code FOREIGN KEY (projet_code) REFERENCES projets (code) ON UPDATE CASCADE
);
CREATE INDEX IF NOT EXISTS idx_depenses_date_depense ON depenses (date_depense);
CREATE INDEX IF NOT EXISTS idx_depenses_categorie ON depenses (categorie_code);
CREATE INDEX IF NOT EXISTS idx_depenses_mode_paiement ON depenses (mode_paiement_code);
CREATE INDEX IF NOT EXISTS idx_depenses_employe ON depenses (employe_code);
CREATE INDEX IF NOT EXISTS idx_depenses_projet ON depenses (projet_code);

-- Registers and till

CREATE TABLE IF NOT EXISTS caisses (
    id              INTEGER       PRIMARY KEY AUTOINCREMENT,
    code            VARCHAR(20)   NOT NULL,
    libelle         VARCHAR(100)  NOT NULL,
    depot_code      VARCHAR(20),
    est_actif       SMALLINT      DEFAULT 1 NOT NULL,
    est_par_defaut  SMALLINT      DEFAULT 0 NOT NULL,
    notes           TEXT,
    date_creation   VARCHAR(30)   DEFAULT (date('now','localtime')),
    CONSTRAINT uq_caisses_code UNIQUE (code),
    CONSTRAINT fk_caisses_depot_code FOREIGN KEY (depot_code) REFERENCES depots (code) ON UPDATE CASCADE
);
CREATE INDEX IF NOT EXISTS idx_caisses_depot ON caisses (depot_code);

CREATE TABLE IF NOT EXISTS utilisateurs_caisses (
    id              INTEGER  PRIMARY KEY AUTOINCREMENT,
    utilisateur_id  INTEGER  NOT NULL,
    caisse_id       INTEGER  NOT NULL,
    CONSTRAINT uq_utilisateurs_caisses_utilisateur_caisse UNIQUE (utilisateur_id, caisse_id),
    CONSTRAINT fk_utilisateurs_caisses_utilisateur_id FOREIGN KEY (utilisateur_id) REFERENCES utilisateurs (id) ON DELETE CASCADE,
    CONSTRAINT fk_utilisateurs_caisses_caisse_id FOREIGN KEY (caisse_id) REFERENCES caisses (id) ON DELETE CASCADE
);
CREATE INDEX IF NOT EXISTS idx_utilisateurs_caisses_caisse ON utilisateurs_caisses (caisse_id);

CREATE TABLE IF NOT EXISTS sessions_caisse (
    id                         INTEGER      PRIMARY KEY AUTOINCREMENT,
    numero                     VARCHAR(50)  NOT NULL,
    caisse_id                  INTEGER      NOT NULL,
    caissier_login             VARCHAR(50)  NOT NULL,
    statut                     VARCHAR(20)  DEFAULT 'OUVERTE' NOT NULL,
    solde_ouverture            REAL         DEFAULT 0 NOT NULL,
    solde_attendu              REAL,
    ecart_ouverture            REAL,
    solde_theorique_fermeture  REAL,
    solde_reel_fermeture       REAL,
    solde_reporte              REAL,
    date_ouverture             VARCHAR(30)  DEFAULT (datetime('now','localtime')) NOT NULL,
    date_fermeture             VARCHAR(30),
    date_cloture               VARCHAR(30),
    cloture_par_login          VARCHAR(50),
    nb_reouvertures            INTEGER      DEFAULT 0 NOT NULL,
    date_derniere_reouverture  VARCHAR(30),
    reouvert_par_login         VARCHAR(50),
    notes_ouverture            TEXT,
    notes_fermeture            TEXT,
    ouverture_automatique      SMALLINT     DEFAULT 0 NOT NULL,
    date_creation              VARCHAR(30)  DEFAULT (datetime('now','localtime')),
    date_modification          VARCHAR(30),
    CONSTRAINT uq_sessions_caisse_numero UNIQUE (numero),
    CONSTRAINT fk_sessions_caisse_caisse_id FOREIGN KEY (caisse_id) REFERENCES caisses (id),
    CONSTRAINT fk_sessions_caisse_caissier_login FOREIGN KEY (caissier_login) REFERENCES utilisateurs (login) ON UPDATE CASCADE
);
CREATE INDEX IF NOT EXISTS idx_sess_caisse_caisse_ouverture ON sessions_caisse (caisse_id, date_ouverture);
CREATE INDEX IF NOT EXISTS idx_sess_caisse_caisse_cloture ON sessions_caisse (caisse_id, statut, date_cloture);
CREATE INDEX IF NOT EXISTS idx_sess_caisse_ouverture ON sessions_caisse (date_ouverture);
CREATE INDEX IF NOT EXISTS idx_sess_caisse_caissier ON sessions_caisse (caissier_login);

CREATE TABLE IF NOT EXISTS mouvements_caisse (
    id                    INTEGER       PRIMARY KEY AUTOINCREMENT,
    session_caisse_id     INTEGER       NOT NULL,
    type_mouvement        VARCHAR(20)   NOT NULL,
    categorie             VARCHAR(255),
    montant               REAL          NOT NULL,
    libelle               VARCHAR(200)  NOT NULL,
    beneficiaire          VARCHAR(255),
    mode_paiement         VARCHAR(20),
    mouvement_corrige_id  INTEGER,
    a_la_main             SMALLINT      DEFAULT 0 NOT NULL,
    reglement_numero      VARCHAR(50),
    depense_numero        VARCHAR(50),
    utilisateur_login     VARCHAR(50)   NOT NULL,
    date_mouvement        VARCHAR(30)   DEFAULT (datetime('now','localtime')) NOT NULL,
    date_creation         VARCHAR(30)   DEFAULT (datetime('now','localtime')),
    CONSTRAINT fk_mouvements_caisse_session_caisse_id FOREIGN KEY (session_caisse_id) REFERENCES sessions_caisse (id),
    CONSTRAINT fk_mouvements_caisse_mode_paiement FOREIGN KEY (mode_paiement) REFERENCES modes_paiement (code) ON UPDATE CASCADE,
    CONSTRAINT fk_mouvements_caisse_mouvement_corrige_id FOREIGN KEY (mouvement_corrige_id) REFERENCES mouvements_caisse (id)
);
CREATE INDEX IF NOT EXISTS idx_mvt_caisse_session_date ON mouvements_caisse (session_caisse_id, date_mouvement);
CREATE INDEX IF NOT EXISTS idx_mvt_caisse_mode_paiement ON mouvements_caisse (mode_paiement);
CREATE INDEX IF NOT EXISTS idx_mvt_caisse_corrige ON mouvements_caisse (mouvement_corrige_id);
CREATE INDEX IF NOT EXISTS idx_mvt_caisse_reglement ON mouvements_caisse (reglement_numero);
CREATE INDEX IF NOT EXISTS idx_mvt_caisse_a_la_main ON mouvements_caisse (a_la_main, type_mouvement, montant);
CREATE INDEX IF NOT EXISTS idx_mvt_caisse_depense ON mouvements_caisse (depense_numero);

CREATE TABLE IF NOT EXISTS ecarts_caisse (
    id                 INTEGER      PRIMARY KEY AUTOINCREMENT,
    session_caisse_id  INTEGER      NOT NULL,
    type_ecart         VARCHAR(20)  NOT NULL,
    solde_theorique    REAL         NOT NULL,
    solde_reel         REAL         NOT NULL,
    ecart              REAL         NOT NULL,
    utilisateur_login  VARCHAR(50),
    date_constat       VARCHAR(30)  DEFAULT (datetime('now','localtime')) NOT NULL,
    notes              TEXT,
    CONSTRAINT fk_ecarts_caisse_session_caisse_id FOREIGN KEY (session_caisse_id) REFERENCES sessions_caisse (id)
);
CREATE INDEX IF NOT EXISTS idx_ecarts_caisse_session_date ON ecarts_caisse (session_caisse_id, date_constat);

CREATE TABLE IF NOT EXISTS tickets_pos (
    id                 INTEGER       PRIMARY KEY AUTOINCREMENT,
    numero             VARCHAR(50)   NOT NULL,
    session_caisse_id  INTEGER       NOT NULL,
    depot_code         VARCHAR(20),
    date_ticket        VARCHAR(30)   DEFAULT (datetime('now','localtime')) NOT NULL,
    client_code        VARCHAR(50),
    client_nom         VARCHAR(255),
    total_ht           REAL          DEFAULT 0 NOT NULL,
    total_remise       REAL          DEFAULT 0 NOT NULL,
    total_taxes        REAL          DEFAULT 0 NOT NULL,
    total_ttc          REAL          DEFAULT 0 NOT NULL,
    montant_recu       REAL          DEFAULT 0 NOT NULL,
    montant_rendu      REAL          DEFAULT 0 NOT NULL,
    statut             VARCHAR(20)   DEFAULT 'VALIDE' NOT NULL,
    suivi_stock        SMALLINT      DEFAULT 0 NOT NULL,
    caissier_login     VARCHAR(50),
    notes              TEXT,
    date_creation      VARCHAR(30)   DEFAULT (datetime('now','localtime')),
    facture_numero     VARCHAR(50),
    date_annulation    VARCHAR(30),
    annule_par_login   VARCHAR(50),
    motif_annulation   VARCHAR(200),
    CONSTRAINT uq_tickets_pos_numero UNIQUE (numero),
    CONSTRAINT fk_tickets_pos_session_caisse_id FOREIGN KEY (session_caisse_id) REFERENCES sessions_caisse (id),
    CONSTRAINT fk_tickets_pos_depot_code FOREIGN KEY (depot_code) REFERENCES depots (code) ON UPDATE CASCADE,
    CONSTRAINT fk_tickets_pos_client_code FOREIGN KEY (client_code) REFERENCES clients (code) ON UPDATE CASCADE,
    CONSTRAINT fk_tickets_pos_caissier_login FOREIGN KEY (caissier_login) REFERENCES utilisateurs (login) ON UPDATE CASCADE,
    CONSTRAINT fk_tickets_pos_facture_numero FOREIGN KEY (facture_numero) REFERENCES entetes_documents (numero) ON UPDATE CASCADE
);
CREATE INDEX IF NOT EXISTS idx_tickets_date ON tickets_pos (date_ticket);
CREATE INDEX IF NOT EXISTS idx_tickets_session_statut ON tickets_pos (session_caisse_id, statut);
CREATE INDEX IF NOT EXISTS idx_tickets_facture_date ON tickets_pos (facture_numero, date_ticket);
CREATE INDEX IF NOT EXISTS idx_tickets_depot ON tickets_pos (depot_code);
CREATE INDEX IF NOT EXISTS idx_tickets_client ON tickets_pos (client_code);
CREATE INDEX IF NOT EXISTS idx_tickets_caissier ON tickets_pos (caissier_login);

CREATE TABLE IF NOT EXISTS lignes_tickets_pos (
    id                  INTEGER       PRIMARY KEY AUTOINCREMENT,
    ticket_id           INTEGER       NOT NULL,
    numero_ligne        INTEGER       NOT NULL,
    article_code        VARCHAR(50)   NOT NULL,
    designation         VARCHAR(255),
    quantite            REAL          DEFAULT 1 NOT NULL,
    unite_code          VARCHAR(20),
    prix_unitaire_ht    REAL          DEFAULT 0 NOT NULL,
    prix_unitaire_ttc   REAL          DEFAULT 0 NOT NULL,
    taux_remise         REAL          DEFAULT 0 NOT NULL,
    montant_remise      REAL          DEFAULT 0 NOT NULL,
    total_ligne_ht      REAL          DEFAULT 0 NOT NULL,
    total_taxes_ligne   REAL          DEFAULT 0 NOT NULL,
    total_ligne_ttc     REAL          DEFAULT 0 NOT NULL,
    tarif_code          VARCHAR(20),
    promotion_code      VARCHAR(20),
    conditionnement_id  INTEGER,
    coefficient_stock   DOUBLE PRECISION  DEFAULT 1 NOT NULL,
    CONSTRAINT fk_lignes_tickets_pos_ticket_id FOREIGN KEY (ticket_id) REFERENCES tickets_pos (id) ON DELETE CASCADE,
    CONSTRAINT fk_lignes_tickets_pos_article_code FOREIGN KEY (article_code) REFERENCES articles (code) ON UPDATE CASCADE,
    CONSTRAINT fk_lignes_tickets_pos_unite_code FOREIGN KEY (unite_code) REFERENCES unites_mesure (code) ON UPDATE CASCADE,
    CONSTRAINT fk_lignes_tickets_pos_conditionnement_id FOREIGN KEY (conditionnement_id) REFERENCES conditionnements (id)
);
CREATE INDEX IF NOT EXISTS idx_lignes_tickets_ticket ON lignes_tickets_pos (ticket_id, numero_ligne);
CREATE INDEX IF NOT EXISTS idx_lignes_tickets_article ON lignes_tickets_pos (article_code);
CREATE INDEX IF NOT EXISTS idx_lignes_tickets_unite ON lignes_tickets_pos (unite_code);
CREATE INDEX IF NOT EXISTS idx_lignes_tickets_conditionnement ON lignes_tickets_pos (conditionnement_id);

CREATE TABLE IF NOT EXISTS taxes_lignes_tickets_pos (
    id               INTEGER      PRIMARY KEY AUTOINCREMENT,
    ligne_ticket_id  INTEGER      NOT NULL,
    taxe_code        VARCHAR(20)  NOT NULL,
    taux_applique    REAL         DEFAULT 0 NOT NULL,
    base_calcul      REAL         DEFAULT 0 NOT NULL,
    montant_taxe     REAL         DEFAULT 0 NOT NULL,
    CONSTRAINT uq_taxes_lignes_tickets_pos_ligne_ticket_taxe UNIQUE (ligne_ticket_id, taxe_code),
    CONSTRAINT fk_taxes_lignes_tickets_pos_ligne_ticket_id FOREIGN KEY (ligne_ticket_id) REFERENCES lignes_tickets_pos (id) ON DELETE CASCADE,
    CONSTRAINT fk_taxes_lignes_tickets_pos_taxe_code FOREIGN KEY (taxe_code) REFERENCES types_taxes (code) ON UPDATE CASCADE
);
CREATE INDEX IF NOT EXISTS idx_taxes_tickets_taxe ON taxes_lignes_tickets_pos (taxe_code);

CREATE TABLE IF NOT EXISTS paiements_tickets_pos (
    id                  INTEGER       PRIMARY KEY AUTOINCREMENT,
    ticket_id           INTEGER       NOT NULL,
    mode_paiement_code  VARCHAR(20)   NOT NULL,
    montant             REAL          DEFAULT 0 NOT NULL,
    reference           VARCHAR(255),
    CONSTRAINT uq_paiements_tickets_pos_ticket_mode_paiement UNIQUE (ticket_id, mode_paiement_code),
    CONSTRAINT fk_paiements_tickets_pos_ticket_id FOREIGN KEY (ticket_id) REFERENCES tickets_pos (id) ON DELETE CASCADE,
    CONSTRAINT fk_paiements_tickets_pos_mode_paiement_code FOREIGN KEY (mode_paiement_code) REFERENCES modes_paiement (code) ON UPDATE CASCADE
);
CREATE INDEX IF NOT EXISTS idx_paiements_tickets_mode_montant ON paiements_tickets_pos (mode_paiement_code, ticket_id, montant);

CREATE TABLE IF NOT EXISTS tickets_attente_pos (
    id                 INTEGER       PRIMARY KEY AUTOINCREMENT,
    session_caisse_id  INTEGER       NOT NULL,
    libelle            VARCHAR(100),
    client_code        VARCHAR(50),
    contenu            TEXT          NOT NULL,
    nb_lignes          INTEGER       DEFAULT 0 NOT NULL,
    total_ttc          REAL          DEFAULT 0 NOT NULL,
    caissier_login     VARCHAR(50),
    date_creation      VARCHAR(30)   DEFAULT (datetime('now','localtime')),
    CONSTRAINT fk_tickets_attente_pos_session_caisse_id FOREIGN KEY (session_caisse_id) REFERENCES sessions_caisse (id) ON DELETE CASCADE,
    CONSTRAINT fk_tickets_attente_pos_client_code FOREIGN KEY (client_code) REFERENCES clients (code) ON DELETE SET NULL ON UPDATE CASCADE
);
CREATE INDEX IF NOT EXISTS idx_tickets_attente_session ON tickets_attente_pos (session_caisse_id);
CREATE INDEX IF NOT EXISTS idx_tickets_attente_client ON tickets_attente_pos (client_code);

CREATE TABLE IF NOT EXISTS z_caisse_pos (
    id                 INTEGER      PRIMARY KEY AUTOINCREMENT,
    session_caisse_id  INTEGER      NOT NULL,
    caisse_id          INTEGER      NOT NULL,
    numero_z           INTEGER      NOT NULL,
    nb_tickets         INTEGER      DEFAULT 0 NOT NULL,
    total_ttc          REAL         DEFAULT 0 NOT NULL,
    cumul_ttc          REAL         DEFAULT 0 NOT NULL,
    date_z             VARCHAR(30)  NOT NULL,
    CONSTRAINT uq_z_caisse_pos_session_caisse_id UNIQUE (session_caisse_id),
    CONSTRAINT uq_z_caisse_pos_caisse_numero_z UNIQUE (caisse_id, numero_z),
    CONSTRAINT fk_z_caisse_pos_session_caisse_id FOREIGN KEY (session_caisse_id) REFERENCES sessions_caisse (id),
    CONSTRAINT fk_z_caisse_pos_caisse_id FOREIGN KEY (caisse_id) REFERENCES caisses (id)
);

-- Accounting

CREATE TABLE IF NOT EXISTS plan_comptable (
    id               INTEGER       PRIMARY KEY AUTOINCREMENT,
    numero           VARCHAR(20)   NOT NULL,
    libelle          VARCHAR(255)  NOT NULL,
    type_compte      VARCHAR(255)  NOT NULL,
    classe           INTEGER       DEFAULT 0 NOT NULL,
    compte_parent    VARCHAR(20),
    est_saisissable  SMALLINT      DEFAULT 1 NOT NULL,
    sens_normal      VARCHAR(20)   DEFAULT 'DEBIT',
    est_actif        SMALLINT      DEFAULT 1 NOT NULL,
    notes            TEXT,
    CONSTRAINT uq_plan_comptable_numero UNIQUE (numero)
);

CREATE TABLE IF NOT EXISTS comptes_defaut (
    id             INTEGER      PRIMARY KEY AUTOINCREMENT,
    role           VARCHAR(20)  NOT NULL,
    compte_numero  VARCHAR(20),
    CONSTRAINT uq_comptes_defaut_role UNIQUE (role),
    CONSTRAINT fk_comptes_defaut_compte_numero FOREIGN KEY (compte_numero) REFERENCES plan_comptable (numero) ON UPDATE CASCADE
);
CREATE INDEX IF NOT EXISTS idx_comptes_defaut_compte ON comptes_defaut (compte_numero);

CREATE TABLE IF NOT EXISTS exercices_comptables (
    id            INTEGER       PRIMARY KEY AUTOINCREMENT,
    code          VARCHAR(20)   NOT NULL,
    libelle       VARCHAR(255)  NOT NULL,
    date_debut    VARCHAR(30)   NOT NULL,
    date_fin      VARCHAR(30)   NOT NULL,
    statut        VARCHAR(20)   DEFAULT 'OUVERT' NOT NULL,
    est_courant   SMALLINT      DEFAULT 0 NOT NULL,
    date_cloture  VARCHAR(30),
    notes         TEXT,
    CONSTRAINT uq_exercices_comptables_code UNIQUE (code)
);

CREATE TABLE IF NOT EXISTS ecritures_comptables (
    id               INTEGER       PRIMARY KEY AUTOINCREMENT,
    exercice_code    VARCHAR(20)   NOT NULL,
    numero_piece     VARCHAR(50)   NOT NULL,
    date_ecriture    VARCHAR(30)   DEFAULT (date('now','localtime')) NOT NULL,
    date_valeur      VARCHAR(30),
    journal_code     VARCHAR(20)   NOT NULL,
    libelle          VARCHAR(255)  NOT NULL,
    compte_numero    VARCHAR(20)   NOT NULL,
    tiers_type       VARCHAR(20),
    tiers_id         INTEGER,
    debit            REAL          DEFAULT 0 NOT NULL,
    credit           REAL          DEFAULT 0 NOT NULL,
    document_type    VARCHAR(50),
    document_numero  VARCHAR(50),
    est_lettree      SMALLINT      DEFAULT 0 NOT NULL,
    code_lettrage    VARCHAR(20),
    est_validee      SMALLINT      DEFAULT 0 NOT NULL,
    date_creation    VARCHAR(30)   DEFAULT (datetime('now','localtime')),
    createur_code    VARCHAR(20),
    CONSTRAINT fk_ecritures_comptables_exercice_code FOREIGN KEY (exercice_code) REFERENCES exercices_comptables (code) ON UPDATE CASCADE,
    CONSTRAINT fk_ecritures_comptables_compte_numero FOREIGN KEY (compte_numero) REFERENCES plan_comptable (numero) ON UPDATE CASCADE
);
CREATE INDEX IF NOT EXISTS idx_ecritures_piece ON ecritures_comptables (exercice_code, numero_piece);
CREATE INDEX IF NOT EXISTS idx_ecritures_date_piece ON ecritures_comptables (date_ecriture, numero_piece);
CREATE INDEX IF NOT EXISTS idx_ecritures_compte_date ON ecritures_comptables (compte_numero, date_ecriture);
CREATE INDEX IF NOT EXISTS idx_ecritures_tiers ON ecritures_comptables (tiers_type, tiers_id);
CREATE INDEX IF NOT EXISTS idx_ecritures_document ON ecritures_comptables (document_numero);

CREATE TABLE IF NOT EXISTS ecritures_generees (
    id               INTEGER      PRIMARY KEY AUTOINCREMENT,
    source_type      VARCHAR(20)  NOT NULL,
    source_numero    VARCHAR(50)  NOT NULL,
    exercice_code    VARCHAR(20)  NOT NULL,
    numero_piece     VARCHAR(50)  NOT NULL,
    date_piece       VARCHAR(30)  NOT NULL,
    empreinte        VARCHAR(40)  NOT NULL,
    date_generation  VARCHAR(30)  DEFAULT (datetime('now','localtime')) NOT NULL,
    CONSTRAINT uq_ecritures_generees_source_type_source UNIQUE (source_type, source_numero)
);
CREATE INDEX IF NOT EXISTS idx_ecritures_generees_piece ON ecritures_generees (exercice_code, numero_piece);
CREATE INDEX IF NOT EXISTS idx_ecritures_generees_source_date ON ecritures_generees (source_type, date_piece);

-- Staff and payroll

CREATE TABLE IF NOT EXISTS departements (
    id                INTEGER       PRIMARY KEY AUTOINCREMENT,
    code              VARCHAR(20)   NOT NULL,
    libelle           VARCHAR(255)  NOT NULL,
    description       VARCHAR(255),
    responsable_code  VARCHAR(20),
    est_actif         SMALLINT      DEFAULT 1 NOT NULL,
    CONSTRAINT uq_departements_code UNIQUE (code),
    CONSTRAINT fk_departements_responsable_code FOREIGN KEY (responsable_code) REFERENCES employes (code) ON DELETE SET NULL ON UPDATE CASCADE
);
CREATE INDEX IF NOT EXISTS idx_departements_responsable ON departements (responsable_code);

CREATE TABLE IF NOT EXISTS postes (
    id                INTEGER       PRIMARY KEY AUTOINCREMENT,
    code              VARCHAR(20)   NOT NULL,
    libelle           VARCHAR(255)  NOT NULL,
    departement_code  VARCHAR(20),
    salaire_min       REAL          DEFAULT 0 NOT NULL,
    salaire_max       REAL          DEFAULT 0 NOT NULL,
    est_actif         SMALLINT      DEFAULT 1 NOT NULL,
    CONSTRAINT uq_postes_code UNIQUE (code),
    CONSTRAINT fk_postes_departement_code FOREIGN KEY (departement_code) REFERENCES departements (code) ON UPDATE CASCADE
);
CREATE INDEX IF NOT EXISTS idx_postes_departement ON postes (departement_code);

CREATE TABLE IF NOT EXISTS employes (
    id                             INTEGER       PRIMARY KEY AUTOINCREMENT,
    code                           VARCHAR(20)   NOT NULL,
    type_tiers                     VARCHAR(20)   DEFAULT 'EMPLOYE',
    raison_sociale                 VARCHAR(255)  NOT NULL,
    nom_court                      VARCHAR(255),
    est_personne_morale            SMALLINT      DEFAULT 0 NOT NULL,
    civilite                       VARCHAR(20),
    prenom                         VARCHAR(255)  NOT NULL,
    nom                            VARCHAR(255)  NOT NULL,
    nom_jeune_fille                VARCHAR(255),
    date_naissance                 VARCHAR(30),
    lieu_naissance                 VARCHAR(255),
    nationalite                    VARCHAR(255),
    situation_familiale            VARCHAR(50),
    nombre_enfants                 INTEGER       DEFAULT 0 NOT NULL,
    numero_cin                     VARCHAR(255),
    numero_passeport               VARCHAR(255),
    numero_cnss                    VARCHAR(255),
    numero_contribuable            VARCHAR(255),
    adresse_ligne1                 VARCHAR(255),
    adresse_ligne2                 VARCHAR(255),
    quartier                       VARCHAR(255),
    ville                          VARCHAR(255),
    code_postal                    VARCHAR(255),
    pays                           VARCHAR(255),
    telephone1                     VARCHAR(255),
    telephone2                     VARCHAR(255),
    mobile                         VARCHAR(255),
    email                          VARCHAR(255),
    email_personnel                VARCHAR(255),
    departement_code               VARCHAR(20),
    poste_code                     VARCHAR(20),
    type_contrat                   VARCHAR(20)   DEFAULT 'CDI',
    date_embauche                  VARCHAR(30),
    date_fin_contrat               VARCHAR(30),
    salaire_base                   REAL          DEFAULT 0 NOT NULL,
    mode_paiement_code             VARCHAR(20),
    banque_nom                     VARCHAR(255),
    banque_agence                  VARCHAR(255),
    rib                            VARCHAR(255),
    photo_chemin                   VARCHAR(255),
    responsable_hierarchique_code  VARCHAR(20),
    utilisateur_login              VARCHAR(50),
    est_actif                      SMALLINT      DEFAULT 1 NOT NULL,
    date_depart                    VARCHAR(30),
    motif_depart                   VARCHAR(255),
    date_creation                  VARCHAR(30)   DEFAULT (datetime('now','localtime')),
    date_modification              VARCHAR(30)   DEFAULT (datetime('now','localtime')),
    notes                          TEXT,
    CONSTRAINT uq_employes_code UNIQUE (code),
    CONSTRAINT fk_employes_departement_code FOREIGN KEY (departement_code) REFERENCES departements (code) ON UPDATE CASCADE,
    CONSTRAINT fk_employes_poste_code FOREIGN KEY (poste_code) REFERENCES postes (code) ON UPDATE CASCADE,
    CONSTRAINT fk_employes_mode_paiement_code FOREIGN KEY (mode_paiement_code) REFERENCES modes_paiement (code) ON UPDATE CASCADE,
    CONSTRAINT fk_employes_responsable_hierarchique_code FOREIGN KEY (responsable_hierarchique_code) REFERENCES employes (code) ON DELETE SET NULL ON UPDATE CASCADE,
    CONSTRAINT fk_employes_utilisateur_login FOREIGN KEY (utilisateur_login) REFERENCES utilisateurs (login) ON DELETE SET NULL ON UPDATE CASCADE
);
CREATE INDEX IF NOT EXISTS idx_employes_departement ON employes (departement_code);
CREATE INDEX IF NOT EXISTS idx_employes_poste ON employes (poste_code);
CREATE INDEX IF NOT EXISTS idx_employes_mode_paiement ON employes (mode_paiement_code);
CREATE INDEX IF NOT EXISTS idx_employes_responsable ON employes (responsable_hierarchique_code);
CREATE INDEX IF NOT EXISTS idx_employes_utilisateur ON employes (utilisateur_login);

CREATE TABLE IF NOT EXISTS profils (
    id               INTEGER       PRIMARY KEY AUTOINCREMENT,
    code             VARCHAR(20)   NOT NULL,
    libelle          VARCHAR(100)  NOT NULL,
    description      TEXT,
    est_systeme      SMALLINT      DEFAULT 0 NOT NULL,
    ordre_affichage  INTEGER       DEFAULT 0 NOT NULL,
    est_actif        SMALLINT      DEFAULT 1 NOT NULL,
    CONSTRAINT uq_profils_code UNIQUE (code)
);

CREATE TABLE IF NOT EXISTS employes_profils (
    id            INTEGER      PRIMARY KEY AUTOINCREMENT,
    employe_code  VARCHAR(20)  NOT NULL,
    profil_code   VARCHAR(20)  NOT NULL,
    CONSTRAINT uq_employes_profils_employe_profil UNIQUE (employe_code, profil_code),
    CONSTRAINT fk_employes_profils_employe_code FOREIGN KEY (employe_code) REFERENCES employes (code) ON DELETE CASCADE ON UPDATE CASCADE,
    CONSTRAINT fk_employes_profils_profil_code FOREIGN KEY (profil_code) REFERENCES profils (code) ON DELETE CASCADE ON UPDATE CASCADE
);
CREATE INDEX IF NOT EXISTS idx_employes_profils_profil ON employes_profils (profil_code);

CREATE TABLE IF NOT EXISTS rubriques_paie (
    id                  INTEGER       PRIMARY KEY AUTOINCREMENT,
    code                VARCHAR(20)   NOT NULL,
    libelle             VARCHAR(100)  NOT NULL,
    type_rubrique       VARCHAR(20)   NOT NULL,
    mode_calcul         VARCHAR(20)   DEFAULT 'FIXE' NOT NULL,
    valeur              REAL          DEFAULT 0 NOT NULL,
    formule             TEXT,
    est_imposable       SMALLINT      DEFAULT 1 NOT NULL,
    est_cotisable_cnss  SMALLINT      DEFAULT 0 NOT NULL,
    part_patronale      SMALLINT      DEFAULT 0 NOT NULL,
    taxe_code           VARCHAR(20),
    compte_charge       VARCHAR(20),
    compte_dette        VARCHAR(20),
    ordre_affichage     INTEGER       DEFAULT 0 NOT NULL,
    est_actif           SMALLINT      DEFAULT 1 NOT NULL,
    CONSTRAINT uq_rubriques_paie_code UNIQUE (code),
    CONSTRAINT ck_rubriques_paie_type_rubrique CHECK (type_rubrique IN ('GAIN', 'COTISATION', 'RETENUE', 'INFO')),
    CONSTRAINT ck_rubriques_paie_mode_calcul CHECK (mode_calcul IN ('FIXE', 'TAUX_SALAIRE', 'TAUX_BASE', 'FORMULE')),
    CONSTRAINT fk_rubriques_paie_taxe_code FOREIGN KEY (taxe_code) REFERENCES types_taxes (code) ON DELETE SET NULL ON UPDATE CASCADE
);
CREATE INDEX IF NOT EXISTS idx_rubriques_taxe ON rubriques_paie (taxe_code);

CREATE TABLE IF NOT EXISTS employes_rubriques_paie (
    id             INTEGER      PRIMARY KEY AUTOINCREMENT,
    employe_code   VARCHAR(20)  NOT NULL,
    rubrique_code  VARCHAR(20)  NOT NULL,
    valeur         REAL,
    est_actif      SMALLINT     DEFAULT 1 NOT NULL,
    CONSTRAINT uq_employes_rubriques_paie_employe_rubrique UNIQUE (employe_code, rubrique_code),
    CONSTRAINT fk_employes_rubriques_paie_employe_code FOREIGN KEY (employe_code) REFERENCES employes (code) ON DELETE CASCADE ON UPDATE CASCADE
);

CREATE TABLE IF NOT EXISTS bulletins_paie (
    id                      INTEGER      PRIMARY KEY AUTOINCREMENT,
    numero                  VARCHAR(50)  NOT NULL,
    employe_code            VARCHAR(20)  NOT NULL,
    periode_debut           VARCHAR(30)  NOT NULL,
    periode_fin             VARCHAR(30)  NOT NULL,
    date_paiement           VARCHAR(30),
    salaire_base            REAL         DEFAULT 0 NOT NULL,
    total_gains             REAL         DEFAULT 0 NOT NULL,
    salaire_brut            REAL         DEFAULT 0 NOT NULL,
    cotisations_salariales  REAL         DEFAULT 0 NOT NULL,
    cotisations_patronales  REAL         DEFAULT 0 NOT NULL,
    impot_revenu            REAL         DEFAULT 0 NOT NULL,
    total_retenues          REAL         DEFAULT 0 NOT NULL,
    salaire_net             REAL         DEFAULT 0 NOT NULL,
    statut                  VARCHAR(20)  DEFAULT 'BROUILLON' NOT NULL,
    est_paye                SMALLINT     DEFAULT 0 NOT NULL,
    mode_paiement_code      VARCHAR(20),
    date_creation           VARCHAR(30)  DEFAULT (datetime('now','localtime')),
    date_modification       VARCHAR(30)  DEFAULT (datetime('now','localtime')),
    notes                   TEXT,
    CONSTRAINT uq_bulletins_paie_numero UNIQUE (numero),
    CONSTRAINT fk_bulletins_paie_employe_code FOREIGN KEY (employe_code) REFERENCES employes (code) ON UPDATE CASCADE,
    CONSTRAINT fk_bulletins_paie_mode_paiement_code FOREIGN KEY (mode_paiement_code) REFERENCES modes_paiement (code) ON UPDATE CASCADE
);
CREATE INDEX IF NOT EXISTS idx_bulletins_debut ON bulletins_paie (periode_debut, numero);
CREATE INDEX IF NOT EXISTS idx_bulletins_fin ON bulletins_paie (periode_fin);
CREATE INDEX IF NOT EXISTS idx_bulletins_employe ON bulletins_paie (employe_code);
CREATE INDEX IF NOT EXISTS idx_bulletins_mode_paiement ON bulletins_paie (mode_paiement_code);

CREATE TABLE IF NOT EXISTS lignes_bulletin_paie (
    id               INTEGER       PRIMARY KEY AUTOINCREMENT,
    bulletin_numero  VARCHAR(50)   NOT NULL,
    rubrique_code    VARCHAR(20)   NOT NULL,
    libelle          VARCHAR(255)  NOT NULL,
    base             REAL          DEFAULT 0 NOT NULL,
    taux             REAL          DEFAULT 0 NOT NULL,
    montant          REAL          DEFAULT 0 NOT NULL,
    type_rubrique    VARCHAR(20),
    ordre            INTEGER       DEFAULT 0 NOT NULL,
    CONSTRAINT fk_lignes_bulletin_paie_bulletin_numero FOREIGN KEY (bulletin_numero) REFERENCES bulletins_paie (numero) ON DELETE CASCADE ON UPDATE CASCADE
);
CREATE INDEX IF NOT EXISTS idx_lignes_bulletin_bulletin ON lignes_bulletin_paie (bulletin_numero, ordre);
CREATE INDEX IF NOT EXISTS idx_lignes_bulletin_rubrique ON lignes_bulletin_paie (rubrique_code);

-- Subscriptions

CREATE TABLE IF NOT EXISTS abonnements (
    id                       INTEGER       PRIMARY KEY AUTOINCREMENT,
    numero                   VARCHAR(50)   NOT NULL,
    libelle                  VARCHAR(200)  NOT NULL,
    sens                     VARCHAR(20)   DEFAULT 'VENTE' NOT NULL,
    tiers_id                 INTEGER       NOT NULL,
    tiers_nom                VARCHAR(255),
    statut                   VARCHAR(20)   DEFAULT 'ACTIF' NOT NULL,
    date_debut               VARCHAR(30)   NOT NULL,
    date_fin                 VARCHAR(30),
    unite_periode            VARCHAR(20)   DEFAULT 'MOIS' NOT NULL,
    intervalle               INTEGER       DEFAULT 1 NOT NULL,
    terme                    VARCHAR(20)   DEFAULT 'A_ECHOIR' NOT NULL,
    delai_paiement_jours     INTEGER       DEFAULT 0 NOT NULL,
    reconduction_tacite      SMALLINT      DEFAULT 0 NOT NULL,
    duree_reconduction_mois  INTEGER       DEFAULT 12 NOT NULL,
    nb_reconductions         INTEGER       DEFAULT 0 NOT NULL,
    preavis_jours            INTEGER       DEFAULT 30 NOT NULL,
    rappel_jours             INTEGER       DEFAULT 5 NOT NULL,
    validation_auto          SMALLINT      DEFAULT 1 NOT NULL,
    engagement_nombre        INTEGER       DEFAULT 0 NOT NULL,
    engagement_unite         VARCHAR(20)   DEFAULT 'MOIS' NOT NULL,
    mode_paiement_code       VARCHAR(20),
    reference_externe        VARCHAR(100),
    date_suspension          VARCHAR(30),
    date_resiliation         VARCHAR(30),
    motif_resiliation        VARCHAR(200),
    notes                    TEXT,
    createur_login           VARCHAR(50),
    date_creation            VARCHAR(30)   DEFAULT (datetime('now','localtime')),
    date_modification        VARCHAR(30)   DEFAULT (datetime('now','localtime')),
    CONSTRAINT uq_abonnements_numero UNIQUE (numero),
    CONSTRAINT fk_abonnements_mode_paiement_code FOREIGN KEY (mode_paiement_code) REFERENCES modes_paiement (code) ON UPDATE CASCADE,
    CONSTRAINT fk_abonnements_createur_login FOREIGN KEY (createur_login) REFERENCES utilisateurs (login) ON UPDATE CASCADE
);
CREATE INDEX IF NOT EXISTS idx_abonnements_tiers ON abonnements (sens, tiers_id);
CREATE INDEX IF NOT EXISTS idx_abonnements_statut ON abonnements (statut);
CREATE INDEX IF NOT EXISTS idx_abonnements_mode_paiement ON abonnements (mode_paiement_code);
CREATE INDEX IF NOT EXISTS idx_abonnements_createur ON abonnements (createur_login);

CREATE TABLE IF NOT EXISTS lignes_abonnements (
    id                INTEGER       PRIMARY KEY AUTOINCREMENT,
    abonnement_id     INTEGER       NOT NULL,
    numero_ligne      INTEGER       NOT NULL,
    article_code      VARCHAR(50),
    designation       VARCHAR(200)  NOT NULL,
    quantite          REAL          DEFAULT 1 NOT NULL,
    prix_unitaire_ht  REAL          DEFAULT 0 NOT NULL,
    taux_remise       REAL          DEFAULT 0 NOT NULL,
    CONSTRAINT fk_lignes_abonnements_abonnement_id FOREIGN KEY (abonnement_id) REFERENCES abonnements (id) ON DELETE CASCADE,
    CONSTRAINT fk_lignes_abonnements_article_code FOREIGN KEY (article_code) REFERENCES articles (code) ON UPDATE CASCADE
);
CREATE INDEX IF NOT EXISTS idx_lignes_abo_abonnement ON lignes_abonnements (abonnement_id, numero_ligne);
CREATE INDEX IF NOT EXISTS idx_lignes_abo_article ON lignes_abonnements (article_code);

CREATE TABLE IF NOT EXISTS echeances_abonnements (
    id               INTEGER       PRIMARY KEY AUTOINCREMENT,
    abonnement_id    INTEGER       NOT NULL,
    periode_debut    VARCHAR(30)   NOT NULL,
    periode_fin      VARCHAR(30)   NOT NULL,
    statut           VARCHAR(20)   NOT NULL,
    document_numero  VARCHAR(50),
    montant_ttc      REAL          DEFAULT 0 NOT NULL,
    motif            VARCHAR(200),
    createur_login   VARCHAR(50),
    date_creation    VARCHAR(30)   DEFAULT (datetime('now','localtime')),
    CONSTRAINT uq_echeances_abonnements_abonnement_periode_debut UNIQUE (abonnement_id, periode_debut),
    CONSTRAINT fk_echeances_abonnements_abonnement_id FOREIGN KEY (abonnement_id) REFERENCES abonnements (id) ON DELETE CASCADE
);
CREATE INDEX IF NOT EXISTS idx_echeances_abo_document ON echeances_abonnements (document_numero, statut);

CREATE TABLE IF NOT EXISTS rappels_abonnements (
    id               INTEGER       PRIMARY KEY AUTOINCREMENT,
    abonnement_id    INTEGER       NOT NULL,
    document_numero  VARCHAR(50),
    nature           VARCHAR(20)   NOT NULL,
    canal            VARCHAR(20),
    destinataire     VARCHAR(200),
    date_rappel      VARCHAR(30)   DEFAULT (datetime('now','localtime')) NOT NULL,
    auteur_login     VARCHAR(50),
    CONSTRAINT fk_rappels_abonnements_abonnement_id FOREIGN KEY (abonnement_id) REFERENCES abonnements (id) ON DELETE CASCADE
);
CREATE INDEX IF NOT EXISTS idx_rappels_abo_abonnement ON rappels_abonnements (abonnement_id, date_rappel);
CREATE INDEX IF NOT EXISTS idx_rappels_abo_document ON rappels_abonnements (document_numero);

CREATE TABLE IF NOT EXISTS prix_durees_abonnements (
    id                 INTEGER      PRIMARY KEY AUTOINCREMENT,
    article_code       VARCHAR(50)  NOT NULL,
    unite_periode      VARCHAR(20)  NOT NULL,
    intervalle         INTEGER      NOT NULL,
    prix_ht            REAL         DEFAULT 0 NOT NULL,
    engagement_nombre  INTEGER      DEFAULT 0 NOT NULL,
    engagement_unite   VARCHAR(20)  DEFAULT 'MOIS' NOT NULL,
    CONSTRAINT uq_prix_durees_abonnements_article_unite_periode_intervalle UNIQUE (article_code, unite_periode, intervalle),
    CONSTRAINT fk_prix_durees_abonnements_article_code FOREIGN KEY (article_code) REFERENCES articles (code) ON DELETE CASCADE ON UPDATE CASCADE
);

CREATE TABLE IF NOT EXISTS bareme_durees_abonnements (
    id                 INTEGER      PRIMARY KEY AUTOINCREMENT,
    unite_periode      VARCHAR(20)  NOT NULL,
    intervalle         INTEGER      NOT NULL,
    engagement_nombre  INTEGER      DEFAULT 0 NOT NULL,
    engagement_unite   VARCHAR(20)  DEFAULT 'MOIS' NOT NULL,
    taux_reduction     REAL         DEFAULT 0 NOT NULL,
    CONSTRAINT uq_bareme_durees_abonnements_unite_periode_intervalle UNIQUE (unite_periode, intervalle)
);

-- Projects

CREATE TABLE IF NOT EXISTS projets (
    id                 INTEGER       PRIMARY KEY AUTOINCREMENT,
    code               VARCHAR(20)   NOT NULL,
    libelle            VARCHAR(200)  NOT NULL,
    description        TEXT,
    client_id          INTEGER,
    responsable_code   VARCHAR(20),
    date_debut         VARCHAR(30)   DEFAULT (date('now','localtime')),
    date_fin_prevue    VARCHAR(30),
    date_fin_reelle    VARCHAR(30),
    budget_depenses    REAL          DEFAULT 0 NOT NULL,
    statut             VARCHAR(20)   DEFAULT 'EN_COURS' NOT NULL,
    notes              TEXT,
    createur_login     VARCHAR(50),
    cloture            SMALLINT      DEFAULT 0 NOT NULL,
    date_cloture       VARCHAR(30),
    cloture_par        VARCHAR(50),
    date_creation      VARCHAR(30)   DEFAULT (datetime('now','localtime')),
    date_modification  VARCHAR(30)   DEFAULT (datetime('now','localtime')),
    CONSTRAINT uq_projets_code UNIQUE (code),
    CONSTRAINT fk_projets_client_id FOREIGN KEY (client_id) REFERENCES clients (id),
    CONSTRAINT fk_projets_responsable_code FOREIGN KEY (responsable_code) REFERENCES employes (code) ON DELETE SET NULL ON UPDATE CASCADE,
    CONSTRAINT fk_projets_createur_login FOREIGN KEY (createur_login) REFERENCES utilisateurs (login) ON UPDATE CASCADE
);
CREATE INDEX IF NOT EXISTS idx_projets_client ON projets (client_id);
CREATE INDEX IF NOT EXISTS idx_projets_responsable ON projets (responsable_code);
CREATE INDEX IF NOT EXISTS idx_projets_createur ON projets (createur_login);

CREATE TABLE IF NOT EXISTS projets_bulletins_paie (
    id                 INTEGER      PRIMARY KEY AUTOINCREMENT,
    projet_code        VARCHAR(20)  NOT NULL,
    bulletin_id        INTEGER      NOT NULL,
    pourcentage        REAL         NOT NULL,
    unite_temps        VARCHAR(20)  DEFAULT 'POURCENT' NOT NULL,
    temps_passe        REAL,
    temps_total        REAL,
    date_creation      VARCHAR(30)  DEFAULT (datetime('now','localtime')),
    date_modification  VARCHAR(30)  DEFAULT (datetime('now','localtime')),
    CONSTRAINT uq_projets_bulletins_paie_projet_bulletin UNIQUE (projet_code, bulletin_id),
    CONSTRAINT fk_projets_bulletins_paie_projet_code FOREIGN KEY (projet_code) REFERENCES projets (code) ON DELETE CASCADE ON UPDATE CASCADE,
    CONSTRAINT fk_projets_bulletins_paie_bulletin_id FOREIGN KEY (bulletin_id) REFERENCES bulletins_paie (id) ON DELETE CASCADE
);
CREATE INDEX IF NOT EXISTS idx_projets_bulletins_bulletin ON projets_bulletins_paie (bulletin_id);

-- Users and rights

CREATE TABLE IF NOT EXISTS utilisateurs (
    id                       INTEGER       PRIMARY KEY AUTOINCREMENT,
    login                    VARCHAR(50)   NOT NULL,
    mot_de_passe_hash        VARCHAR(255),
    employe_code             VARCHAR(20),
    prenom                   VARCHAR(255),
    nom                      VARCHAR(255),
    email                    VARCHAR(255),
    depot_defaut_code        VARCHAR(20),
    langue                   VARCHAR(10),
    est_actif                SMALLINT      DEFAULT 1 NOT NULL,
    est_bloque               SMALLINT      DEFAULT 0 NOT NULL,
    tentatives_echec         INTEGER       DEFAULT 0 NOT NULL,
    date_derniere_connexion  VARCHAR(30),
    date_creation            VARCHAR(30)   DEFAULT (datetime('now','localtime')),
    date_modification        VARCHAR(30)   DEFAULT (datetime('now','localtime')),
    CONSTRAINT uq_utilisateurs_login UNIQUE (login),
    CONSTRAINT fk_utilisateurs_employe_code FOREIGN KEY (employe_code) REFERENCES employes (code) ON DELETE SET NULL ON UPDATE CASCADE,
    CONSTRAINT fk_utilisateurs_depot_defaut_code FOREIGN KEY (depot_defaut_code) REFERENCES depots (code) ON DELETE SET NULL ON UPDATE CASCADE
);
CREATE INDEX IF NOT EXISTS idx_utilisateurs_employe ON utilisateurs (employe_code);
CREATE INDEX IF NOT EXISTS idx_utilisateurs_depot_defaut ON utilisateurs (depot_defaut_code);

CREATE TABLE IF NOT EXISTS roles (
    id                  INTEGER       PRIMARY KEY AUTOINCREMENT,
    code                VARCHAR(50)   NOT NULL,
    libelle             VARCHAR(150)  NOT NULL,
    description         VARCHAR(255),
    est_administrateur  SMALLINT      DEFAULT 0 NOT NULL,
    est_actif           SMALLINT      DEFAULT 1 NOT NULL,
    CONSTRAINT uq_roles_code UNIQUE (code)
);

CREATE TABLE IF NOT EXISTS utilisateurs_roles (
    id              INTEGER      PRIMARY KEY AUTOINCREMENT,
    utilisateur_id  INTEGER      NOT NULL,
    role_id         INTEGER      NOT NULL,
    date_debut      VARCHAR(30),
    date_fin        VARCHAR(30),
    est_actif       SMALLINT     DEFAULT 1 NOT NULL,
    CONSTRAINT uq_utilisateurs_roles_utilisateur_role UNIQUE (utilisateur_id, role_id),
    CONSTRAINT fk_utilisateurs_roles_utilisateur_id FOREIGN KEY (utilisateur_id) REFERENCES utilisateurs (id) ON DELETE CASCADE,
    CONSTRAINT fk_utilisateurs_roles_role_id FOREIGN KEY (role_id) REFERENCES roles (id) ON DELETE CASCADE
);
CREATE INDEX IF NOT EXISTS idx_utilisateurs_roles_role ON utilisateurs_roles (role_id);

CREATE TABLE IF NOT EXISTS ressources (
    id           INTEGER       PRIMARY KEY AUTOINCREMENT,
    code         VARCHAR(50)   NOT NULL,
    libelle      VARCHAR(255)  NOT NULL,
    table_name   VARCHAR(255)  NOT NULL,
    description  VARCHAR(255),
    owner_field  VARCHAR(50)   DEFAULT 'createur_login',
    est_actif    SMALLINT      DEFAULT 1 NOT NULL,
    CONSTRAINT uq_ressources_table_name UNIQUE (table_name)
);

CREATE TABLE IF NOT EXISTS permissions (
    id            INTEGER      PRIMARY KEY AUTOINCREMENT,
    role_id       INTEGER      NOT NULL,
    ressource_id  INTEGER      NOT NULL,
    permission    VARCHAR(20)  NOT NULL,
    CONSTRAINT uq_permissions_role_ressource_permission UNIQUE (role_id, ressource_id, permission),
    CONSTRAINT ck_permissions_permission CHECK (permission IN ('LIST', 'VIEW', 'CREATE', 'UPDATE', 'DELETE', 'LIST_OWN', 'VIEW_OWN', 'UPDATE_OWN',
        'EDIT_OWN', 'DELETE_OWN')),
    CONSTRAINT fk_permissions_role_id FOREIGN KEY (role_id) REFERENCES roles (id) ON DELETE CASCADE,
    CONSTRAINT fk_permissions_ressource_id FOREIGN KEY (ressource_id) REFERENCES ressources (id) ON DELETE CASCADE
);
CREATE INDEX IF NOT EXISTS idx_permissions_role ON permissions (role_id);
CREATE INDEX IF NOT EXISTS idx_permissions_resource ON permissions (ressource_id);

CREATE TABLE IF NOT EXISTS retraits_canaux (
    id            INTEGER      PRIMARY KEY AUTOINCREMENT,
    role_id       INTEGER      NOT NULL,
    ressource_id  INTEGER      NOT NULL,
    canal         VARCHAR(20)  NOT NULL,
    permission    VARCHAR(20)  NOT NULL,
    CONSTRAINT uq_retraits_canaux_role_canal_ressource_permission UNIQUE (role_id, canal, ressource_id, permission),
    CONSTRAINT fk_retraits_canaux_role_id FOREIGN KEY (role_id) REFERENCES roles (id) ON DELETE CASCADE,
    CONSTRAINT fk_retraits_canaux_ressource_id FOREIGN KEY (ressource_id) REFERENCES ressources (id) ON DELETE CASCADE
);
CREATE INDEX IF NOT EXISTS idx_retraits_canaux_ressource ON retraits_canaux (ressource_id);

CREATE TABLE IF NOT EXISTS droits_depots_utilisateurs (
    id              INTEGER      PRIMARY KEY AUTOINCREMENT,
    utilisateur_id  INTEGER      NOT NULL,
    depot_code      VARCHAR(20)  NOT NULL,
    droit           VARCHAR(20)  NOT NULL,
    CONSTRAINT uq_droits_depots_utilisateurs_utilisateur_depot_droit UNIQUE (utilisateur_id, depot_code, droit),
    CONSTRAINT fk_droits_depots_utilisateurs_utilisateur_id FOREIGN KEY (utilisateur_id) REFERENCES utilisateurs (id) ON DELETE CASCADE,
    CONSTRAINT fk_droits_depots_utilisateurs_depot_code FOREIGN KEY (depot_code) REFERENCES depots (code) ON UPDATE CASCADE
);
CREATE INDEX IF NOT EXISTS idx_droits_depots_depot ON droits_depots_utilisateurs (depot_code);

CREATE TABLE IF NOT EXISTS audit_log (
    id                 INTEGER      PRIMARY KEY AUTOINCREMENT,
    utilisateur_id     INTEGER,
    ressource_id       INTEGER,
    action             VARCHAR(20)  NOT NULL,
    table_cible        VARCHAR(64),
    enregistrement_id  VARCHAR(64),
    donnees_avant      TEXT,
    donnees_apres      TEXT,
    date_action        VARCHAR(30)  DEFAULT (datetime('now','localtime')),
    ip_adresse         VARCHAR(45),
    CONSTRAINT ck_audit_log_action CHECK (action IN ('SELECT', 'INSERT', 'UPDATE', 'DELETE'))
);
CREATE INDEX IF NOT EXISTS idx_audit_date_action ON audit_log (date_action);
CREATE INDEX IF NOT EXISTS idx_audit_cible ON audit_log (table_cible, enregistrement_id);

CREATE TABLE IF NOT EXISTS sessions_utilisateurs (
    id                INTEGER      PRIMARY KEY AUTOINCREMENT,
    utilisateur_id    INTEGER      NOT NULL,
    date_connexion    VARCHAR(30)  DEFAULT (datetime('now','localtime')),
    date_deconnexion  VARCHAR(30),
    CONSTRAINT fk_sessions_utilisateurs_utilisateur_id FOREIGN KEY (utilisateur_id) REFERENCES utilisateurs (id) ON DELETE CASCADE
);
CREATE INDEX IF NOT EXISTS idx_sess_utilisateurs_utilisateur ON sessions_utilisateurs (utilisateur_id);

-- Stations

CREATE TABLE IF NOT EXISTS postes_connectes (
    id                 INTEGER       PRIMARY KEY AUTOINCREMENT,
    session_id         VARCHAR(32)   NOT NULL,
    poste              VARCHAR(100),
    adresse_ip         VARCHAR(45),
    utilisateur_login  VARCHAR(50),
    utilisateur_nom    VARCHAR(150),
    version_logiciel   VARCHAR(20),
    ecran              VARCHAR(100),
    fenetre            VARCHAR(200),
    date_connexion     VARCHAR(30)   DEFAULT (datetime('now','localtime')),
    derniere_presence  VARCHAR(30)   DEFAULT (datetime('now','localtime')),
    CONSTRAINT uq_postes_connectes_session_id UNIQUE (session_id)
);

CREATE TABLE IF NOT EXISTS messages_postes (
    id                  INTEGER        PRIMARY KEY AUTOINCREMENT,
    lot_envoi           VARCHAR(32)    NOT NULL,
    expediteur_login    VARCHAR(50)    NOT NULL,
    expediteur_nom      VARCHAR(150),
    expediteur_poste    VARCHAR(100),
    destinataire_login  VARCHAR(50)    NOT NULL,
    collectif           SMALLINT       DEFAULT 0 NOT NULL,
    texte               VARCHAR(2000)  NOT NULL,
    date_envoi          VARCHAR(30)    DEFAULT (datetime('now','localtime')),
    date_lecture        VARCHAR(30)
);
CREATE INDEX IF NOT EXISTS idx_messages_destinataire ON messages_postes (destinataire_login, date_lecture);
CREATE INDEX IF NOT EXISTS idx_messages_expediteur ON messages_postes (expediteur_login, destinataire_login);
CREATE INDEX IF NOT EXISTS idx_messages_lot_envoi ON messages_postes (lot_envoi);

CREATE TABLE IF NOT EXISTS commandes_postes (
    id              INTEGER       PRIMARY KEY AUTOINCREMENT,
    session_id      VARCHAR(32)   NOT NULL,
    action          VARCHAR(20)   NOT NULL,
    message         VARCHAR(500),
    delai_s         INTEGER       DEFAULT 60 NOT NULL,
    emetteur_login  VARCHAR(50),
    emetteur_nom    VARCHAR(150),
    emetteur_poste  VARCHAR(100),
    date_commande   VARCHAR(30)   DEFAULT (datetime('now','localtime')),
    date_prise      VARCHAR(30),
    CONSTRAINT uq_commandes_postes_session_id UNIQUE (session_id)
);

-- Phones and assistant

CREATE TABLE IF NOT EXISTS api_appareils (
    id              INTEGER       PRIMARY KEY AUTOINCREMENT,
    statut          VARCHAR(20)   NOT NULL,
    mode_acces      VARCHAR(20)   DEFAULT 'LAN' NOT NULL,
    code_hash       VARCHAR(64),
    code_expire_le  VARCHAR(30),
    caisse_id       INTEGER,
    nom             VARCHAR(100),
    plateforme      VARCHAR(30),
    jeton_hash      VARCHAR(64),
    cree_le         VARCHAR(30)   DEFAULT (datetime('now','localtime')) NOT NULL,
    cree_par        VARCHAR(50),
    appaire_le      VARCHAR(30),
    vu_le           VARCHAR(30),
    adresse_ip      VARCHAR(45),
    revoque_le      VARCHAR(30),
    revoque_par     VARCHAR(50),
    CONSTRAINT fk_api_appareils_caisse_id FOREIGN KEY (caisse_id) REFERENCES caisses (id) ON DELETE SET NULL
);
CREATE INDEX IF NOT EXISTS idx_api_appareils_jeton ON api_appareils (jeton_hash);
CREATE INDEX IF NOT EXISTS idx_api_appareils_code ON api_appareils (code_hash, statut);
CREATE INDEX IF NOT EXISTS idx_api_appareils_caisse ON api_appareils (caisse_id);

CREATE TABLE IF NOT EXISTS api_sessions (
    id                  INTEGER      PRIMARY KEY AUTOINCREMENT,
    appareil_id         INTEGER      NOT NULL,
    utilisateur_id      INTEGER      NOT NULL,
    jeton_hash          VARCHAR(64)  NOT NULL,
    rafraich_hash       VARCHAR(64)  NOT NULL,
    presence_id         VARCHAR(32),
    distant             SMALLINT     DEFAULT 0 NOT NULL,
    ouverte_le          VARCHAR(30)  DEFAULT (datetime('now','localtime')) NOT NULL,
    expire_le           VARCHAR(30)  NOT NULL,
    rafraich_expire_le  VARCHAR(30)  NOT NULL,
    vu_le               VARCHAR(30)  DEFAULT (datetime('now','localtime')) NOT NULL,
    adresse_ip          VARCHAR(45),
    est_active          SMALLINT     DEFAULT 1 NOT NULL,
    CONSTRAINT fk_api_sessions_appareil_id FOREIGN KEY (appareil_id) REFERENCES api_appareils (id) ON DELETE CASCADE,
    CONSTRAINT fk_api_sessions_utilisateur_id FOREIGN KEY (utilisateur_id) REFERENCES utilisateurs (id) ON DELETE CASCADE
);
CREATE INDEX IF NOT EXISTS idx_api_sessions_jeton ON api_sessions (jeton_hash);
CREATE INDEX IF NOT EXISTS idx_api_sessions_rafraich ON api_sessions (rafraich_hash);
CREATE INDEX IF NOT EXISTS idx_api_sessions_appareil ON api_sessions (appareil_id);
CREATE INDEX IF NOT EXISTS idx_api_sessions_utilisateur ON api_sessions (utilisateur_id);

CREATE TABLE IF NOT EXISTS api_echecs (
    id           INTEGER      PRIMARY KEY AUTOINCREMENT,
    appareil_id  INTEGER      NOT NULL,
    login        VARCHAR(50)  NOT NULL,
    echec_le     VARCHAR(30)  NOT NULL,
    CONSTRAINT fk_api_echecs_appareil_id FOREIGN KEY (appareil_id) REFERENCES api_appareils (id) ON DELETE CASCADE
);
CREATE INDEX IF NOT EXISTS idx_api_echecs_appareil ON api_echecs (appareil_id, echec_le);

CREATE TABLE IF NOT EXISTS api_requetes (
    id           INTEGER       PRIMARY KEY AUTOINCREMENT,
    appareil_id  INTEGER       NOT NULL,
    id_requete   VARCHAR(36)   NOT NULL,
    route        VARCHAR(100)  NOT NULL,
    recu_le      VARCHAR(30)   DEFAULT (datetime('now','localtime')) NOT NULL,
    statut       VARCHAR(20)   NOT NULL,
    code_http    INTEGER,
    reponse      TEXT,
    CONSTRAINT uq_api_requetes_appareil_id_requete UNIQUE (appareil_id, id_requete),
    CONSTRAINT fk_api_requetes_appareil_id FOREIGN KEY (appareil_id) REFERENCES api_appareils (id) ON DELETE CASCADE
);
CREATE INDEX IF NOT EXISTS idx_api_requetes_recu_le ON api_requetes (recu_le);

CREATE TABLE IF NOT EXISTS imports_mobiles (
    id              INTEGER       PRIMARY KEY AUTOINCREMENT,
    utilisateur_id  INTEGER,
    appareil_id     INTEGER,
    recu_le         VARCHAR(30)   DEFAULT (datetime('now','localtime')) NOT NULL,
    statut          VARCHAR(20)   DEFAULT 'RECU' NOT NULL,
    contenu         TEXT          NOT NULL,
    bilan           TEXT,
    motif           VARCHAR(500),
    traite_par      VARCHAR(50),
    traite_le       VARCHAR(30),
    CONSTRAINT fk_imports_mobiles_utilisateur_id FOREIGN KEY (utilisateur_id) REFERENCES utilisateurs (id) ON DELETE SET NULL,
    CONSTRAINT fk_imports_mobiles_appareil_id FOREIGN KEY (appareil_id) REFERENCES api_appareils (id) ON DELETE SET NULL
);
CREATE INDEX IF NOT EXISTS idx_imports_mobiles_statut ON imports_mobiles (statut);
CREATE INDEX IF NOT EXISTS idx_imports_mobiles_utilisateur ON imports_mobiles (utilisateur_id);
CREATE INDEX IF NOT EXISTS idx_imports_mobiles_appareil ON imports_mobiles (appareil_id);

CREATE TABLE IF NOT EXISTS livraisons (
    id                 INTEGER       PRIMARY KEY AUTOINCREMENT,
    document_numero    VARCHAR(50)   NOT NULL,
    livreur            VARCHAR(100),
    telephone_livreur  VARCHAR(30),
    frais              REAL          DEFAULT 0 NOT NULL,
    CONSTRAINT uq_livraisons_document_numero UNIQUE (document_numero),
    CONSTRAINT fk_livraisons_document_numero FOREIGN KEY (document_numero) REFERENCES entetes_documents (numero) ON DELETE CASCADE ON UPDATE CASCADE
);

CREATE TABLE IF NOT EXISTS assistant_historique (
    id               INTEGER        PRIMARY KEY AUTOINCREMENT,
    utilisateur_id   INTEGER,
    pose_le          VARCHAR(30)    DEFAULT (datetime('now','localtime')) NOT NULL,
    question         VARCHAR(1000)  NOT NULL,
    langue           VARCHAR(10)    DEFAULT 'fr' NOT NULL,
    intention        VARCHAR(40),
    parametres_json  VARCHAR(2000),
    confiance        REAL,
    niveau           VARCHAR(20)    DEFAULT 'N0' NOT NULL,
    statut           VARCHAR(20),
    duree_ms         INTEGER        DEFAULT 0 NOT NULL,
    retour           INTEGER,
    CONSTRAINT fk_assistant_historique_utilisateur_id FOREIGN KEY (utilisateur_id) REFERENCES utilisateurs (id) ON DELETE CASCADE
);
CREATE INDEX IF NOT EXISTS idx_assistant_pose_le ON assistant_historique (pose_le);
CREATE INDEX IF NOT EXISTS idx_assistant_utilisateur ON assistant_historique (utilisateur_id);
