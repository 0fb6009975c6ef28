-- How often what a branch sells has changed. Tills follow it live and then ask for what is new. A count is never smaller
-- than the second in which it is made: after a restored backup no till takes an old one for its own.
create table catalogue_versions (
  branch_id uuid primary key,
  version bigint not null,
  updated_at timestamptz not null default now()
);

-- What each count concerns: products, and lists beside them, by their tables' names.
create table internal.catalogue_changes (
  branch_id uuid not null,
  version bigint not null,
  product_ids uuid[] not null,
  lists text[] not null,
  primary key (branch_id, version)
);

-- What the transaction under way has changed, until it ends. Nobody else ever sees a row.
create table internal.catalogue_news (
  id bigint generated always as identity primary key,
  branch_id uuid not null,
  product_ids uuid[] not null,
  list text not null
);
