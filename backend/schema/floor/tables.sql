create table floor_plans (
  id uuid primary key default gen_random_uuid(),
  branch_id uuid not null,
  name text not null,
  floor_level integer not null default 0,
  created_at timestamptz not null default now()
);

create table floor_sections (
  id uuid primary key default gen_random_uuid(),
  branch_id uuid not null,
  floor_plan_id uuid,
  name text not null,
  color text,
  created_at timestamptz not null default now()
);

create table floor_fixtures (
  id uuid primary key default gen_random_uuid(),
  branch_id uuid not null,
  floor_plan_id uuid,
  fixture_type text not null,
  pos_x numeric not null default 0,
  pos_y numeric not null default 0,
  width numeric not null default 80,
  height numeric not null default 80,
  rotation numeric not null default 0,
  created_at timestamptz not null default now()
);

create table pos_tables (
  id uuid primary key default gen_random_uuid(),
  branch_id uuid not null,
  floor_plan_id uuid,
  section_id uuid,
  table_number text not null,
  capacity integer not null default 4,
  shape text not null default 'square',
  pos_x numeric not null default 0,
  pos_y numeric not null default 0,
  width numeric not null default 80,
  height numeric not null default 80,
  rotation numeric not null default 0,
  floor_section text,
  status text not null default 'available',
  guest_count integer default 0,
  seated_at timestamptz,
  occupied_at timestamptz,
  assigned_waiter_id uuid,
  off_with_branch boolean not null default false,
  created_at timestamptz not null default now(),
  unique (branch_id, table_number)
);
comment on column pos_tables.floor_section is 'Typed freely in the table list; section_id is the part of the drawn floor.';
comment on column pos_tables.off_with_branch is 'Closed because its branch was switched off, so it comes back with the branch.';

create table terminal_sections (
  id uuid primary key default gen_random_uuid(),
  terminal_id uuid not null,
  section_id uuid not null,
  created_at timestamptz not null default now(),
  unique (terminal_id, section_id)
);
comment on table terminal_sections is 'The sections that a terminal shows. A terminal without a row shows all.';

create table reservations (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  branch_id uuid not null,
  customer_name text not null,
  customer_phone text,
  party_size integer not null default 2,
  reservation_date date not null,
  reservation_time time not null,
  table_number text,
  notes text,
  status text not null default 'confirmed',
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
comment on column reservations.table_number is 'As the guest was told; not tied to a table of the floor.';

create table shift_checklists (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  branch_id uuid not null,
  shift_type text not null,
  checklist_date date not null,
  items jsonb not null default '[]',
  status text not null default 'in_progress',
  created_at timestamptz not null default now(),
  unique (branch_id, shift_type, checklist_date)
);

create table staff_attendance (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid,
  branch_id uuid not null,
  user_id uuid,
  clock_in timestamptz not null default now(),
  clock_out timestamptz,
  status text not null default 'clocked_in',
  hours_worked numeric(8, 2),
  notes text,
  created_at timestamptz not null default now()
);
-- Nobody is at two branches, and the same hours would be paid twice.
create unique index staff_attendance_open_key on staff_attendance (user_id, tenant_id) where status = 'clocked_in';

create table waiter_tips (
  id uuid primary key default gen_random_uuid(),
  branch_id uuid not null,
  sale_id uuid,
  waiter_id uuid,
  tip_amount numeric(12, 2) not null default 0,
  tip_type text,
  is_pooled boolean not null default false,
  created_at timestamptz not null default now(),
  -- A sale may arrive both directly and through the terminal's own road; its tip counts once.
  unique (sale_id, waiter_id)
);

create table waiter_commissions (
  id uuid primary key default gen_random_uuid(),
  branch_id uuid not null,
  user_id uuid,
  period_start date not null,
  period_end date not null,
  total_sales numeric(12, 2) not null default 0,
  commission_rate numeric not null default 0,
  commission_amount numeric(12, 2) not null default 0,
  tips_collected numeric(12, 2) not null default 0,
  status text not null default 'pending',
  paid_at timestamptz,
  created_at timestamptz not null default now()
);
comment on column waiter_commissions.commission_rate is 'In per cent.';

create table waiter_fraud_alerts (
  id uuid primary key default gen_random_uuid(),
  branch_id uuid not null,
  waiter_id uuid,
  alert_type text not null,
  severity text,
  details jsonb,
  is_resolved boolean not null default false,
  created_at timestamptz not null default now()
);
