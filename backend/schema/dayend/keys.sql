alter table branch_trading_schedules
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (branch_id) references branches on delete cascade;
create index on branch_trading_schedules (tenant_id);

alter table trading_day_overrides
  add foreign key (tenant_id) references customers,
  add foreign key (branch_id) references branches,
  add foreign key (terminal_id) references terminals on delete set null,
  add foreign key (opened_by) references profiles on delete set null,
  add foreign key (manager_user_id) references profiles on delete set null;
create index on trading_day_overrides (tenant_id);
create index on trading_day_overrides (branch_id, trading_date);
create index on trading_day_overrides (terminal_id);
create index on trading_day_overrides (opened_by);
create index on trading_day_overrides (manager_user_id);

alter table cash_register_sessions
  add foreign key (branch_id) references branches,
  add foreign key (terminal_id) references terminals on delete set null,
  add foreign key (user_id) references profiles on delete set null;
create index on cash_register_sessions (branch_id, opened_at);
create index on cash_register_sessions (branch_id, updated_at);
create index cash_register_sessions_open_idx on cash_register_sessions (branch_id) where status = 'open';
create index on cash_register_sessions (terminal_id, opened_at);
create index on cash_register_sessions (user_id);

alter table cash_reconciliations
  add foreign key (session_id) references cash_register_sessions,
  add foreign key (reconciled_by) references profiles on delete set null;
create index on cash_reconciliations (session_id);
create index on cash_reconciliations (reconciled_by);
create index on cash_reconciliations (created_at);

alter table cash_counts add foreign key (session_id) references cash_register_sessions on delete cascade;
create index on cash_counts (session_id);

alter table terminal_floats
  add foreign key (branch_id) references branches,
  add foreign key (terminal_id) references terminals on delete set null;
create index on terminal_floats (branch_id, trading_date);
create index on terminal_floats (terminal_id, trading_date);

alter table drawer_payouts
  add foreign key (branch_id) references branches,
  add foreign key (terminal_id) references terminals on delete set null,
  add foreign key (supplier_id) references fin_suppliers on delete set null,
  add foreign key (petty_cash_account_id) references petty_cash_accounts,
  add foreign key (expense_account_id) references accounts;
create index on drawer_payouts (branch_id, trading_date);
create index on drawer_payouts (terminal_id);
create index on drawer_payouts (supplier_id) where supplier_id is not null;
create index on drawer_payouts (petty_cash_account_id) where petty_cash_account_id is not null;
create index on drawer_payouts (expense_account_id) where expense_account_id is not null;

alter table terminal_shift_closures
  add foreign key (tenant_id) references customers,
  add foreign key (branch_id) references branches,
  add foreign key (terminal_id) references terminals on delete set null,
  add foreign key (closed_by) references profiles on delete set null,
  add foreign key (excluded_by) references profiles on delete set null,
  add foreign key (cash_session_id) references cash_register_sessions on delete set null,
  add foreign key (day_end_id) references day_end_closures on delete set null;
create index on terminal_shift_closures (tenant_id);
create index on terminal_shift_closures (cash_session_id);
create index on terminal_shift_closures (day_end_id);
create index on terminal_shift_closures (branch_id, trading_date);
create index on terminal_shift_closures (terminal_id, trading_date, created_at);
create index on terminal_shift_closures (closed_by);
create index on terminal_shift_closures (excluded_by) where excluded_by is not null;

alter table day_end_closures
  add foreign key (tenant_id) references customers,
  add foreign key (branch_id) references branches,
  add foreign key (closed_by) references profiles on delete set null;
create index on day_end_closures (tenant_id);
create index on day_end_closures (closed_by);

alter table day_end_closure_tombstones
  add foreign key (tenant_id) references customers,
  add foreign key (branch_id) references branches;
create index on day_end_closure_tombstones (tenant_id);
create index on day_end_closure_tombstones (branch_id, trading_date);

alter table day_end_audit_log
  add foreign key (tenant_id) references customers,
  add foreign key (branch_id) references branches,
  add foreign key (terminal_id) references terminals on delete set null,
  add foreign key (performed_by) references profiles on delete set null;
create index on day_end_audit_log (tenant_id);
create index on day_end_audit_log (branch_id, created_at);
create index on day_end_audit_log (terminal_id);
create index on day_end_audit_log (performed_by);

alter table late_sales_reconciliation_queue
  add foreign key (tenant_id) references customers,
  add foreign key (branch_id) references branches,
  add foreign key (terminal_id) references terminals on delete set null,
  add foreign key (sale_id) references sales on delete set null,
  add foreign key (resolved_by) references profiles on delete set null;
create index on late_sales_reconciliation_queue (resolved_by) where resolved_by is not null;
create index on late_sales_reconciliation_queue (tenant_id);
create index on late_sales_reconciliation_queue (branch_id, status, created_at);
create index on late_sales_reconciliation_queue (terminal_id);
create index on late_sales_reconciliation_queue (sale_id);

alter table hdc_sessions
  add foreign key (tenant_id) references customers,
  add foreign key (branch_id) references branches,
  add foreign key (terminal_id) references terminals on delete set null,
  add foreign key (activated_by) references profiles on delete set null;
create index on hdc_sessions (tenant_id);
create index on hdc_sessions (branch_id, effective_trading_date);
create index on hdc_sessions (terminal_id);
create index on hdc_sessions (activated_by);

alter table internal.cash_session_claims
  add foreign key (session_id) references cash_register_sessions on delete cascade;
