-- Whether nobody but the caller could decide about him: he is the company's only administrator.
create function access.is_alone(_tenant_id uuid) returns boolean
language sql stable security definer set search_path = public, pg_temp as $$
  select _tenant_id = any (access.tenants('admin')) and not exists (
    select from user_assignments as a
    join user_roles using (user_id)
    where customer_id = _tenant_id and branch_id is null and role = 'customer_admin' and a.user_id <> access.caller())
$$;

-- Whether the server acts for nobody: by the clock, or while a demonstration is built. What a person asks of a server function
-- is still his question.
create function access.is_unattended() returns boolean language sql stable as $$
  select auth.uid() is null and access.is_server()
$$;

-- Whether the caller may act for a store's staff, or without one for those of the whole company.
create function internal.demand_staff(_tenant_id uuid, _branch_id uuid, _permissions text[]) returns void
language plpgsql stable set search_path = public as $$
begin
  if not access.is_unattended() and (case
    when _branch_id is null then _tenant_id = any (access.tenants('office', _permissions))
    else _branch_id = any (access.branches('manager', _permissions))
  end) is not true then
    raise exception 'permission denied: others look after these people' using errcode = '42501';
  end if;
end $$;

create function internal.is_holiday(_tenant_id uuid, _day date) returns boolean
language sql stable set search_path = public as $$
  select exists (
    select from hr_public_holidays where holiday_date = _day and (tenant_id = _tenant_id or tenant_id is null))
$$;

-- Overtime is what exceeds 45 hours from Monday to Sunday, apart from Sundays and holidays. What was paid counts first.
create function internal.count_overtime(_employees uuid[], _from date, _to date) returns void
language sql set search_path = public as $$
  with counted as (
    select id, payslip_id, other, sum(other) over (
      partition by employee_id, date_trunc('week', work_date) order by payslip_id is null, work_date, id) - 45 as beyond
    from hr_timesheets
    cross join lateral (select worked_hours - sunday_hours - public_holiday_hours as other) as hours
    where employee_id = any (_employees)
      and work_date between date_trunc('week', _from)::date and date_trunc('week', _to)::date + 6
  )
  update hr_timesheets as sheet set overtime_hours = least(other, greatest(beyond, 0))
  from counted
  where sheet.id = counted.id and counted.payslip_id is null
    and overtime_hours <> least(other, greatest(beyond, 0))
$$;

-- Makes the rows of whole weeks from the clock. A shift belongs to the day on which it began, by the country's time, and is
-- Sunday or holiday work as a whole when at least half of it lay there. Typed hours stand, and so does what was paid: only
-- what came to light later is added.
create function internal.sync_hours(_employees uuid[], _from date, _to date) returns integer
language plpgsql set search_path = public as $$
declare
  _first constant date := date_trunc('week', _from);
  _last constant date := date_trunc('week', _to)::date + 6;
  _holidays constant date[] := array(
    select holiday_date from hr_public_holidays
    where holiday_date between _first and _last + 2
      and (tenant_id is null or tenant_id in (select tenant_id from hr_employees where id = any (_employees))));
  _count integer;
begin
  create temporary table if not exists clocked_days (
    tenant_id uuid, employee_id uuid, work_date date, worked numeric, sunday numeric, holiday numeric, is_odd boolean
  ) on commit drop;
  truncate clocked_days;
  insert into clocked_days
  select
    tenant_id, employee_id, day, sum(hours),
    coalesce(sum(hours) filter (where on_sunday * 2 >= length and on_holiday * 2 < length), 0),
    coalesce(sum(hours) filter (where on_holiday * 2 >= length), 0),
    bool_or(is_odd)
  from (
    select
      employee.tenant_id, employee.id as employee_id, day, hours_worked as hours, length,
      -- Nobody works longer, and whom the day end has clocked out had forgotten it.
      hours_worked > 16 or coalesce(shift.notes, '') like '%AUTO_DAYEND%' as is_odd,
      case extract(isodow from day) when 7 then before_midnight when 6 then length - before_midnight
        else interval '0' end as on_sunday,
      case when day = any (_holidays) then before_midnight else interval '0' end
        + case when day + 1 = any (_holidays)
          then length - before_midnight else interval '0' end as on_holiday
    from staff_attendance as shift
    join hr_employees as employee on employee.user_id = shift.user_id and employee.tenant_id = shift.tenant_id
    cross join lateral (select internal.day_of(clock_in) as day, clock_out - clock_in as length) as began
    cross join lateral (
      select least(length, (day + 1)::timestamp - (clock_in at time zone interval '2 hours')) as before_midnight) as parts
    where employee.id = any (_employees) and clock_out is not null and hours_worked > 0
      and clock_in >= (_first::timestamp at time zone interval '2 hours')
      and clock_in < ((_last + 1)::timestamp at time zone interval '2 hours')
      and day >= coalesce(date_engaged, day) and day <= coalesce(date_terminated, day)
  ) as shifts
  group by tenant_id, employee_id, day;

  -- A clocked day that somebody has approved stays so while the clock says the same.
  delete from hr_timesheets as sheet
  where employee_id = any (_employees) and work_date between _first and _last
    and source = 'clock' and payslip_id is null
    and (status <> 'approved' or not exists (
      select from clocked_days as day
      where (day.employee_id, day.work_date, worked) = (sheet.employee_id, sheet.work_date, worked_hours)));
  insert into hr_timesheets (
    tenant_id, employee_id, work_date, worked_hours, sunday_hours, public_holiday_hours, source, status
  )
  select
    tenant_id, employee_id, work_date, rest, least(rest, greatest(sunday - paid_sunday, 0)),
    least(rest - least(rest, greatest(sunday - paid_sunday, 0)), greatest(holiday - paid_holiday, 0)), 'clock',
    case when is_odd then 'review' else 'pending' end
  from clocked_days as day
  cross join lateral (
    select
      worked - coalesce(sum(worked_hours), 0) as rest, coalesce(sum(sunday_hours), 0) as paid_sunday,
      coalesce(sum(public_holiday_hours), 0) as paid_holiday, coalesce(bool_or(source = 'manual'), false) as is_typed
    from hr_timesheets as sheet
    where sheet.employee_id = day.employee_id and sheet.work_date = day.work_date
  ) as known
  where not is_typed and rest > 0;
  perform internal.count_overtime(_employees, _first, _last);
  select count(*) into _count from hr_timesheets
  where employee_id = any (_employees) and work_date between _from and _to and source = 'clock';
  return _count;
end $$;

-- What is left of a cycle goes into the next one, again after each late decision. Sick leave and the like begin anew.
create function internal.carry_leave(_employees uuid[]) returns void
language plpgsql set search_path = public as $$
declare
  _rest record;
begin
  loop
    select rest.id, next.id as next_id, rest.balance_days as days into _rest
    from hr_leave_balances as rest
    join hr_leave_types as type on type.id = rest.leave_type_id and accrual_method = 'monthly'
    join hr_leave_balances as next on next.employee_id = rest.employee_id and next.leave_type_id = rest.leave_type_id
      and next.cycle_start_date = rest.cycle_end_date + 1
    where rest.employee_id = any (_employees) and rest.balance_days <> 0
    order by rest.cycle_start_date
    limit 1;
    exit when not found;
    update hr_leave_balances set adjusted_days = adjusted_days - _rest.days where id = _rest.id;
    update hr_leave_balances set opening_balance_days = opening_balance_days + _rest.days where id = _rest.next_id;
  end loop;
end $$;

-- Brings the leave of a company's people up to a day. Cycles count from the day on which somebody began; each full month
-- counts once, and forgotten ones are made up.
create function internal.accrue_leave(_tenant_id uuid, _today date default internal.day_of(now())) returns integer
language plpgsql set search_path = public as $$
declare
  _changed uuid[] := '{}';
  _round uuid[];
  _opened integer;
begin
  perform pg_advisory_xact_lock(hashtextextended('leave of ' || _tenant_id, 0));
  loop
    with due as (
      select
        balance.id, months,
        case accrual_method
          when 'monthly' then (months - accrued_months) * coalesce(accrual_rate_days, 0)
          else coalesce(cycle_entitlement_days, 0) * (accrued_months = 0)::integer
        end as days,
        max_balance_days - balance_days as room
      from hr_leave_balances as balance
      join hr_leave_types as type on type.id = leave_type_id and type.is_active
      join hr_employees as employee on employee.id = employee_id and employee.is_active
      cross join lateral (select age(least(_today, cycle_end_date + 1), cycle_start_date) as passed) as time
      cross join lateral (
        select case accrual_method
          when 'monthly' then (extract(year from passed) * 12 + extract(month from passed))::integer else 1 end as months
      ) as full_months
      where balance.tenant_id = _tenant_id and accrual_method in ('monthly', 'cycle', 'once_off')
        and months > accrued_months
    ), added as (
      update hr_leave_balances as balance
      set accrued_months = due.months,
        accrued_days = accrued_days + case when room is null then days else least(days, greatest(room, 0)) end
      from due where due.id = balance.id
      returning balance.id
    )
    select array_agg(id) into _round from added;
    _changed := _changed || _round;

    insert into hr_leave_balances (
      tenant_id, employee_id, leave_type_id, cycle_start_date, cycle_end_date, taken_days
    )
    select _tenant_id, employee_id, type_id, start, finish, (
      select coalesce(sum(total_days), 0) from hr_leave_requests as request
      where request.employee_id = cycle.employee_id and leave_type_id = type_id and request.status = 'approved'
        and request.start_date between start and finish)
    from (
      select
        employee.id as employee_id, type.id as type_id, start,
        (start + make_interval(months => length))::date - 1 as finish
      from hr_employees as employee
      join hr_leave_types as type on type.tenant_id = employee.tenant_id and type.is_active
        and accrual_method in ('monthly', 'cycle', 'once_off')
      cross join lateral (
        select case accrual_method when 'once_off' then 1200 else coalesce(nullif(cycle_months, 0), 12) end as length
      ) as type_length
      cross join lateral (
        select max(cycle_end_date) as last_day from hr_leave_balances as balance
        where balance.employee_id = employee.id and leave_type_id = type.id
      ) as known
      cross join lateral (select age(_today, date_engaged) as passed) as time
      cross join lateral (
        select coalesce(
          last_day + 1,
          (date_engaged + make_interval(months =>
            (extract(year from passed) * 12 + extract(month from passed))::integer / length * length))::date) as start
      ) as next
      where employee.tenant_id = _tenant_id and employee.is_active and date_engaged <= _today and start <= _today
    ) as cycle;
    get diagnostics _opened = row_count;
    perform internal.carry_leave(array(
      select distinct rest.employee_id from hr_leave_balances as rest
      where rest.tenant_id = _tenant_id and rest.cycle_end_date < _today and balance_days <> 0));
    exit when _opened = 0 and _round is null;
  end loop;
  return (select count(distinct id) from unnest(_changed) as id);
end $$;

-- The leave that the law gives, where a company has no type of that code yet.
create function hr_seed_default_leave_types(p_tenant_id uuid) returns void
language plpgsql volatile security definer set search_path = public as $$
begin
  perform internal.demand_staff(p_tenant_id, null, '{manage_staff}');
  insert into hr_leave_types (
    tenant_id, code, name, category, is_paid, accrual_method, accrual_rate_days, cycle_months, cycle_entitlement_days,
    max_balance_days, allow_negative, requires_attachment_after_days
  ) values
    (p_tenant_id, 'ANNUAL', 'Annual leave', 'annual', true, 'monthly', 1.25, null, null, 30, false, null),
    (p_tenant_id, 'SICK', 'Sick leave', 'sick', true, 'cycle', null, 36, 30, null, false, 2),
    (p_tenant_id, 'FAMILY', 'Family responsibility leave', 'family', true, 'cycle', null, 12, 3, null, false, null),
    (p_tenant_id, 'MATERNITY', 'Maternity leave', 'maternity', false, 'none', null, null, null, null, true, null),
    (p_tenant_id, 'PARENTAL', 'Parental leave', 'parental', false, 'none', null, null, null, null, true, null),
    (p_tenant_id, 'STUDY', 'Study leave', 'study', false, 'none', null, null, null, null, true, null),
    (p_tenant_id, 'UNPAID', 'Unpaid leave', 'unpaid', false, 'none', null, null, null, null, true, null)
  on conflict (tenant_id, code) do nothing;
end $$;
revoke execute on function hr_seed_default_leave_types from public, anon;
