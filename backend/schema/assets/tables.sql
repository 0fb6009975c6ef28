-- What each run has taken off each asset. An asset's life is counted by them, and a run can be taken back.
create table internal.depreciation_shares (
  run_id uuid not null,
  asset_id uuid not null,
  amount numeric(14,2) not null,
  primary key (run_id, asset_id)
);
