-- One row for each demonstration that is being made: how far it has come. Its attempt is a row of `demo_seed_audit`.
create table internal.demonstrations_in_progress (
  home_id uuid primary key,
  run_id uuid not null unique,
  -- Null once it is complete, and only the one before it is left to be deleted.
  demonstration_id uuid,
  step integer not null default 0,
  touched_at timestamptz not null default now()
);
comment on column internal.demonstrations_in_progress.home_id is 'The company that will train there.';
