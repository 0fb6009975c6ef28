-- What an order for backups still has to read: a company, or without one what belongs to the platform. A reading goes on where
-- its last portion ended, also after the backend was away.
create table internal.backup_readings (
  id uuid primary key default gen_random_uuid(),
  order_id uuid not null,
  ordered_by uuid,
  name text,
  customer_id uuid,
  begun_at timestamptz,
  -- The table that comes next, and the row in it after which to go on.
  at_table text,
  after_row text,
  is_read boolean not null default false,
  -- Who works on it, and until when he is believed to: the backend may have been killed.
  holder uuid,
  held_until timestamptz,
  -- Whoever waits longest is next, so that a small company needn't wait for a large one.
  worked_at timestamptz,
  -- How often it came to grief at the same place.
  failures integer not null default 0,
  created_at timestamptz not null default now()
);

-- One for each file. It takes the name under which the finished backup will be known.
create table internal.backup_jobs (
  id uuid primary key default gen_random_uuid(),
  reading_id uuid not null,
  scope text not null check (scope in ('global', 'customer', 'branch', 'terminal')),
  branch_id uuid,
  terminal_id uuid
);

-- What has been read, compressed, until the file is whole.
create table internal.backup_drafts (
  job_id uuid not null,
  position bigint generated always as identity,
  content bytea not null,
  -- Rows by table, and what all that takes as text.
  counts jsonb not null,
  size bigint not null,
  primary key (job_id, position)
);

-- Where in its file each portion lies, and which company's rows it holds (none: the platform's).
create table internal.backup_parts (
  backup_id uuid not null,
  begins bigint not null,
  length integer not null,
  company_id uuid,
  rows integer not null,
  -- When the company's first row was read. It went on trading until the last.
  begun_at timestamptz not null,
  primary key (backup_id, begins)
);

-- The company files of an order, for the file of the whole system.
create table internal.backup_companies (
  order_id uuid not null,
  backup_id uuid not null,
  primary key (order_id, backup_id)
);

-- A restore, from its first call to the last. What differs from the company of today waits in `restore_rows`.
create table internal.restores (
  id uuid primary key,
  backup_id uuid not null,
  is_dry_run boolean not null,
  -- Where the next portion begins.
  next_part bigint not null default 0,
  rows_read bigint not null default 0,
  -- Whose rows wait to be written, if any.
  company_id uuid,
  is_read boolean not null default false,
  begun_at timestamptz,
  -- So much waits that a timed job has to write it, and since when one does.
  awaits_job boolean not null default false,
  written_since timestamptz,
  failure text,
  -- Of the companies that are done.
  report jsonb,
  is_done boolean not null default false,
  touched_at timestamptz not null default now()
);

create table internal.restore_rows (
  restore_id uuid not null,
  position bigint generated always as identity,
  table_name text not null,
  row jsonb not null,
  -- Whether it is missing, or stands there with other values.
  is_missing boolean not null,
  -- Why it can't come back.
  error text,
  primary key (restore_id, table_name, position)
);

-- Documents that came back, and whose goods and money are still to be looked at.
create table internal.restored_documents (
  position bigint generated always as identity primary key,
  restore_id uuid not null,
  source text not null,
  document_id uuid not null,
  -- Why that couldn't be done.
  error text
);
