-- Whether the books agree with themselves and with what they were posted from. Each screen asks once, for the right and for
-- all of its figures: as rows, a busy company's days would be cut off.

-- Accounts that say what something else says too, with both sides.
create function internal.ledger_equations(_book_id uuid)
returns table (key text, account_id uuid, ledger numeric, source numeric, is_equal boolean)
language sql stable set search_path = public as $$
  with book as (
    select id, customer_id, internal.company_book(customer_id) = id as is_first
    from accounting_books where id = _book_id
  ), source(key, code, amount) as (
    select 'debtors', '1300',
      (select coalesce(sum(total_amount), 0) from sales_invoices where book_id = _book_id and voided_at is null)
      - (select coalesce(sum(amount), 0) from payments_received where book_id = _book_id)
      - (select coalesce(sum(amount), 0) from credit_notes where book_id = _book_id and status = 'posted')
      -- A house account is one for all stores. What no sale tells the store of belongs to the company's first book.
      + (select coalesce(sum(amount), 0)
         from book
         join patron_accounts using (customer_id)
         join patron_account_transactions as moved on moved.account_id = patron_accounts.id
         left join sales on client_sale_id = substring(moved.reference from '^(?:back_)?chg_(.*?)(?:_\d+)?$')
         left join branches on branches.id = coalesce(sales.branch_id, moved.branch_id)
         where case when branches.book_id is null then is_first else branches.book_id = _book_id end)
    union all
    select 'creditors', '2100',
      (select coalesce(sum(total_cost), 0) from purchase_invoices where book_id = _book_id)
      - (select coalesce(sum(amount), 0) from creditor_payments where book_id = _book_id)
    union all
    select 'stock', '1310', round(coalesce(sum(quantity * average_cost), 0), 2)
    from branch_stock join branches on branches.id = branch_id where book_id = _book_id
    union all
    select 'petty_cash', '1020', coalesce(sum(current_balance), 0)
    from petty_cash_accounts
    where book_id = _book_id and (linked_gl_account_id is null or linked_gl_account_id in (
      select id from accounts where book_id = _book_id and account_code = '1020'))
  )
  select
    key, accounts.id, balance, amount,
    abs(balance - amount) <= case code
      -- Each posting is rounded to the cent. These cancel out, but for the root of their number.
      when '1310' then 0.01 * sqrt((select count(*) from journal_lines where account_id = accounts.id))
      else 0
    end
  from source join accounts on book_id = _book_id and account_code = code
$$;

-- A source is named by its id, a day end by its store's.
create function internal.id_of_source(_source_id text) returns uuid language sql immutable as $$
  select substring(_source_id from '[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}')::uuid
$$;

-- What the books could not take, of the stores and boxes of one book.
create function internal.unposted_in(_book_id uuid)
returns table (source_module text, source_id text, id uuid, reason text, noted_at timestamptz, branch_id uuid)
language sql stable set search_path = public as $$
  with noted as materialized (
    select *, internal.id_of_source(source_id) as id from internal.unposted_sources
  ), placed as (
    select noted.*, case source_module
      when 'cash_banking' then noted.id
      when 'pos_sale' then (select branch_id from sales where sales.id = noted.id)
      when 'drawer_payout' then (select branch_id from drawer_payouts where drawer_payouts.id = noted.id)
      when 'empties' then (select branch_id from refund_vouchers where refund_vouchers.id = noted.id)
      when 'patron_account' then (select branch_id from patron_account_transactions as moved where moved.id = noted.id)
      when 'stock' then coalesce(
        (select branch_id from stock_movements where reference_id = noted.id and awaits_posting limit 1),
        (select branch_id from stock_movements where stock_movements.id = noted.id))
    end as branch_id
    from noted
  )
  select source_module, source_id, placed.id, reason, noted_at, branch_id
  from placed left join branches on branches.id = branch_id
  where _book_id = coalesce(
    branches.book_id,
    (select book_id from creditor_payments where creditor_payments.id = placed.id),
    (select book_id from petty_cash_accounts where petty_cash_accounts.id = placed.id),
    (select book_id from petty_cash_transactions as moved join petty_cash_accounts as box on box.id = petty_cash_account_id
     where moved.id = placed.id),
    (select internal.company_book(customer_id)
     from patron_account_transactions as moved join patron_accounts as account on account.id = account_id
     where moved.id = placed.id),
    -- Its payment was deleted, and the entry still stands.
    (select book_id from journal_entries as entry
     where entry.source_module = placed.source_module and entry.source_id = placed.source_id limit 1))
$$;

-- The health of a book: how large it is, what must be equal in it, and what is missing. A list names the first hundred.
create function ledger_audit(_book_id uuid) returns jsonb
language plpgsql stable security definer set search_path = public set jit = off set work_mem = '64MB' as $$
begin
  perform internal.demand_book(_book_id);
  return (
    with summed as materialized (
      select
        journal_entry_id as entry_id, account_id, count(*) as lines,
        coalesce(sum(debit) filter (where balances_applied), 0) as debit,
        coalesce(sum(credit) filter (where balances_applied), 0) as credit
      from journal_lines join journal_entries as entry on entry.id = journal_entry_id
      where book_id = _book_id
      group by grouping sets ((journal_entry_id), (account_id))
    ), account as materialized (
      select
        accounts.id, account_code, name, balance, coalesce(lines, 0) as lines, coalesce(debit, 0) as debit,
        coalesce(credit, 0) as credit,
        case when account_type in ('asset', 'expense') then 1 else -1 end * coalesce(debit - credit, 0) as moved
      from accounts left join summed on account_id = accounts.id
      where book_id = _book_id
    ), unbalanced as materialized (
      select entry.id, entry_date, entry_number, description, debit, credit
      from summed join journal_entries as entry on entry.id = entry_id
      where debit <> credit
    ), orphaned as materialized (
      select line.id, journal_entry_id, line.account_id, line.debit, line.credit
      from summed
      join journal_lines as line on line.account_id = summed.account_id
      join journal_entries as entry on entry.id = line.journal_entry_id and book_id = _book_id
      where summed.account_id not in (select id from account)
    ), unposted as materialized (
      select * from internal.unposted_in(_book_id)
    )
    select jsonb_build_object(
      'accounts', (select count(*) from account),
      'entries', (select count(*) from journal_entries where book_id = _book_id),
      'lines', (select coalesce(sum(lines), 0) from summed where account_id is not null),
      'months', (
        select coalesce(jsonb_agg(month order by month desc), '[]')
        from (select distinct to_char(entry_date, 'YYYY-MM') as month from journal_entries where book_id = _book_id) as months),
      'unbalanced', (select count(*) from unbalanced),
      'unbalancedEntries', (
        select coalesce(jsonb_agg(to_jsonb(entry)), '[]')
        from (select * from unbalanced order by entry_date desc, id limit 100) as entry),
      'orphaned', (select count(*) from orphaned),
      'orphanedLines', (
        select coalesce(jsonb_agg(to_jsonb(line)), '[]') from (select * from orphaned order by id limit 100) as line),
      'equations', (
        select jsonb_agg(to_jsonb(equation))
        from (
          select 'debits' as key, null::uuid as account_id, null as name,
            coalesce(sum(debit), 0) as ledger, coalesce(sum(credit), 0) as source,
            sum(debit) is not distinct from sum(credit) as is_equal
          from account
          union all
          select 'balances', null, null, coalesce(sum(abs(balance)), 0), coalesce(sum(abs(moved)), 0),
            coalesce(bool_and(balance = moved), true)
          from account
          union all
          select 'balance', id, account_code || ' ' || name, balance, moved, false from account where balance <> moved
          union all
          select key, account_id, account_code || ' ' || name, ledger, source, is_equal
          from internal.ledger_equations(_book_id) join account on account.id = account_id
        ) as equation),
      'unposted', (select count(*) from unposted),
      'unpostedSources', (
        select coalesce(jsonb_agg(to_jsonb(noted) || jsonb_build_object(
          'branch', (select name from branches where branches.id = noted.branch_id))), '[]')
        from (select * from unposted order by noted_at desc, source_id limit 100) as noted)));
end $$;
revoke execute on function ledger_audit from public, anon;

-- Tries to post once more what the books could not take, and says whether they have it now.
create function internal.post_noted(_source_module text, _source_id text) returns boolean
language plpgsql set search_path = public as $$
begin
  delete from internal.unposted_sources where source_module = _source_module and source_id = _source_id;
  begin
    perform internal.post_again(_source_module, _source_id);
  exception
    when others then perform internal.note_unposted(_source_module, _source_id, sqlstate, sqlerrm);
  end;
  return not exists (
    select from internal.unposted_sources where source_module = _source_module and source_id = _source_id);
end $$;

-- The next few hundred of a book, for the backend cuts a long call off. What fails again is noted again, and comes last the
-- next time.
create function post_unposted(_book_id uuid) returns jsonb
language plpgsql volatile security definer set search_path = public as $$
declare
  _noted record;
  _tried integer := 0;
  _failed integer := 0;
begin
  perform internal.demand_book(_book_id);
  for _noted in select * from internal.unposted_in(_book_id) order by noted_at, source_id limit 300 loop
    _tried := _tried + 1;
    if not internal.post_noted(_noted.source_module, _noted.source_id) then _failed := _failed + 1; end if;
  end loop;
  if _tried > _failed then
    perform internal.log_finance_audit(
      'finance.backfill.run', _book_id, 'journal_entries', null,
      jsonb_build_object('reference', 'Not posted before', 'posted', _tried - _failed, 'skipped', _failed));
  end if;
  return jsonb_build_object('posted', _tried - _failed, 'failed', _failed);
end $$;
revoke execute on function post_unposted from public, anon;

-- For the clock: the next source that was noted over an hour ago, for what kept it out of the books may have been put right.
-- One at a time, because a posting holds the company's accounts.
create function internal.post_next_noted() returns integer
language plpgsql set search_path = public as $$
declare
  _noted internal.unposted_sources;
begin
  select * into _noted from internal.unposted_sources
  where noted_at < now() - interval '1 hour' order by noted_at, source_id limit 1 for update skip locked;
  if not found then return 0; end if;
  perform internal.post_noted(_noted.source_module, _noted.source_id);
  return 1;
end $$;

create function internal.post_again(_source_module text, _source_id text) returns void
language plpgsql set search_path = public as $$
declare
  _id constant uuid := internal.id_of_source(_source_id);
begin
  case _source_module
    when 'pos_sale' then perform internal.post_sale(_id);
    when 'cash_banking' then
      perform internal.bank_day_end(closure) from day_end_closures as closure
      where branch_id = _id and trading_date = right(_source_id, 10)::date and status <> 'reopened';
    when 'drawer_payout' then
      perform internal.post_payout(payout, null) from drawer_payouts as payout where id = _id;
    when 'empties' then
      perform internal.post_empties(voucher) from refund_vouchers as voucher where id = _id;
    when 'stock' then
      perform internal.post_movements(reference_type, reference_id)
      from (
        select distinct reference_type, reference_id from stock_movements
        where awaits_posting and (reference_id = _id or id = _id)
      ) as document;
    when 'patron_account' then perform internal.post_account_payment(_id);
    when 'petty_cash' then
      update petty_cash_transactions set id = id where id = _id;
    when 'sales' then
      update creditor_payments set id = id where id = _id;
      -- It was deleted, and its entry is still to be taken back.
      if not found then perform internal.reverse_journals(_source_module, _source_id, null); end if;
    else raise exception 'Book it by hand: % can''t be posted again', replace(_source_module, '_', ' ');
  end case;
end $$;

-- The posted lines of some days, as the columns of their file.
create function ledger_detail(_book_id uuid, _from date, _to date) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform internal.demand_book(_book_id);
  return (
    select coalesce(jsonb_agg(jsonb_build_array(
      entry_date, entry_number, reference, entry.description, account_code, name, to_char(debit, 'FM999999999990.00'),
      to_char(credit, 'FM999999999990.00'), line.description
    ) order by entry_date, entry_number, credit > 0, account_code, line.id), '[]')
    from journal_entries as entry
    join journal_lines as line on journal_entry_id = entry.id
    join accounts on accounts.id = account_id
    where entry.book_id = _book_id and entry_date between _from and _to and is_posted);
end $$;
revoke execute on function ledger_detail from public, anon;

-- What the tills sold against the revenue that the books got for it, both without VAT, by the day of the sale: one that came
-- late for a closed month was posted later, and is its own day's all the same.
create function pos_tie_out(_book_id uuid, _from date, _to date) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform internal.demand_book(_book_id);
  return (
    with store as (
      select
        figures.trading_date, branches.name, sum(revenue) as posted,
        sum(total - case when payment_status = 'completed' then tax_amount else 0 end) as sold
      from branches
      cross join lateral internal.sale_figures(branches.id, _from, _to) as figures
      join sales on sales.id = sale_id
      where branches.book_id = _book_id and not branches.is_sandbox and not sales.is_sandbox
        and not exists (
          select from late_sales_reconciliation_queue as late where late.sale_id = sales.id and status = 'awaiting_review')
      group by figures.trading_date, branches.name
    )
    select jsonb_build_object(
      'account', (select id from accounts where book_id = _book_id and account_code = '4100'),
      'days', coalesce(jsonb_agg(to_jsonb(day) order by trading_date), '[]'))
    from (
      select
        trading_date, trading_date as id, sum(sold) as pos_total, sum(posted) as gl_revenue,
        sum(sold) - sum(posted) as variance, string_agg(name, ', ' order by name) filter (where sold <> posted) as stores
      from store group by trading_date
    ) as day);
end $$;
revoke execute on function pos_tie_out from public, anon;

-- Posts what the books lack of a day and corrects what they hold otherwise, store by store for as long as somebody may wait.
-- Answers the store with which the next call goes on.
create function post_missing_sales(_book_id uuid, _day date, _first_branch_id uuid default null) returns jsonb
language plpgsql volatile security definer set search_path = public as $$
declare
  _until constant timestamptz := clock_timestamp() + interval '3 seconds';
  _branch_id uuid;
  _store record;
  _posted integer := 0;
  _failed integer := 0;
begin
  perform internal.demand_book(_book_id);
  for _branch_id in
    select id from branches
    where book_id = _book_id and (_first_branch_id is null or id >= _first_branch_id)
    order by id
  loop
    exit when clock_timestamp() > _until;
    select count(*) filter (where status = 'posted') as posted, count(*) filter (where status <> 'posted') as failed
    into _store from repost_missing_sales_to_gl(_branch_id, _day, _day);
    _posted := _posted + _store.posted;
    _failed := _failed + _store.failed;
    _branch_id := null;
  end loop;
  if _posted > 0 then
    perform internal.log_finance_audit(
      'finance.backfill.run', _book_id, 'journal_entries', null,
      jsonb_build_object('reference', 'Sales of ' || _day, 'posted', _posted, 'skipped', _failed));
  end if;
  return jsonb_build_object('posted', _posted, 'failed', _failed, 'next', _branch_id);
end $$;
revoke execute on function post_missing_sales from public, anon;

-- What stands on a bank statement and not in the books, or the other way round. What was reversed stands nowhere any more.
create function unmatched_bank_lines(_book_id uuid, _from date, _to date) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform internal.demand_book(_book_id);
  return (
    with line as (
      select
        moved.id, transaction_date as date, description, reference, amount, null::uuid as entry_id
      from bank_transactions as moved join bank_accounts on bank_accounts.id = bank_account_id
      where book_id = _book_id and not is_reconciled and transaction_date between _from and _to
      union all
      select
        line.id, entry_date, coalesce(line.description, entry.description), entry.reference, debit - credit, entry.id
      from journal_lines as line join journal_entries as entry on entry.id = journal_entry_id
      where account_id in (select linked_gl_account_id from bank_accounts where book_id = _book_id)
        and bank_transaction_id is null and balances_applied and entry_date between _from and _to
        and reverses_id is null and not exists (select from journal_entries as reversal where reversal.reverses_id = entry.id)
    )
    select jsonb_build_object(
      'accounts', (select count(*) from bank_accounts where book_id = _book_id),
      'lines', coalesce(jsonb_agg(to_jsonb(line) order by date desc, id), '[]'))
    from line);
end $$;
revoke execute on function unmatched_bank_lines from public, anon;

-- Money that the bank has yet to get, with the day of the oldest that is still open: whatever was settled covers the oldest
-- first, so what is left are the newest amounts that come to the balance.
create function clearing_ages(_book_id uuid) returns jsonb
language plpgsql stable security definer set search_path = public set jit = off as $$
begin
  perform internal.demand_book(_book_id);
  return (
    with day as (
      select
        account_id, entry_date, sum(debit) as debit, sum(credit) as credit, count(*) filter (where debit > 0) as debits,
        count(*) filter (where credit > 0) as credits
      from journal_lines join journal_entries as entry on entry.id = journal_entry_id
      where account_id in (
          select id from accounts
          where book_id = _book_id and account_code = any ('{1010,1110,1120,1130,1140,1150,1160}'))
        and balances_applied and reverses_id is null
        and not exists (select from journal_entries as reversal where reversal.reverses_id = entry.id)
      group by account_id, entry_date
    ), balance as (
      select account_id, sum(debit - credit) as amount from day group by account_id having sum(debit - credit) <> 0
    ), side as (
      select
        account_id, balance.amount, entry_date, case when balance.amount > 0 then debit else credit end as added,
        case when balance.amount > 0 then debits else credits end as entries
      from day join balance using (account_id)
    ), open as (
      select *, sum(added) over (partition by account_id order by entry_date desc) - added as newer from side
    )
    select coalesce(jsonb_agg(to_jsonb(aged) order by abs(balance) desc), '[]')
    from (
      select
        account_id as id, account_code as code, name, open.amount as balance, sum(entries) as entries,
        internal.day_of(now()) - min(entry_date) as oldest_days
      from open join accounts on accounts.id = account_id
      where added > 0 and newer < abs(open.amount)
      group by account_id, account_code, name, open.amount
    ) as aged);
end $$;
revoke execute on function clearing_ages from public, anon;

-- What each day end counted above the floats, against what the books say went to the bank for it. Only the entry in force
-- counts: what a reopened day had posted was reversed.
create function cash_banking_days(_book_id uuid, _from date, _to date) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform internal.demand_book(_book_id);
  return (
    select coalesce(jsonb_agg(to_jsonb(day) order by trading_date desc, branch), '[]')
    from (
      select
        concat(closure.branch_id, closure.trading_date) as id, closure.trading_date, branches.name as branch,
        entry.id as entry_id,
        coalesce(sum(greatest(coalesce(cash_counted, 0) - opening_float, 0)) filter (where status <> 'reopened'), 0) as counted,
        coalesce((
          select sum(debit - credit) from journal_lines join accounts on accounts.id = account_id
          where journal_entry_id = entry.id and sub_type = 'bank'), 0) as banked
      from day_end_closures as closure
      join branches on branches.id = closure.branch_id
      left join journal_entries as entry on entry.source_module = 'cash_banking' and is_posted
        and entry.source_id = format('DAYEND-%s-%s', closure.branch_id, closure.trading_date)
      where branches.book_id = _book_id and not branches.is_sandbox and closure.trading_date between _from and _to
      group by closure.branch_id, closure.trading_date, branches.name, entry.id
    ) as day
    where counted <> 0 or banked <> 0);
end $$;
revoke execute on function cash_banking_days from public, anon;

-- What each sale's VAT should come to: by line, for bread carries none, and rounded once for the whole sale as tills do.
create function internal.due_vat(_sales uuid[]) returns table (sale_id uuid, amount numeric)
language sql stable set search_path = public as $$
  select
    id,
    round(coalesce(
      taxed - case when goods > 0 then discount_amount * greatest(taxed, 0) / goods else 0 end,
      -- One that was captured by its total alone.
      total_amount) * 15 / 115, 2)
  from sales
  left join (
    select
      sale_items.sale_id as id, sum(greatest(subtotal, 0)) as goods,
      coalesce(sum(subtotal) filter (where internal.tax_code_of(vat_type) = 'STD'), 0) as taxed
    from sale_items left join products on products.id = product_id
    where sale_items.sale_id = any (_sales)
    group by 1
  ) as line using (id)
  where id = any (_sales)
$$;

-- The figures of the forensic audit, of one store or of all that sell into the book.
create function forensic_figures(_book_id uuid, _from date, _to date, _branch_id uuid default null) returns jsonb
language plpgsql stable security definer set search_path = public set jit = off set work_mem = '64MB' as $$
declare
  _branches uuid[];
begin
  perform internal.demand_book(_book_id);
  _branches := array(
    select id from branches where book_id = _book_id and (_branch_id is null or id = _branch_id) and not is_sandbox);
  return (
    with sold as materialized (
      select
        sales.id, total_amount, tax_amount, subtotal, loyalty_discount_amount, invoice_number, sales.is_sandbox, paid,
        differs_in_payments, differs_in_books, internal.charges_vat(sales.branch_id) as is_taxed
      from unnest(_branches) as branch(id)
      cross join lateral internal.sale_figures(branch.id, _from, _to) as figures
      join sales on sales.id = sale_id
      where payment_status = 'completed'
    ), sale as materialized (
      select sold.*, case when is_taxed then due.amount else 0 end as due_vat
      from sold join internal.due_vat(array(select id from sold)) as due on sale_id = sold.id
      where not is_sandbox
    ), closure as (
      select variance from day_end_closures
      where branch_id = any (_branches) and trading_date between _from and _to and status <> 'reopened'
    )
    select jsonb_build_object(
      'branches', cardinality(_branches),
      'sales', count(*),
      'totalSales', coalesce(sum(total_amount), 0),
      'totalVat', coalesce(sum(tax_amount), 0),
      'totalSubtotal', coalesce(sum(subtotal), 0),
      'totalPaid', coalesce(sum(paid), 0),
      'vatMismatches', count(*) filter (where abs(tax_amount - due_vat) > 0.02),
      'vatVariance', coalesce(sum(abs(tax_amount - due_vat)) filter (where abs(tax_amount - due_vat) > 0.02), 0),
      'subtotalMismatches', count(*) filter (
        where abs(total_amount + loyalty_discount_amount - subtotal - tax_amount) > 0.02),
      'unbalancedSales', count(*) filter (where differs_in_payments),
      'unfunded', coalesce(sum(total_amount - paid) filter (where differs_in_payments), 0),
      'unpostedSales', count(*) filter (where differs_in_books),
      'withoutNumber', count(*) filter (where invoice_number is null),
      'sandboxSales', (select count(*) from sold where is_sandbox),
      'returned', (
        select coalesce(-sum(subtotal), 0) from sale_items where subtotal < 0 and sale_id in (select id from sale)),
      'refunds', (
        select coalesce(sum(total_amount), 0) from refunds
        where status in ('processed', 'approved') and paid_sale_id in (select id from sale)),
      'closures', (select count(*) from closure),
      'cashVarianceNet', (select coalesce(sum(variance), 0) from closure),
      'cashVarianceAbs', (select coalesce(sum(abs(variance)), 0) from closure),
      'journalCount', (select count(*) from journal_entries where book_id = _book_id and entry_date between _from and _to),
      'magnitude', (
        select coalesce(sum(abs(amount)), 0)
        from (select sum(balance) as amount from accounts where book_id = _book_id group by account_type) as type),
      'vatReturnsCount', (select count(*) from vat_returns where book_id = _book_id))
    from sale);
end $$;
revoke execute on function forensic_figures from public, anon;

-- Gives the next invoice numbers to sales that came without one, such as those of a till that was offline. A number that a
-- customer has on paper stays.
create function backfill_invoice_numbers(_book_id uuid, _from date, _to date, _branch_id uuid default null) returns integer
language plpgsql volatile security definer set search_path = public as $$
declare
  _branch record;
  _last bigint;
  _count integer := 0;
begin
  perform internal.demand_book(_book_id);
  for _branch in
    select
      branches.id, code, array(
        select sales.id from sales
        where branch_id = branches.id and trading_date between _from and _to and invoice_number is null
          and order_status = 'completed' and payment_status = 'completed' and not is_historical and not sales.is_sandbox
        order by created_at, id
        for no key update) as sales
    from branches
    where book_id = _book_id and (_branch_id is null or id = _branch_id) and not is_sandbox
    order by id
  loop
    continue when _branch.sales = '{}';
    insert into internal.number_counters as counters (name, last_number)
    values ('invoice ' || _branch.id, cardinality(_branch.sales))
    on conflict (name) do update set last_number = counters.last_number + excluded.last_number
    returning last_number into _last;
    update sales set
      invoice_number = 'INV-' || _branch.code || '-' || internal.padded(_last - cardinality(_branch.sales) + place, 6)
    from unnest(_branch.sales) with ordinality as missing(id, place)
    where sales.id = missing.id;
    _count := _count + cardinality(_branch.sales);
  end loop;
  if _count > 0 then
    perform internal.log_finance_audit(
      'finance.backfill.run', _book_id, 'sales', null, jsonb_build_object('reference', 'Invoice numbers', 'posted', _count));
  end if;
  return _count;
end $$;
revoke execute on function backfill_invoice_numbers from public, anon;
