-- Carries a posted entry into the balances of its accounts, once: the lines do it when they are written, and
-- a caller who asks again changes nothing.
create function apply_journal_entry_balances(_journal_entry_id uuid) returns void
language plpgsql volatile security definer set search_path = public as $$
declare
  book uuid;
  debits numeric;
  credits numeric;
begin
  update journal_entries set balances_applied = true
  where id = _journal_entry_id
    and is_posted
    and not balances_applied
    and exists (select from journal_lines where journal_entry_id = _journal_entry_id)
  returning book_id into book;
  if not found then
    return;
  end if;

  select sum(debit), sum(credit) into debits, credits
  from journal_lines where journal_entry_id = _journal_entry_id;
  -- A cent may be left over where an amount was split by percentages.
  if abs(debits - credits) > 0.01 then
    raise exception 'Debits (R%) must equal credits (R%)', debits, credits using errcode = 'check_violation';
  end if;

  -- Two entries that touch the same accounts wait for each other here instead of locking each other out.
  perform from accounts
  where id in (select account_id from journal_lines where journal_entry_id = _journal_entry_id)
  order by id
  for no key update;
  if exists (
    select from journal_lines join accounts on accounts.id = account_id
    where journal_entry_id = _journal_entry_id and accounts.book_id <> book
  ) then
    raise exception 'A journal line names an account of another book' using errcode = 'check_violation';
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
revoke execute on function apply_journal_entry_balances(uuid) from public, anon;

-- Takes back what a source has posted. The source is free afterwards, for the same thing may be booked anew.
create function internal.reverse_journals(_source_module text, _source_id text, _person uuid) returns void
language plpgsql set search_path = public as $$
declare
  _entry journal_entries;
  _reversal uuid;
begin
  for _entry in
    select * from journal_entries
    where source_module = _source_module and source_id = _source_id and is_posted
    for update
  loop
    update journal_entries set source_id = _source_id || ':' || entry_number where id = _entry.id;
    insert into journal_entries (
      book_id, branch_id, entry_date, description, reference, source_module, source_type, source_id, created_by
    ) values (
      _entry.book_id, _entry.branch_id,
      case
        -- A period that was closed since stays as it is.
        when exists (
          select from fiscal_periods
          where book_id = _entry.book_id and is_closed and _entry.entry_date between start_date and end_date
        ) then internal.day_of(now())
        else _entry.entry_date
      end,
      concat_ws(': ', 'Reversal of ' || _entry.entry_number, _entry.description),
      _entry.reference, _source_module, _entry.source_type,
      _source_id || ':' || _entry.entry_number || ':reversal',
      _person
    ) returning id into _reversal;
    insert into journal_lines (journal_entry_id, account_id, debit, credit, description, tax_code, class_id, project_id)
    select _reversal, account_id, credit, debit, description, tax_code, class_id, project_id
    from journal_lines where journal_entry_id = _entry.id;
  end loop;
end $$;

-- The balances of a book from its posted lines alone. Postings wait until it is done, and those under way are
-- waited for, so none is lost or counted twice.
create function rebuild_account_balances(_book_id uuid) returns void
language plpgsql volatile security definer set search_path = public as $$
begin
  if not access.is_server() and not exists (
    select from accounting_books
    where id = _book_id and customer_id = any (access.tenants('manager', '{manage_finance}'))
  ) then
    raise exception 'permission denied for this book' using errcode = '42501';
  end if;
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

-- The chart of accounts that a new book starts with. Screens and postings rely on the codes 1010 to 1160, 1190,
-- 1300, 4100, 5300 and 6900, on the sub-types, and on the one VAT account among the assets for input tax. It runs
-- with the caller's rights: who may not keep the book may not fill it.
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
