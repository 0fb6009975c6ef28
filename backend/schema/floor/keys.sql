alter table floor_plans add foreign key (branch_id) references branches on delete cascade;
create index on floor_plans (branch_id, floor_level);

alter table floor_sections
  add foreign key (branch_id) references branches on delete cascade,
  add foreign key (floor_plan_id) references floor_plans on delete cascade;
create index on floor_sections (branch_id, name);
create index on floor_sections (floor_plan_id);

alter table floor_fixtures
  add foreign key (branch_id) references branches on delete cascade,
  add foreign key (floor_plan_id) references floor_plans on delete cascade;
create index on floor_fixtures (branch_id);
create index on floor_fixtures (floor_plan_id);

alter table pos_tables
  add foreign key (branch_id) references branches on delete cascade,
  add foreign key (floor_plan_id) references floor_plans on delete set null,
  add foreign key (section_id) references floor_sections on delete set null,
  add foreign key (assigned_waiter_id) references profiles on delete set null;
create index on pos_tables (floor_plan_id);
create index on pos_tables (section_id);
create index on pos_tables (assigned_waiter_id);

alter table terminal_sections
  add foreign key (terminal_id) references terminals on delete cascade,
  add foreign key (section_id) references floor_sections on delete cascade;
create index on terminal_sections (section_id);

alter table reservations
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (branch_id) references branches on delete cascade;
create index on reservations (tenant_id);
create index on reservations (branch_id, reservation_date, reservation_time);
create index on reservations (branch_id, created_at);

alter table shift_checklists
  add foreign key (tenant_id) references customers on delete cascade,
  add foreign key (branch_id) references branches on delete cascade;
create index on shift_checklists (tenant_id);

alter table staff_attendance
  add foreign key (tenant_id) references customers,
  add foreign key (branch_id) references branches,
  add foreign key (user_id) references profiles on delete set null;
create index on staff_attendance (tenant_id, clock_in);
create index on staff_attendance (branch_id, clock_in);
create index on staff_attendance (user_id, clock_in);

alter table waiter_tips
  add foreign key (branch_id) references branches,
  add foreign key (sale_id) references sales on delete cascade,
  add foreign key (waiter_id) references profiles on delete set null;
create index on waiter_tips (branch_id, created_at);
create index on waiter_tips (waiter_id, created_at);

alter table waiter_commissions
  add foreign key (branch_id) references branches,
  add foreign key (user_id) references profiles on delete set null;
create index on waiter_commissions (branch_id, period_end);
create index on waiter_commissions (user_id);

alter table waiter_fraud_alerts
  add foreign key (branch_id) references branches on delete cascade,
  add foreign key (waiter_id) references profiles on delete set null;
create index on waiter_fraud_alerts (branch_id, created_at);
create index on waiter_fraud_alerts (waiter_id);
