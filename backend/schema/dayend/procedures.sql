-- Files the sales that a day end counted under its day: those rung since the day end before it and no later than
-- its own close. What another day end has counted stays there, so this may be repeated, and what was captured
-- for a past day carries that day for good.
create function attribute_sales_to_trading_day(_branch_id uuid, _trading_date date, _window_end timestamptz)
returns table (attributed integer)
language plpgsql set search_path = public as $$
begin
  if not access.serves(_branch_id, 'manager') then
    raise exception 'permission denied for the trading days of this branch' using errcode = '42501';
  end if;
  with closures as (
    select
      c.trading_date as day,
      -- A day that was closed after midnight ended at midnight.
      least(c.closed_at, (c.trading_date + 1 - interval '2 hours') at time zone 'UTC') as boundary
    from day_end_closures c
    where c.branch_id = _branch_id and c.status <> 'reopened'
  ), counted as (
    select
      -- Without an earlier day end the window begins with the day: years of sales are not one day's.
      coalesce(max(boundary) filter (where day < _trading_date),
        (_trading_date - interval '2 hours') at time zone 'UTC') as since,
      least(_window_end, max(boundary) filter (where day = _trading_date)) as until
    from closures
  )
  update sales s set trading_date = _trading_date
  from counted
  where s.branch_id = _branch_id
    and s.created_at > counted.since and s.created_at <= counted.until
    and s.trading_date is distinct from _trading_date
    and s.effective_trading_date is null
    and not s.is_historical
    and not exists (select from closures c where c.day = s.trading_date and s.created_at <= c.boundary);
  get diagnostics attributed = row_count;
  return next;
end $$;

-- Puts sales back into the day in which they were rung, for a day end that will be made anew.
create function internal.release_sales_of_trading_day(_branch_id uuid, _trading_date date) returns void
language sql set search_path = public as $$
  update sales set trading_date = internal.day_of(created_at)
  where branch_id = _branch_id
    and trading_date = _trading_date
    and trading_date <> internal.day_of(created_at)
    and effective_trading_date is null
    and not is_historical
$$;

-- Cash that leaves a drawer during the day, with what it pays for: a petty cash float, a supplier, or nothing when
-- it only goes to the safe. Sent again it answers the first row.
create function pos_register_drawer_payout(
  p_terminal_id uuid,
  p_branch_id uuid,
  p_trading_date date,
  p_kind text,
  p_amount numeric,
  p_reason text,
  p_reference text default null,
  p_supplier_id uuid default null,
  p_petty_cash_account_id uuid default null,
  p_expense_account_id uuid default null,
  p_banking_destination text default null,
  p_banking_bag_number text default null,
  p_manager_approval_id uuid default null,
  p_client_payout_id text default null
) returns drawer_payouts
language plpgsql volatile security definer set search_path = public as $$
declare
  _books uuid[];
  _person uuid := (select id from profiles where id = auth.uid());
  _payout drawer_payouts;
begin
  if not access.serves(p_branch_id, 'manager') then
    raise exception 'permission denied for the drawers of this branch' using errcode = '42501';
  end if;
  if p_amount is null or p_amount <= 0 then
    raise exception 'The amount must be more than R0.00';
  end if;
  -- Taken back while it was on its way, or sent again: the till that asks must not take it for booked.
  if exists (select from internal.voided_payouts where client_payout_id = p_client_payout_id and branch_id = p_branch_id) then
    return null;
  end if;

  _books := array(
    select book.id from accounting_books as book join branches using (customer_id) where branches.id = p_branch_id
  );
  insert into drawer_payouts (
    client_payout_id, branch_id, terminal_id, trading_date, kind, amount, reason, reference, supplier_id,
    petty_cash_account_id, expense_account_id, banking_destination, banking_bag_number, manager_approval_id
  ) values (
    p_client_payout_id, p_branch_id,
    (select id from terminals where id = p_terminal_id and branch_id = p_branch_id),
    p_trading_date, coalesce(p_kind, 'petty'), p_amount, p_reason, p_reference,
    -- The cash is gone even when its account was deleted before the till came back online.
    (select id from fin_suppliers where id = p_supplier_id and book_id = any (_books)),
    (select id from petty_cash_accounts where id = p_petty_cash_account_id and book_id = any (_books)),
    (select id from accounts where id = p_expense_account_id and book_id = any (_books)),
    coalesce(p_banking_destination, 'safe'), p_banking_bag_number,
    -- Named without his word he allowed nothing, and the cash is gone all the same.
    (select internal.take_approval(id, manager_id, p_branch_id, p_terminal_id, null)
     from internal.manager_approvals where id = p_manager_approval_id)
  )
  on conflict (client_payout_id) do nothing
  returning * into _payout;
  if not found then
    select * into _payout from drawer_payouts
    where client_payout_id = p_client_payout_id and branch_id = p_branch_id;
    if not found then
      raise exception 'This pay-out belongs to another branch';
    end if;
    return _payout;
  end if;

  -- The bookings take the pay-out's own id: whoever voids it finds them.
  if _payout.petty_cash_account_id is not null then
    insert into petty_cash_transactions (
      id, petty_cash_account_id, description, amount, transaction_type, expense_account_id, receipt_number, created_by
    ) values (
      _payout.id, _payout.petty_cash_account_id, p_reason, p_amount, 'expense', _payout.expense_account_id,
      p_reference, _person
    );
  elsif _payout.supplier_id is not null then
    insert into creditor_payments (id, book_id, supplier_id, amount, method, reference, payment_date, created_by)
    select _payout.id, book_id, id, p_amount, 'Cash', p_reference, p_trading_date, _person
    from fin_suppliers where id = _payout.supplier_id;
  end if;
  return _payout;
end $$;

-- Takes a pay-out back with all that was booked for it. Its device may know it by its own id only, and it may not have
-- arrived yet. Asked again it changes nothing.
create function internal.void_drawer_payout(_payout_id text, _branch_id uuid, _person_id uuid) returns void
language plpgsql set search_path = public as $$
declare
  _payout drawer_payouts;
begin
  delete from drawer_payouts where branch_id = _branch_id and (id::text = _payout_id or client_payout_id = _payout_id)
  returning * into _payout;
  if _payout.id is null and _payout_id ~* '^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$' then
    return;
  end if;
  insert into internal.voided_payouts (id, client_payout_id, branch_id, payout, voided_by)
  values (
    coalesce(_payout.id, gen_random_uuid()), coalesce(_payout.client_payout_id, nullif(_payout_id, _payout.id::text)),
    _branch_id, to_jsonb(_payout), _person_id)
  on conflict do nothing;
  delete from petty_cash_transactions where id = _payout.id;
  delete from creditor_payments where id = _payout.id;
  if _payout.id is not null then
    insert into audit_logs (action_type, table_name, record_id, customer_id, branch_id, user_id, old_data)
    select 'drawer_payout_voided', 'drawer_payouts', _payout.id, customer_id, id, _person_id, to_jsonb(_payout)
    from branches where id = _branch_id;
  end if;
end $$;

create function pos_void_drawer_payout(p_id uuid) returns void
language plpgsql volatile security definer set search_path = public as $$
declare
  _branch_id constant uuid := (
    select branch_id from drawer_payouts where id = p_id union all select branch_id from internal.voided_payouts where id = p_id
    limit 1);
begin
  -- One that is nowhere tells nobody anything, but only managers may ask.
  if not access.serves(coalesce(_branch_id, (access.branches('manager'))[1]), 'manager') then
    raise exception 'permission denied for the drawers of this branch' using errcode = '42501';
  end if;
  perform internal.void_drawer_payout(p_id::text, _branch_id, (select id from profiles where id = auth.uid()));
end $$;
