-- What a hosted project brings by itself: the roles, the caller's claims and the sign-in accounts.
-- Everything in ../schema may rely on it; only local databases run this file.

-- Roles belong to the whole server: another database on it may have made them.
do $$
begin
  if to_regrole('service_role') is null then
    create role anon nologin noinherit;
    create role authenticated nologin noinherit;
    create role service_role nologin noinherit bypassrls;
  end if;
exception when unique_violation then
  null; -- Another database was being made just then.
end $$;

create schema auth;
grant usage on schema auth to anon, authenticated, service_role;

create function auth.jwt() returns jsonb language sql stable as $$
  select coalesce(nullif(current_setting('request.jwt.claims', true), ''), '{}')::jsonb
$$;
create function auth.uid() returns uuid language sql stable as $$
  select nullif(auth.jwt() ->> 'sub', '')::uuid
$$;
create function auth.role() returns text language sql stable as $$
  select auth.jwt() ->> 'role'
$$;

create table auth.users (
  id uuid primary key default gen_random_uuid(),
  email text unique,
  phone text unique,
  encrypted_password text,
  email_confirmed_at timestamptz,
  last_sign_in_at timestamptz,
  banned_until timestamptz,
  raw_app_meta_data jsonb not null default '{}',
  raw_user_meta_data jsonb not null default '{}',
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);

create table auth.sessions (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references auth.users (id) on delete cascade,
  created_at timestamptz not null default now()
);
create index on auth.sessions (user_id);

-- Only digests: who reads this table can't sign in with it.
create table auth.refresh_tokens (
  digest text primary key,
  session_id uuid not null references auth.sessions (id) on delete cascade,
  -- The token that was exchanged for this one.
  parent text references auth.refresh_tokens (digest) on delete set null,
  used_at timestamptz,
  created_at timestamptz not null default now()
);
create index on auth.refresh_tokens (session_id);
create index on auth.refresh_tokens (parent);

-- Each signs its person in once. A new one takes the place of the last.
create table auth.one_time_tokens (
  user_id uuid not null references auth.users (id) on delete cascade,
  kind text not null check (kind in ('recovery', 'invite', 'magiclink')),
  digest text not null unique,
  expires_at timestamptz not null,
  primary key (user_id, kind)
);

grant usage on schema public to anon, authenticated, service_role;
alter default privileges in schema public grant all on tables to anon, authenticated, service_role;
alter default privileges in schema public grant all on sequences to anon, authenticated, service_role;
alter default privileges in schema public grant execute on functions to anon, authenticated, service_role;

-- Table changes reach live channels only from tables that this publication names.
create publication supabase_realtime;

create schema realtime;
grant usage on schema realtime to anon, authenticated, service_role;

-- The channel that a rule on realtime.messages is asked about.
create function realtime.topic() returns text language sql stable as $$
  select nullif(current_setting('realtime.topic', true), '')
$$;

-- Nothing stays here. Who may read a row may hear a private channel, who may insert one may send on it.
create table realtime.messages (
  id uuid primary key default gen_random_uuid(),
  topic text not null,
  extension text not null,
  event text,
  payload jsonb,
  private boolean default false,
  inserted_at timestamp not null default now(),
  updated_at timestamp not null default now()
);
alter table realtime.messages enable row level security;
grant select, insert on realtime.messages to anon, authenticated, service_role;

-- Says something on a channel once the transaction is done.
create function realtime.send(payload jsonb, event text, topic text, private boolean default true) returns void
language sql as $$
  select pg_notify('realtime_sent', jsonb_build_array(topic, private, event, payload)::text)
$$;

-- Tables that somebody listens to. A server renews its entries, so that one that died costs nothing for long.
create table realtime.heard (
  table_id oid primary key,
  until timestamptz not null
);

-- Changes on their way to the subscribers: a notification holds no more than 8000 bytes and a row may be larger.
create unlogged table realtime.changes (
  id bigint generated always as identity primary key,
  transaction_id text not null,
  table_id oid not null,
  type text not null,
  new_row jsonb,
  old_row jsonb,
  changed_at timestamptz not null default clock_timestamp()
);
create index on realtime.changes (transaction_id, id);

-- The trigger comes to a table with its first subscriber. Postgres sends equal notifications of one
-- transaction once, and only when it commits.
create function realtime.note_change() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if exists (select from realtime.heard where table_id = tg_relid and until > now()) then
    insert into realtime.changes (transaction_id, table_id, type, new_row, old_row)
    values (pg_current_xact_id()::text, tg_relid, tg_op, to_jsonb(new), to_jsonb(old));
    perform pg_notify('realtime_changes', pg_current_xact_id()::text);
  end if;
  return null;
end $$;

create schema storage;
grant usage on schema storage to anon, authenticated, service_role;

create table storage.buckets (
  id text primary key,
  name text not null unique,
  owner uuid,
  owner_id text,
  public boolean default false,
  file_size_limit bigint,
  allowed_mime_types text[],
  created_at timestamptz default now(),
  updated_at timestamptz default now()
);

create table storage.objects (
  id uuid primary key default gen_random_uuid(),
  bucket_id text not null references storage.buckets,
  name text not null,
  owner uuid,
  owner_id text,
  -- Names the stored file; a file that is overwritten gets a new one.
  version text not null,
  metadata jsonb,
  user_metadata jsonb,
  created_at timestamptz default now(),
  updated_at timestamptz default now(),
  last_accessed_at timestamptz default now(),
  unique (bucket_id, name)
);

-- The parts of a path that rules ask for: 'a/b/c.png' lies in {a,b}, is called 'c.png' and is a 'png'.
create function storage.foldername(name text) returns text[] language sql immutable as $$
  select (string_to_array(name, '/'))[1:array_length(string_to_array(name, '/'), 1) - 1]
$$;
create function storage.filename(name text) returns text language sql immutable as $$
  select split_part(name, '/', -1)
$$;
create function storage.extension(name text) returns text language sql immutable as $$
  select split_part(split_part(name, '/', -1), '.', -1)
$$;

alter table storage.buckets enable row level security;
alter table storage.objects enable row level security;
grant all on storage.buckets, storage.objects to anon, authenticated, service_role;
