-- Approved leave counts against the cycle in which it starts, also when it ends in the next one.
create function book_leave_days() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  if tg_op <> 'INSERT' and old.status = 'approved' then
    update hr_leave_balances set taken_days = taken_days - old.total_days
    where employee_id = old.employee_id
      and leave_type_id = old.leave_type_id
      and old.start_date between cycle_start_date and cycle_end_date;
  end if;
  if tg_op <> 'DELETE' and new.status = 'approved' then
    update hr_leave_balances set taken_days = taken_days + new.total_days
    where employee_id = new.employee_id
      and leave_type_id = new.leave_type_id
      and new.start_date between cycle_start_date and cycle_end_date;
  end if;
  -- A cycle that is over has handed on what was left of it.
  perform internal.carry_leave(array[case tg_op when 'DELETE' then old.employee_id else new.employee_id end]);
  return null;
end $$;
create trigger book_leave_days
  after insert or delete or update of status, total_days, employee_id, leave_type_id, start_date
  on hr_leave_requests for each row execute function book_leave_days();

-- Mondays to Fridays, both ends included.
create function internal.working_days(_from date, _to date) returns integer language sql immutable as $$
  select count(*)::integer from generate_series(0, _to - _from) as day where extract(isodow from _from + day) < 6
$$;

create function count_leave_days() returns trigger language plpgsql security definer set search_path = public as $$
begin
  new.total_days := internal.working_days(new.start_date, new.end_date);
  return new;
end $$;
create trigger count_leave_days before insert or update of start_date, end_date, total_days on hr_leave_requests
  for each row execute function count_leave_days();

-- Payslips have settled leave as paid or unpaid. It stays so when its type changes, or is deleted.
create function keep_leave_pay() returns trigger language plpgsql security definer set search_path = public as $$
begin
  new.is_paid := case
    when new.leave_type_id is not null then (select is_paid from hr_leave_types where id = new.leave_type_id)
    when tg_op = 'UPDATE' then old.is_paid end;
  return new;
end $$;
create trigger keep_leave_pay before insert or update of leave_type_id, status, is_paid on hr_leave_requests
  for each row execute function keep_leave_pay();

create function refuse_empty_leave() returns trigger language plpgsql as $$
begin
  raise exception 'Invalid date range' using errcode = 'check_violation';
end $$;
create trigger refuse_empty_leave after insert or update of start_date, end_date on hr_leave_requests
  for each row when (new.total_days = 0) execute function refuse_empty_leave();

-- Managers ask on behalf of others: whoever writes a request down stands on it.
create function sign_leave_request() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  new.submitted_by := coalesce(access.author(), new.submitted_by);
  return new;
end $$;
create trigger sign_leave_request before insert on hr_leave_requests for each row execute function sign_leave_request();

create function sign_leave_decision() returns trigger language plpgsql security definer set search_path = public as $$
begin
  if new.status in ('approved', 'rejected') then
    new.reviewed_by := access.author();
    new.reviewed_at := now();
  end if;
  return new;
end $$;
create trigger sign_leave_decision before update of status on hr_leave_requests for each row
  when (current_user in ('anon', 'authenticated') and old.status <> new.status)
  execute function sign_leave_decision();

-- A request is decided once, and by somebody else, unless there is nobody: the only administrator decides his own.
create function check_leave_decision() returns trigger language plpgsql security definer set search_path = public as $$
declare
  _is_own constant boolean := exists (select from hr_employees where id = new.employee_id and user_id = access.caller());
begin
  if old.status = 'approved' and new.status = 'cancelled' then
    if _is_own and new.start_date <= internal.day_of(now()) and not access.is_alone(new.tenant_id) then
      raise exception 'This leave has begun: ask whoever approved it' using errcode = 'check_violation';
    end if;
  elsif old.status <> 'pending' then
    raise exception 'This request is % already', old.status using errcode = 'check_violation';
  elsif new.status <> 'cancelled' and _is_own and not access.is_alone(new.tenant_id) then
    raise exception 'Somebody else decides on your own leave' using errcode = 'check_violation';
  end if;
  return null;
end $$;
create trigger check_leave_decision after update of status on hr_leave_requests for each row
  when (current_user in ('anon', 'authenticated') and old.status <> new.status)
  execute function check_leave_decision();

create function copy_annual_leave_balance() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  _row constant hr_leave_balances := case tg_op when 'DELETE' then old else new end;
  employee constant uuid := _row.employee_id;
begin
  -- An accrual changes all kinds of leave of everybody, and an employee's row is dear to write.
  if exists (select from hr_leave_types where id = _row.leave_type_id and category <> 'annual') then return null; end if;
  update hr_employees set annual_leave_balance = (
    select balance_days
    from hr_leave_balances join hr_leave_types on hr_leave_types.id = leave_type_id
    where employee_id = employee and category = 'annual' and cycle_start_date <= current_date
    order by cycle_start_date desc
    limit 1
  )
  where id = employee;
  return null;
end $$;
create trigger copy_annual_leave_balance after insert or update or delete on hr_leave_balances
  for each row execute function copy_annual_leave_balance();

-- The equity returns count employees by level. Positions call the fourth level "skilled", the returns
-- "skilled_technical".
create function internal.equity_level(position_level text) returns text language sql immutable as $$
  select case position_level when 'skilled' then 'skilled_technical' else position_level end
$$;

create function fill_occupational_level() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  if new.position_id is not null then
    select internal.equity_level(occupational_level) into new.occupational_level
    from hr_positions where id = new.position_id;
  end if;
  return new;
end $$;
create trigger fill_occupational_level before insert or update of position_id on hr_employees
  for each row execute function fill_occupational_level();

create function pass_on_occupational_level() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  update hr_employees set occupational_level = internal.equity_level(new.occupational_level)
  where position_id = new.id;
  return null;
end $$;
create trigger pass_on_occupational_level after update of occupational_level on hr_positions
  for each row execute function pass_on_occupational_level();

-- Whoever leaves has a last day. Without one he would be paid for ever, or not for his last weeks.
create function keep_last_day() returns trigger language plpgsql security definer set search_path = public as $$
begin
  if new.employment_status = 'terminated' then
    new.date_terminated := coalesce(new.date_terminated, internal.day_of(now()));
  elsif tg_op = 'UPDATE' and old.employment_status = 'terminated' then
    new.date_terminated := case when new.date_terminated is distinct from old.date_terminated then new.date_terminated end;
    new.termination_reason := null;
  end if;
  return new;
end $$;
create trigger keep_last_day before insert or update of employment_status, date_terminated on hr_employees
  for each row execute function keep_last_day();

-- Who comes back gets a second record. The two years of the tax incentive don't begin anew with it.
create function find_first_employment() returns trigger language plpgsql security definer set search_path = public as $$
begin
  new.eti_first_employed_date := (
    select min(date_engaged) from hr_employees
    where tenant_id = new.tenant_id and id_number = new.id_number and id_number <> '' and id <> new.id
      and date_engaged < new.date_engaged);
  return new;
end $$;
create trigger find_first_employment before insert or update of id_number, date_engaged on hr_employees
  for each row execute function find_first_employment();

-- Only who works for the company can be one of its employees at the till.
create function check_employee_login() returns trigger language plpgsql security definer set search_path = public as $$
begin
  if not exists (select from user_assignments where user_id = new.user_id and customer_id = new.tenant_id) then
    raise exception 'This person is not among the company''s users' using errcode = 'check_violation';
  end if;
  return null;
end $$;
create trigger check_employee_login after insert or update of user_id on hr_employees for each row
  when (current_user in ('anon', 'authenticated') and new.user_id is not null) execute function check_employee_login();

-- Who changed what somebody is paid, and where to. All managers read this log, so it holds no amounts and no whole account.
create function note_pay_change() returns trigger language plpgsql security definer set search_path = public as $$
declare
  _columns constant text[] := array[
    'basic_salary', 'hourly_rate', 'pay_frequency', 'pay_method', 'tax_status', 'user_id', 'works_sundays', 'email'];
  _changed text[];
begin
  select array_agg(key order by key) into _changed
  from jsonb_each(to_jsonb(new)) where key = any (_columns) and value is distinct from to_jsonb(old) -> key;
  if _changed is not null then
    insert into audit_logs (action_type, table_name, record_id, customer_id, branch_id, user_id, new_data)
    values ('employee_pay_changed', 'hr_employees', new.id, new.tenant_id, new.branch_id, access.author(),
      jsonb_build_object('employee', concat_ws(' ', new.first_name, new.last_name), 'changed', _changed));
  end if;
  return null;
end $$;
create trigger note_pay_change after update on hr_employees for each row execute function note_pay_change();

create function note_account_change() returns trigger language plpgsql security definer set search_path = public as $$
declare
  _row constant hr_banking_details := case tg_op when 'DELETE' then old else new end;
begin
  insert into audit_logs (action_type, table_name, record_id, customer_id, branch_id, user_id, old_data, new_data)
  select
    'employee_account_changed', 'hr_banking_details', _row.id, employee.tenant_id, branch_id, access.author(),
    case when tg_op <> 'INSERT' then jsonb_build_object('bank', old.bank_name, 'account', old.account_number_masked) end,
    jsonb_build_object('employee', concat_ws(' ', first_name, last_name))
      || case when tg_op <> 'DELETE' then jsonb_build_object('bank', new.bank_name, 'account', new.account_number_masked)
        else '{}' end
  -- Whoever is deleted takes his accounts along.
  from hr_employees as employee join customers on customers.id = tenant_id
  where employee.id = _row.employee_id;
  return null;
end $$;
create trigger note_account_change after insert or update or delete on hr_banking_details
  for each row execute function note_account_change();

-- A bonus or a correction for days that are paid already would come with no run at all.
create function refuse_settled_item() returns trigger language plpgsql security definer set search_path = public as $$
declare
  _paid_until date;
begin
  select max(period_end) into _paid_until from hr_payslips
  where employee_id = new.employee_id and status = 'paid' and new.end_date between period_start and period_end;
  if _paid_until is not null then
    raise exception 'The days until % are paid: choose a later one, and it comes with the next run',
      to_char(_paid_until, 'FMDD FMMonth YYYY') using errcode = 'check_violation';
  end if;
  return null;
end $$;
create trigger refuse_settled_item after insert on hr_recurring_items for each row
  when (new.end_date is not null) execute function refuse_settled_item();

-- What has been declared stays as it was declared. A filing is opened again before it is corrected.
create function keep_submitted_filing() returns trigger language plpgsql as $$
begin
  raise exception 'The % of % is submitted', old.filing_type, to_char(old.period_end, 'FMMonth YYYY')
    using errcode = 'check_violation';
end $$;
create trigger keep_submitted_filing after update on hr_statutory_filings for each row
  when (old.status = 'submitted' and new.status = 'submitted' and old is distinct from new)
  execute function keep_submitted_filing();

-- Hours that a person types replace those of the clock, for as long as nobody was paid for them.
create function prepare_typed_hours() returns trigger language plpgsql security definer set search_path = public as $$
declare
  _hours_differ constant boolean := tg_op = 'INSERT' or
    (new.worked_hours, new.overtime_hours, new.sunday_hours, new.public_holiday_hours, new.work_date)
    is distinct from (old.worked_hours, old.overtime_hours, old.sunday_hours, old.public_holiday_hours, old.work_date);
begin
  if _hours_differ then
    new.source := 'manual';
    new.status := 'approved';
    new.overtime_hours := 0;
    -- Corrected hours lie where the old ones lay: a night that began on a Saturday may be Sunday work.
    if tg_op = 'UPDATE' and old.worked_hours > 0
      and (new.sunday_hours, new.public_holiday_hours) = (old.sunday_hours, old.public_holiday_hours) then
      new.sunday_hours := round(old.sunday_hours * new.worked_hours / old.worked_hours, 2);
      new.public_holiday_hours := least(
        round(old.public_holiday_hours * new.worked_hours / old.worked_hours, 2), new.worked_hours - new.sunday_hours);
    end if;
    if new.sunday_hours + new.public_holiday_hours = 0 then
      if internal.is_holiday(new.tenant_id, new.work_date) then
        new.public_holiday_hours := new.worked_hours;
      elsif extract(isodow from new.work_date) = 7 then
        new.sunday_hours := new.worked_hours;
      end if;
    end if;
  end if;
  if new.status <> 'approved' then
    new.reviewed_by := null;
  elsif tg_op = 'INSERT' or new.reviewed_by is not distinct from old.reviewed_by then
    new.reviewed_by := coalesce(case tg_op when 'INSERT' then new.reviewed_by end, access.author());
  end if;
  return new;
end $$;
create trigger prepare_typed_hours before insert or update on hr_timesheets for each row
  when (current_user in ('anon', 'authenticated')) execute function prepare_typed_hours();

create function follow_typed_hours() returns trigger language plpgsql security definer set search_path = public as $$
declare
  _row constant hr_timesheets := case tg_op when 'DELETE' then old else new end;
begin
  if tg_op <> 'DELETE' and new.source = 'manual' then
    delete from hr_timesheets
    where employee_id = new.employee_id and work_date = new.work_date and source = 'clock' and payslip_id is null;
  end if;
  perform internal.count_overtime(array[_row.employee_id], _row.work_date, _row.work_date);
  return null;
end $$;
create trigger follow_typed_hours after insert or update or delete on hr_timesheets for each row
  when (current_user in ('anon', 'authenticated')) execute function follow_typed_hours();

-- The country's holidays follow a rule: these days, Good Friday and the Monday after Easter, and the Monday after one on a
-- Sunday.
create function internal.easter(_year integer) returns date language sql immutable as $$
  select make_date(_year, (h + l - 7 * m + 114) / 31, (h + l - 7 * m + 114) % 31 + 1)
  from (select _year % 19 as a, _year / 100 as b, _year % 100 as c) as year
  cross join lateral (select (19 * a + b - b / 4 - (b - (b + 8) / 25 + 1) / 3 + 15) % 30 as h) as moon
  cross join lateral (select (32 + 2 * (b % 4) + 2 * (c / 4) - h - c % 4) % 7 as l) as week
  cross join lateral (select (a + 11 * h + 22 * l) / 451 as m) as late
$$;
with fixed as (
  select make_date(year, month, day) as day, name
  from generate_series(2020, 2100) as year
  cross join (values
    (1, 1, 'New Year''s Day'), (3, 21, 'Human Rights Day'), (4, 27, 'Freedom Day'), (5, 1, 'Workers'' Day'),
    (6, 16, 'Youth Day'), (8, 9, 'National Women''s Day'), (9, 24, 'Heritage Day'), (12, 16, 'Day of Reconciliation'),
    (12, 25, 'Christmas Day'), (12, 26, 'Day of Goodwill')) as yearly(month, day, name)
)
insert into hr_public_holidays (holiday_date, name)
select day, name from fixed
union all
select day + 1, name || ' (observed)' from fixed
where extract(isodow from day) = 7 and day + 1 not in (select day from fixed)
union all
select internal.easter(year) + days, name
from generate_series(2020, 2100) as year
cross join (values (-2, 'Good Friday'), (1, 'Family Day')) as moving(days, name);
