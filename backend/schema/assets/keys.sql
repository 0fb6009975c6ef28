alter table internal.depreciation_shares
  add foreign key (run_id) references depreciation_runs on delete cascade,
  add foreign key (asset_id) references fixed_assets on delete cascade;
create index on internal.depreciation_shares (asset_id);

create unique index depreciation_runs_once_a_month
  on depreciation_runs (book_id, date_trunc('month', period_end_date::timestamp));
