alter table hr_departments
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (branch_id) references branches on delete set null;
create index on hr_departments (tenant_id, name);
create index on hr_departments (branch_id);

alter table hr_positions add foreign key (tenant_id) references customers on delete cascade;
create index on hr_positions (tenant_id, title);

alter table hr_cost_centres
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (branch_id) references branches on delete set null;
create index on hr_cost_centres (tenant_id, code);
create index on hr_cost_centres (branch_id);

alter table hr_employees
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (branch_id) references branches on delete set null,
  add foreign key (user_id) references profiles on delete set null,
  add foreign key (reports_to_employee_id) references hr_employees on delete set null,
  add foreign key (department_id) references hr_departments,
  add foreign key (position_id) references hr_positions,
  add foreign key (cost_centre_id) references hr_cost_centres;
create index on hr_employees (tenant_id, last_name);
create index on hr_employees (branch_id);
create index on hr_employees (user_id);
-- The hours of somebody with two records would be paid twice.
create unique index hr_employees_one_job on hr_employees (tenant_id, user_id) where employment_status <> 'terminated';
create index on hr_employees (reports_to_employee_id);
create index on hr_employees (department_id);
create index on hr_employees (position_id);
create index on hr_employees (cost_centre_id);

alter table hr_employment_contracts
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (employee_id) references hr_employees on delete cascade;
create index on hr_employment_contracts (tenant_id);
create index on hr_employment_contracts (employee_id);

alter table hr_banking_details
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (employee_id) references hr_employees on delete cascade;
create index on hr_banking_details (tenant_id);
create index on hr_banking_details (employee_id);

alter table hr_emergency_contacts add foreign key (employee_id) references hr_employees on delete cascade;
create index on hr_emergency_contacts (employee_id);

alter table hr_pay_frequencies add foreign key (tenant_id) references customers on delete cascade;

alter table hr_earning_types add foreign key (tenant_id) references customers on delete cascade;

alter table hr_deduction_types add foreign key (tenant_id) references customers on delete cascade;

alter table hr_recurring_items
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (employee_id) references hr_employees on delete cascade,
  add foreign key (earning_type_id) references hr_earning_types,
  add foreign key (deduction_type_id) references hr_deduction_types;
create index on hr_recurring_items (tenant_id, created_at desc);
create index on hr_recurring_items (employee_id);
create index on hr_recurring_items (earning_type_id);
create index on hr_recurring_items (deduction_type_id);

alter table hr_pay_runs
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (branch_id) references branches on delete set null,
  add foreign key (gl_journal_id) references journal_entries on delete set null,
  add foreign key (bank_file_by) references profiles on delete set null;
create index on hr_pay_runs (bank_file_by);
create index on hr_pay_runs (tenant_id, created_at desc);
create index on hr_pay_runs (branch_id);
create index on hr_pay_runs (gl_journal_id);

alter table hr_pay_periods
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (frequency_id) references hr_pay_frequencies;
create index on hr_pay_periods (tenant_id, frequency_id, period_start);
create index on hr_pay_periods (frequency_id);

alter table hr_pay_runs add foreign key (period_id) references hr_pay_periods;
create index on hr_pay_runs (period_id);

-- An employee who was ever paid stays: the law wants the payslips kept.
alter table hr_payslips
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (pay_run_id) references hr_pay_runs on delete cascade,
  add foreign key (employee_id) references hr_employees;
create index on hr_payslips (tenant_id, pay_date desc);
create index on hr_payslips (tenant_id, period_end);
create index on hr_payslips (pay_run_id, payslip_number);
create index on hr_payslips (employee_id, pay_date desc);

alter table hr_payslip_lines add foreign key (payslip_id) references hr_payslips on delete cascade;
create index on hr_payslip_lines (payslip_id, sort_order);

alter table hr_statutory_filings add foreign key (tenant_id) references customers on delete cascade;

alter table hr_eti_calculations
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (branch_id) references branches on delete set null,
  add foreign key (employee_id) references hr_employees on delete cascade;
create index on hr_eti_calculations (branch_id);
create index on hr_eti_calculations (employee_id);

alter table hr_leave_types add foreign key (tenant_id) references customers on delete cascade;

alter table hr_leave_balances
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (employee_id) references hr_employees on delete cascade,
  add foreign key (leave_type_id) references hr_leave_types on delete cascade;
create index on hr_leave_balances (tenant_id, created_at desc);
create index on hr_leave_balances (leave_type_id);

alter table hr_leave_requests
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (branch_id) references branches on delete set null,
  add foreign key (employee_id) references hr_employees on delete cascade,
  add foreign key (leave_type_id) references hr_leave_types on delete set null,
  add foreign key (submitted_by) references profiles on delete set null,
  add foreign key (reviewed_by) references profiles on delete set null;
create index on hr_leave_requests (tenant_id, submitted_at desc);
create index on hr_leave_requests (branch_id);
create index on hr_leave_requests (employee_id);
create index on hr_leave_requests (leave_type_id);
create index on hr_leave_requests (submitted_by);
create index on hr_leave_requests (reviewed_by);

alter table hr_timesheets
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (employee_id) references hr_employees on delete cascade;
create index on hr_timesheets (tenant_id, work_date desc);
create index on hr_timesheets (employee_id, work_date);
alter table hr_timesheets
  add foreign key (reviewed_by) references profiles on delete set null,
  add foreign key (payslip_id) references hr_payslips on delete set null;
create index on hr_timesheets (reviewed_by);
create index on hr_timesheets (payslip_id);

alter table hr_public_holidays add foreign key (tenant_id) references customers on delete cascade;
create index on hr_public_holidays (tenant_id, holiday_date);
create index on hr_public_holidays (holiday_date);
-- Those of the country come with each release, and are there once.
create unique index on hr_public_holidays (country, holiday_date, name) where tenant_id is null;
