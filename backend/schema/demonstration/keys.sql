alter table internal.demonstrations_in_progress
  add foreign key (home_id) references customers on delete cascade,
  add foreign key (run_id) references demo_seed_audit on delete cascade,
  add foreign key (demonstration_id) references customers on delete set null;
create index on internal.demonstrations_in_progress (demonstration_id);
