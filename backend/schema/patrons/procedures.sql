-- Moves a member's points, once for each sale and kind of movement and once under each id: a till sends its award
-- again when the answer was lost. Returns the new balance.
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
    select from loyalty_transactions where sale_id = _sale_id and transaction_type = _type or id = _id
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
        customer_id, sales.created_at, total_amount,
        (select sum(greatest(quantity, 0)) from sale_items where sale_id = sales.id) as items
      from sales join branches on branches.id = branch_id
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
        when 'points_per_rand' then floor(total_amount * coalesce(nullif(points_per_dollar, 0), 1))
        else 0
      end), 0)
    from sale, rates
  );
end $$;

-- Gives the points of a sale, once. Returns the member's balance; null when he or the sale is unknown there.
create function internal.award_sale(
  _patron_id uuid, _sale_id uuid, _tenant_id uuid, _points numeric, _description text
) returns numeric
language plpgsql set search_path = public as $$
declare
  _earned constant numeric := least(_points, internal.most_points(_sale_id));
begin
  return (
    select case
      when _earned > 0 then internal.award_points(id, _earned, 'earn', _description, _sale_id)
      else loyalty_points
    end
    from patrons where id = _patron_id and customer_id = _tenant_id);
end $$;

-- An app wallet or an account is charged before its sale is written. When the till never heard of the charge, the
-- customer may have paid in another way after all, and would have paid twice.
create function internal.give_back_charges(_sale_id uuid, _tenant_id uuid) returns void
language plpgsql set search_path = public as $$
declare
  _sale sales;
  _paid_by text[];
begin
  select * into _sale from sales where id = _sale_id;
  if _sale.patron_id is null then
    return;
  end if;
  _paid_by := _sale.payment_method || array(select payment_method from pos_payments where sale_id = _sale_id);
  if 'wallet' <> all (_paid_by) then
    insert into patron_wallet_transactions (wallet_id, amount, transaction_type, reason, idempotency_key, metadata)
    select wallet_id, -amount, 'refund', 'Paid in another way', 'back_' || idempotency_key, metadata
    from patron_wallet_transactions
    where idempotency_key = 'wal_' || _sale.client_sale_id
      and wallet_id in (select id from patron_wallets where customer_id = _tenant_id)
    on conflict do nothing;
  end if;
  if 'account' <> all (_paid_by) then
    insert into patron_account_transactions (account_id, transaction_type, amount, reference, description)
    select account_id, 'payment', -amount, 'back_' || reference, 'Paid in another way'
    from patron_account_transactions as charge
    where transaction_type = 'charge' and reference = 'chg_' || _sale.client_sale_id
      and account_id in (select id from patron_accounts where customer_id = _tenant_id)
      and not exists (
        select from patron_account_transactions
        where account_id = charge.account_id and reference = 'back_' || charge.reference);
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
