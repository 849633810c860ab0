ALTER TABLE schema_version ADD COLUMN empreinte VARCHAR(20);
