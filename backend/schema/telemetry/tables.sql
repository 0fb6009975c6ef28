-- How often a timed job ran within an hour, and how it went. Some run each three seconds: a row for each run would be the
-- largest table of all.
create table internal.job_runs (
  job text not null,
  hour timestamptz not null,
  every_minutes numeric not null,
  runs integer not null default 1,
  failures integer not null,
  total_ms bigint not null,
  primary key (job, hour)
);

-- What each table had been written since it was last looked at. Tables that were left alone have no row.
create table internal.table_writes (
  -- The catalogue's own type: compared with another, no index is used.
  name name not null,
  noted_at timestamptz not null,
  -- Of the database's own counter, which begins anew after a crash.
  counted bigint not null,
  writes bigint not null,
  primary key (name, noted_at)
);

-- From where terminals and signed-in people have lately called, within a day.
create table internal.used_addresses (
  address text primary key,
  used_at timestamptz not null default now()
);

-- What the provider of the bot check has said. Nobody is counted whom it couldn't be asked about.
create table internal.bot_checks (
  hour timestamptz primary key,
  passed integer not null,
  failed integer not null
);
