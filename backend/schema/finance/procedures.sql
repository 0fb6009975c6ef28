-- Who keeps a book: whoever manages the finances of every store that sells into it.
create function internal.demand_book(_book_id uuid) returns void language plpgsql stable as $$
begin
  if not access.is_server() and (_book_id = any (access.books('manager', '{manage_finance}'))) is not true then
    raise exception 'permission denied: these books are kept by others' using errcode = '42501';
  end if;
end $$;

-- The books that the caller keeps, with the stores that sell into each.
create function kept_books(_customer_id uuid default null)
returns table (id uuid, customer_id uuid, name text, scope_type text, branch_id uuid, branch_name text, stores uuid[])
language sql stable security definer set search_path = public as $$
  select
    book.id, book.customer_id, book.name, scope_type, book.branch_id, branches.name,
    array(select id from branches where book_id = book.id)
  from accounting_books as book left join branches on branches.id = book.branch_id
  where book.is_active and book.id = any (access.books('manager', '{manage_finance}'))
    and (_customer_id is null or book.customer_id = _customer_id)
  order by book.name, book.id
$$;
revoke execute on function kept_books from public, anon;

-- Who did what to the books, for their audit trail.
create function internal.log_finance_audit(
  _action text, _book_id uuid, _table_name text, _record_id uuid, _metadata jsonb, _branch_id uuid default null
) returns void
language sql set search_path = public as $$
  insert into audit_logs (action_type, table_name, record_id, customer_id, branch_id, user_id, new_data)
  select
    _action, _table_name, _record_id, customer_id, _branch_id, access.author(),
    _metadata || jsonb_build_object('book_id', id)
  from accounting_books where id = _book_id
$$;

-- What has shut a day of a book, and for how long: a closed period for everything, a VAT return that was handed in for what
-- belongs into one. Both are held until the transaction ends, so none closes while lines post.
create function internal.shut_by(_book_id uuid, _day date, _is_taxed boolean, out what text, out last_day date)
language plpgsql set search_path = public as $$
declare
  _held record;
begin
  for _held in
    select name, end_date, is_closed from fiscal_periods
    where book_id = _book_id and _day between start_date and end_date
    order by id for share
  loop
    if _held.is_closed and (last_day is null or _held.end_date > last_day) then
      what := format('The fiscal period %s is closed', _held.name);
      last_day := _held.end_date;
    end if;
  end loop;
  if not _is_taxed then return; end if;
  for _held in
    select period_start, period_end, status from vat_returns
    where book_id = _book_id and _day between period_start and period_end
    order by id for share
  loop
    if _held.status = 'finalised' and (last_day is null or _held.period_end > last_day) then
      what := format('The VAT return of %s to %s is finalised', _held.period_start, _held.period_end);
      last_day := _held.period_end;
    end if;
  end loop;
end $$;

-- What comes late for a day that is shut is booked on the first open one after it.
create function internal.open_date(_book_id uuid, _day date, _is_taxed boolean) returns date
language plpgsql set search_path = public as $$
declare
  _last date;
begin
  loop
    select last_day into _last from internal.shut_by(_book_id, _day, _is_taxed);
    if _last is null then return _day; end if;
    _day := _last + 1;
  end loop;
end $$;

-- Carries an entry into the balances of its accounts, once.
create function internal.apply_journal_entry_balances(_journal_entry_id uuid) returns void
language plpgsql set search_path = public as $$
declare
  _entry journal_entries;
  _debits numeric;
  _credits numeric;
  _is_taxed boolean;
  _shut text;
begin
  update journal_entries set balances_applied = true
  where id = _journal_entry_id
    and is_posted
    and not balances_applied
    and exists (select from journal_lines where journal_entry_id = _journal_entry_id)
  returning * into _entry;
  if not found then return; end if;

  select sum(debit), sum(credit), bool_or(tax_code is not null) into _debits, _credits, _is_taxed
  from journal_lines where journal_entry_id = _journal_entry_id;
  if _debits <> _credits then
    raise exception 'Debits (R%) must equal credits (R%)', _debits, _credits using errcode = 'check_violation';
  end if;
  _shut := (internal.shut_by(_entry.book_id, _entry.entry_date, _is_taxed)).what;
  if _shut is not null then
    raise exception '%: nothing can be posted on %', _shut, _entry.entry_date using errcode = 'check_violation';
  end if;

  -- Two entries that touch the same accounts wait for each other here instead of locking each other out.
  perform from accounts
  where id in (select account_id from journal_lines where journal_entry_id = _journal_entry_id)
  order by id
  for no key update;
  if exists (
    select from journal_lines join accounts on accounts.id = account_id
    where journal_entry_id = _journal_entry_id and (accounts.book_id <> _entry.book_id or sub_type = 'header')
  ) then
    raise exception 'A journal line names a heading or an account of another book' using errcode = 'check_violation';
  end if;

  update accounts
  set balance = balance + case when account_type in ('asset', 'expense') then moved.debit else -moved.debit end
  from (
    select account_id, sum(debit - credit) as debit
    from journal_lines where journal_entry_id = _journal_entry_id
    group by account_id
  ) as moved
  where accounts.id = moved.account_id;
end $$;

-- Writes a journal whole, or not at all, on the first open day from its own on. The entry has the columns of
-- `journal_entries`; each line names its account by `account` (the code) or `account_id`, and its `amount` is a debit above
-- zero and a credit below. Nothing is written where all lines are nought. Returns null for an id or a source that has
-- posted already.
create function internal.write_journal(_book_id uuid, _entry jsonb, _lines jsonb) returns uuid
language plpgsql set search_path = public as $$
declare
  _new constant journal_entries := jsonb_populate_record(null::journal_entries, _entry);
  _id uuid;
  _missing text;
  _is_taxed boolean;
begin
  select
    jsonb_agg(line || jsonb_build_object('account_id', account_id, 'amount', amount) order by place),
    string_agg(distinct line ->> 'account', ', ') filter (where account_id is null),
    bool_or(line ->> 'tax_code' is not null)
  into _lines, _missing, _is_taxed
  from (
    select
      line, place, round((line ->> 'amount')::numeric, 2) as amount,
      coalesce(
        (line ->> 'account_id')::uuid,
        (select id from accounts where book_id = _book_id and account_code = line ->> 'account'),
        -- Some books number their bank otherwise.
        (select id from accounts where line ->> 'account' = '1100' and book_id = _book_id and sub_type = 'bank'
         order by account_code limit 1)) as account_id
    from jsonb_array_elements(_lines) with ordinality as given(line, place)
  ) as found
  where amount <> 0;
  if _missing is not null then
    raise exception 'The book has no account %', _missing using errcode = 'check_violation';
  end if;
  if _lines is null then return null; end if;

  insert into journal_entries (
    id, book_id, branch_id, entry_date, description, reference, source_module, source_type, source_id, created_by
  ) values (
    coalesce(_new.id, gen_random_uuid()), _book_id, _new.branch_id,
    internal.open_date(_book_id, coalesce(_new.entry_date, internal.day_of(now())), _is_taxed),
    _new.description, _new.reference, _new.source_module, _new.source_type, _new.source_id, _new.created_by
  )
  on conflict do nothing
  returning id into _id;
  if _id is null then return null; end if;
  insert into journal_lines (journal_entry_id, account_id, debit, credit, description, tax_code, class_id, project_id)
  select
    _id, account_id, greatest(amount, 0), greatest(-amount, 0), description, tax_code, class_id, project_id
  from jsonb_to_recordset(_lines) as line(
    account_id uuid, amount numeric, description text, tax_code text, class_id uuid, project_id uuid);
  if _new.source_module in ('cash_banking', 'drawer_payout', 'sales', 'petty_cash', 'expense', 'disposal') then
    perform internal.take_over_bank_line(_id);
  end if;
  return _id;
end $$;

-- A journal by hand, in the name of whoever keeps the book. The page makes its id: asked again, the entry stands. A person
-- is told where its day is shut.
create function post_journal(_book_id uuid, _entry jsonb, _lines jsonb) returns uuid
language plpgsql volatile security definer set search_path = public as $$
declare
  _new journal_entries;
  _shut text;
  _id uuid;
begin
  perform internal.demand_book(_book_id);
  _new := jsonb_populate_record(null::journal_entries, _entry);
  select id into _id from journal_entries where id = _new.id and book_id = _book_id;
  if found then return _id; end if;
  if _new.branch_id is not null and not exists (
    select from branches join accounting_books as book using (customer_id)
    where branches.id = _new.branch_id and book.id = _book_id
  ) or exists (
    select from jsonb_to_recordset(_lines) as line(tax_code text, class_id uuid, project_id uuid)
    where tax_code is not null and not exists (select from tax_codes where book_id = _book_id and code = tax_code)
      or class_id is not null and not exists (select from finance_classes where book_id = _book_id and id = class_id)
      or project_id is not null and not exists (select from finance_projects where book_id = _book_id and id = project_id)
  ) then
    raise exception 'The entry names a store, tax code, class or project that this book doesn''t have'
      using errcode = 'check_violation';
  end if;
  _shut := (internal.shut_by(
    _book_id, coalesce(_new.entry_date, internal.day_of(now())),
    exists (select from jsonb_array_elements(_lines) as line where line ->> 'tax_code' is not null))).what;
  if _shut is not null then
    raise exception '%: nothing can be posted on %', _shut, _new.entry_date using errcode = 'check_violation';
  end if;
  _id := internal.write_journal(
    _book_id,
    jsonb_build_object(
      'id', _new.id, 'branch_id', _new.branch_id, 'entry_date', _new.entry_date, 'description', _new.description,
      'reference', _new.reference, 'source_module', 'manual', 'created_by', access.author()),
    _lines);
  if _id is null then
    -- Sent twice at once, or without an amount.
    select id into _id from journal_entries where id = _new.id and book_id = _book_id;
    if not found then raise exception 'An entry needs amounts' using errcode = 'check_violation'; end if;
    return _id;
  end if;
  perform internal.log_finance_audit(
    'finance.journal.manual', _book_id, 'journal_entries', _id,
    jsonb_build_object('reference', _new.reference, 'description', _new.description), _new.branch_id);
  return _id;
end $$;
revoke execute on function post_journal(uuid, jsonb, jsonb) from public, anon;

-- What these lines of bank statements stood for is open again.
create function internal.release_bank_lines(_bank_transactions uuid[]) returns void
language sql set search_path = public as $$
  update bank_transactions set is_reconciled = false, matched_journal_entry_id = null where id = any (_bank_transactions);
  update journal_lines set bank_transaction_id = null where bank_transaction_id = any (_bank_transactions);
$$;

-- Takes an entry back by another one, once. Its source is free afterwards, for the same thing may be booked anew.
create function internal.reverse_entry(_entry journal_entries, _person uuid, _reason text default null) returns uuid
language plpgsql set search_path = public as $$
declare
  _reversal uuid;
begin
  if _entry.source_id is not null then
    update journal_entries set source_id = _entry.source_id || ':' || entry_number where id = _entry.id;
  end if;
  insert into journal_entries (
    book_id, branch_id, entry_date, description, reference, source_module, source_type, source_id, reverses_id, created_by
  ) values (
    _entry.book_id, _entry.branch_id,
    internal.open_date(_entry.book_id, _entry.entry_date, exists (
      select from journal_lines where journal_entry_id = _entry.id and tax_code is not null)),
    concat_ws(': ', 'Reversal of ' || _entry.entry_number, _entry.description, _reason),
    _entry.reference, _entry.source_module, _entry.source_type,
    _entry.source_id || ':' || _entry.entry_number || ':reversal', _entry.id, _person
  ) returning id into _reversal;
  perform internal.release_bank_lines(array(
    select bank_transaction_id from journal_lines
    where journal_entry_id = _entry.id and bank_transaction_id is not null));
  insert into journal_lines (journal_entry_id, account_id, debit, credit, description, tax_code, class_id, project_id)
  select _reversal, account_id, credit, debit, description, tax_code, class_id, project_id
  from journal_lines where journal_entry_id = _entry.id;
  return _reversal;
end $$;

create function internal.reverse_journals(_source_module text, _source_id text, _person uuid) returns void
language plpgsql set search_path = public as $$
declare
  _entry journal_entries;
begin
  for _entry in
    select * from journal_entries
    where source_module = _source_module and source_id = _source_id and is_posted
    for update
  loop
    perform internal.reverse_entry(_entry, _person);
  end loop;
end $$;

-- The same by hand, with a reason. What a sale, a document or a day end has posted is corrected there, and its entry follows.
-- A supplier's invoice or payment is no more than was captured of it: it goes with its entry, its deliveries wait for an invoice
-- again, and what he was paid covers his others.
create function reverse_journal(_entry_id uuid, _reason text) returns uuid
language plpgsql volatile security definer set search_path = public as $$
declare
  _entry journal_entries;
  _reversal uuid;
begin
  select * into _entry from journal_entries where id = _entry_id for update;
  perform internal.demand_book(_entry.book_id);
  select id into _reversal from journal_entries where reverses_id = _entry_id;
  if found then return _reversal; end if;
  if _entry.reverses_id is not null then
    raise exception 'This entry is a reversal itself: post what is right' using errcode = 'check_violation';
  elsif coalesce(_entry.source_module, 'manual') not in ('manual', 'merchant_settlement', 'recurring')
    and coalesce(_entry.source_type, '') not in ('purchase_invoice', 'creditor_payment')
    or exists (
      select from drawer_payouts
      where id = case _entry.source_type when 'creditor_payment' then _entry.source_id::uuid end) then
    raise exception 'This entry follows from what it was posted for: correct it there' using errcode = 'check_violation';
  elsif coalesce(trim(_reason), '') = '' then
    raise exception 'Say why the entry is reversed' using errcode = 'check_violation';
  end if;
  _reversal := internal.reverse_entry(_entry, access.author(), trim(_reason));
  if _entry.source_type = 'purchase_invoice' then
    delete from purchase_invoices where id = _entry.source_id::uuid;
  elsif _entry.source_type = 'creditor_payment' then
    delete from creditor_payments where id = _entry.source_id::uuid;
  end if;
  perform internal.log_finance_audit(
    'finance.journal.reversed', _entry.book_id, 'journal_entries', _reversal,
    jsonb_build_object('reference', _entry.entry_number, 'reason', trim(_reason)), _entry.branch_id);
  return _reversal;
end $$;
revoke execute on function reverse_journal(uuid, text) from public, anon;

-- The balances of a book from its posted lines alone. Postings wait until it is done, and those under way are
-- waited for, so none is lost or counted twice.
create function rebuild_account_balances(_book_id uuid) returns void
language plpgsql volatile security definer set search_path = public as $$
begin
  perform internal.demand_book(_book_id);
  perform from accounts where book_id = _book_id order by id for no key update;
  update accounts
  set balance = coalesce((
    select sum(case when account_type in ('asset', 'expense') then debit - credit else credit - debit end)
    from journal_lines
    join journal_entries on journal_entries.id = journal_entry_id
    where account_id = accounts.id and balances_applied
  ), 0)
  where book_id = _book_id;
end $$;
revoke execute on function rebuild_account_balances(uuid) from public, anon;

-- One account between two days: what it held before, and its lines with the balance after each, the newest first. Above zero
-- is the account's own side. Only posted entries count. Revenue and expenses begin anew with each financial year.
create function account_statement(
  _account_id uuid, _from date default '-infinity', _to date default 'infinity', _branch_id uuid default null,
  _skip integer default 0, _take integer default 100
) returns jsonb
language plpgsql stable security definer set search_path = public as $$
declare
  _account accounts;
  _sign integer;
  _opened date := '-infinity';
begin
  select * into _account from accounts where id = _account_id;
  perform internal.demand_book(_account.book_id);
  _sign := case when _account.account_type in ('asset', 'expense') then 1 else -1 end;
  if _account.account_type in ('revenue', 'expense') and isfinite(_from) then
    _opened := internal.year_start(_account.book_id, _from);
  end if;
  return (
    with line as materialized (
      select
        entry_date, entry.id as entry_id, entry_number, line.id, debit, credit, entry.branch_id,
        coalesce(line.description, entry.description) as description, entry.reference, source_module
      from journal_lines as line join journal_entries as entry on entry.id = journal_entry_id
      where account_id = _account_id and balances_applied and entry_date <= _to
        and (_branch_id is null or entry.branch_id = _branch_id)
    ), opening as (
      select coalesce(sum(debit - credit), 0) * _sign as amount from line where entry_date < _from and entry_date >= _opened
    ), within as (
      select
        line.*, amount + _sign * sum(debit - credit) over (order by entry_date, entry_number, line.id) as balance,
        row_number() over (order by entry_date desc, entry_number desc, line.id desc) as place
      from line, opening where entry_date >= _from
    )
    select jsonb_build_object(
      'account', to_jsonb(_account), 'opening', (select amount from opening),
      'debit', coalesce(sum(debit), 0), 'credit', coalesce(sum(credit), 0), 'count', count(*),
      'closing', (select amount from opening) + _sign * coalesce(sum(debit - credit), 0),
      'lines', coalesce(
        jsonb_agg(to_jsonb(within) - 'place' || jsonb_build_object('branch', (select name from branches where id = branch_id))
          order by place) filter (where place > _skip and place <= _skip + _take), '[]'))
    from within);
end $$;
revoke execute on function account_statement from public, anon;

-- Accounts that postings find by their codes.
create function internal.relies_on_account(_code text) returns boolean language sql immutable as $$
  select _code = any ('{1010,1020,1100,1110,1120,1130,1140,1150,1160,1180,1190,1300,1310,1400,2100,2200,2300,2310,2320,2330,2400,3100,3200,4100,4200,5100,5110,5300,6100,6800,6900}')
$$;

create function internal.account_of_box(_box petty_cash_accounts) returns jsonb language sql stable as $$
  select case
    when _box.linked_gl_account_id is null then jsonb_build_object('account', '1020')
    else jsonb_build_object('account_id', _box.linked_gl_account_id)
  end
$$;

-- The chart of accounts that a new book starts with. Screens and postings rely on the codes of `internal.relies_on_account`,
-- on the sub-types, and on the one VAT account among the assets for input tax. It runs with the caller's rights: who may not
-- keep the book may not fill it.
create function seed_default_coa(_book_id uuid) returns void
language plpgsql volatile set search_path = public as $$
begin
  insert into tax_codes (book_id, code, rate)
  values
    (_book_id, 'STD', 15), (_book_id, 'ZER', 0), (_book_id, 'EXM', 0), (_book_id, 'INP', 15), (_book_id, 'CAP', 15)
  on conflict do nothing;

  if exists (select from accounts where book_id = _book_id) then
    return;
  end if;

  insert into accounts (book_id, account_code, name, account_type, sub_type)
  values
    (_book_id, '1000', 'Cash and bank', 'asset', 'header'),
    (_book_id, '1105', 'Payments to be settled', 'asset', 'header'),
    (_book_id, '1170', 'Fixed assets', 'asset', 'header'),
    (_book_id, '1200', 'Receivables and stock', 'asset', 'header'),
    (_book_id, '2000', 'Liabilities', 'liability', 'header'),
    (_book_id, '3000', 'Equity', 'equity', 'header'),
    (_book_id, '4000', 'Revenue', 'revenue', 'header'),
    (_book_id, '5000', 'Cost of sales', 'expense', 'header'),
    (_book_id, '5200', 'Operating expenses', 'expense', 'header');

  insert into accounts (book_id, parent_id, account_code, name, account_type, sub_type, is_vat_account)
  select _book_id, header.id, child.code, child.name, header.account_type, child.sub_type, child.sub_type = 'vat'
  from (values
    ('1000', '1010', 'Cash', 'cash'),
    ('1000', '1020', 'Petty cash', 'cash'),
    ('1000', '1100', 'Bank', 'bank'),
    ('1105', '1110', 'Card clearing', 'receivable'),
    ('1105', '1120', 'Yoco clearing', 'receivable'),
    ('1105', '1130', 'Zapper clearing', 'receivable'),
    ('1105', '1140', 'SnapScan clearing', 'receivable'),
    ('1105', '1150', 'EFT and other clearing', 'receivable'),
    ('1105', '1160', 'Voucher and loyalty clearing', 'receivable'),
    ('1170', '1180', 'Equipment, furniture and vehicles', 'fixed_asset'),
    ('1170', '1190', 'Accumulated depreciation', 'fixed_asset'),
    ('1200', '1300', 'Accounts receivable', 'receivable'),
    ('1200', '1310', 'Stock on hand', 'inventory'),
    ('1200', '1320', 'Prepaid expenses', 'prepaid'),
    ('1200', '1400', 'VAT input', 'vat'),
    ('2000', '2100', 'Accounts payable', 'payable'),
    ('2000', '2200', 'VAT output', 'vat'),
    ('2000', '2300', 'PAYE, UIF and SDL', 'tax'),
    ('2000', '2310', 'Salaries payable', 'accrual'),
    ('2000', '2320', 'Wallets of members', 'accrual'),
    ('2000', '2330', 'Tips payable', 'accrual'),
    ('2000', '2400', 'Accrued expenses', 'accrual'),
    ('2000', '2500', 'Loans', 'loan'),
    ('3000', '3100', 'Capital', 'capital'),
    ('3000', '3200', 'Retained income', 'retained'),
    ('3000', '3300', 'Drawings', 'drawings'),
    ('4000', '4100', 'Sales', 'sales'),
    ('4000', '4200', 'Other income', 'sales'),
    ('5000', '5100', 'Cost of sales', 'cos'),
    ('5000', '5110', 'Wastage and stock losses', 'cos'),
    ('5200', '5300', 'Merchant fees', 'opex'),
    ('5200', '6100', 'Salaries and wages', 'opex'),
    ('5200', '6200', 'Rent', 'opex'),
    ('5200', '6300', 'Electricity and water', 'opex'),
    ('5200', '6400', 'Telephone and internet', 'opex'),
    ('5200', '6500', 'Repairs and maintenance', 'opex'),
    ('5200', '6600', 'Marketing', 'opex'),
    ('5200', '6700', 'Insurance', 'opex'),
    ('5200', '6800', 'General expenses', 'opex'),
    ('5200', '6900', 'Cash over/short and depreciation', 'opex')
  ) as child (parent, code, name, sub_type)
  join accounts as header on header.book_id = _book_id and header.account_code = child.parent;
end $$;

-- The book of what belongs to the company and none of its stores.
create function internal.company_book(_customer_id uuid) returns uuid language sql stable set search_path = public as $$
  select id from accounting_books where customer_id = _customer_id order by created_at, id limit 1
$$;

-- What the books still lack, and why. The next attempt that succeeds takes the note away. `_state` is the code of the error
-- that was caught: two requests that locked each other out are no fault of the books, and the one that lost is made again.
create function internal.note_unposted(_source_module text, _source_id text, _state text, _reason text) returns void
language plpgsql set search_path = public as $$
begin
  if _state like '40%' then raise exception '%', _reason using errcode = _state; end if;
  insert into internal.unposted_sources (source_module, source_id, reason) values (_source_module, _source_id, _reason)
  on conflict (source_module, source_id) do update set reason = excluded.reason, noted_at = now();
end $$;

create function internal.tax_code_of(_vat_type text) returns text language sql immutable as $$
  select case
    when lower(_vat_type) ~ 'zero' then 'ZER'
    when lower(trim(_vat_type)) ~ 'exempt|^none$|^no_vat$' then 'EXM'
    else 'STD'
  end
$$;

-- What a sale means for the books, debits above zero: [{account, tax_code, amount}], one line for each account and code.
create function internal.journal_of_sale(_sale sales) returns jsonb
language plpgsql stable set search_path = public as $$
declare
  _paid constant jsonb := (
    select jsonb_agg(jsonb_build_object('account', internal.account_of_tender(payment_method), 'amount', amount))
    from pos_payments where sale_id = _sale.id);
  _cash numeric;
  _lines jsonb;
begin
  if _sale.payment_status = 'voided' and _sale.offline_sync_status = 'discarded' then
    -- The goods are no sale, but what was paid for them lies in the drawer.
    select sum((part ->> 'amount')::numeric) into _cash from jsonb_array_elements(_paid) as part
    where part ->> 'account' = '1010';
    _lines := jsonb_build_array(
      jsonb_build_object('account', '1010', 'amount', _cash), jsonb_build_object('account', '6900', 'amount', -_cash));
  elsif _sale.payment_status = 'completed' then
    _lines := coalesce(_paid, jsonb_build_array(jsonb_build_object(
      'account', internal.account_of_tender(_sale.payment_method), 'amount', _sale.total_amount)));
    select
      _lines || jsonb_build_object('account', '2330', 'amount', -coalesce(sum(amount), 0))
      || coalesce(jsonb_agg(jsonb_build_object('account', internal.account_of_tender(method), 'amount', amount)), '[]')
    into _lines
    from internal.owed_tips(_sale);

    select
      _lines || coalesce(
        jsonb_agg(jsonb_build_object('account', '4100', 'tax_code', vat_code, 'amount', -net_amount)), '[]')
      -- A sale that is known by its total alone has no lines.
      || jsonb_build_object(
        'account', '4100', 'tax_code', case when _sale.tax_amount <> 0 then 'STD' end,
        'amount', coalesce(sum(net_amount), 0) + _sale.tax_amount - _sale.total_amount)
    into _lines
    from sale_items where sale_id = _sale.id and net_amount is not null;
    _lines := _lines || jsonb_build_array(
      jsonb_build_object('account', '2200', 'tax_code', 'STD', 'amount', -_sale.tax_amount),
      -- Payments that don't come to the total are kept as the till made them.
      jsonb_build_object('account', '1150', 'amount', _sale.total_amount - coalesce(
        (select sum((part ->> 'amount')::numeric) from jsonb_array_elements(_paid) as part), _sale.total_amount)));
  end if;
  return internal.merged_lines(coalesce(_lines, '[]') || internal.cost_of_sale(_sale.id));
end $$;

create function internal.merged_lines(_lines jsonb) returns jsonb
language sql immutable set search_path = public as $$
  select coalesce(jsonb_agg(
    jsonb_build_object('account', account, 'tax_code', tax_code, 'amount', amount) order by account, tax_code), '[]')
  from (
    select line ->> 'account' as account, line ->> 'tax_code' as tax_code, sum((line ->> 'amount')::numeric(14, 2)) as amount
    from jsonb_array_elements(_lines) as line
    group by 1, 2
  ) as merged
  where amount <> 0
$$;

-- Makes the books say what a sale is now: posts it, and what was posted for it before is reversed where it differs. So it
-- may be asked for at any time. Returns the entry in force, if any.
create function internal.post_sale(_sale_id uuid) returns uuid
language plpgsql set search_path = public as $$
declare
  _sale sales;
  _book_id uuid;
  _entry_id uuid;
  _posted_in uuid;
  _lines jsonb;
  _posted jsonb;
  _is_banked boolean;
  _moved numeric;
begin
  select * into _sale from sales where id = _sale_id;
  if _sale.order_status = 'completed' and not _sale.is_historical then perform internal.note_line_figures(_sale); end if;
  select book_id into _book_id from branches where id = _sale.branch_id;
  if _book_id is null or _sale.is_sandbox or _sale.is_historical or _sale.order_status <> 'completed'
    or exists (select from late_sales_reconciliation_queue where sale_id = _sale_id and status = 'awaiting_review') then
    return null;
  end if;
  _lines := internal.journal_of_sale(_sale);
  -- A branch may have sold into other books then.
  select id, book_id into _entry_id, _posted_in from journal_entries
  where source_id = _sale_id::text and source_module = 'pos_sale' and is_posted;
  if found then
    _book_id := _posted_in;
    select internal.merged_lines(jsonb_agg(
      jsonb_build_object('account', account_code, 'tax_code', tax_code, 'amount', debit - credit)))
    into _posted
    from journal_lines join accounts on accounts.id = account_id
    where journal_entry_id = _entry_id;
    if _posted = _lines then return _entry_id; end if;
    -- A drawer that was banked has given account 1010 what the sale had brought it. What changes since is a difference of
    -- that count, or of the drawer from which cash was given back. A day end that is under way is waited for.
    select day_end_id is not null into _is_banked from terminal_shift_closures
    where cash_session_id = _sale.cash_session_id for no key update;
    select coalesce(sum(amount), 0) into _moved
    from (
      select (line ->> 'amount')::numeric as amount, line ->> 'account' as account from jsonb_array_elements(_posted) as line
      union all
      select -(line ->> 'amount')::numeric, line ->> 'account' from jsonb_array_elements(_lines) as line
    ) as cash
    where account = '1010';
    if _is_banked then
      _lines := internal.merged_lines(_lines || jsonb_build_array(
        jsonb_build_object('account', '1010', 'amount', _moved), jsonb_build_object('account', '6900', 'amount', -_moved)));
      if _posted = _lines then return _entry_id; end if;
    end if;
    perform internal.reverse_journals('pos_sale', _sale_id::text, _sale.user_id);
  end if;
  _entry_id := internal.write_journal(
    _book_id,
    jsonb_build_object(
      'branch_id', _sale.branch_id, 'entry_date', _sale.trading_date,
      'description', 'Sale ' || coalesce(_sale.order_number, _sale.id::text), 'reference', _sale.order_number,
      'source_module', 'pos_sale', 'source_type', 'sale', 'source_id', _sale.id, 'created_by', _sale.user_id),
    _lines);
  delete from internal.unposted_sources where source_module = 'pos_sale' and source_id = _sale_id::text;
  return _entry_id;
end $$;

-- The ledger refuses no sale and no day end. What it can't take is noted, and the balance audit names it.
create function internal.try_to_post_sale(_sale_id uuid) returns void
language plpgsql set search_path = public as $$
begin
  perform internal.post_sale(_sale_id);
exception
  when others then
    perform internal.note_unposted('pos_sale', _sale_id::text, sqlstate, sqlerrm);
    -- What its lines have brought was undone with the entry, and reports show the sale all the same.
    begin
      perform internal.note_line_figures(sales) from sales
      where id = _sale_id and order_status = 'completed' and not is_historical;
    exception
      when transaction_rollback then raise;
      -- The reason is the one that was noted.
      when others then return;
    end;
end $$;

-- For the balance audit. Asked again it changes nothing.
create function post_sale_to_gl(_sale_id uuid) returns uuid
language plpgsql volatile security definer set search_path = public as $$
begin
  if not access.serves((select branch_id from sales where id = _sale_id), 'manager') then
    raise exception 'permission denied for the sales of this branch' using errcode = '42501';
  end if;
  return internal.post_sale(_sale_id);
end $$;
revoke execute on function post_sale_to_gl(uuid) from public, anon;
