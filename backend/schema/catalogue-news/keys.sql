alter table catalogue_versions add foreign key (branch_id) references branches on delete cascade;
alter table internal.catalogue_changes add foreign key (branch_id) references branches on delete cascade;
