alter table internal.app_redemptions
  add foreign key (customer_id) references customers on delete cascade,
  add foreign key (branch_id) references branches on delete set null,
  add foreign key (patron_id) references patrons on delete set null;
create index on internal.app_redemptions (customer_id, occurred_at);
create index on internal.app_redemptions (source_id);
create index on internal.app_redemptions (branch_id);
create index on internal.app_redemptions (patron_id);

alter table internal.settlement_settings add foreign key (customer_id) references customers on delete cascade;

alter table internal.settlement_statements add foreign key (customer_id) references customers on delete cascade;
