-- What the server keeps for itself. The table queries never reach this schema.
create schema if not exists internal;

-- One row: from which schema files this database was made, what it is for, and the day around which its demonstration
-- company's times lie.
create table internal.deployment (
  only_row boolean primary key default true check (only_row),
  schema_fingerprint text not null,
  seeded_on date not null,
  purpose text not null check (purpose in ('demonstration', 'business')),
  -- Chapters of the demonstration's story.
  told text[] not null default '{}'
);

-- Failed attempts by whatever is guessed at, such as an account or an address.
create table internal.failed_attempts (
  key text primary key,
  failures integer not null,
  last_at timestamptz not null,
  blocked_until timestamptz
);

-- What may be asked for only so often, such as messages: one row for each time.
create table internal.counted_requests (
  id bigint generated always as identity primary key,
  key text not null,
  at timestamptz not null default now()
);
create index on internal.counted_requests (key, at);
create index on internal.counted_requests (at);

-- Who opened which company by himself, and the link in his mail that confirms his address and opens nothing. A company
-- whose link has run out unconfirmed is given up. The account may be gone before: the address is anybody's until then.
create table internal.sign_ups (
  user_id uuid primary key,
  customer_id uuid references customers on delete cascade,
  email text not null,
  digest text not null unique,
  expires_at timestamptz not null,
  confirmed_at timestamptz
);
create index on internal.sign_ups (customer_id);
create index on internal.sign_ups (expires_at) where confirmed_at is null;

-- Each is good for one passkey to sign.
create table internal.passkey_challenges (
  challenge text primary key,
  email text not null,
  expires_at timestamptz not null
);

-- One row for each code sent by SMS; the latest of a purpose counts.
create table internal.texted_codes (
  id bigint generated always as identity primary key,
  purpose text not null,
  phone text not null,
  salt text not null,
  digest text not null,
  attempts integer not null default 0,
  created_at timestamptz not null default now(),
  expires_at timestamptz not null,
  used_at timestamptz
);
create index on internal.texted_codes (purpose, created_at);
create index on internal.texted_codes (phone);

-- Who entered his code last at each terminal: for a while he is the one who stands there.
create table internal.people_at_tills (
  terminal_id uuid primary key,
  user_id uuid not null,
  entered_at timestamptz not null default now()
);

-- Sessions whose person has entered the code of his second factor. Their tokens name them, also after a renewal.
create table internal.second_factors (
  session_id uuid primary key,
  user_id uuid not null,
  passed_at timestamptz not null default now()
);
create index on internal.second_factors (user_id);

-- Browsers that need no code for a while. Each holds a secret; only its digest is known here.
create table internal.trusted_browsers (
  digest text primary key,
  user_id uuid not null,
  expires_at timestamptz not null
);
create index on internal.trusted_browsers (user_id);

-- E-mails and SMS messages wait here for their delivery, written in the transaction that causes them.
create table internal.outbox (
  id bigint generated always as identity primary key,
  kind text not null check (kind in ('email', 'sms', 'push')),
  recipient text not null,
  cc text[] not null default '{}',
  subject text,
  body text not null,
  html text,
  attachments jsonb not null default '[]',
  customer_id uuid,
  created_at timestamptz not null default now(),
  sent_at timestamptz,
  -- Whoever sends it takes it for a while, in which nobody else does.
  attempts integer not null default 0,
  next_attempt_at timestamptz not null default now(),
  failed_at timestamptz,
  error text
);
create index on internal.outbox (next_attempt_at) where sent_at is null and failed_at is null;
comment on column internal.outbox.customer_id is 'The company in whose name it goes to strangers.';
comment on column internal.outbox.attachments is 'A list of {filename, contentType, content}, the last in base64';

create index on internal.outbox (coalesce(sent_at, failed_at)) where body <> '';

create function internal.announce_message() returns trigger language plpgsql as $$
begin
  perform pg_notify('outbox', new.id::text);
  return null;
end $$;
create trigger announce_message after insert on internal.outbox
  for each row when (new.sent_at is null) execute function internal.announce_message();
