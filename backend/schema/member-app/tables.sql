-- What members do by themselves, on their own phones. Only the server reads and writes it.

-- Codes that were texted to guests, by whom they are limited. What they were is in internal.texted_codes.
create table internal.member_codes (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  phone text not null,
  address text not null,
  is_entered boolean not null default false,
  created_at timestamptz not null default now()
);

-- Whoever holds the secret behind a digest has shown that the number is his.
create table internal.member_sessions (
  digest text primary key,
  tenant_id uuid not null,
  phone text not null,
  expires_at timestamptz not null
);

-- What members agreed to. Rows are only ever added: the newest of a kind says what holds now, the others what held then.
create table internal.member_consents (
  id bigint generated always as identity primary key,
  patron_id uuid not null,
  kind text not null check (kind in ('terms', 'privacy', 'order_updates', 'marketing')),
  is_given boolean not null,
  -- Of the text that the member was shown.
  version text not null,
  source text not null,
  created_at timestamptz not null default now()
);

-- A voucher that its owner opens on his phone. Whoever holds the secret behind a digest sees the code.
create table internal.voucher_links (
  digest text primary key,
  voucher_id uuid not null,
  expires_at timestamptz not null default now() + interval '3 years',
  -- The member who asked to be forgotten and got it for what was in his wallet. Then the number is all that is left of him.
  request_id uuid,
  phone text,
  delivery_status text not null default 'sent' check (delivery_status in ('sent', 'failed')),
  reissue_count integer not null default 0,
  created_at timestamptz not null default now()
);

-- Who looked at a member, took names out or spoke to members from the app's centre. Rows are only ever added.
create table internal.app_trail (
  id uuid primary key default gen_random_uuid(),
  customer_id uuid not null,
  action_type text not null,
  actor_type text not null default 'staff',
  actor_id uuid,
  entity_type text not null,
  entity_id text,
  metadata jsonb not null default '{}',
  created_at timestamptz not null default now()
);
