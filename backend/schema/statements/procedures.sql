-- The first day of the financial year that a day falls into: by the book's own years, which go on after the last one that was
-- entered, or else on 1 March. Periods of some months, such as those of budgets by the quarter, are parts of a year.
create function internal.year_start(_book_id uuid, _day date) returns date
language sql stable set search_path = public as $$
  with year as (
    select start_date, end_date from fiscal_periods where book_id = _book_id and end_date - start_date > 180
  ), known as (
    select coalesce(
      (select max(end_date) + 1 from year where end_date < _day),
      (select min(start_date) - interval '100 years' from year),
      '1900-03-01')::date as first_day
  )
  select coalesce(
    (select min(start_date) from year where _day between start_date and end_date),
    (first_day + make_interval(years => extract(year from age(_day, first_day))::integer))::date)
  from known
$$;

-- A book by account and store, debits above zero: `moved` between the two days, both included, and `balance` at the end of the
-- second. Without a first day that is where the financial year began. Nothing is posted at a year's end: the balance of
-- revenue and expenses counts from that day, and what they came to before stands in a row of its own under 3200, without an
-- id. So all balances together are nought on any day. An account that is no longer active is left out once it is empty.
create function ledger_balances(_book_id uuid, _from date default null, _to date default null) returns jsonb
language plpgsql stable security definer set search_path = public as $$
declare
  _until constant date := coalesce(_to, internal.day_of(now()));
  _year_start constant date := internal.year_start(_book_id, _until);
  _since constant date := coalesce(_from, _year_start);
begin
  perform internal.demand_book(_book_id);
  return (
    with posted as materialized (
      select
        account_id, branch_id,
        coalesce(sum(debit - credit) filter (where entry_date >= _since), 0) as moved,
        coalesce(sum(debit - credit) filter (where entry_date >= _year_start), 0) as this_year,
        sum(debit - credit) as balance
      from journal_lines join journal_entries as entry on entry.id = journal_entry_id
      where book_id = _book_id and balances_applied and entry_date <= _until
      group by account_id, branch_id
    ), account as (
      select
        accounts.id, account_code, name, account_type, sub_type, is_active,
        account_type in ('revenue', 'expense') as begins_anew
      from accounts where book_id = _book_id
    ), stores as (
      select account_id, jsonb_agg(jsonb_build_object(
        'branch_id', branch_id, 'moved', moved, 'balance', case when begins_anew then this_year else balance end)) as sums
      from posted join account on account.id = account_id
      where moved <> 0 or case when begins_anew then this_year else balance end <> 0
      group by account_id
    ), earlier as (
      select branch_id, sum(balance - this_year) as balance
      from posted join account on account.id = account_id
      where begins_anew
      group by branch_id having sum(balance - this_year) <> 0
    ), line as (
      select id, account_code, name, account_type, sub_type, coalesce(sums, '[]') as stores
      from account left join stores on account_id = id
      where is_active or sums is not null
      union all
      select
        null, '3200', 'Profit of earlier years', 'equity', 'retained',
        jsonb_agg(jsonb_build_object('branch_id', branch_id, 'moved', 0, 'balance', balance))
      from earlier having count(*) > 0
    )
    select jsonb_build_object(
      'from', _since, 'to', _until, 'year_start', _year_start,
      'stores', (
        select coalesce(jsonb_agg(jsonb_build_object('id', id, 'name', name) order by name, id), '[]')
        from branches where id in (select branch_id from posted)),
      'accounts', coalesce(jsonb_agg(to_jsonb(line) order by account_code, id nulls last), '[]'))
    from line);
end $$;
revoke execute on function ledger_balances from public, anon;

-- Where the money went between two days, both included: what went through the entries that touch cash or a bank, by the kind
-- of account at their other side. What comes in is above zero.
create function cash_flow_statement(_book_id uuid, _from date, _to date) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform internal.demand_book(_book_id);
  return (
    with line as materialized (
      select journal_entry_id, account_id, debit - credit as amount
      from journal_lines join journal_entries as entry on entry.id = journal_entry_id
      where book_id = _book_id and balances_applied and entry_date between _from and _to
    ), cash as (
      select id from accounts where book_id = _book_id and sub_type in ('cash', 'bank')
    ), moved as (
      select account_id, sum(amount) as amount
      from line
      where journal_entry_id in (select journal_entry_id from line where account_id in (select id from cash))
      group by account_id
    ), flow as (
      select
        case
          when sub_type in (
            'sales', 'cos', 'opex', 'vat', 'tax', 'receivable', 'payable', 'accrual', 'prepaid', 'inventory') then 'operating'
          when sub_type in ('capital', 'retained', 'drawings') then 'financing'
          when account_type = 'asset' then 'investing'
          when account_type = 'liability' then 'financing'
          else 'operating'
        end as category,
        -- What is sold leaves the stock in the entry that takes the money, and no money moves by that.
        case sub_type when 'cos' then 'inventory' else coalesce(nullif(sub_type, ''), 'other') end as sub_type,
        -sum(amount) as amount
      from moved join accounts on accounts.id = account_id
      where account_id not in (select id from cash)
      group by 1, 2 having sum(amount) <> 0
    )
    select jsonb_build_object(
      'net_change', (select coalesce(sum(amount), 0) from moved where account_id in (select id from cash)),
      'groups', coalesce(jsonb_agg(to_jsonb(flow) order by category, sub_type), '[]'))
    from flow);
end $$;
revoke execute on function cash_flow_statement from public, anon;

-- The money to come and to go by the week, from this one on: clients' open invoices by their due date, suppliers' on 30 days.
-- What is overdue may come any day and stands in the first week. Nothing, where nothing is open.
create function fn_cash_flow_forecast(p_book_id uuid, p_weeks integer default 13) returns jsonb
language plpgsql stable security definer set search_path = public as $$
declare
  _first constant date := date_trunc('week', internal.day_of(now()));
begin
  perform internal.demand_book(p_book_id);
  return (
    with open as (
      select coalesce(due_date, invoice_date) as due, total_amount - amount_paid as inflow, 0 as outflow
      from sales_invoices where book_id = p_book_id and voided_at is null and total_amount > amount_paid
      union all
      select invoice_date + 30, 0, total_cost - amount_paid
      from purchase_invoices where book_id = p_book_id and total_cost > amount_paid
    ), week as (
      select _first + 7 * number as week_start from generate_series(0, least(greatest(p_weeks, 1), 52) - 1) as number
    ), forecast as (
      select week_start, coalesce(sum(inflow), 0) as inflow, coalesce(sum(outflow), 0) as outflow
      from week left join open on greatest(due, _first) between week_start and week_start + 6
      group by week_start
    )
    select case when sum(inflow + outflow) > 0
      then jsonb_agg(to_jsonb(forecast) || jsonb_build_object('net', inflow - outflow) order by week_start)
      else '[]'
    end
    from forecast);
end $$;
revoke execute on function fn_cash_flow_forecast from public, anon;

-- Revenue and expenses of the lines that name a class, or a project.
create function fn_pl_by_dimension(p_book_id uuid, p_dim text, p_from date, p_to date) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform internal.demand_book(p_book_id);
  return (
    with dimension as (
      select id as dim_id, code as dim_code, name as dim_name from finance_classes
      where book_id = p_book_id and p_dim = 'class'
      union all
      select id, code, name from finance_projects where book_id = p_book_id and p_dim = 'project'
    ), sums as (
      select
        dimension.*,
        coalesce(sum(credit - debit) filter (where account_type = 'revenue'), 0) as revenue,
        coalesce(sum(debit - credit) filter (where account_type = 'expense'), 0) as expenses
      from dimension
      join journal_lines as line on dim_id = case p_dim when 'class' then class_id else project_id end
      join journal_entries as entry on entry.id = journal_entry_id
      join accounts on accounts.id = account_id
      where balances_applied and entry_date between p_from and p_to and account_type in ('revenue', 'expense')
      group by dim_id, dim_code, dim_name
    )
    select coalesce(
      jsonb_agg(to_jsonb(sums) || jsonb_build_object('net', revenue - expenses) order by dim_code, dim_id), '[]')
    from sums);
end $$;
revoke execute on function fn_pl_by_dimension from public, anon;

-- What the goods are worth that a search finds, all of them: their list is read by the page. Beside it the account that holds
-- all stock of the book.
create function inventory_value(_book_id uuid, _branch_ids uuid[] default null, _search text default '') returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform internal.demand_book(_book_id);
  return (
    select jsonb_build_object(
      'valuation', coalesce(sum(valuation), 0), 'units', coalesce(sum(qty_on_hand), 0), 'products', count(*),
      'account', (
        select jsonb_build_object('id', id, 'balance', balance) from accounts
        where book_id = _book_id and account_code = '1310'))
    from v_inventory_valuation as stock
    where book_id = _book_id and (_branch_ids is null or branch_id = any (_branch_ids))
      and (position(lower(_search) in lower(product_name)) > 0 or position(lower(_search) in lower(sku)) > 0));
end $$;
revoke execute on function inventory_value from public, anon;

-- Writes the budgets that somebody has changed, whole or not at all: {account: amount}. An emptied one is deleted.
create function save_budgets(_book_id uuid, _fiscal_period_id uuid, _amounts jsonb) returns void
language plpgsql volatile security definer set search_path = public as $$
begin
  perform internal.demand_book(_book_id);
  if not exists (select from fiscal_periods where id = _fiscal_period_id and book_id = _book_id) or exists (
    select from jsonb_object_keys(_amounts) as account
    where not exists (
      select from accounts
      where id = account::uuid and book_id = _book_id and account_type in ('revenue', 'expense')
        and sub_type is distinct from 'header')
  ) then
    raise exception 'A budget is for an account of revenue or expenses and a period of the same book'
      using errcode = 'check_violation';
  end if;
  insert into budgets (book_id, fiscal_period_id, account_id, amount)
  select _book_id, _fiscal_period_id, account::uuid, amount::numeric
  from jsonb_each_text(_amounts) as given(account, amount) where amount::numeric > 0
  on conflict (book_id, fiscal_period_id, account_id) do update set amount = excluded.amount;
  delete from budgets
  where book_id = _book_id and fiscal_period_id = _fiscal_period_id and account_id in (
    select account::uuid from jsonb_each_text(_amounts) as given(account, amount) where (amount::numeric > 0) is not true);
end $$;
revoke execute on function save_budgets from public, anon;
