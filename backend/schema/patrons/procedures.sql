-- Moves a member's points, once for each sale and kind of movement and once under each id: a till sends its award
-- again when the answer was lost. Only refunds take from a sale more than once. Returns the new balance.
create function internal.award_points(
  _patron_id uuid, _points numeric, _type text, _description text, _sale_id uuid default null,
  _id uuid default gen_random_uuid(), _created_by uuid default null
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
    id, patron_id, sale_id, transaction_type, points_change, points_balance_after, description, created_by
  ) values (_id, _patron_id, _sale_id, _type, _change, _balance + _change, _description, _created_by);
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
        customer_id, sales.created_at, least(total_amount, paid) + returned as sold, items
      from sales join branches on branches.id = branch_id
      -- What was paid must lie in a drawer; the total is the till's word alone, and may be a cent off.
      cross join lateral (select sum(amount) + 0.01 as paid from pos_payments where sale_id = sales.id) as payments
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

-- Adds a sale to what its member has spent, or takes a voided one off. Returns what he has spent now.
create function internal.note_visit(_sale_id uuid, _tenant_id uuid, _amount numeric) returns numeric
language plpgsql set search_path = public as $$
declare
  _spent numeric;
begin
  update patrons set
    cumulative_spend = greatest(cumulative_spend + _amount, 0),
    last_visit = greatest(last_visit, sales.created_at)
  from sales
  where sales.id = _sale_id and patrons.id = sales.patron_id and customer_id = _tenant_id
    and offline_sync_status is distinct from 'discarded'
  returning cumulative_spend into _spent;
  return _spent;
end $$;

-- Puts stamps on a member's card, or takes them off. The first stamp opens it; a full card has earned its reward, and what
-- is left over begins the next. Returns the card as it was filled.
create function internal.add_stamps(_patron_id uuid, _stamps integer, _sale_id uuid default null)
returns loyalty_stamp_cards
language plpgsql set search_path = public as $$
declare
  _patron patrons;
  _card loyalty_stamp_cards;
begin
  -- Two tills would else open a card each.
  select * into _patron from patrons where id = _patron_id for no key update;
  select * into _card from loyalty_stamp_cards
  where patron_id = _patron_id and not is_redeemed order by created_at desc limit 1;
  if not found then
    insert into loyalty_stamp_cards (patron_id, customer_id, stamps_required)
    values (_patron_id, _patron.customer_id, coalesce(
      (select nullif(stamp_target_count, 0) from loyalty_settings where customer_id = _patron.customer_id), 10))
    returning * into _card;
  end if;
  _card.stamps_collected := greatest(_card.stamps_collected + _stamps, 0);
  if _card.stamps_collected >= _card.stamps_required then
    update loyalty_stamp_cards set
      stamps_collected = stamps_required, is_redeemed = true, redeemed_at = now(), redeemed_sale_id = _sale_id
    where id = _card.id;
    insert into loyalty_stamp_cards (patron_id, customer_id, stamps_collected, stamps_required)
    values (_patron_id, _card.customer_id, _card.stamps_collected - _card.stamps_required, _card.stamps_required);
  else
    update loyalty_stamp_cards set stamps_collected = _card.stamps_collected where id = _card.id;
  end if;
  return _card;
end $$;

-- What a new member is given: stamps, where the company has cards.
create function internal.welcome_member(_patron_id uuid) returns void
language plpgsql set search_path = public as $$
declare
  _settings loyalty_settings;
begin
  select settings.* into _settings
  from loyalty_settings as settings join patrons using (customer_id)
  where patrons.id = _patron_id and is_enabled and welcome_points > 0;
  if _settings.program_type = 'stamp_card' then
    perform internal.add_stamps(_patron_id, _settings.welcome_points::integer);
    insert into loyalty_transactions (
      patron_id, transaction_type, points_change, points_balance_after, stamps_change, description
    ) values (_patron_id, 'bonus', 0, 0, _settings.welcome_points, 'Welcome bonus');
  elsif _settings.id is not null then
    perform internal.award_points(_patron_id, _settings.welcome_points, 'bonus', 'Welcome bonus');
  end if;
end $$;

-- Refuses what an account isn't good for.
create function internal.demand_credit(_account_id uuid, _amount numeric) returns void
language plpgsql set search_path = public as $$
declare
  _account patron_accounts;
begin
  select * into _account from patron_accounts where id = _account_id for no key update;
  if _amount <= 0 then return; end if;
  if _account.status <> 'active' then
    raise exception 'Account is %', _account.status using errcode = 'check_violation';
  elsif _account.balance + _amount > _account.credit_limit then
    raise exception 'Over credit limit (R%)', _account.credit_limit using errcode = 'check_violation';
  end if;
end $$;

-- Whether a movement stands under a charge or under one that followed it, such as "chg_7_2" that of "chg_7". Tills choose
-- these names, and one that is merely the beginning of others would bring all of them.
create function internal.belongs_to_charge(_reference text, _charge text) returns boolean language sql immutable as $$
  select starts_with(_reference, _charge) and substr(_reference, length(_charge) + 1) ~ '^(_[0-9]+)?$'
$$;

-- What a sale has taken from a wallet and not given back. Null without a charge.
create function internal.taken_from_wallet(_client_sale_id text, _tenant_id uuid) returns numeric
language plpgsql stable set search_path = public as $$
begin
  return (
    select -sum(moved.amount)
    from patron_wallet_transactions as charge
    join patron_wallets as wallet on wallet.id = charge.wallet_id and customer_id = _tenant_id
    join patron_wallet_transactions as moved on moved.wallet_id = wallet.id
      and (moved.idempotency_key = charge.idempotency_key
        or internal.belongs_to_charge(moved.idempotency_key, 'back_' || charge.idempotency_key))
    where charge.idempotency_key = 'wal_' || _client_sale_id);
end $$;

-- What was sold on account without a line is owed when the sale arrives, whatever the account has come to since: the goods
-- are gone. The till's own charge then finds this one. Where that was for less than the sale was paid with, the rest is owed
-- too.
create function internal.charge_arrived_sale(_sale_id uuid, _tenant_id uuid) returns void
language plpgsql set search_path = public as $$
begin
  insert into patron_account_transactions (account_id, transaction_type, amount, reference, description, created_by)
  select
    owing_id, 'charge', missing, charge || coalesce('_' || nullif(charges, 0), ''), 'POS Sale — charged to account',
    internal.known_person(user_id, _tenant_id)
  from sales
  join patron_accounts as own on own.patron_id = sales.patron_id and own.customer_id = _tenant_id
  cross join lateral (select 'chg_' || client_sale_id as charge) as named
  cross join lateral (
    select coalesce((
      select account_id from patron_account_transactions where reference = charge and transaction_type = 'charge'), own.id
    ) as owing_id) as owing
  cross join lateral (
    select
      internal.paid_by(sales.id, 'account') - coalesce(sum(amount), 0) as missing,
      count(*) filter (where transaction_type = 'charge') as charges
    from patron_account_transactions
    where account_id = owing_id
      and (transaction_type = 'charge' and internal.belongs_to_charge(reference, charge) or reference = 'back_' || charge)
  ) as charged
  where sales.id = _sale_id and order_status = 'completed' and not is_sandbox and not is_historical and missing > 0;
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
    perform internal.note_redemptions(_sale, _tenant_id);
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
      or internal.belongs_to_charge(idempotency_key, 'back_wal_' || _sale.client_sale_id))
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
    and (internal.belongs_to_charge(reference, 'chg_' || _sale.client_sale_id)
      or reference = 'back_chg_' || _sale.client_sale_id)
  group by account_id;
  if _charge.excess > 0 then
    insert into patron_account_transactions (account_id, transaction_type, amount, reference, description)
    values (_charge.account_id, 'payment', -_charge.excess, 'back_chg_' || _sale.client_sale_id, _reason);
  end if;
  perform internal.note_redemptions(_sale, _tenant_id);
end $$;

-- Managers correct what members have; sales earn their points through the server. The page makes the id: after a lost answer
-- the same correction is sent again, and stands once. Where the company gives stamps, it moves those. p_created_by is only
-- taken for the callers who send it. Returns the new balance.
create function add_loyalty_points(
  p_patron_id uuid,
  p_points numeric,
  p_transaction_type text,
  p_description text,
  p_sale_id uuid default null,
  p_created_by uuid default null,
  p_id uuid default gen_random_uuid()
) returns numeric
language plpgsql volatile security definer set search_path = public as $$
declare
  _patron patrons;
  _card loyalty_stamp_cards;
begin
  select * into _patron from patrons
  where id = p_patron_id and (access.is_server() or customer_id = any (access.tenants('manager', '{manage_customers}'))
      -- The award is noted on the sale.
      and (p_sale_id is null or exists (
        select from sales join branches on branches.id = branch_id
        where sales.id = p_sale_id and branches.customer_id = patrons.customer_id)))
  for no key update;
  if not found then
    raise exception 'permission denied for the points of this member' using errcode = '42501';
  end if;
  if p_transaction_type = 'adjust' and exists (
    select from loyalty_settings where customer_id = _patron.customer_id and program_type = 'stamp_card'
  ) then
    if not exists (select from loyalty_transactions where id = p_id) then
      _card := internal.add_stamps(p_patron_id, p_points::integer);
      insert into loyalty_transactions (
        id, patron_id, transaction_type, points_change, points_balance_after, stamps_change, description, created_by
      ) values (p_id, p_patron_id, 'adjust', 0, _patron.loyalty_points, p_points, p_description, access.caller());
    end if;
    return (
      select stamps_collected from loyalty_stamp_cards
      where patron_id = p_patron_id and not is_redeemed order by created_at desc limit 1);
  end if;
  return internal.award_points(
    p_patron_id, p_points, p_transaction_type, p_description, p_sale_id, p_id, access.caller());
end $$;

create function internal.post_account_payment(_id uuid) returns void
language plpgsql set search_path = public as $$
declare
  _payment record;
begin
  select moved.*, account_number, customer_id, coalesce(
      (select book_id from branches where branches.id = moved.branch_id), internal.company_book(customer_id)) as book_id
  into _payment
  from patron_account_transactions as moved join patron_accounts as account on account.id = account_id
  where moved.id = _id;
  if _payment.book_id is null then return; end if;
  perform internal.write_journal(
    _payment.book_id,
    jsonb_build_object(
      'branch_id', _payment.branch_id, 'description', concat('Account Payment — ', _payment.payment_method),
      'reference', concat_ws('-', 'ACCTPAY', _payment.account_number, upper(left(_id::text, 8))),
      'source_module', 'patron_account', 'source_id', _id, 'created_by', _payment.created_by),
    jsonb_build_array(
      jsonb_build_object(
        'account', internal.account_of_tender(_payment.payment_method), 'amount', -_payment.amount,
        'description', _payment.payment_method || ' received — account payment'),
      jsonb_build_object(
        'account', '1300', 'amount', _payment.amount, 'description', 'Accounts receivable settled')));
end $$;

-- Takes what a member pays off his house account, once under each id, which the page makes. The money has come, so what the
-- books can't take is noted and named, and holds nothing up.
create function record_account_payment(
  _id uuid, _account_id uuid, _amount numeric, _method text, _reference text default null, _branch_id uuid default null
) returns jsonb
language plpgsql volatile security definer set search_path = public as $$
declare
  _account patron_accounts;
  _unposted text;
begin
  select * into _account from patron_accounts
  where id = _account_id and customer_id = any (access.tenants('office', '{manage_customers}'))
  for no key update;
  if not found then
    raise exception 'permission denied for this account' using errcode = '42501';
  elsif (round(_amount, 2) > 0) is not true then
    raise exception 'Amount must be positive' using errcode = 'check_violation';
  elsif (_method in ('cash', 'card', 'eft')) is not true then
    raise exception 'Choose how it was paid' using errcode = 'check_violation';
  elsif not exists (select from patron_account_transactions where id = _id) then
    if _branch_id is null and (
      select count(distinct book_id) from branches where customer_id = _account.customer_id) > 1 then
      raise exception 'Choose the store that was paid: each has its own books' using errcode = 'check_violation';
    elsif _branch_id is not null and not exists (
      select from branches where id = _branch_id and customer_id = _account.customer_id) then
      raise exception 'permission denied for this store' using errcode = '42501';
    end if;
    insert into patron_account_transactions (
      id, account_id, transaction_type, amount, reference, description, payment_method, branch_id, created_by
    ) values (
      _id, _account_id, 'payment', -round(_amount, 2), nullif(trim(_reference), ''), 'Payment received — ' || _method, _method,
      _branch_id, access.caller());
    begin
      perform internal.post_account_payment(_id);
    exception
      when others then
        _unposted := sqlerrm;
        perform internal.note_unposted('patron_account', _id::text, sqlstate, _unposted);
    end;
  end if;
  return jsonb_build_object(
    'balance', (select balance from patron_accounts where id = _account_id),
    'unposted', coalesce(_unposted, (
      select reason from internal.unposted_sources where source_module = 'patron_account' and source_id = _id::text)));
end $$;
revoke execute on function record_account_payment from public, anon;

-- Adds to a wallet's rows or takes away, with its journal: 2320 is what members have in their wallets.
create function internal.move_wallet(_wallet_id uuid, _moved patron_wallet_transactions, _account text) returns uuid
language plpgsql set search_path = public as $$
declare
  _id uuid := gen_random_uuid();
  _book_id constant uuid := internal.company_book((select customer_id from patron_wallets where id = _wallet_id));
begin
  insert into patron_wallet_transactions (id, wallet_id, amount, transaction_type, reason, idempotency_key, metadata, created_by)
  values (
    _id, _wallet_id, _moved.amount, _moved.transaction_type, _moved.reason, _moved.idempotency_key, _moved.metadata,
    _moved.created_by);
  if _book_id is not null then
    perform internal.write_journal(
      _book_id,
      jsonb_build_object(
        'description', _moved.reason, 'reference', _moved.metadata ->> 'external_reference', 'source_module', 'wallet',
        'source_type', _moved.transaction_type, 'source_id', _id, 'created_by', _moved.created_by),
      jsonb_build_array(
        jsonb_build_object('account', _account, 'amount', _moved.amount),
        jsonb_build_object('account', '2320', 'amount', -_moved.amount)));
  end if;
  return _id;
end $$;

-- Loads credit by hand, once under each key. With a reference it was paid, and the bank's line will be found on 1150; without
-- one it is a gift.
create function admin_load_patron_wallet_credit(
  _customer_id uuid, _profile_id uuid, _amount numeric, _reason text, _idempotency_key text, _reference text default null
) returns jsonb
language plpgsql volatile security definer set search_path = public as $$
declare
  _wallet patron_wallets;
  _moved patron_wallet_transactions;
  _is_replayed boolean;
begin
  if not (_customer_id = any (access.tenants('admin'))) or not exists (
    select from patron_app_profiles where id = _profile_id and customer_id = _customer_id) then
    raise exception 'permission denied for the wallets of this company' using errcode = '42501';
  end if;
  insert into patron_wallets (customer_id, patron_id) values (_customer_id, _profile_id) on conflict do nothing;
  select * into _wallet from patron_wallets where customer_id = _customer_id and patron_id = _profile_id for no key update;
  _is_replayed := exists (
    select from patron_wallet_transactions where wallet_id = _wallet.id and idempotency_key = _idempotency_key);
  if not _is_replayed then
    _reason := trim(_reason);
    _reference := nullif(trim(_reference), '');
    if _wallet.status <> 'active' then
      raise exception 'Wallet is %', _wallet.status using errcode = 'check_violation';
    elsif (_amount > 0 and _amount <= 10000 and _amount = round(_amount, 2)) is not true then
      raise exception 'Amounts are between R0.01 and R10 000' using errcode = 'check_violation';
    elsif (length(_reason) between 3 and 500 and length(_idempotency_key) between 1 and 200) is not true
      or length(_reference) > 200 then
      raise exception 'A reason of at least 3 characters is required.' using errcode = 'check_violation';
    end if;
    _moved.amount := _amount;
    _moved.transaction_type := 'admin_credit';
    _moved.reason := _reason;
    _moved.idempotency_key := _idempotency_key;
    _moved.metadata := jsonb_strip_nulls(jsonb_build_object('external_reference', _reference));
    _moved.created_by := access.caller();
    perform internal.move_wallet(_wallet.id, _moved, case when _reference is null then '6600' else '1150' end);
    insert into internal.app_trail (customer_id, action_type, actor_id, entity_type, entity_id, metadata)
    values (
      _customer_id, 'wallet.credited', access.caller(), 'wallet', _wallet.id,
      jsonb_strip_nulls(jsonb_build_object('amount', _amount, 'reason', _reason, 'reference', _reference)));
  end if;
  return jsonb_build_object('replayed', _is_replayed, 'balance', (
    select sum(amount) from patron_wallet_transactions where wallet_id = _wallet.id and status = 'posted'));
end $$;
revoke execute on function admin_load_patron_wallet_credit from public, anon;
