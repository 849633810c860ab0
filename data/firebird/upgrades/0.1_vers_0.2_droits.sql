ALTER TABLE ressources ADD owner_field VARCHAR(50) DEFAULT 'createur_login';

-- Firebird leaves a column that may be null empty in the rows that exist.
UPDATE ressources SET owner_field = 'createur_login' WHERE owner_field IS NULL;
