create table hr_departments (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  branch_id uuid,
  code text,
  name text not null,
  is_active boolean not null default true,
  created_at timestamptz not null default now()
);

create table hr_positions (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  title text not null,
  occupational_level text,
  min_salary numeric(14,2),
  max_salary numeric(14,2),
  is_active boolean not null default true,
  created_at timestamptz not null default now()
);

create table hr_cost_centres (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  branch_id uuid,
  code text not null,
  name text not null,
  gl_account_code text,
  is_active boolean not null default true,
  created_at timestamptz not null default now()
);

create table hr_employees (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  branch_id uuid,
  user_id uuid,
  reports_to_employee_id uuid,
  employee_number text not null,
  title text,
  first_name text not null,
  middle_names text,
  last_name text not null,
  preferred_name text,
  id_number text,
  passport_number text,
  date_of_birth date,
  gender text,
  race text,
  citizenship text default 'sa_citizen',
  is_disabled boolean not null default false,
  is_foreign_national boolean not null default false,
  email text,
  phone_mobile text,
  phone_home text,
  address_line1 text,
  address_line2 text,
  city text,
  province text,
  postal_code text,
  department_id uuid,
  position_id uuid,
  cost_centre_id uuid,
  occupational_level text,
  employment_type text default 'permanent',
  employment_status text not null default 'active',
  date_engaged date,
  date_terminated date,
  termination_reason text,
  -- The reports know these three under names that no form writes.
  status text generated always as (employment_status) stored,
  is_active boolean generated always as (employment_status <> 'terminated') stored,
  start_date date generated always as (date_engaged) stored,
  pay_frequency text default 'monthly',
  pay_method text default 'eft',
  basic_salary numeric(14,2),
  hourly_rate numeric,
  time_source text default 'manual',
  -- Whoever does gets half as much on top for a Sunday, all others as much again.
  works_sundays boolean not null default false,
  tax_number text,
  tax_status text default 'normal',
  directive_percent numeric(5,2) check (directive_percent between 0 and 100),
  medical_members integer not null default 0 check (medical_members between 0 and 30),
  uif_status text default 'contributor',
  sdl_status text default 'contributor',
  eti_first_employed_date date,
  annual_leave_balance numeric,
  notes text,
  created_at timestamptz not null default now(),
  unique (tenant_id, employee_number)
);

create table hr_employment_contracts (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  employee_id uuid not null,
  contract_type text,
  start_date date,
  position_title text,
  department_name text,
  basic_salary numeric(14,2),
  hourly_rate numeric,
  pay_frequency text,
  reason_for_change text,
  created_at timestamptz not null default now()
);

create table hr_banking_details (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  employee_id uuid not null,
  account_holder text,
  bank_name text,
  account_type text,
  branch_code text,
  account_number text,
  account_number_masked text generated always as (
    repeat('*', greatest(length(account_number) - 4, 0)) || right(account_number, 4)
  ) stored,
  is_primary boolean not null default true,
  effective_to date,
  created_at timestamptz not null default now()
);
-- Salaries go to the one account without an end date.
create unique index hr_banking_details_one_current on hr_banking_details (employee_id) where effective_to is null;

create table hr_emergency_contacts (
  id uuid primary key default gen_random_uuid(),
  employee_id uuid not null,
  name text not null,
  relationship text,
  phone text,
  email text,
  created_at timestamptz not null default now()
);

create table hr_pay_frequencies (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  code text not null,
  label text not null,
  periods_per_year integer not null,
  is_active boolean not null default true,
  created_at timestamptz not null default now(),
  unique (tenant_id, code)
);

create table hr_pay_periods (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  frequency_id uuid not null,
  period_start date not null,
  period_end date not null,
  pay_date date,
  tax_year integer,
  created_at timestamptz not null default now()
);
comment on column hr_pay_periods.tax_year is 'The calendar year in which the tax year ends';

-- What the tax authority sets anew each year, named after the calendar year in which the tax year ends. The rest follows.
create table hr_tax_years (
  tax_year integer primary key,
  -- Each rate holds up to its limit; the last has none.
  limits numeric[] not null,
  rates numeric[] not null,
  rebate numeric not null,
  rebate_from_65 numeric not null,
  rebate_from_75 numeric not null,
  medical_credit_first_two numeric not null,
  medical_credit_others numeric not null,
  pension_percent numeric not null,
  pension_limit numeric not null,
  uif_percent numeric not null default 1,
  uif_monthly_limit numeric not null,
  sdl_percent numeric not null default 1,
  check (cardinality(rates) = cardinality(limits) + 1)
);
insert into hr_tax_years (
  tax_year, limits, rates, rebate, rebate_from_65, rebate_from_75, medical_credit_first_two, medical_credit_others,
  pension_percent, pension_limit, uif_monthly_limit
) values
  (2026, '{237100,370500,512800,673000,857900,1817000}', '{18,26,31,36,39,41,45}', 17235, 9444, 3145, 364, 246,
    27.5, 350000, 17712),
  (2027, '{245100,383100,530200,695800,887000,1878600}', '{18,26,31,36,39,41,45}', 17820, 9765, 3249, 376, 254,
    27.5, 430000, 17712);

create table hr_earning_types (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  code text not null,
  label text not null,
  sars_source_code integer,
  is_taxable boolean not null default true,
  is_system boolean not null default false,
  is_active boolean not null default true,
  created_at timestamptz not null default now(),
  unique (tenant_id, code)
);

create table hr_deduction_types (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  code text not null,
  label text not null,
  sars_source_code integer,
  is_statutory boolean not null default false,
  is_employer_contribution boolean not null default false,
  reduces_taxable boolean not null default false,
  is_system boolean not null default false,
  is_active boolean not null default true,
  created_at timestamptz not null default now(),
  unique (tenant_id, code)
);

create table hr_recurring_items (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  employee_id uuid not null,
  earning_type_id uuid,
  deduction_type_id uuid,
  amount numeric(14,2) not null default 0,
  start_date date,
  end_date date,
  created_at timestamptz not null default now(),
  check (num_nonnulls(earning_type_id, deduction_type_id) = 1)
);

create table hr_pay_runs (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  branch_id uuid,
  period_id uuid,
  run_number text not null,
  status text not null default 'draft',
  description text,
  total_gross numeric(14,2),
  total_paye numeric(14,2),
  total_uif_ee numeric(14,2),
  total_net numeric(14,2),
  -- Who was left out, and what somebody should look at: name, and what there is to say.
  remarks jsonb not null default '[]',
  gl_journal_id uuid,
  bank_file_at timestamptz,
  bank_file_by uuid,
  created_at timestamptz not null default now(),
  unique (tenant_id, branch_id, run_number)
);
-- Runs of a store that was closed for good come to head office, under the numbers that they had.
create unique index hr_pay_runs_head_office_key on hr_pay_runs (tenant_id, run_number)
  where branch_id is null and run_number like 'PR-HQ-%';

create table hr_payslips (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  pay_run_id uuid not null,
  employee_id uuid not null,
  payslip_number text,
  status text not null default 'draft',
  pay_date date,
  period_start date,
  period_end date,
  tax_year integer,
  periods_per_year integer,
  pay_method text,
  bank_file_at timestamptz,
  gross_earnings numeric(14,2) not null default 0,
  taxable_earnings numeric(14,2) not null default 0,
  -- Of these, what is paid once a year, such as a bonus.
  annual_earnings numeric(14,2) not null default 0,
  -- Null for a salary, which is paid for full time.
  hours numeric(8,2),
  -- Days of leave that it has paid and left out. What was decided since comes with the next payslip.
  paid_leave integer not null default 0,
  unpaid_leave integer not null default 0,
  paye numeric(14,2) not null default 0,
  uif_employee numeric(14,2) not null default 0,
  uif_employer numeric(14,2) not null default 0,
  sdl numeric(14,2) not null default 0,
  other_deductions numeric(14,2) not null default 0,
  net_pay numeric(14,2) not null default 0,
  ytd_gross numeric(14,2) not null default 0,
  ytd_paye numeric(14,2) not null default 0,
  ytd_uif numeric(14,2) not null default 0,
  created_at timestamptz not null default now(),
  unique (pay_run_id, employee_id)
);

create table hr_payslip_lines (
  id uuid primary key default gen_random_uuid(),
  payslip_id uuid not null,
  sort_order integer not null default 0,
  line_kind text not null,
  label text not null,
  sars_source_code integer,
  amount numeric(14,2) not null default 0,
  created_at timestamptz not null default now()
);

create table hr_statutory_filings (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  filing_type text not null,
  period_start date not null,
  period_end date not null,
  tax_year integer,
  paye_total numeric(14,2) not null default 0,
  uif_employee_total numeric(14,2) not null default 0,
  uif_employer_total numeric(14,2) not null default 0,
  sdl_total numeric(14,2) not null default 0,
  eti_total numeric(14,2) not null default 0,
  total_payable numeric(14,2) not null default 0,
  payload jsonb,
  status text not null default 'draft',
  created_at timestamptz not null default now(),
  unique (tenant_id, filing_type, period_start, period_end)
);

create table hr_eti_calculations (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  branch_id uuid,
  employee_id uuid not null,
  period_start date not null,
  period_end date not null,
  monthly_remuneration numeric(14,2) not null default 0,
  qualifies boolean not null default false,
  year_of_employment integer,
  eti_amount numeric(14,2) not null default 0,
  reason_code text,
  created_at timestamptz not null default now(),
  unique (tenant_id, employee_id, period_start, period_end)
);

create table hr_leave_types (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  code text not null,
  name text not null,
  category text not null default 'other',
  is_paid boolean not null default true,
  accrual_method text not null default 'none',
  accrual_rate_days numeric,
  cycle_months integer,
  cycle_entitlement_days numeric,
  max_balance_days numeric,
  allow_negative boolean not null default false,
  requires_approval boolean not null default true,
  requires_attachment_after_days integer,
  applies_to_probation boolean not null default true,
  is_active boolean not null default true,
  notes text,
  created_at timestamptz not null default now(),
  unique (tenant_id, code)
);

create table hr_leave_balances (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  employee_id uuid not null,
  leave_type_id uuid not null,
  cycle_start_date date not null,
  cycle_end_date date not null,
  opening_balance_days numeric not null default 0,
  accrued_days numeric not null default 0,
  -- The months of the cycle that have been counted.
  accrued_months integer not null default 0,
  taken_days numeric not null default 0,
  adjusted_days numeric not null default 0,
  balance_days numeric generated always as (
    opening_balance_days + accrued_days + adjusted_days - taken_days
  ) stored,
  created_at timestamptz not null default now(),
  unique (employee_id, leave_type_id, cycle_start_date)
);

create table hr_leave_requests (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  branch_id uuid,
  employee_id uuid not null,
  leave_type_id uuid,
  -- Of the type when it was approved.
  is_paid boolean,
  start_date date not null,
  end_date date not null,
  total_days numeric not null default 0,
  reason text,
  status text not null default 'pending',
  submitted_by uuid,
  submitted_at timestamptz not null default now(),
  reviewed_by uuid,
  reviewed_at timestamptz,
  review_notes text,
  cancellation_reason text,
  created_at timestamptz not null default now()
);

create table hr_timesheets (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null,
  employee_id uuid not null,
  work_date date not null,
  scheduled_hours numeric,
  worked_hours numeric not null default 0 check (worked_hours >= 0),
  -- Three parts of the hours worked, which exclude each other.
  overtime_hours numeric not null default 0 check (overtime_hours >= 0),
  sunday_hours numeric not null default 0 check (sunday_hours >= 0),
  public_holiday_hours numeric not null default 0 check (public_holiday_hours >= 0),
  source text not null default 'manual',
  -- 'review' waits until somebody has looked: such hours aren't paid.
  status text not null default 'pending' check (status in ('pending', 'review', 'approved')),
  reviewed_by uuid,
  -- The payslip that pays them. What comes to light later is another row of the day.
  payslip_id uuid,
  created_at timestamptz not null default now(),
  constraint hours_within_worked check (overtime_hours + sunday_hours + public_holiday_hours <= worked_hours)
);
create unique index hr_timesheets_one_open on hr_timesheets (employee_id, work_date, source) where payslip_id is null;

-- Rows without a tenant are the country's own holidays, the same for everybody.
create table hr_public_holidays (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid,
  country text not null default 'ZA',
  holiday_date date not null,
  name text not null,
  is_paid boolean not null default true,
  created_at timestamptz not null default now()
);
