-- What a company says to its members in their app. Only the server reads and writes it.

create table internal.community_posts (
  id uuid primary key default gen_random_uuid(),
  customer_id uuid not null,
  title text not null check (length(title) between 1 and 160),
  body text not null check (length(body) between 1 and 5000),
  image_url text,
  cta_label text,
  cta_url text,
  status text not null default 'draft' check (status in ('draft', 'scheduled', 'published', 'archived')),
  publish_at timestamptz,
  expires_at timestamptz,
  branch_ids uuid[] not null default '{}',
  created_at timestamptz not null default now()
);
comment on column internal.community_posts.branch_ids is 'Empty for all stores.';

create table internal.push_campaigns (
  id uuid primary key default gen_random_uuid(),
  customer_id uuid not null,
  post_id uuid,
  title text not null check (length(title) between 1 and 120),
  body text not null check (length(body) between 1 and 500),
  cohort text not null default 'all' check (cohort in ('all', 'active', 'inactive')),
  tiers text[] not null default '{}',
  status text not null default 'draft' check (status in ('draft', 'scheduled', 'sent', 'missed', 'cancelled')),
  scheduled_at timestamptz,
  targeted_count integer not null default 0,
  created_at timestamptz not null default now(),
  check (status <> 'scheduled' or scheduled_at is not null)
);
comment on column internal.push_campaigns.status is 'Missed: it was due while the company''s messages were switched off.';

-- Each device gets one message of a campaign, however often it is sent.
create table internal.push_messages (
  campaign_id uuid not null,
  device_id uuid not null,
  outbox_id bigint not null,
  sent_at timestamptz not null default now(),
  failed_at timestamptz,
  opened_at timestamptz,
  primary key (campaign_id, device_id)
);
