-- Money is booked once, whoever hears of it first: what a line of a bank statement says may stand in the books already, for a
-- day end, a settlement or a payment has posted it. So a line is matched with what stands there, or else it is posted.

create function internal.demand_bank(_bank_account_id uuid) returns void language plpgsql stable set search_path = public as $$
begin
  perform internal.demand_book((select book_id from bank_accounts where id = _bank_account_id));
end $$;

-- Holds a line, so that two people reconcile it once.
create function internal.hold_bank_line(_bank_transaction_id uuid) returns bank_transactions
language plpgsql set search_path = public as $$
declare
  _line bank_transactions;
begin
  perform internal.demand_bank((select bank_account_id from bank_transactions where id = _bank_transaction_id));
  select * into _line from bank_transactions where id = _bank_transaction_id for update;
  return _line;
end $$;

-- What an account of the ledger holds that no bank line has been matched with. A reversed entry and its reversal say nothing.
create function internal.unmatched_lines(_account_id uuid, _from date, _to date)
returns table (id uuid, entry_id uuid, entry_number text, entry_date date, branch_id uuid, description text, amount numeric)
language sql stable as $$
  select
    line.id, entry.id, entry.entry_number, entry.entry_date, entry.branch_id, entry.description, line.debit - line.credit
  from journal_lines as line join journal_entries as entry on entry.id = line.journal_entry_id
  where line.account_id = _account_id and line.bank_transaction_id is null
    and entry.balances_applied and entry.entry_date between _from and _to and entry.reverses_id is null
    and not exists (select from journal_entries as reversal where reversal.reverses_id = entry.id)
$$;

-- Deposits reach the bank days later, and an office may book a payment days after the bank has made it. One deposit holds a
-- few day ends: longer runs would come to any amount by chance.
create function internal.entries_behind(_line bank_transactions, _account_id uuid) returns table (line_ids uuid[])
language sql stable set search_path = public as $$
  with unmatched as materialized (
    select * from internal.unmatched_lines(_account_id, _line.transaction_date - 45, _line.transaction_date + 15)
    where sign(amount) = sign(_line.amount)
  ), placed as (
    select part.*, row_number() over way as place, sum(amount) over way as total
    from (
      select *, 'all' as scope from unmatched
      union all
      select *, coalesce(branch_id::text, 'office') from unmatched
    ) as part
    window way as (partition by scope order by entry_date, entry_number, id rows between unbounded preceding and current row)
  ), runs as (
    select
      last.place - first.place as length, last.entry_date,
      array(
        select id from placed as each
        where each.scope = first.scope and each.place between first.place and last.place order by each.place) as ids
    from placed as first join placed as last using (scope)
    where last.place between first.place and first.place + 13
      and last.total = first.total - first.amount + _line.amount
  )
  select ids from (select distinct on (ids) * from runs order by ids) as run
  order by length, abs(entry_date - _line.transaction_date), ids
$$;

-- The accounts on which takings wait until a processor pays them out, or until somebody takes them to the bank, store by store.
-- A payment settles the oldest days first, less the processor's fee.
create function internal.clearing_behind(_line bank_transactions, _book_id uuid)
returns table (account_id uuid, branch_id uuid, open numeric, gross numeric)
language sql stable set search_path = public as $$
  with days as (
    select
      accounts.id as account_id, account_code, entry.branch_id, entry_date, sum(debit) as debit, sum(credit) as credit
    from accounts
    join journal_lines as line on line.account_id = accounts.id
    join journal_entries as entry on entry.id = line.journal_entry_id
    where accounts.book_id = _book_id and account_code in ('1010', '1110', '1120', '1130', '1140', '1150', '1160')
      and balances_applied and entry_date <= _line.transaction_date
    group by accounts.id, entry.branch_id, entry_date
  ), running as (
    select
      days.*, sum(debit) over (store order by entry_date) - sum(credit) over store as open_then,
      sum(debit - credit) over store as open
    from days
    window store as (partition by account_id, branch_id)
  )
  select
    account_id, branch_id, max(open),
    -- A processor takes a few per cent: what differs by more belongs to other payments.
    coalesce(min(open_then) filter (
      where account_code <> '1010' and open_then between _line.amount and round(_line.amount / 0.9, 2)), _line.amount)
  from running
  group by account_id, account_code, branch_id
  having max(open) >= _line.amount
  order by account_code = '1010', account_code, max(open) desc
$$;

-- The pay that a store or head office still owes its staff. A payment that comes to a whole pay run stands first.
create function internal.wages_behind(_line bank_transactions, _book_id uuid)
returns table (account_id uuid, branch_id uuid, open numeric, gross numeric)
language sql stable set search_path = public as $$
  select accounts.id, entry.branch_id, sum(credit - debit), _line.amount
  from accounts
  join journal_lines as line on line.account_id = accounts.id
  join journal_entries as entry on entry.id = line.journal_entry_id
  where accounts.book_id = _book_id and account_code = '2310' and balances_applied
  group by accounts.id, entry.branch_id
  having sum(credit - debit) >= -_line.amount
  order by bool_or(source_module = 'payroll' and credit = -_line.amount) desc, sum(credit - debit)
  limit 8
$$;

-- What a bank line may stand for: `entries` that are posted already, in runs that come to its amount, and only without any the
-- `clearing` accounts. `unmatched` is what else could be chosen from.
create function bank_line_matches(_bank_transaction_id uuid) returns jsonb
language plpgsql stable security definer set search_path = public as $$
declare
  _line bank_transactions;
  _bank bank_accounts;
  _entries jsonb;
begin
  select * into _line from bank_transactions where id = _bank_transaction_id;
  perform internal.demand_bank(_line.bank_account_id);
  select * into _bank from bank_accounts where id = _line.bank_account_id;
  select jsonb_agg(to_jsonb(line_ids)) into _entries
  from (select line_ids from internal.entries_behind(_line, _bank.linked_gl_account_id) limit 5) as behind;
  return jsonb_build_object(
    'entries', coalesce(_entries, '[]'),
    'unmatched', (
      select coalesce(jsonb_agg(to_jsonb(near) || jsonb_build_object('branch', (select name from branches where id = branch_id))
        order by is_offered desc, distance, entry_number), '[]')
      from (
        select unmatched.*, abs(entry_date - _line.transaction_date) as distance,
          jsonb_path_exists(_entries, '$[*][*] ? (@ == $id)', jsonb_build_object('id', unmatched.id)) is true as is_offered
        from internal.unmatched_lines(
          _bank.linked_gl_account_id, _line.transaction_date - 45, _line.transaction_date + 15) as unmatched
        order by is_offered desc, distance, id
        limit 100
      ) as near),
    'clearing', case
      when _entries is null and _line.amount > 0 then (
        select coalesce(jsonb_agg(to_jsonb(waiting)), '[]')
        from (select * from internal.clearing_behind(_line, _bank.book_id) limit 8) as waiting)
      when _entries is null and _line.amount < 0 then (
        select coalesce(jsonb_agg(to_jsonb(waiting)), '[]') from internal.wages_behind(_line, _bank.book_id) as waiting)
      else '[]'
    end);
end $$;
revoke execute on function bank_line_matches from public, anon;

-- These lines of the ledger are what the bank says. Asked again, the match stands.
create function match_bank_line(_bank_transaction_id uuid, _journal_lines uuid[]) returns void
language plpgsql volatile security definer set search_path = public as $$
declare
  _line constant bank_transactions := internal.hold_bank_line(_bank_transaction_id);
  _account_id uuid;
  _sum numeric;
  _count integer;
  _entry_id uuid;
begin
  if _line.is_reconciled then
    if array(select id from journal_lines where bank_transaction_id = _line.id order by id)
      = array(select distinct unnest(_journal_lines) order by 1) then return; end if;
    raise exception 'This line has been reconciled by somebody else' using errcode = 'TL004';
  end if;
  select linked_gl_account_id into _account_id from bank_accounts where id = _line.bank_account_id;
  -- Nobody reverses them meanwhile, or matches them with another line.
  perform from journal_entries where id in (select journal_entry_id from journal_lines where id = any (_journal_lines))
  order by id for update;
  select coalesce(sum(amount), 0), count(*), (array_agg(entry_id order by entry_date, entry_number))[1]
  into _sum, _count, _entry_id
  from internal.unmatched_lines(_account_id, '-infinity', 'infinity') where id = any (_journal_lines);
  if _count <> (select count(distinct id) from unnest(_journal_lines) as id) then
    raise exception 'One of these entries has been matched or reversed meanwhile' using errcode = 'TL004';
  elsif _sum <> _line.amount then
    raise exception 'These entries come to R%, the bank''s line to R%', _sum, _line.amount using errcode = 'check_violation';
  end if;
  update journal_lines set bank_transaction_id = _line.id where id = any (_journal_lines);
  update bank_transactions set is_reconciled = true, matched_journal_entry_id = _entry_id where id = _line.id;
end $$;
revoke execute on function match_bank_line from public, anon;

-- Books a bank line that nothing in the books stands for. Above the amount, the account gives what the processor kept as his
-- fee. Whoever insists has seen the entries of the same amount and knows that they are others.
create function post_bank_line(
  _bank_transaction_id uuid, _account_id uuid, _branch_id uuid default null, _fee numeric default 0,
  _insist boolean default false
) returns jsonb
language plpgsql volatile security definer set search_path = public as $$
declare
  _line constant bank_transactions := internal.hold_bank_line(_bank_transaction_id);
  _bank bank_accounts;
  _against accounts;
  _entry journal_entries;
  _entry_id uuid;
begin
  select * into _bank from bank_accounts where id = _line.bank_account_id;
  if _line.is_reconciled then
    select entry.* into _entry from journal_entries as entry
    where source_module = 'bank' and source_id = _line.id::text and is_posted
      and exists (select from journal_lines where journal_entry_id = entry.id and account_id = _account_id);
    if found then return jsonb_build_object('entry_id', _entry.id, 'entry_date', _entry.entry_date); end if;
    raise exception 'This line has been reconciled by somebody else' using errcode = 'TL004';
  end if;
  if _bank.linked_gl_account_id is null then
    raise exception 'This bank account has no linked GL account.' using errcode = 'check_violation';
  end if;
  select * into _against from accounts where id = _account_id and book_id = _bank.book_id;
  if not found or _against.id = _bank.linked_gl_account_id then
    raise exception 'Choose another account of this book' using errcode = 'check_violation';
  elsif _line.amount = 0 then
    raise exception 'This line moved no money' using errcode = 'check_violation';
  elsif _fee is null or _fee < 0
    or _fee > 0 and (_line.amount < 0 or _against.account_code not in ('1110', '1120', '1130', '1140', '1150', '1160')) then
    raise exception 'A fee is what a processor kept of takings that they paid out' using errcode = 'check_violation';
  elsif _branch_id is not null and not exists (select from branches where id = _branch_id and book_id = _bank.book_id) then
    raise exception 'This store doesn''t sell into this book' using errcode = 'check_violation';
  end if;

  _entry_id := internal.write_journal(
    _bank.book_id,
    jsonb_build_object(
      'branch_id', _branch_id, 'entry_date', _line.transaction_date, 'description', 'Bank: ' || _line.description,
      'reference', coalesce(_line.reference, 'BANK-' || left(_line.id::text, 8)), 'source_module', 'bank',
      'source_type', 'bank_line', 'source_id', _line.id, 'created_by', access.author()),
    jsonb_build_array(
      jsonb_build_object(
        'account_id', _bank.linked_gl_account_id, 'amount', _line.amount, 'description', _line.description),
      jsonb_build_object('account_id', _account_id, 'amount', -_line.amount - _fee, 'description', _line.description),
      jsonb_build_object('account', '5300', 'amount', _fee, 'description', _line.description)));
  update journal_lines set bank_transaction_id = _line.id
  where journal_entry_id = _entry_id and account_id = _bank.linked_gl_account_id;
  -- Looked at last: the journals of a book are numbered one after the other, so by now nobody else is posting the same.
  if _insist is not true and exists (select from internal.entries_behind(_line, _bank.linked_gl_account_id)) then
    raise exception 'The books have this amount already: match the line with it' using errcode = 'TL004';
  end if;
  update bank_transactions set is_reconciled = true, matched_journal_entry_id = _entry_id where id = _line.id;
  return (select jsonb_build_object('entry_id', id, 'entry_date', entry_date) from journal_entries where id = _entry_id);
end $$;
revoke execute on function post_bank_line from public, anon;

-- The bank may have been first: its line was posted by itself, against an account from which this entry takes the same money.
-- That posting gives way to the entry. Somebody who opens the line at this moment keeps it, and finds the entry to match it with.
create function internal.take_over_bank_line(_entry_id uuid) returns void
language plpgsql set search_path = public as $$
declare
  _first record;
begin
  select line.id as bank_line, own.id as journal_line, entry.created_by into _first
  from journal_entries as entry
  join journal_lines as own on own.journal_entry_id = entry.id
  join bank_accounts as bank on bank.linked_gl_account_id = own.account_id
  join bank_transactions as line on line.bank_account_id = bank.id and line.is_reconciled
    and line.amount = own.debit - own.credit
    and line.transaction_date between entry.entry_date - 15 and entry.entry_date + 45
  join journal_entries as early on early.id = line.matched_journal_entry_id and early.source_module = 'bank'
    and coalesce(early.branch_id = entry.branch_id, true)
  where entry.id = _entry_id
    and exists (
      select from journal_lines as against join journal_lines as same using (account_id)
      where against.journal_entry_id = early.id and same.journal_entry_id = entry.id and account_id <> own.account_id)
  order by abs(line.transaction_date - entry.entry_date), line.id
  limit 1
  for update of line skip locked;
  if not found then return; end if;
  perform internal.reverse_journals('bank', _first.bank_line::text, _first.created_by);
  update journal_lines set bank_transaction_id = _first.bank_line where id = _first.journal_line;
  update bank_transactions set is_reconciled = true, matched_journal_entry_id = _entry_id where id = _first.bank_line;
end $$;

-- Takes a match back. What the line itself has posted is reversed, for nothing else stands behind it.
create function reopen_bank_line(_bank_transaction_id uuid) returns void
language plpgsql volatile security definer set search_path = public as $$
declare
  _line constant bank_transactions := internal.hold_bank_line(_bank_transaction_id);
begin
  perform internal.reverse_journals('bank', _line.id::text, access.author());
  perform internal.release_bank_lines(array[_line.id]);
end $$;
revoke execute on function reopen_bank_line from public, anon;

-- A statement, whole: [{row, date, description, amount, reference, raw}]. Lines that stand already are left out, and `standing`
-- names their rows. Two equal fees on one day are two: as many stand as any one file has had.
create function import_bank_statement(_bank_account_id uuid, _lines jsonb, _opening_balance numeric default null) returns jsonb
language plpgsql volatile security definer set search_path = public as $$
declare
  _imported integer;
  _suggested integer;
  _standing jsonb;
begin
  perform internal.demand_bank(_bank_account_id);
  -- The same file from two people is one.
  perform from bank_accounts where id = _bank_account_id for update;
  if _opening_balance is not null
    and not exists (select from bank_transactions where bank_account_id = _bank_account_id) then
    update bank_accounts set opening_balance = _opening_balance where id = _bank_account_id;
  end if;
  with given as (
    select
      row, date, coalesce(nullif(trim(description), ''), 'Imported') as description, round(amount, 2) as amount,
      nullif(trim(reference), '') as reference, raw
    from jsonb_to_recordset(_lines) as line(
      row integer, date date, description text, amount numeric, reference text, raw text)
  ), counted as (
    select
      given.*, row_number() over (
        partition by date, case when date is null then raw end, description, amount, reference order by row) as place
    from given
  ), standing as (
    select transaction_date, description, amount, coalesce(reference, '') as reference, count(*) as times
    from bank_transactions where bank_account_id = _bank_account_id
    group by 1, 2, 3, 4
  ), standing_raw as (
    select imported_raw_text, amount, count(*) as times_raw
    from bank_transactions where bank_account_id = _bank_account_id
    group by 1, 2
  ), judged as (
    select
      counted.*, place <= case
        when date is not null then coalesce(times, 0)
        -- A line without a day was given that of its import.
        else coalesce(times_raw, 0)
      end as stands
    from counted
    left join standing_raw on imported_raw_text = raw and standing_raw.amount = counted.amount
    left join standing on transaction_date = date and standing.description = counted.description
      and standing.amount = counted.amount and standing.reference = coalesce(counted.reference, '')
  ), added as (
    insert into bank_transactions (
      bank_account_id, transaction_date, description, amount, transaction_type, reference, imported_raw_text)
    select
      _bank_account_id, coalesce(date, internal.day_of(now())), description, amount,
      case when amount < 0 then 'debit' else 'credit' end, reference, raw
    from judged where not stands order by row
    returning suggested_gl_account_id
  )
  select
    (select count(*) from added), (select count(suggested_gl_account_id) from added),
    (select coalesce(jsonb_agg(row order by row), '[]') from judged where stands)
  into _imported, _suggested, _standing;
  return jsonb_build_object('imported', _imported, 'suggested', _suggested, 'standing', _standing);
end $$;
revoke execute on function import_bank_statement from public, anon;

-- Tries the rules on what has no suggestion yet. Returns how many such lines there were, and how many have one now.
create function reapply_bank_rules(_bank_account_id uuid, out pending integer, out matched integer)
language plpgsql volatile security definer set search_path = public as $$
begin
  perform internal.demand_bank(_bank_account_id);
  with unsuggested as materialized (
    select id, description from bank_transactions
    where bank_account_id = _bank_account_id and suggested_gl_account_id is null and not is_reconciled
  ), suggested as (
    update bank_transactions as line set suggested_gl_account_id = rule.gl_account_id, applied_rule_id = rule.rule_id
    from unsuggested cross join lateral internal.bank_rule_for(_bank_account_id, unsuggested.description) as rule
    where line.id = unsuggested.id
    returning line.id
  )
  select (select count(*) from unsuggested), (select count(*) from suggested) into pending, matched;
end $$;
revoke execute on function reapply_bank_rules from public, anon;

-- What the bank says that an account holds, and how much of it the books say too.
create function bank_account_figures(_bank_account_id uuid) returns jsonb
language plpgsql stable security definer set search_path = public as $$
declare
  _bank bank_accounts;
begin
  perform internal.demand_bank(_bank_account_id);
  select * into _bank from bank_accounts where id = _bank_account_id;
  return (
    select jsonb_build_object(
      'balance', _bank.current_balance, 'ledger', (select balance from accounts where id = _bank.linked_gl_account_id),
      'lines', count(*), 'reconciled', coalesce(sum(amount) filter (where is_reconciled), 0),
      'unreconciled', coalesce(sum(amount) filter (where not is_reconciled), 0),
      'pending', count(*) filter (where not is_reconciled))
    from bank_transactions where bank_account_id = _bank_account_id);
end $$;
revoke execute on function bank_account_figures from public, anon;

-- What a processor has paid out, less his fee, once for each reference. The bank's line is matched with it afterwards; where
-- that line was posted by itself, the money is in the books already.
create function record_merchant_settlement(
  _bank_account_id uuid, _tender text, _gross numeric, _fee numeric, _reference text, _day date,
  _branch_id uuid default null, _insist boolean default false
) returns jsonb
language plpgsql volatile security definer set search_path = public as $$
declare
  _bank bank_accounts;
  _clearing constant text := internal.account_of_tender(_tender);
  _name constant text := nullif(trim(_reference), '');
  _entry journal_entries;
  _entry_id uuid;
  _posted_on date;
begin
  perform internal.demand_bank(_bank_account_id);
  select * into _bank from bank_accounts where id = _bank_account_id;
  if _bank.linked_gl_account_id is null then
    raise exception 'This bank account has no linked GL account.' using errcode = 'check_violation';
  elsif _name is null or (_tender in ('card', 'yoco', 'zapper', 'snapscan', 'eft', 'voucher')) is not true then
    raise exception 'A settlement needs its reference and tender' using errcode = 'check_violation';
  elsif (_gross > 0 and _fee between 0 and _gross) is not true then
    raise exception 'The fee must lie between nothing and the gross amount' using errcode = 'check_violation';
  elsif _branch_id is not null and not exists (select from branches where id = _branch_id and book_id = _bank.book_id) then
    raise exception 'This store doesn''t sell into this book' using errcode = 'check_violation';
  end if;

  _entry_id := internal.write_journal(
    _bank.book_id,
    jsonb_build_object(
      'branch_id', _branch_id, 'entry_date', _day, 'description', 'Merchant settlement — ' || _tender, 'reference', _name,
      'source_module', 'merchant_settlement', 'source_type', 'settlement', 'source_id', _name,
      'created_by', access.author()),
    jsonb_build_array(
      jsonb_build_object(
        'account_id', _bank.linked_gl_account_id, 'amount', _gross - _fee,
        'description', _tender || ' settlement — net to bank'),
      jsonb_build_object('account', _clearing, 'amount', -_gross, 'description', _tender || ' clearing reversed'),
      jsonb_build_object('account', '5300', 'amount', _fee, 'description', _tender || ' processor fee')));
  if _entry_id is null then
    select * into _entry from journal_entries
    where book_id = _bank.book_id and source_module = 'merchant_settlement' and source_id = _name and is_posted;
    if _entry.branch_id is distinct from _branch_id or not exists (
      select from journal_lines join accounts on accounts.id = account_id
      where journal_entry_id = _entry.id and account_code = _clearing and credit = round(_gross, 2)
    ) then
      raise exception 'Another settlement has this reference: %', _entry.entry_number using errcode = 'check_violation';
    end if;
  elsif _insist is not true then
    select line.transaction_date into _posted_on
    from bank_transactions as line
    join journal_entries as entry on entry.id = matched_journal_entry_id and source_module = 'bank'
    join journal_lines on journal_entry_id = entry.id
    join accounts on accounts.id = account_id and account_code = _clearing
    where line.bank_account_id = _bank.id and line.amount = round(_gross - _fee, 2)
      and line.transaction_date between _day - 15 and _day + 15
      and (_branch_id is null or entry.branch_id is null or entry.branch_id = _branch_id)
    limit 1;
    if found then
      raise exception 'The bank''s line of % has been posted to this clearing account by itself',
        to_char(_posted_on, 'FMDD Mon YYYY')
        using errcode = 'TL004';
    end if;
  end if;
  perform internal.log_finance_audit(
    'finance.settlement.recorded', _bank.book_id, 'journal_entries', _entry_id,
    jsonb_build_object(
      'reference', _name, 'tender', _tender, 'gross', _gross, 'fee', _fee, 'net', _gross - _fee, 'trading_date', _day,
      'already_posted', _entry_id is null), _branch_id);
  return jsonb_build_object('entry_id', _entry_id, 'already_posted', _entry_id is null);
end $$;
revoke execute on function record_merchant_settlement from public, anon;

-- Many lines at once, as far as there is no choice: those with one entry of their amount, or else with one run of entries.
-- Returns how many were matched.
create function match_bank_lines(_bank_account_id uuid, _bank_transactions uuid[]) returns integer
language plpgsql volatile security definer set search_path = public as $$
declare
  _line bank_transactions;
  _account_id uuid;
  _behind uuid[];
  _count integer := 0;
begin
  perform internal.demand_bank(_bank_account_id);
  select linked_gl_account_id into _account_id from bank_accounts where id = _bank_account_id;
  for _line in
    select * from bank_transactions
    where bank_account_id = _bank_account_id and id = any (_bank_transactions) and not is_reconciled and amount <> 0
    order by transaction_date, id for update
  loop
    select array_agg(id) into _behind from (
      select unnest(line_ids) as id
      from (
        select line_ids, count(*) over (partition by cardinality(line_ids) > 1) as rivals, cardinality(line_ids) > 1 as is_run
        from internal.entries_behind(_line, _account_id)
        order by is_run limit 1
      ) as likeliest
      where rivals = 1
    ) as parts;
    if _behind is not null then
      perform match_bank_line(_line.id, _behind);
      _count := _count + 1;
    end if;
  end loop;
  return _count;
end $$;
revoke execute on function match_bank_lines from public, anon;
