-- The figures of a VAT return from what is posted. An entry counts if one of its lines has a tax code of the return: that
-- says whether it is a supply or a purchase. Its tax is what was booked on VAT accounts, to the cent; only an entry without
-- such a line is taken at the standard rate. Credits are above zero, so that reversals and credit notes lower the figures.
create function vat_return_figures(_book_id uuid, _from date, _to date)
returns table (
  field_1 numeric, field_1a numeric, field_2 numeric, field_3 numeric, field_5 numeric, field_6 numeric,
  field_13 numeric, field_14 numeric, field_15 numeric, field_20 numeric
)
language plpgsql stable security definer set search_path = public as $$
begin
  perform internal.demand_book(_book_id);
  return query
  with entry as (
    select
      sum(credit - debit) filter (where tax_code = 'STD' and not is_vat_account) as standard,
      sum(credit - debit) filter (where tax_code = 'ZER' and not is_vat_account) as zero_rated,
      sum(credit - debit) filter (where tax_code = 'EXM' and not is_vat_account) as exempt,
      sum(credit - debit) filter (where tax_code = 'INP' and not is_vat_account) as purchases,
      sum(credit - debit) filter (where tax_code = 'CAP' and not is_vat_account) as capital,
      sum(credit - debit) filter (where is_vat_account) as vat,
      sum(credit - debit) filter (where is_vat_account and account_type = 'asset') as vat_on_assets,
      bool_or(tax_code in ('STD', 'ZER', 'EXM')) as is_output,
      bool_or(tax_code in ('INP', 'CAP')) as is_input,
      bool_or(tax_code = 'CAP') as is_capital
    from journal_entries as entry
    join journal_lines on journal_entry_id = entry.id
    join accounts on accounts.id = account_id
    where entry.book_id = _book_id and entry_date between _from and _to and balances_applied
      and (is_vat_account or tax_code in ('STD', 'ZER', 'EXM', 'INP', 'CAP'))
    group by entry.id
    having bool_or(tax_code in ('STD', 'ZER', 'EXM', 'INP', 'CAP'))
  ), taxed as (
    select
      *,
      case
        when not coalesce(is_output, false) then 0
        when vat is null then 0.15 * coalesce(standard, 0)
        -- An entry that is both has its output tax among the liabilities and its input tax among the assets.
        when is_input then vat - coalesce(vat_on_assets, 0)
        else vat
      end as output,
      -case
        when not coalesce(is_input, false) then 0
        when vat is null then 0.15 * (coalesce(purchases, 0) + coalesce(capital, 0))
        when is_output then coalesce(vat_on_assets, 0)
        else vat
      end as input
    from entry
  ), total as (
    select
      coalesce(sum(standard), 0) as standard, coalesce(sum(zero_rated), 0) as zero_rated, coalesce(sum(exempt), 0) as exempt,
      coalesce(round(sum(output), 2), 0) as output, coalesce(round(sum(input), 2), 0) as input,
      coalesce(round(sum(case when purchases is null then input else -0.15 * capital end) filter (where is_capital), 2), 0)
        as on_capital
    from taxed
  )
  select
    standard, output, zero_rated, exempt, standard + zero_rated + exempt, output,
    input, on_capital, input - on_capital, output - input
  from total;
end $$;

-- What moved on VAT accounts in entries that no return counts, such as the payment to the revenue service.
create function vat_outside_returns(_book_id uuid, _from date, _to date)
returns table (
  id uuid, entry_id uuid, entry_number text, entry_date date, description text, account_id uuid, account text, amount numeric
)
language plpgsql stable security definer set search_path = public as $$
begin
  perform internal.demand_book(_book_id);
  return query
  select
    line.id, entry.id, entry.entry_number, entry.entry_date, coalesce(line.description, entry.description), accounts.id,
    accounts.account_code || ' ' || accounts.name, line.credit - line.debit
  from accounts
  join journal_lines as line on line.account_id = accounts.id
  join journal_entries as entry on entry.id = journal_entry_id
  where accounts.book_id = _book_id and is_vat_account
    and entry.book_id = _book_id and entry.entry_date between _from and _to and balances_applied
    and not exists (
      select from journal_lines as tagged
      where tagged.journal_entry_id = entry.id and tax_code in ('STD', 'ZER', 'EXM', 'INP', 'CAP'))
  order by entry.entry_date, entry.entry_number, line.id;
end $$;

create function internal.fill_vat_return(_return vat_returns) returns void
language sql set search_path = public as $$
  update vat_returns
  set (field_1, field_1a, field_2, field_3, field_5, field_6, field_13, field_14, field_15, field_20) =
    (select * from vat_return_figures(_return.book_id, _return.period_start, _return.period_end))
  where id = _return.id
$$;

-- The page makes the id: asked again, the return stands.
create function create_vat_return(_id uuid, _book_id uuid, _from date, _to date) returns void
language plpgsql volatile security definer set search_path = public as $$
declare
  _return vat_returns;
begin
  perform internal.demand_book(_book_id);
  perform internal.await_postings(_book_id);
  if exists (select from vat_returns where id = _id and book_id = _book_id) then return; end if;
  select * into _return from vat_returns
  where book_id = _book_id and period_start <= _to and period_end >= _from
  order by period_start limit 1;
  if found then
    raise exception 'These days overlap the VAT return of % to %', _return.period_start, _return.period_end
      using errcode = 'check_violation';
  end if;
  insert into vat_returns (id, book_id, period_start, period_end, created_by)
  values (_id, _book_id, _from, _to, access.author())
  returning * into _return;
  perform internal.fill_vat_return(_return);
end $$;

-- Hands a return in with the figures of this moment. Whoever posts into its days holds it, and is waited for; whoever comes
-- after finds these days shut.
create function finalise_vat_return(_id uuid) returns void
language plpgsql volatile security definer set search_path = public as $$
declare
  _return vat_returns;
begin
  select * into _return from vat_returns where id = _id for update;
  perform internal.demand_book(_return.book_id);
  if _return.status = 'finalised' then return; end if;
  perform internal.fill_vat_return(_return);
  update vat_returns set status = 'finalised' where id = _id;
end $$;

create function reopen_vat_return(_id uuid) returns void
language plpgsql volatile security definer set search_path = public as $$
begin
  perform internal.demand_book((select book_id from vat_returns where id = _id));
  update vat_returns set status = 'reopened' where id = _id and status = 'finalised';
end $$;

-- The periods of a book, the newest first, with how many entries fall into each.
create function fiscal_periods_with_entries(_book_id uuid)
returns table (id uuid, name text, start_date date, end_date date, is_closed boolean, entries bigint)
language plpgsql stable security definer set search_path = public as $$
begin
  perform internal.demand_book(_book_id);
  return query
  select
    period.id, period.name, period.start_date, period.end_date, period.is_closed,
    (select count(*) from journal_entries as entry
     where entry.book_id = _book_id and entry_date between period.start_date and period.end_date)
  from fiscal_periods as period
  where period.book_id = _book_id
  order by period.start_date desc;
end $$;
revoke execute on function
  vat_return_figures, vat_outside_returns, create_vat_return, finalise_vat_return, reopen_vat_return, fiscal_periods_with_entries
from public, anon;
