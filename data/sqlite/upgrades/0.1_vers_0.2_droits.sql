ALTER TABLE ressources ADD COLUMN owner_field VARCHAR(50) DEFAULT 'createur_login';
