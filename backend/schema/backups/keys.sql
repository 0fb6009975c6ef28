alter table internal.backup_jobs
  add foreign key (reading_id) references internal.backup_readings on delete cascade;
create index on internal.backup_jobs (reading_id);
create index on internal.backup_readings (order_id);
alter table internal.backup_drafts
  add foreign key (job_id) references internal.backup_jobs on delete cascade;
alter table internal.backup_parts
  add foreign key (backup_id) references system_backups on delete cascade;
alter table internal.backup_companies
  add foreign key (backup_id) references system_backups on delete cascade;
create index on internal.backup_companies (backup_id);
alter table internal.restores
  add foreign key (backup_id) references system_backups on delete cascade;
create index on internal.restores (backup_id);
alter table internal.restore_rows
  add foreign key (restore_id) references internal.restores on delete cascade;
alter table internal.restored_documents
  add foreign key (restore_id) references internal.restores on delete cascade;
create index on internal.restored_documents (restore_id);
create index on internal.restored_documents (position) where error is null;
