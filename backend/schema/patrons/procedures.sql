-- Moves a member's points, once for each sale and kind of movement and once under each id: a till sends its award
-- again when the answer was lost. Only refunds take from a sale more than once. Returns the new balance.
create function internal.award_points(
  _patron_id uuid, _points numeric, _type text, _description text, _sale_id uuid default null,
  _id uuid default gen_random_uuid()
) returns numeric
language plpgsql set search_path = public as $$
declare
  _balance numeric;
  _change numeric;
begin
  -- Also what makes a second award of the same sale wait for the first.
  select loyalty_points into _balance from patrons where id = _patron_id for no key update;
  if not found or exists (
    select from loyalty_transactions
    where sale_id = _sale_id and transaction_type = _type and _type <> 'refund' or id = _id
  ) then
    return _balance;
  end if;

  _change := greatest(_points, -_balance);
  update patrons set
    loyalty_points = _balance + _change,
    lifetime_points = lifetime_points + greatest(_change, 0)
  where id = _patron_id;
  insert into loyalty_transactions (
    id, patron_id, sale_id, transaction_type, points_change, points_balance_after, description
  ) values (_id, _patron_id, _sale_id, _type, _change, _balance + _change, _description);
  -- Tills take this for "awarded already".
  if _type = 'earn' then
    update sales set loyalty_points_earned = _change where id = _sale_id;
  end if;
  return _balance + _change;
end $$;

-- The most that a sale can earn. Tills work the points out, by the settings that they have last read, and anybody who
-- may sell could else send any number. A month is longer than a till sells without a line.
create function internal.most_points(_sale_id uuid) returns numeric
language plpgsql stable set search_path = public as $$
begin
  return (
    with sale as (
      select
        customer_id, sales.created_at, total_amount + returned as sold, items
      from sales join branches on branches.id = branch_id
      -- Goods that came back in the same sale paid for a part of it.
      cross join lateral (
        select
          sum(greatest(quantity, 0)) filter (where unit_price >= 0) as items,
          -coalesce(sum(least(sale_items.subtotal, 0)), 0) as returned
        from sale_items where sale_id = sales.id) as goods
      where sales.id = _sale_id
    ), rates as (
      select program_type, points_per_dollar, item_points_earn
      from loyalty_settings join sale using (customer_id)
      union all
      select program_type, points_per_dollar, item_points_earn
      from internal.former_loyalty_rates join sale using (customer_id)
      where ended_at > sale.created_at - interval '1 month'
    )
    select coalesce(max(
      -- Tills take a rate of 0 for 1.
      case program_type
        when 'item_points' then items * coalesce(nullif(item_points_earn, 0), 1)
        when 'points_per_rand' then floor(sold * coalesce(nullif(points_per_dollar, 0), 1))
        else 0
      end), 0)
    from sale, rates
  );
end $$;

-- Gives the points of a sale, once, to the member who is on it: a till could else claim those of every sale without one.
-- Returns his balance, and null where he isn't.
create function internal.award_sale(
  _patron_id uuid, _sale_id uuid, _tenant_id uuid, _points numeric, _description text
) returns numeric
language plpgsql set search_path = public as $$
declare
  _earned constant numeric := least(_points, internal.most_points(_sale_id));
begin
  if not exists (
    select from sales join patrons on patrons.id = patron_id
    where sales.id = _sale_id and patron_id = _patron_id and customer_id = _tenant_id
  ) then
    return null;
  end if;
  if _earned > 0 then
    perform internal.award_points(_patron_id, _earned, 'earn', _description, _sale_id);
    -- Goods may have come back before the award arrived.
    perform internal.take_back_points(_sale_id);
  end if;
  return (select loyalty_points from patrons where id = _patron_id);
end $$;

-- An app wallet or an account is charged before its sale is written. Gives back what was charged beyond what the sale is
-- still paid with so. When the till never heard of the charge, the customer may have paid in another way after all; a
-- refund or a void leaves less to pay, and a corrected payment nothing.
create function internal.give_back_charges(_sale_id uuid, _tenant_id uuid) returns void
language plpgsql set search_path = public as $$
declare
  _sale sales;
  _reason text;
  _charge record;
begin
  select * into _sale from sales where id = _sale_id for no key update;
  perform internal.follow_client_sale(_sale, _tenant_id);
  if _sale.patron_id is null then
    return;
  end if;
  _reason := case
    when _sale.payment_status = 'voided' then 'Sale voided'
    when exists (select from internal.refund_credits where sale_id = _sale_id) then 'Refund'
    else 'Paid in another way'
  end;

  select wallet_id, -sum(amount) - internal.paid_by(_sale_id, 'wallet') as excess, count(*) as movements into _charge
  from patron_wallet_transactions
  where wallet_id in (
      select wallet_id from patron_wallet_transactions join patron_wallets on patron_wallets.id = wallet_id
      where idempotency_key = 'wal_' || _sale.client_sale_id and customer_id = _tenant_id)
    and (idempotency_key = 'wal_' || _sale.client_sale_id
      or starts_with(idempotency_key, 'back_wal_' || _sale.client_sale_id))
  group by wallet_id;
  if _charge.excess > 0 then
    insert into patron_wallet_transactions (wallet_id, amount, transaction_type, reason, idempotency_key, metadata)
    select
      wallet_id, _charge.excess, 'refund', _reason,
      'back_' || idempotency_key || case when _charge.movements > 1 then '_' || _charge.movements else '' end, metadata
    from patron_wallet_transactions
    where wallet_id = _charge.wallet_id and idempotency_key = 'wal_' || _sale.client_sale_id;
  end if;

  select account_id, sum(amount) - internal.paid_by(_sale_id, 'account') as excess into _charge
  from patron_account_transactions
  where account_id in (
      select account_id from patron_account_transactions join patron_accounts on patron_accounts.id = account_id
      where transaction_type = 'charge' and reference = 'chg_' || _sale.client_sale_id and customer_id = _tenant_id)
    and (starts_with(reference, 'chg_' || _sale.client_sale_id) or reference = 'back_chg_' || _sale.client_sale_id)
  group by account_id;
  if _charge.excess > 0 then
    insert into patron_account_transactions (account_id, transaction_type, amount, reference, description)
    values (_charge.account_id, 'payment', -_charge.excess, 'back_chg_' || _sale.client_sale_id, _reason);
  end if;
end $$;

-- Managers correct what members have; sales earn their points through the server. The ledger of points names nobody, so
-- p_created_by is only taken for the callers who send it.
create function add_loyalty_points(
  p_patron_id uuid,
  p_points numeric,
  p_transaction_type text,
  p_description text,
  p_sale_id uuid default null,
  p_created_by uuid default null
) returns numeric
language plpgsql volatile security definer set search_path = public as $$
begin
  if not access.is_server() and not exists (
    select from patrons
    where id = p_patron_id and customer_id = any (access.tenants('manager', '{manage_customers}'))
      -- The award is noted on the sale.
      and (p_sale_id is null or exists (
        select from sales join branches on branches.id = branch_id
        where sales.id = p_sale_id and branches.customer_id = patrons.customer_id))
  ) then
    raise exception 'permission denied for the points of this member' using errcode = '42501';
  end if;
  return internal.award_points(p_patron_id, p_points, p_transaction_type, p_description, p_sale_id);
end $$;
