-- How those who check an app for its store sign in to it: by a code that they were given with the number, for nobody can text
-- them one. Only the server reads and writes it.
create table internal.review_credentials (
  id uuid primary key default gen_random_uuid(),
  customer_id uuid not null,
  phone text not null,
  label text,
  salt text not null,
  digest text not null,
  enabled boolean not null default true,
  valid_until timestamptz not null,
  -- Since the last sign-in. Each fifth one locks it for a while.
  failed_attempts integer not null default 0,
  locked_until timestamptz,
  last_request_at timestamptz,
  last_success_at timestamptz,
  disabled_at timestamptz,
  created_at timestamptz not null default now()
);
