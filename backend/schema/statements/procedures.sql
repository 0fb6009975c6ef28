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
      'accounts', coalesce(jsonb_agg(to_jsonb(line) order by account_code, id nulls last), '[]'))
    from line);
end $$;
revoke execute on function ledger_balances from public, anon;
