ALTER TABLE schema_version ADD empreinte VARCHAR(20);
