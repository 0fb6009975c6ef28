-- The calendar year in which a tax year ends: February is its last month.
create function internal.tax_year_of(_day date) returns integer language sql immutable as $$
  select extract(year from _day + interval '10 months')::integer
$$;

create function internal.birth_date(_known date, _id_number text) returns date
language plpgsql immutable set datestyle = 'ISO, YMD' as $$
begin
  if _known is not null or _id_number !~ '^\d{13}$' then return _known; end if;
  return to_date(
    case when left(_id_number, 2)::integer <= extract(year from now())::integer % 100 then '20' else '19' end
      || left(_id_number, 6), 'YYYYMMDD');
exception
  when datetime_field_overflow then return null;
end $$;

-- What a year's income costs in tax, after the rebates.
create function internal.year_tax(_year hr_tax_years, _income numeric, _age integer) returns numeric
language plpgsql immutable as $$
declare
  _tax numeric := 0;
  _from numeric := 0;
begin
  for _step in 1..cardinality(_year.rates) loop
    exit when _income <= _from;
    _tax := _tax + (least(_income, coalesce(_year.limits[_step], _income)) - _from) * _year.rates[_step] / 100;
    _from := _year.limits[_step];
  end loop;
  return greatest(0, _tax - _year.rebate
    - case when _age >= 65 then _year.rebate_from_65 else 0 end - case when _age >= 75 then _year.rebate_from_75 else 0 end);
end $$;

-- What the law takes of one period's pay. `regular` and `yearly` are taxable; a yearly payment such as a bonus costs what it
-- adds to the year's tax. A directive names its percentage instead. Commission bears no unemployment insurance.
create function internal.taxes_of(
  _year hr_tax_years, _periods integer, _age integer, _medical_members integer, _directive_percent numeric,
  _regular numeric, _yearly numeric, _commission numeric, _pension numeric,
  out paye numeric, out uif numeric, out sdl numeric
)
language plpgsql immutable as $$
declare
  _income constant numeric := _periods * (_regular
    - least(_pension, _regular * _year.pension_percent / 100, _year.pension_limit / _periods));
  _tax constant numeric := internal.year_tax(_year, _income, _age);
  _credit constant numeric := (least(_medical_members, 2) * _year.medical_credit_first_two
    + greatest(_medical_members - 2, 0) * _year.medical_credit_others) * 12 / _periods;
begin
  paye := round(greatest(0, coalesce(
    (_income / _periods + _yearly) * _directive_percent / 100,
    _tax / _periods + internal.year_tax(_year, _income + _yearly, _age) - _tax - _credit)), 2);
  uif := round(
    least(greatest(_regular + _yearly - _commission, 0), _year.uif_monthly_limit * 12 / _periods) * _year.uif_percent / 100,
    2);
  sdl := round(greatest(_regular + _yearly, 0) * _year.sdl_percent / 100, 2);
end $$;

-- Payslips are written by one at a time in a company: nobody may come into two runs.
create function internal.hold_pay_run(_pay_run_id uuid) returns hr_pay_runs
language plpgsql set search_path = public as $$
declare
  _run hr_pay_runs;
begin
  select * into _run from hr_pay_runs where id = _pay_run_id;
  perform internal.demand_staff(_run.tenant_id, _run.branch_id, '{pay_staff}');
  perform pg_advisory_xact_lock(hashtextextended('payroll of ' || _run.tenant_id, 0));
  select * into _run from hr_pay_runs where id = _pay_run_id for update;
  return _run;
end $$;

-- What was declared, or built upon by a later payslip, is corrected by an item in the next run.
create function internal.demand_open_month(_run hr_pay_runs, _period_end date) returns void
language plpgsql stable set search_path = public as $$
declare
  _later text;
begin
  if exists (
    select from hr_statutory_filings
    where tenant_id = _run.tenant_id and filing_type = 'EMP201' and status = 'submitted'
      and _period_end between period_start and period_end) then
    raise exception 'The EMP201 of % is submitted: correct it by an item in the next run', to_char(_period_end, 'FMMonth YYYY')
      using errcode = 'check_violation';
  end if;
  select concat_ws(' ', first_name, last_name) into _later
  from hr_payslips as slip
  join hr_payslips as later on later.employee_id = slip.employee_id and later.period_start > slip.period_end
    and later.status <> 'cancelled'
  join hr_employees as employee on employee.id = slip.employee_id
  where slip.pay_run_id = _run.id and slip.status <> 'cancelled'
  limit 1;
  if found then
    raise exception '% has a later payslip: correct this run by an item in the next one', _later
      using errcode = 'check_violation';
  end if;
end $$;

-- What a company needs to pay anybody. What is there stays as it is.
create function seed_payroll_defaults(_tenant_id uuid) returns void
language plpgsql volatile security definer set search_path = public as $$
begin
  if not access.is_unattended() and (_tenant_id = any (access.tenants('manager', '{pay_staff}'))) is not true then
    raise exception 'permission denied: others pay these people' using errcode = '42501';
  end if;
  insert into hr_pay_frequencies (tenant_id, code, label, periods_per_year)
  select _tenant_id, code, label, periods
  from (values
    ('monthly', 'Monthly', 12), ('weekly', 'Weekly', 52), ('fortnightly', 'Fortnightly', 26), ('four_weekly', '4-weekly', 13)
  ) as given(code, label, periods)
  on conflict do nothing;
  insert into hr_earning_types (tenant_id, code, label, sars_source_code, is_taxable, is_system)
  select _tenant_id, code, label, source_code, code <> 'REIMBURSEMENT', true
  from (values
    ('BASIC', 'Basic Salary', 3601), ('OVERTIME_1_5', 'Overtime 1.5x', 3607), ('OVERTIME_2_0', 'Overtime 2.0x', 3607),
    ('BONUS', 'Bonus', 3605), ('COMMISSION', 'Commission', 3606), ('ALLOWANCE', 'Allowance', 3713),
    ('REIMBURSEMENT', 'Reimbursement', 3702), ('LEAVE_PAY', 'Leave Pay', 3601)
  ) as given(code, label, source_code)
  on conflict do nothing;
  insert into hr_deduction_types (
    tenant_id, code, label, sars_source_code, is_statutory, is_employer_contribution, reduces_taxable, is_system
  )
  select
    _tenant_id, code, label, source_code, code in ('PAYE', 'UIF', 'UIF_ER', 'SDL'), code in ('UIF_ER', 'SDL'),
    code = 'PENSION', true
  from (values
    ('PAYE', 'PAYE', 4102), ('UIF', 'UIF (Employee)', 4141), ('UIF_ER', 'UIF (Employer)', 4141), ('SDL', 'SDL', 4142),
    ('PENSION', 'Pension Fund', 4001), ('MEDICAL', 'Medical Aid', 4005), ('LOAN', 'Staff Loan', null),
    ('GARNISHEE', 'Garnishee Order', null)
  ) as given(code, label, source_code)
  on conflict do nothing;
end $$;
revoke execute on function seed_payroll_defaults from public, anon;

-- The last day of a period: a salary is paid for a whole one.
create function internal.period_end(_frequency text, _start date) returns date language sql immutable as $$
  select case _frequency
    when 'weekly' then _start + 6
    when 'fortnightly' then _start + 13
    when 'four_weekly' then _start + 27
    else (_start + interval '1 month')::date - 1
  end
$$;

-- Opens a run of one store, or of head office. The days of a period that somebody has opened already hold; the answer names
-- them. The page makes the id: asked again, the run stands.
create function create_pay_run(
  _id uuid, _tenant_id uuid, _branch_id uuid, _frequency_id uuid, _period_start date, _pay_date date, _description text
) returns jsonb
language plpgsql volatile security definer set search_path = public as $$
declare
  _frequency hr_pay_frequencies;
  _period hr_pay_periods;
  _end date;
  _number text;
  _count integer;
begin
  perform internal.demand_staff(_tenant_id, _branch_id, '{pay_staff}');
  if _branch_id is not null and not exists (select from branches where id = _branch_id and customer_id = _tenant_id) then
    raise exception 'permission denied: this store belongs to another company' using errcode = '42501';
  end if;
  perform pg_advisory_xact_lock(hashtextextended('payroll of ' || _tenant_id, 0));
  select * into _frequency from hr_pay_frequencies where id = _frequency_id and tenant_id = _tenant_id;
  if not found then raise exception 'Pick a pay frequency' using errcode = 'check_violation'; end if;
  if _period_start is null or _pay_date is null then
    raise exception 'Pick the first day of the period and the pay date' using errcode = 'check_violation';
  end if;
  select * into _period from hr_pay_periods
  where tenant_id = _tenant_id and frequency_id = _frequency_id and period_start = _period_start
  order by created_at limit 1;
  if not found then
    _end := internal.period_end(_frequency.code, _period_start);
    insert into hr_pay_periods (tenant_id, frequency_id, period_start, period_end, pay_date, tax_year)
    values (_tenant_id, _frequency_id, _period_start, _end, _pay_date, internal.tax_year_of(_end))
    returning * into _period;
  elsif not exists (select from hr_pay_runs where period_id = _period.id and status <> 'cancelled') then
    -- A mistyped pay date goes with the runs that had it.
    update hr_pay_periods set pay_date = _pay_date where id = _period.id returning * into _period;
  end if;
  if not exists (select from hr_pay_runs where id = _id) then
    select count(*) + 1 into _count from hr_pay_runs where tenant_id = _tenant_id and branch_id is not distinct from _branch_id;
    insert into hr_pay_runs (id, tenant_id, branch_id, period_id, run_number, description)
    values (
      _id, _tenant_id, _branch_id, _period.id,
      format('PR-%s-%s-%s', case when _branch_id is null then 'HQ' else 'BR' end, internal.tax_year_of(_period.period_end),
        lpad(_count::text, greatest(3, length(_count::text)), '0')),
      coalesce(nullif(trim(_description), ''),
        coalesce((select name from branches where id = _branch_id), 'HQ (Head Office)') || ' pay run'));
  end if;
  select run_number into _number from hr_pay_runs where id = _id and tenant_id = _tenant_id;
  return jsonb_build_object(
    'run_number', _number, 'period_end', _period.period_end, 'pay_date', _period.pay_date);
end $$;
revoke execute on function create_pay_run from public, anon;

create function internal.pay_line(_kind text, _label text, _code integer, _amount numeric) returns jsonb
language sql immutable as $$
  select case when round(_amount, 2) = 0 then '[]' else jsonb_build_array(
    jsonb_build_object('line_kind', _kind, 'label', _label, 'sars_source_code', _code, 'amount', round(_amount, 2))) end
$$;

-- Hours with their rate, as a payslip has to name them.
create function internal.hours_line(_label text, _code integer, _hours numeric, _rate numeric) returns jsonb
language sql immutable as $$
  select internal.pay_line(
    'earning', replace(format('%s: %s h × R %s', _label, trim_scale(_hours),
      case when scale(trim_scale(_rate)) > 2 then trim_scale(_rate) else round(_rate, 2) end), '.', ','),
    _code, _hours * _rate)
$$;

-- A run that is worked out again or cancelled lets go of its hours.
create function internal.release_hours(_pay_run_id uuid) returns void language sql set search_path = public as $$
  update hr_timesheets
  set payslip_id = null, status = case when reviewed_by is null and source = 'clock' then 'pending' else 'approved' end
  where payslip_id in (select id from hr_payslips where pay_run_id = _pay_run_id)
$$;

/*
 * A payslip comes about in three steps: `pay_facts` reads what is known of somebody for a period, `work_out_payslip` makes
 * the figures of it without reading or writing anything, and `write_payslip` keeps them.
 */

-- A person, and what was agreed about their pay.
create type internal.paid_person as (
  id uuid, name text, birth_date date, date_engaged date, date_terminated date, basic_salary numeric, hourly_rate numeric,
  works_sundays boolean, tax_status text, directive_percent numeric, medical_members integer, uif_status text,
  sdl_status text, pay_method text, has_account boolean, has_left_users boolean
);

create function internal.paid_person(_employee_id uuid) returns internal.paid_person
language plpgsql stable set search_path = public as $$
declare
  _person internal.paid_person;
begin
  select
    id, concat_ws(' ', first_name, last_name), internal.birth_date(date_of_birth, id_number), date_engaged, date_terminated,
    coalesce(basic_salary, 0), coalesce(hourly_rate, 0), works_sundays, tax_status, directive_percent, medical_members,
    uif_status, sdl_status, pay_method,
    exists (select from hr_banking_details where employee_id = employee.id and effective_to is null and account_number <> ''),
    user_id is not null and not exists (
      select from user_assignments where user_id = employee.user_id and customer_id = employee.tenant_id)
  into _person
  from hr_employees as employee where id = _employee_id;
  return _person;
end $$;

-- What somebody's payslips of earlier periods have settled. The money is that of this tax year.
create type internal.paid_before as (
  first_day date, last_day date, days datemultirange, paid_leave integer, unpaid_leave integer,
  gross numeric, paye numeric, uif numeric
);

create function internal.paid_before(_employee_id uuid, _period hr_pay_periods) returns internal.paid_before
language plpgsql stable set search_path = public as $$
declare
  _before internal.paid_before;
begin
  select
    min(period_start), max(period_end), range_agg(daterange(period_start, period_end, '[]')),
    coalesce(sum(paid_leave), 0), coalesce(sum(unpaid_leave), 0), coalesce(sum(gross_earnings) filter (where is_this_year), 0),
    coalesce(sum(paye) filter (where is_this_year), 0), coalesce(sum(uif_employee) filter (where is_this_year), 0)
  into _before
  from hr_payslips
  cross join lateral (select tax_year = internal.tax_year_of(_period.period_end) as is_this_year) as year
  where employee_id = _employee_id and status <> 'cancelled' and period_end < _period.period_start;
  return _before;
end $$;

-- Hours that no payslip has paid yet, and the days whose hours wait until somebody has looked at them.
create type internal.due_hours as (
  ids uuid[], worked numeric, overtime numeric, sundays numeric, holidays numeric, average_day numeric,
  unseen text, unseen_from date, unseen_to date
);

create function internal.due_hours(_employee_id uuid, _period hr_pay_periods, _before internal.paid_before)
returns internal.due_hours
language plpgsql stable set search_path = public as $$
declare
  -- Hours from before the first payslip were paid elsewhere.
  _first_day constant date := least(_period.period_start, _before.first_day);
  _recent_from constant date := _period.period_start - 91;
  _hours internal.due_hours;
begin
  select
    array_agg(id) filter (where is_due),
    coalesce(sum(worked_hours) filter (where is_due), 0),
    coalesce(sum(overtime_hours) filter (where is_due), 0),
    coalesce(sum(sunday_hours) filter (where is_due), 0),
    coalesce(sum(public_holiday_hours) filter (where is_due), 0),
    -- What the weeks with work came to, of five days each.
    coalesce(sum(worked_hours - overtime_hours) filter (where is_recent)
      / nullif(5 * count(distinct date_trunc('week', work_date)) filter (where is_recent), 0), 0),
    string_agg(to_char(work_date, 'YYYY-MM-DD'), ', ' order by work_date) filter (where is_unseen),
    min(work_date) filter (where is_unseen),
    max(work_date) filter (where is_unseen)
  into _hours
  from hr_timesheets
  cross join lateral (
    select
      payslip_id is null and status <> 'review' and work_date >= _first_day as is_due,
      status = 'review' and work_date >= _first_day as is_unseen,
      work_date < _period.period_start and worked_hours > 0 as is_recent
  ) as which
  where employee_id = _employee_id and work_date <= _period.period_end
    and work_date >= least(_recent_from, _first_day) and (work_date >= _recent_from or payslip_id is null);
  return _hours;
end $$;

-- What is added to somebody's pay and taken off it in this period, as lines and in sums.
create type internal.due_items as (
  lines jsonb, earned numeric, taxable numeric, yearly numeric, commission numeric, deducted numeric, pension numeric
);

create function internal.due_items(_employee_id uuid, _period hr_pay_periods) returns internal.due_items
language plpgsql stable set search_path = public as $$
declare
  _items internal.due_items;
begin
  select
    coalesce(jsonb_agg(jsonb_build_object(
      'line_kind', case
        when item.earning_type_id is not null then 'earning' when is_employer_contribution then 'employer_contribution'
        else 'deduction' end,
      'label', coalesce(earning.label, deduction.label),
      'sars_source_code', coalesce(earning.sars_source_code, deduction.sars_source_code), 'amount', amount)
      order by item.created_at, item.id), '[]'),
    coalesce(sum(amount) filter (where item.earning_type_id is not null), 0),
    coalesce(sum(amount) filter (where is_taxable), 0),
    coalesce(sum(amount) filter (where is_taxable and earning.sars_source_code = 3605), 0),
    coalesce(sum(amount) filter (where is_taxable and earning.sars_source_code = 3606), 0),
    coalesce(sum(amount) filter (where not is_employer_contribution), 0),
    coalesce(sum(amount) filter (where reduces_taxable and not is_employer_contribution), 0)
  into _items
  from hr_recurring_items as item
  left join hr_earning_types as earning on earning.id = earning_type_id
  left join hr_deduction_types as deduction on deduction.id = deduction_type_id
  where employee_id = _employee_id and coalesce(start_date, _period.period_end) <= _period.period_end
    and coalesce(end_date, _period.period_end) >= _period.period_start;
  return _items;
end $$;

-- Days of leave that no payslip has settled. Below zero for those that were taken back since one did.
create type internal.due_leave as (paid integer, unpaid integer);

create function internal.due_leave(_person internal.paid_person, _period hr_pay_periods, _before internal.paid_before)
returns internal.due_leave
language plpgsql stable set search_path = public as $$
declare
  _leave internal.due_leave;
begin
  select count(*) filter (where is_paid) - _before.paid_leave, count(*) filter (where not is_paid) - _before.unpaid_leave
  into _leave
  from (
    -- Requests may overlap: nobody loses the pay of a day for which they have paid leave.
    select bool_or(is_paid) as is_paid
    from hr_leave_requests as request
    cross join lateral generate_series(
      greatest(request.start_date, _person.date_engaged)::timestamp,
      least(request.end_date, _period.period_end, _person.date_terminated), interval '1 day') as day
    where employee_id = _person.id and status = 'approved' and extract(isodow from day) < 6
      and request.start_date <= _period.period_end and (day >= _period.period_start or day::date <@ _before.days)
    group by day
  ) as day_off;
  return _leave;
end $$;

-- All that is known of one person for a period. `paid_by` names another run, which has paid days of it. `lacks_payslip` says
-- that the person has no payslip for the period before, though others were paid for it.
create type internal.pay_facts as (
  person internal.paid_person, before internal.paid_before, hours internal.due_hours, items internal.due_items,
  leave internal.due_leave, paid_by text, lacks_payslip boolean
);

create function internal.pay_facts(_employee_id uuid, _run hr_pay_runs, _period hr_pay_periods) returns internal.pay_facts
language plpgsql stable set search_path = public as $$
declare
  _person constant internal.paid_person := internal.paid_person(_employee_id);
  _before constant internal.paid_before := internal.paid_before(_employee_id, _period);
  _facts internal.pay_facts;
begin
  _facts.person := _person;
  _facts.before := _before;
  _facts.hours := internal.due_hours(_employee_id, _period, _before);
  _facts.items := internal.due_items(_employee_id, _period);
  _facts.leave := internal.due_leave(_person, _period, _before);
  _facts.paid_by := (
    select run_number
    from hr_payslips as slip join hr_pay_runs as run on run.id = pay_run_id
    where employee_id = _employee_id and slip.status <> 'cancelled' and pay_run_id <> _run.id
      and period_start <= _period.period_end and period_end >= _period.period_start
    limit 1);
  _facts.lacks_payslip := coalesce(_before.last_day + 1, _person.date_engaged) < _period.period_start and exists (
    select from hr_pay_runs as run join hr_pay_periods as period on period.id = period_id
    where run.tenant_id = _run.tenant_id and frequency_id = _period.frequency_id and run.status in ('processed', 'paid')
      and period_end = _period.period_start - 1);
  return _facts;
end $$;

-- What a payslip comes to. `taxable` contains what is `yearly`, such as a bonus. `hours` is null for a salary, which is paid
-- for full time.
create type internal.payslip_figures as (
  lines jsonb, salary numeric, hours numeric, paid_leave integer, unpaid_leave integer, gross numeric, taxable numeric,
  yearly numeric, paye numeric, uif numeric, sdl numeric, deducted numeric, net numeric
);

-- What a person is paid for their time: a salary for the days of their employment, or their hours.
create function internal.pay_for_time(_facts internal.pay_facts, _period hr_pay_periods) returns internal.payslip_figures
language plpgsql immutable as $$
declare
  _person constant internal.paid_person := _facts.person;
  _hours constant internal.due_hours := _facts.hours;
  _has_salary constant boolean := _person.basic_salary > 0;
  _days constant integer := internal.working_days(_period.period_start, _period.period_end);
  _employed constant integer := case
    when coalesce(_person.date_engaged, _period.period_start) <= _period.period_start
      and coalesce(_person.date_terminated, _period.period_end) >= _period.period_end then _days
    else greatest(0, internal.working_days(
      greatest(_period.period_start, _person.date_engaged), least(_period.period_end, _person.date_terminated))) end;
  _slip internal.payslip_figures;
begin
  _slip.paid_leave := (_facts.leave).paid;
  _slip.unpaid_leave := (_facts.leave).unpaid;
  if _has_salary then
    _slip.unpaid_leave := least(_slip.unpaid_leave, _employed);
    _slip.salary := round(_person.basic_salary * _employed / _days, 2);
    _slip.lines := internal.pay_line(
      'earning', 'Basic Salary' || case when _employed < _days then format(': %s of %s days', _employed, _days) else '' end,
      3601, _slip.salary)
      || internal.pay_line(
        'earning', format('Unpaid leave: %s days', _slip.unpaid_leave), 3601,
        -_person.basic_salary * _slip.unpaid_leave / _days);
  else
    -- Leave that was paid and then cancelled is taken back from hours, as far as there are any.
    _slip.paid_leave := greatest(_slip.paid_leave, -floor(_hours.worked / nullif(_hours.average_day, 0)));
    _slip.hours := round(_slip.paid_leave * _hours.average_day, 2);
    _slip.lines := internal.hours_line(
      'Ordinary hours', 3601, _hours.worked - _hours.overtime - _hours.sundays - _hours.holidays, _person.hourly_rate)
      || internal.hours_line(format('Leave, %s days', _slip.paid_leave), 3601, _slip.hours, _person.hourly_rate);
    _slip.hours := _slip.hours + _hours.worked;
  end if;
  -- A salary holds holidays, and the Sundays of those who ordinarily work them, once already.
  _slip.lines := _slip.lines || internal.hours_line('Overtime', 3607, _hours.overtime, _person.hourly_rate * 1.5)
    || internal.hours_line('Sundays', 3607, _hours.sundays, _person.hourly_rate * case
      when not _person.works_sundays then 2 when _has_salary then 0.5 else 1.5 end)
    || internal.hours_line(
      'Public holidays', 3607, _hours.holidays, _person.hourly_rate * case when _has_salary then 1 else 2 end);
  _slip.gross := coalesce((select sum((line ->> 'amount')::numeric) from jsonb_array_elements(_slip.lines) as line), 0);
  return _slip;
end $$;

-- Works out a payslip. Null where there is nothing to pay, or another run has paid it.
create function internal.work_out_payslip(
  _facts internal.pay_facts, _period hr_pay_periods, _periods_per_year integer, _year hr_tax_years
) returns internal.payslip_figures
language plpgsql immutable as $$
declare
  _person constant internal.paid_person := _facts.person;
  _items constant internal.due_items := _facts.items;
  _slip internal.payslip_figures;
  _taxes record;
begin
  if _facts.paid_by is not null then return null; end if;
  _slip := internal.pay_for_time(_facts, _period);
  _slip.taxable := _slip.gross + _items.taxable;
  _slip.yearly := _items.yearly;
  _slip.gross := _slip.gross + _items.earned;
  _slip.deducted := _items.deducted;
  if _slip.gross = 0 and _slip.deducted = 0 then return null; end if;
  if _person.tax_status = 'directive' and _person.directive_percent is null then
    raise exception '% has a tax directive without its percentage', _person.name using errcode = 'check_violation';
  end if;

  _taxes := internal.taxes_of(
    _year, _periods_per_year, extract(year from age(make_date(_year.tax_year, 3, 1) - 1, _person.birth_date))::integer,
    _person.medical_members,
    case _person.tax_status when 'no_tax' then 0 when 'directive' then _person.directive_percent end,
    _slip.taxable - _slip.yearly, _slip.yearly, _items.commission, _items.pension);
  _slip.paye := _taxes.paye;
  _slip.uif := case when _person.uif_status = 'exempt' then 0 else _taxes.uif end;
  _slip.sdl := case when _person.sdl_status = 'exempt' then 0 else _taxes.sdl end;
  _slip.net := _slip.gross - _slip.paye - _slip.uif - _slip.deducted;
  if _slip.net < 0 then
    raise exception 'The deductions of % exceed the pay by R%', _person.name, -_slip.net using errcode = 'check_violation';
  end if;
  _slip.lines := _slip.lines || _items.lines
    || internal.pay_line('deduction', 'PAYE', 4102, _slip.paye)
    || internal.pay_line('deduction', 'UIF (Employee)', 4141, _slip.uif)
    || internal.pay_line('employer_contribution', 'UIF (Employer)', 4141, _slip.uif)
    || internal.pay_line('employer_contribution', 'SDL', 4142, _slip.sdl);
  return _slip;
end $$;

-- Who isn't paid here, or perhaps wrongly, in words for whoever pays.
create function internal.pay_remarks(_facts internal.pay_facts, _slip internal.payslip_figures) returns jsonb
language plpgsql immutable as $$
declare
  _person constant internal.paid_person := _facts.person;
  _hours constant internal.due_hours := _facts.hours;
  _is_other_runs constant boolean := _facts.paid_by is not null;
  _is_paid constant boolean := _slip.net is not null;
  _earns_nothing constant boolean := not _is_paid and not _is_other_runs and _person.basic_salary = 0;
begin
  return (
    select coalesce(jsonb_agg(
      jsonb_build_object('employee_id', _person.id, 'name', _person.name, 'text', text) || coalesce(more, '{}')), '[]')
    from (values
      (_is_other_runs, format('Not paid here: has a payslip in %s', _facts.paid_by), null),
      (_hours.unseen is not null and not _is_other_runs,
        format('Hours not paid until somebody has looked at them: %s', _hours.unseen),
        jsonb_build_object('from', _hours.unseen_from, 'to', _hours.unseen_to)),
      (_earns_nothing and _person.hourly_rate = 0, 'Not paid: has neither a salary nor an hourly rate', null),
      (_earns_nothing and _person.hourly_rate <> 0, 'Not paid: no hours', null),
      (_is_paid and _person.date_engaged is null and (_facts.before).first_day is null,
        'Paid for the whole period: no date engaged on record', null),
      (_is_paid and _slip.salary > 0 and _facts.lacks_payslip,
        'Has no payslip for the period before: another run of it pays those days', null),
      (_is_paid and _person.has_left_users, 'Paid, but no longer among the users: still employed?', null),
      (_slip.net > 0 and _person.pay_method = 'eft' and not _person.has_account, 'Has no bank account on record', null)
    ) as remark(applies, text, more)
    where applies);
end $$;

-- Writes a payslip with its lines, and marks its hours as paid. A person who has one in this run keeps it, with its number.
create function internal.write_payslip(
  _run hr_pay_runs, _period hr_pay_periods, _periods_per_year integer, _facts internal.pay_facts,
  _slip internal.payslip_figures, _new_number text
) returns hr_payslips
language plpgsql set search_path = public as $$
declare
  _person constant internal.paid_person := _facts.person;
  _before constant internal.paid_before := _facts.before;
  _written hr_payslips;
begin
  insert into hr_payslips (
    tenant_id, pay_run_id, employee_id, payslip_number, status, pay_date, period_start, period_end, tax_year,
    periods_per_year, pay_method, gross_earnings, taxable_earnings, annual_earnings, hours, paid_leave, unpaid_leave, paye,
    uif_employee, uif_employer, sdl, other_deductions, net_pay, ytd_gross, ytd_paye, ytd_uif
  ) values (
    _run.tenant_id, _run.id, _person.id, _new_number, 'processed', coalesce(_period.pay_date, _period.period_end),
    _period.period_start, _period.period_end, internal.tax_year_of(_period.period_end), _periods_per_year,
    _person.pay_method, _slip.gross, _slip.taxable, _slip.yearly, _slip.hours, _slip.paid_leave, _slip.unpaid_leave,
    _slip.paye, _slip.uif, _slip.uif, _slip.sdl, _slip.deducted, _slip.net,
    _before.gross + _slip.gross, _before.paye + _slip.paye, _before.uif + _slip.uif
  )
  on conflict (pay_run_id, employee_id) do update set
    status = excluded.status, pay_date = excluded.pay_date, pay_method = excluded.pay_method,
    gross_earnings = excluded.gross_earnings, taxable_earnings = excluded.taxable_earnings,
    annual_earnings = excluded.annual_earnings, hours = excluded.hours, paid_leave = excluded.paid_leave,
    unpaid_leave = excluded.unpaid_leave, paye = excluded.paye,
    uif_employee = excluded.uif_employee, uif_employer = excluded.uif_employer, sdl = excluded.sdl,
    other_deductions = excluded.other_deductions, net_pay = excluded.net_pay, ytd_gross = excluded.ytd_gross,
    ytd_paye = excluded.ytd_paye, ytd_uif = excluded.ytd_uif
  returning * into _written;
  delete from hr_payslip_lines where payslip_id = _written.id;
  insert into hr_payslip_lines (payslip_id, sort_order, line_kind, label, sars_source_code, amount)
  select _written.id, place, line ->> 'line_kind', line ->> 'label', (line ->> 'sars_source_code')::integer,
    (line ->> 'amount')::numeric
  from jsonb_array_elements(_slip.lines) with ordinality as given(line, place);
  update hr_timesheets set payslip_id = _written.id, status = 'approved' where id = any ((_facts.hours).ids);
  return _written;
end $$;

-- Works out what everybody of a run earns. Asked again, everybody keeps their one payslip and its number.
create function internal.process_pay_run(_pay_run_id uuid) returns jsonb
language plpgsql set search_path = public as $$
declare
  _run hr_pay_runs := internal.hold_pay_run(_pay_run_id);
  _period hr_pay_periods;
  _frequency hr_pay_frequencies;
  _year hr_tax_years;
  _candidates uuid[];
  _employee_id uuid;
  _facts internal.pay_facts;
  _slip internal.payslip_figures;
  _written hr_payslips;
  _last_number integer;
  _new_number text;
  _paid uuid[] := '{}';
  _remarks jsonb := '[]';
begin
  if _run.status in ('paid', 'cancelled') or _run.gl_journal_id is not null then
    raise exception 'Pay run % is %', _run.run_number, case when _run.gl_journal_id is null then _run.status else 'posted' end
      using errcode = 'check_violation';
  end if;
  select * into _period from hr_pay_periods where id = _run.period_id;
  select * into _frequency from hr_pay_frequencies where id = _period.frequency_id;
  select * into _year from hr_tax_years where tax_year = internal.tax_year_of(_period.period_end);
  if _year.tax_year is null then
    raise exception 'The tax tables of %/% are not there yet', internal.tax_year_of(_period.period_end) - 1,
      internal.tax_year_of(_period.period_end) % 100 using errcode = 'check_violation';
  end if;
  perform internal.demand_open_month(_run, _period.period_end);

  perform internal.release_hours(_run.id);
  _candidates := array(
    select id from hr_employees
    where tenant_id = _run.tenant_id and branch_id is not distinct from _run.branch_id
      and coalesce(pay_frequency, 'monthly') = _frequency.code
      and coalesce(date_engaged, _period.period_end) <= _period.period_end
    order by employee_number);
  -- Late hours: those since the first payslip, or of the last weeks.
  perform internal.sync_hours(
    array(select id from hr_employees where id = any (_candidates) and time_source = 'clock'),
    coalesce((
      select greatest(min(period_start), _period.period_start - 35) from hr_payslips
      where tenant_id = _run.tenant_id and status <> 'cancelled' and period_start < _period.period_start),
      _period.period_start),
    _period.period_end);

  select coalesce(max(substring(payslip_number from '\d+$')::integer), 0) into _last_number
  from hr_payslips where tenant_id = _run.tenant_id and tax_year = _year.tax_year;
  foreach _employee_id in array _candidates loop
    _facts := internal.pay_facts(_employee_id, _run, _period);
    -- Whoever had left before is paid for hours that have come to light since.
    continue when (_facts.person).date_terminated < _period.period_start and (_facts.hours).ids is null;
    _slip := internal.work_out_payslip(_facts, _period, _frequency.periods_per_year, _year);
    _remarks := _remarks || internal.pay_remarks(_facts, _slip);
    continue when _slip.net is null;
    _new_number := format('PS-%s-%s', _year.tax_year, lpad((_last_number + 1)::text, 6, '0'));
    _written := internal.write_payslip(_run, _period, _frequency.periods_per_year, _facts, _slip, _new_number);
    _paid := _paid || _written.id;
    if _written.payslip_number = _new_number then _last_number := _last_number + 1; end if;
  end loop;

  -- Whoever doesn't belong to the run any more, since it was processed before.
  update hr_payslips set status = 'cancelled' where pay_run_id = _run.id and id <> all (_paid);
  update hr_pay_runs
  set status = 'processed', remarks = _remarks,
    (total_gross, total_paye, total_uif_ee, total_net) = (
      select coalesce(sum(gross_earnings), 0), coalesce(sum(paye), 0), coalesce(sum(uif_employee), 0), coalesce(sum(net_pay), 0)
      from hr_payslips where pay_run_id = _run.id and status <> 'cancelled')
  where id = _run.id
  returning * into _run;
  return jsonb_build_object(
    'payslip_count', cardinality(_paid), 'tax_year', _year.tax_year, 'remarks', _remarks,
    'totals', jsonb_build_object(
      'gross', _run.total_gross, 'paye', _run.total_paye, 'uif', _run.total_uif_ee, 'net', _run.total_net));
end $$;

-- Posts a run on its pay date: what the staff cost, against what the state, others and the staff get. Asked again, its entry
-- stands.
create function post_pay_run_to_gl(_pay_run_id uuid) returns uuid
language plpgsql volatile security definer set search_path = public as $$
declare
  _run hr_pay_runs := internal.hold_pay_run(_pay_run_id);
  _book uuid := coalesce(
    (select book_id from branches where id = _run.branch_id), internal.company_book(_run.tenant_id));
  _entry uuid;
begin
  if _run.gl_journal_id is not null then return _run.gl_journal_id; end if;
  if _run.status not in ('processed', 'paid') then
    raise exception 'Pay run % is %', _run.run_number, _run.status using errcode = 'check_violation';
  elsif _book is null then
    raise exception 'There are no books to post to' using errcode = 'check_violation';
  end if;
  select internal.write_journal(
    _book,
    jsonb_build_object(
      'branch_id', _run.branch_id, 'entry_date', max(pay_date), 'description', 'Salaries and wages ' || _run.run_number,
      'reference', _run.run_number, 'source_module', 'payroll', 'source_type', 'pay_run', 'source_id', _run.id,
      'created_by', access.author()),
    jsonb_agg(jsonb_build_object('account', account, 'amount', amount, 'description', label) order by amount desc)
  ) into _entry
  from (select max(pay_date) as pay_date from hr_payslips where pay_run_id = _run.id and status <> 'cancelled') as paid
  cross join lateral (
    select coalesce(nullif(trim(gl_account_code), ''), '6100') as account, 'Pay with employer''s contributions' as label,
      sum(gross_earnings + uif_employer + sdl) as amount
    from hr_payslips as slip
    join hr_employees as employee on employee.id = employee_id
    left join hr_cost_centres as centre on centre.id = cost_centre_id
    where pay_run_id = _run.id and slip.status <> 'cancelled'
    group by 1
    union all
    select account, label, -sum(owed)
    from hr_payslips
    cross join lateral (values
      ('2300', 'PAYE, UIF and SDL', paye + uif_employee + uif_employer + sdl), ('2400', 'Deductions', other_deductions),
      ('2310', 'Net pay', net_pay)) as part(account, label, owed)
    where pay_run_id = _run.id and status <> 'cancelled'
    group by account, label
  ) as lines;
  if _entry is null then raise exception 'This run has nothing to post' using errcode = 'check_violation'; end if;
  -- Its days are settled, but the money has left only where none of it is for the bank.
  update hr_pay_runs
  set gl_journal_id = _entry, status = case
    when exists (
      select from hr_payslips
      where pay_run_id = _run.id and status <> 'cancelled' and pay_method = 'eft' and net_pay > 0 and bank_file_at is null)
      then status
    else 'paid'
  end
  where id = _run.id;
  update hr_payslips set status = 'paid' where pay_run_id = _run.id and status = 'processed';
  perform internal.log_finance_audit(
    'finance.payroll.posted', _book, 'hr_pay_runs', _run.id, jsonb_build_object('reference', _run.run_number), _run.branch_id);
  return _entry;
end $$;
revoke execute on function post_pay_run_to_gl from public, anon;

-- Takes a run back whose money never left. Its hours and days are free for another one.
create function cancel_pay_run(_pay_run_id uuid, _has_bank_paid boolean) returns void
language plpgsql volatile security definer set search_path = public as $$
declare
  _run hr_pay_runs := internal.hold_pay_run(_pay_run_id);
begin
  if _run.status = 'cancelled' then return; end if;
  if _has_bank_paid is distinct from false or exists (
    select from journal_lines where journal_entry_id = _run.gl_journal_id and bank_transaction_id is not null) then
    raise exception 'The bank has paid this run: correct it by an item in the next one' using errcode = 'check_violation';
  end if;
  perform internal.demand_open_month(_run, (select period_end from hr_pay_periods where id = _run.period_id));
  perform internal.reverse_journals('payroll', _run.id::text, access.author());
  perform internal.release_hours(_run.id);
  update hr_payslips set status = 'cancelled' where pay_run_id = _run.id;
  update hr_pay_runs set status = 'cancelled', gl_journal_id = null where id = _run.id;
  insert into audit_logs (action_type, table_name, record_id, customer_id, branch_id, user_id, new_data)
  values ('pay_run_cancelled', 'hr_pay_runs', _run.id, _run.tenant_id, _run.branch_id, access.author(),
    jsonb_build_object('run_number', _run.run_number));
end $$;
revoke execute on function cancel_pay_run from public, anon;

-- The payments for the bank, each handed out once unless somebody asks for all of them `again`. From then on the run is paid.
-- `missing` names those without an account, who get into the next file.
create function internal.take_bank_file(_pay_run_id uuid, _again boolean) returns jsonb
language plpgsql set search_path = public as $$
declare
  _run hr_pay_runs := internal.hold_pay_run(_pay_run_id);
  _seen constant uuid[] := access.employees_seen('manager', '{pay_staff}');
  _hidden text;
  _rows jsonb;
  _missing jsonb;
  _taken uuid[];
begin
  if _run.status not in ('processed', 'paid') then
    raise exception 'Pay run % is %', _run.run_number, _run.status using errcode = 'check_violation';
  end if;
  select
    string_agg(concat_ws(' ', first_name, last_name), ', ') filter (
      where employee.id <> all (_seen) and employee.user_id is distinct from access.caller()),
    jsonb_agg(jsonb_build_object(
      'employee_number', employee_number, 'employee_name', trim(concat_ws(' ', first_name, last_name)),
      'bank_name', bank_name, 'branch_code', branch_code, 'account_number', account_number, 'account_type', account_type,
      'amount', net_pay, 'reference', payslip_number) order by payslip_number) filter (where account_number <> ''),
    jsonb_agg(trim(concat_ws(' ', first_name, last_name)) order by payslip_number)
      filter (where coalesce(account_number, '') = ''),
    array_agg(slip.id) filter (where account_number <> '')
  into _hidden, _rows, _missing, _taken
  from hr_payslips as slip
  join hr_employees as employee on employee.id = slip.employee_id
  left join hr_banking_details as bank on bank.employee_id = employee.id and effective_to is null
  where pay_run_id = _run.id and slip.status <> 'cancelled' and slip.pay_method = 'eft' and net_pay > 0
    and (_again or slip.bank_file_at is null);
  if _hidden is not null and not access.is_unattended() then
    raise exception 'Only somebody who may see the pay of % can take this file', _hidden using errcode = 'check_violation';
  end if;
  if _taken is not null then
    update hr_payslips set bank_file_at = now(), status = 'paid' where id = any (_taken);
    update hr_payslips set status = 'paid' where pay_run_id = _run.id and status = 'processed';
    update hr_pay_runs set status = 'paid', bank_file_at = now(), bank_file_by = access.author() where id = _run.id;
    insert into audit_logs (action_type, table_name, record_id, customer_id, branch_id, user_id, new_data)
    values ('pay_run_bank_file', 'hr_pay_runs', _run.id, _run.tenant_id, _run.branch_id, access.author(),
      jsonb_build_object('run_number', _run.run_number, 'payments', cardinality(_taken), 'again', _again));
  end if;
  return jsonb_build_object(
    'run_number', _run.run_number, 'rows', coalesce(_rows, '[]'), 'missing', coalesce(_missing, '[]'),
    'taken_at', _run.bank_file_at, 'taken_by', (select full_name from profiles where id = _run.bank_file_by));
end $$;

-- One payslip as it is printed, for the office, the employee and the mail.
create function internal.payslip_record(_payslip_id uuid) returns jsonb
language sql stable set search_path = public as $$
  select jsonb_strip_nulls(jsonb_build_object(
    'company_name', coalesce(nullif(company.name, ''), 'Company'), 'company_address', nullif(company.address, ''),
    'company_paye_ref', nullif(paye_reference, ''), 'company_uif_ref', nullif(uif_reference, ''),
    'payslip_number', payslip_number, 'pay_date', pay_date, 'period_start', period_start, 'period_end', period_end,
    'tax_year', tax_year, 'employee_name', trim(concat_ws(' ', first_name, last_name)), 'employee_number', employee_number,
    'id_number', nullif(id_number, ''), 'tax_number', nullif(tax_number, ''), 'position', position.title,
    'department', department.name, 'gross_earnings', gross_earnings, 'paye', paye, 'uif_employee', uif_employee,
    'other_deductions', other_deductions, 'net_pay', net_pay, 'ytd_gross', ytd_gross, 'ytd_paye', ytd_paye, 'ytd_uif', ytd_uif
  )) || jsonb_build_object('lines', (
    select coalesce(jsonb_agg(jsonb_build_object(
      'line_kind', line_kind, 'label', label, 'sars_source_code', sars_source_code, 'amount', amount) order by sort_order), '[]')
    from hr_payslip_lines where payslip_id = slip.id))
  from hr_payslips as slip
  join hr_employees as employee on employee.id = employee_id
  join customers as company on company.id = slip.tenant_id
  left join hr_positions as position on position.id = position_id
  left join hr_departments as department on department.id = department_id
  where slip.id = _payslip_id
$$;

-- Whether the caller pays somebody, and so reads his payslips.
create function internal.pays(_employee_id uuid) returns boolean language sql stable set search_path = public as $$
  select access.is_unattended() or _employee_id = any (access.employees_seen('manager', '{pay_staff}'))
$$;

create function payslip_record(_payslip_id uuid) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  if not exists (
    select from hr_payslips as slip join hr_employees as employee on employee.id = employee_id
    where slip.id = _payslip_id and (user_id = access.caller() and slip.status <> 'cancelled' or internal.pays(employee_id))
  ) then
    raise exception 'Payslip not found' using errcode = 'check_violation';
  end if;
  return internal.payslip_record(_payslip_id);
end $$;
revoke execute on function payslip_record from public, anon;

-- What each employee of a company was paid, by payslips whose period ends between two days: the one source of all returns.
-- Whoever wasn't paid has no `payslips`.
create function payroll_sums(_tenant_id uuid, _from date, _to date) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform internal.demand_staff(_tenant_id, null, '{pay_staff}');
  return (
    with sums as (
      select
        employee_id, count(*) as payslips, min(period_start) as period_start, max(period_end) as period_end,
        max(periods_per_year) as periods_per_year, sum(gross_earnings) as gross, sum(taxable_earnings) as taxable,
        sum(annual_earnings) as annual, sum(paye) as paye, sum(uif_employee) as uif_employee,
        sum(uif_employer) as uif_employer, sum(sdl) as sdl, sum(hours) as hours
      from hr_payslips
      where tenant_id = _tenant_id and period_end between _from and _to and status <> 'cancelled'
      group by employee_id
    )
    select coalesce(jsonb_agg(jsonb_build_object(
      'employee_id', employee.id, 'branch_id', branch_id, 'employee_number', employee_number, 'first_name', first_name,
      'last_name', last_name, 'id_number', id_number, 'passport_number', passport_number,
      'date_of_birth', internal.birth_date(date_of_birth, id_number), 'date_engaged', date_engaged,
      'date_terminated', date_terminated, 'termination_reason', termination_reason,
      'eti_first_employed_date', eti_first_employed_date, 'basic_salary', basic_salary, 'pay_frequency', pay_frequency,
      'payslips', coalesce(payslips, 0), 'period_start', period_start, 'period_end', period_end,
      'periods_per_year', periods_per_year, 'gross', coalesce(gross, 0), 'taxable', coalesce(taxable, 0),
      'annual', coalesce(annual, 0), 'paye', coalesce(paye, 0), 'uif_employee', coalesce(uif_employee, 0),
      'uif_employer', coalesce(uif_employer, 0), 'sdl', coalesce(sdl, 0), 'hours', hours)
      order by employee_number), '[]')
    from hr_employees as employee left join sums on sums.employee_id = employee.id
    where tenant_id = _tenant_id);
end $$;
revoke execute on function payroll_sums from public, anon;

-- What the company declares for a month. The incentive for young staff lowers PAYE alone; what is left of it waits for the
-- next month, but lapses at the end of August and of February.
create function internal.emp201_of(_tenant_id uuid, _month date) returns jsonb
language plpgsql stable set search_path = public as $$
declare
  _first constant date := date_trunc('month', _month);
  _half constant date := date_trunc('month', _first) - make_interval(months => (extract(month from _first)::integer + 3) % 6);
  _each record;
  _before numeric := 0;
  _left numeric := 0;
  _used numeric;
begin
  for _each in
    select
      month::date as first_day,
      coalesce(sum(paye), 0) as paye, coalesce(sum(uif_employee), 0) as uif_employee,
      coalesce(sum(uif_employer), 0) as uif_employer, coalesce(sum(sdl), 0) as sdl,
      (select coalesce(sum(eti_amount), 0) from hr_eti_calculations
       where tenant_id = _tenant_id and period_start = month::date) as eti
    from generate_series(_half::timestamp, _first, interval '1 month') as month
    left join hr_payslips as slip on slip.tenant_id = _tenant_id and slip.status <> 'cancelled'
      and period_end between month::date and (month + interval '1 month')::date - 1
    group by month order by month
  loop
    _before := _left;
    _used := least(_each.eti + _before, _each.paye);
    _left := _each.eti + _before - _used;
  end loop;
  return jsonb_build_object(
    'period_start', _first, 'period_end', (_first + interval '1 month')::date - 1,
    'paye_total', _each.paye, 'uif_employee_total', _each.uif_employee, 'uif_employer_total', _each.uif_employer,
    'uif_total', _each.uif_employee + _each.uif_employer, 'sdl_total', _each.sdl,
    'total_before_eti', _each.paye + _each.uif_employee + _each.uif_employer + _each.sdl,
    'eti_brought_in', _before, 'eti_of_month', _each.eti, 'eti_total', _used,
    'eti_left', case when extract(month from _first) in (2, 8) then 0 else _left end,
    'total_payable', _each.paye + _each.uif_employee + _each.uif_employer + _each.sdl - _used);
end $$;

create function emp201(_tenant_id uuid, _month date) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform internal.demand_staff(_tenant_id, null, '{pay_staff}');
  return internal.emp201_of(_tenant_id, _month);
end $$;
revoke execute on function emp201 from public, anon;

-- Keeps a month's declaration as a draft, with the sums of this moment.
create function save_emp201(_tenant_id uuid, _month date) returns jsonb
language plpgsql volatile security definer set search_path = public as $$
declare
  _sums jsonb;
begin
  perform internal.demand_staff(_tenant_id, null, '{pay_staff}');
  _sums := internal.emp201_of(_tenant_id, _month);
  if exists (
    select from hr_statutory_filings
    where tenant_id = _tenant_id and filing_type = 'EMP201' and period_start = (_sums ->> 'period_start')::date
      and status = 'submitted') then
    raise exception 'The EMP201 of % is submitted', to_char(_month, 'FMMonth YYYY') using errcode = 'check_violation';
  end if;
  insert into hr_statutory_filings as filing (
    tenant_id, filing_type, period_start, period_end, tax_year, paye_total, uif_employee_total, uif_employer_total, sdl_total,
    eti_total, total_payable, payload
  )
  select
    _tenant_id, 'EMP201', period_start, period_end, internal.tax_year_of(period_start), paye_total, uif_employee_total,
    uif_employer_total, sdl_total, eti_total, total_payable, _sums
  from jsonb_populate_record(null::hr_statutory_filings, _sums)
  on conflict (tenant_id, filing_type, period_start, period_end) do update set
    paye_total = excluded.paye_total, uif_employee_total = excluded.uif_employee_total,
    uif_employer_total = excluded.uif_employer_total, sdl_total = excluded.sdl_total, eti_total = excluded.eti_total,
    total_payable = excluded.total_payable, payload = excluded.payload;
  return _sums;
end $$;
revoke execute on function save_emp201 from public, anon;
