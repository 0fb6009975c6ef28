-- What happens to a sale once it is paid. A refund has two halves: the goods come back and their worth is written down
-- (internal.refund_sale), and later the customer gets it, by a sale below zero that names the refund
-- (internal.pay_refunds). In between he may choose other goods, and a till may lose its line.
--
-- All of these lock in one order: sales, refunds, vouchers, accounts.

-- What was paid for each line, to the cent: its amount less its share of whatever was taken off the whole sale, as
-- spreadDiscount in the till has it.
create function internal.paid_lines(_sale_id uuid) returns table (id uuid, place bigint, paid numeric)
language sql stable set search_path = public as $$
  with line as (
    select
      item.id, subtotal, greatest(subtotal, 0) as amount, row_number() over earlier as place,
      sum(greatest(subtotal, 0)) over earlier as passed,
      sum(greatest(subtotal, 0)) over () as whole,
      sum(subtotal) over () as goods
    from sale_items as item where sale_id = _sale_id
    window earlier as (order by created_at, item.id)
  )
  select
    line.id, place,
    subtotal - case when whole > 0
      then round(taken_off * passed / whole, 2) - round(taken_off * (passed - amount) / whole, 2) else 0 end
  from line
  cross join lateral (
    select least(greatest(goods - total_amount, 0), whole) as taken_off from sales where sales.id = _sale_id) as sale
$$;

-- The lines of a sale with what has come back of each. What was chosen for a combo comes back with it (part_of).
create function internal.refundable_lines(_sale_id uuid) returns table (
  id uuid, place bigint, part_of uuid, product_id uuid, combo_id uuid, name text, quantity numeric, unit_price numeric,
  subtotal numeric, paid numeric, returned numeric, refunded numeric, vat_type text, unit text, tracking_mode text,
  barcode text
) language sql stable set search_path = public as $$
  with line as (
    select item.*, value.place, value.paid,
      max(value.place) filter (where item.product_id is null) over (partition by item.combo_id order by value.place)
        as combo_place
    from internal.paid_lines(_sale_id) as value join sale_items as item using (id)
  )
  select
    line.id, line.place, combo.id, line.product_id, line.combo_id,
    coalesce(line.product_name, product.name, 'Unknown'), line.quantity, line.unit_price, line.subtotal, line.paid,
    coalesce(back.quantity, 0), coalesce(back.amount, 0), product.vat_type, product.sold_unit, product.tracking_mode,
    product.barcode
  from line
  left join line as combo on line.combo_id is not null and line.product_id is not null and line.unit_price = 0
    and combo.place = line.combo_place and combo.combo_id = line.combo_id
  left join products as product on product.id = line.product_id
  left join lateral (
    select sum(refund_lines.quantity) as quantity, sum(line_total) as amount
    from refund_lines join refunds on refunds.id = refund_id
    where sale_item_id = line.id and status in ('processed', 'approved')
  ) as back on true
  order by line.place
$$;

-- What was refunded of a sale, paid out or not.
create function internal.refunded(_sale_id uuid) returns numeric language sql stable set search_path = public as $$
  select coalesce(sum(total_amount), 0) from refunds
  where original_sale_id = _sale_id and status in ('processed', 'approved')
$$;

-- An order from the app or the web shop whose money has gone back is not waited for any more.
create function internal.cancel_returned_order(_sale_id uuid) returns void language sql set search_path = public as $$
  update external_orders set
    payment_state = 'refunded', state = case when state = 'collected' then state else 'cancelled' end
  from sales
  where sales.id = _sale_id and tillora_sale_id = _sale_id
    and (payment_status = 'voided' or internal.refunded(_sale_id) >= total_amount)
$$;

-- How much of a sale is still paid by account, wallet or voucher: that part of its payment, less what refunds have put
-- back there. What they have only promised counts too, where somebody else wants to have it.
create function internal.paid_by(_sale_id uuid, _method text, _with_promises boolean default false) returns numeric
language sql stable set search_path = public as $$
  select case
      when payment_status = 'voided' then 0
      when exists (select from pos_payments where sale_id = _sale_id) then (
        select coalesce(sum(amount), 0) from pos_payments where sale_id = _sale_id and payment_method = _method)
      when payment_method = _method then total_amount
      else 0
    end - (
      select coalesce(sum(amount), 0) from internal.refund_credits as credit join refunds on refunds.id = refund_id
      where credit.sale_id = _sale_id and method = _method and status in ('processed', 'approved')
        and (_with_promises or paid_sale_id is not null))
  from sales where id = _sale_id
$$;

-- Promises what of a refund goes back to web shop, account, wallet and voucher: as much as is still paid so, before anybody gets
-- cash. Who has exchanged the goods of a sale on account owes for those that he has now.
create function internal.promise_credits(_refund_id uuid, _sale_id uuid, _amount numeric) returns void
language plpgsql set search_path = public as $$
declare
  _left numeric := _amount;
  _part record;
begin
  for _part in
    with recursive chain as (
      select _sale_id as id, 0 as step
      union
      select original_sale_id, step + 1 from chain join refunds on paid_sale_id = chain.id
      where original_sale_id is not null and step < 20
    )
    select id, method, internal.paid_by(id, method, true) as amount
    from (select id, min(step) as step from chain group by id) as source
    cross join unnest('{paid_online,account,wallet,voucher}'::text[]) with ordinality as part(method, place)
    -- Who has paid in the members' app gets what the shop hands out.
    where method <> 'paid_online' or exists (select from woocommerce_orders where tillora_sale_id = source.id)
    order by step, place
  loop
    exit when _left <= 0;
    if _part.amount > 0 then
      insert into internal.refund_credits (refund_id, sale_id, method, amount)
      values (_refund_id, _part.id, _part.method, least(_part.amount, _left));
      _left := _left - _part.amount;
    end if;
  end loop;
end $$;

-- Takes the points back that a sale has earned with what was returned of it, and all of them when it is voided, which
-- also returns those that were spent on it.
create function internal.take_back_points(_sale_id uuid) returns void
language plpgsql set search_path = public as $$
declare
  _sale sales;
  _points record;
  _sold numeric;
  _due numeric;
begin
  select * into _sale from sales where id = _sale_id;
  select _sale.total_amount - coalesce(sum(least(subtotal, 0)), 0) into _sold from sale_items where sale_id = _sale_id;
  for _points in
    select
      patron_id,
      coalesce(sum(points_change) filter (where transaction_type = 'earn'), 0) as earned,
      coalesce(sum(points_change) filter (where transaction_type = 'redeem'), 0) as spent,
      coalesce(sum(points_change) filter (where transaction_type = 'refund'), 0) as returned
    from loyalty_transactions where sale_id = _sale_id group by patron_id
  loop
    _due := case
      when _sale.payment_status = 'voided' then -_points.earned - _points.spent
      when internal.refunded(_sale_id) >= _sold then -_points.earned
      else -round(_points.earned * internal.refunded(_sale_id) / _sold)
    end - _points.returned;
    if _due <> 0 then
      perform internal.award_points(
        _points.patron_id, _due, 'refund',
        case when _sale.payment_status = 'voided' then 'Voided ' else 'Refund of ' end
          || 'sale ' || coalesce(_sale.order_number, _sale_id::text),
        _sale_id);
    end if;
  end loop;
end $$;

create function internal.new_voucher_code() returns text language sql volatile as $$
  select 'VCH-' || upper(left(replace(gen_random_uuid()::text, '-', ''), 12))
$$;

-- Writes down that goods of a sale came back, what they are worth and where that goes. The caller holds the sale's lock:
-- two tills would else refund the same last item. Without lines the sale has lost its own, and its whole amount goes back.
create function internal.refund_sale(_id uuid, _sale sales, _lines jsonb, _details jsonb) returns void
language plpgsql set search_path = public as $$
declare
  _tenant_id constant uuid := (select customer_id from branches where id = _sale.branch_id);
  _units constant uuid[] := array(
    select jsonb_array_elements_text(coalesce(nullif(_details -> 'stockUnitIds', 'null'), '[]'))::uuid);
  _refused text;
  _total numeric;
begin
  if _details ->> 'tender' = 'voucher' then perform internal.hold_order_numbers(_sale.branch_id); end if;
  insert into refunds (
    id, branch_id, refund_number, original_sale_id, payment_method, reason, refunded_by, approved_by
  ) values (
    _id, _sale.branch_id, next_document_number(_tenant_id, _sale.branch_id, 'refund', 'RF'), _sale.id,
    _details ->> 'tender', _details ->> 'reason', (_details ->> 'refundedBy')::uuid, (_details ->> 'approvedBy')::uuid
  );
  if exists (select from sale_items where sale_id = _sale.id) then
    if jsonb_array_length(_lines) = 0 then
      raise exception 'Nothing is left to refund of this sale' using errcode = 'TL003';
    end if;
    with wanted as (
      select "saleItemId" as id, sum(quantity) as quantity
      from jsonb_to_recordset(_lines) as given("saleItemId" uuid, quantity numeric) group by 1
    )
    select string_agg(case
        when line.id is null or part_of is not null then 'A line is not part of this sale'
        when subtotal < 0 then line.name || ' came back with this sale and can''t be refunded'
        when line.quantity <= returned then 'Nothing is left to refund of ' || line.name
        else format('Only %s of %s is left to refund', trim_scale(line.quantity - returned), line.name)
      end, '. ')
    into _refused
    from wanted left join internal.refundable_lines(_sale.id) as line using (id)
    where line.id is null or part_of is not null or subtotal < 0 or wanted.quantity <= 0
      or wanted.quantity > line.quantity - returned;
    if _refused is not null then raise exception '%', _refused using errcode = 'TL003'; end if;

    insert into refund_lines (refund_id, sale_item_id, product_id, quantity, unit_price, line_total)
    select
      _id, line.id, line.product_id, coalesce(wanted.quantity, part.quantity), line.unit_price,
      -- Each unit ends where the worth of all up to it does, so that together they are worth what was paid.
      case when wanted.id is null then 0
        else round(line.paid * (line.returned + wanted.quantity) / line.quantity, 2) - line.refunded end
    from internal.refundable_lines(_sale.id) as line
    left join (
      select "saleItemId" as id, sum(quantity) as quantity
      from jsonb_to_recordset(_lines) as given("saleItemId" uuid, quantity numeric) group by 1
    ) as wanted using (id)
    left join lateral (
      select line.quantity * sum(given.quantity) / combo.quantity as quantity
      from jsonb_to_recordset(_lines) as given("saleItemId" uuid, quantity numeric)
      join sale_items as combo on combo.id = "saleItemId"
      where combo.id = line.part_of group by combo.quantity
    ) as part on true
    where coalesce(wanted.quantity, part.quantity) is not null;
  else
    _total := _sale.total_amount - internal.refunded(_sale.id);
    if _total <= 0 then raise exception 'Nothing is left to refund of this sale' using errcode = 'TL003'; end if;
    insert into refund_lines (refund_id, quantity, unit_price, line_total) values (_id, 1, _total, _total);
  end if;
  select sum(line_total) into _total from refund_lines where refund_id = _id;
  update refunds set total_amount = _total where id = _id;

  perform internal.move_units(
    array(select id from stock_units where id = any (_units) and sale_id = _sale.id and status = 'sold'),
    jsonb_build_object('status', 'in_stock', 'branch_id', _sale.branch_id),
    jsonb_build_object('source_type', 'refund', 'source_id', _id, 'actor_id', _details ->> 'refundedBy'));

  perform internal.take_back_points(_sale.id);
  perform internal.cancel_returned_order(_sale.id);
  perform internal.promise_credits(_id, _sale.id, _total);
  if _details ->> 'tender' = 'voucher'
    or exists (select from internal.refund_credits where refund_id = _id and method = 'voucher') then
    -- Worth nothing until the refund is paid out.
    insert into refund_vouchers (id, tenant_id, branch_id, voucher_code, original_amount, remaining_balance, status, issued_by)
    values (_id, _tenant_id, _sale.branch_id, internal.new_voucher_code(), 0, 0, 'waiting', (_details ->> 'refundedBy')::uuid);
  end if;
end $$;

-- A refund as tills need it: to bring it into the cart, to print its voucher, or to say what became of it.
create function internal.refund_details(_refund_id uuid) returns jsonb language sql stable set search_path = public as $$
  select jsonb_build_object(
    'refundId', refund.id,
    'refundNumber', refund_number,
    'totalAmount', refund.total_amount,
    'tender', refund.payment_method,
    'reason', reason,
    'createdAt', refund.created_at,
    'saleId', original_sale_id,
    'orderNumber', sale.order_number,
    'customerName', sale.customer_name,
    'patronId', sale.patron_id,
    'paidSaleId', paid_sale_id,
    'credits', (
      select jsonb_build_object(
        'paid_online', coalesce(sum(amount) filter (where method = 'paid_online'), 0),
        'account', coalesce(sum(amount) filter (where method = 'account'), 0),
        'wallet', coalesce(sum(amount) filter (where method = 'wallet'), 0),
        'voucher', coalesce(sum(amount) filter (where method = 'voucher'), 0))
      from internal.refund_credits where refund_id = refund.id),
    'voucher', (
      select jsonb_build_object(
        'code', voucher_code, 'amount', original_amount, 'left', remaining_balance, 'status', status,
        'expiresAt', expires_at)
      from refund_vouchers where id = refund.id),
    'lines', (
      select coalesce(jsonb_agg(jsonb_build_object(
        'id', line.id,
        'saleItemId', sale_item_id,
        'productId', line.product_id,
        'comboId', case when line.product_id is null then item.combo_id end,
        'name', coalesce(item.product_name, product.name, 'Refund of sale ' || coalesce(sale.order_number, '')),
        'quantity', line.quantity,
        'amount', line_total,
        -- Of a sale without VAT none is given back, even where it is charged by now. Goods that came back may hide some.
        'vatType', case
          when sale.tax_amount = 0 and not exists (
            select from sale_items as sold where sold.sale_id = sale.id and sold.subtotal < 0) then 'zero'
          else vat_type
        end,
        'barcode', barcode
      ) order by item.created_at, item.id), '[]')
      from refund_lines as line
      left join sale_items as item on item.id = sale_item_id
      left join products as product on product.id = line.product_id
      where refund_id = refund.id and not (line_total = 0 and item.combo_id is not null and item.product_id is not null)))
  from refunds as refund left join sales as sale on sale.id = original_sale_id
  where refund.id = _refund_id
$$;

-- What doesn't agree between the goods that came back in a sale and the refunds that it names; null when all is well.
-- The money has left the drawer, so the sale is kept. Locks the refunds: each is paid out once.
create function internal.refund_differences(_item jsonb, _branch_id uuid) returns text
language plpgsql set search_path = public as $$
declare
  _named constant uuid[] := array(
    select jsonb_array_elements_text(coalesce(nullif(_item -> 'refund_ids', 'null'), '[]'))::uuid);
  _returned constant numeric := (
    select -coalesce(sum(least((line ->> 'subtotal')::numeric, 0)), 0) from jsonb_array_elements(_item -> 'sale_items') as line);
  _refund refunds;
  _due numeric := 0;
  _differences text[] := '{}';
begin
  for _refund in select * from refunds where id = any (_named) and branch_id = _branch_id order by id for no key update loop
    if _refund.paid_sale_id is null then
      _due := _due + _refund.total_amount;
    else
      _differences := _differences || format('Refund %s was paid out before', _refund.refund_number);
    end if;
  end loop;
  if abs(_returned - _due) > 0.01 and _differences = '{}' then
    _differences := _differences || format('R%s was given back, refunds say R%s', round(_returned, 2), _due);
  end if;
  return nullif(array_to_string(_differences, ' | '), '');
end $$;

-- Notes on refunds which sale paid them out, and moves what of it went back to account, wallet and voucher. A cart with
-- new goods gives less back than was promised.
create function internal.pay_refunds(_sale sales, _tenant_id uuid, _refund_ids uuid[]) returns void
language plpgsql set search_path = public as $$
declare
  _paid uuid[];
  _method text;
  _back numeric;
  _voucher record;
  _last uuid;
begin
  with paid as (
    update refunds set paid_sale_id = _sale.id
    where id = any (_refund_ids) and branch_id = _sale.branch_id and paid_sale_id is null
    returning id
  )
  select array_agg(id order by id) into _paid from paid;
  foreach _method in array '{paid_online,account,wallet,voucher}'::text[] loop
    select -coalesce(sum(least(amount, 0)), 0) into _back
    from pos_payments where sale_id = _sale.id and payment_method = _method;
    with credit as (
      select refund_id, sale_id, sum(amount) over (order by refund_id, sale_id) - amount as before
      from internal.refund_credits where refund_id = any (_paid) and method = _method
    )
    update internal.refund_credits as promised
    set amount = greatest(least(promised.amount, _back - before), 0)
    from credit
    where promised.refund_id = credit.refund_id and promised.sale_id = credit.sale_id and method = _method;
  end loop;
  perform internal.give_back_charges(sale_id, _tenant_id) from (
    select distinct sale_id from internal.refund_credits
    where refund_id = any (_paid) and method in ('account', 'wallet') order by sale_id) as source;

  -- What was asked for as a voucher goes on the last one, beside what had been paid by voucher. Whatever the till says, no
  -- voucher is worth more than the goods that came back.
  _back := least(_back, (
    select sum(total_amount) - coalesce((
      select sum(amount) from internal.refund_credits where refund_id = any (_paid) and method <> 'voucher'), 0)
    from refunds where id = any (_paid)));
  for _voucher in
    select id, coalesce((
        select sum(amount) from internal.refund_credits where refund_id = refund_vouchers.id and method = 'voucher'), 0)
      as amount
    from refund_vouchers where id = any (_paid) order by id
  loop
    update refund_vouchers set original_amount = _voucher.amount where id = _voucher.id;
    _back := _back - _voucher.amount;
    _last := _voucher.id;
  end loop;
  update refund_vouchers set original_amount = original_amount + greatest(_back, 0) where id = _last;
  update refund_vouchers set
    remaining_balance = original_amount,
    status = case when original_amount > 0 then 'active' else 'redeemed' end,
    expires_at = now() + interval '90 days'
  where id = any (_paid) and status = 'waiting';
end $$;

-- Pays a refund out at once, as a voucher: takings, VAT and ledger then see the sale below zero that a till makes of one
-- in cash.
create function internal.pay_refund_by_voucher(_refund_id uuid, _terminal_id uuid) returns void
language plpgsql set search_path = public as $$
declare
  _refund constant jsonb := internal.refund_details(_refund_id);
  _credits constant jsonb := _refund -> 'credits';
  _total constant numeric := -(_refund ->> 'totalAmount')::numeric;
  _parts constant jsonb := (
    select jsonb_agg(jsonb_build_object('id', gen_random_uuid(), 'payment_method', method, 'amount', -amount))
    from (values
      ('paid_online', (_credits ->> 'paid_online')::numeric),
      ('account', (_credits ->> 'account')::numeric),
      ('wallet', (_credits ->> 'wallet')::numeric),
      ('voucher', -_total - (_credits ->> 'paid_online')::numeric - (_credits ->> 'account')::numeric
        - (_credits ->> 'wallet')::numeric)
    ) as part(method, amount)
    where amount > 0);
  _sale sales;
  _net numeric;
begin
  select sales.* into _sale from refunds join sales on sales.id = original_sale_id where refunds.id = _refund_id;
  select -round(sum((line ->> 'amount')::numeric / (1 + internal.vat_rate(line ->> 'vatType'))), 2) into _net
  from jsonb_array_elements(_refund -> 'lines') as line;
  perform internal.record_sale(_sale.branch_id, _terminal_id, jsonb_build_object(
    'client_sale_id', 'refund_' || _refund_id,
    'sale', jsonb_build_object(
      'client_sale_id', 'refund_' || _refund_id,
      'branch_id', _sale.branch_id,
      'user_id', (select refunded_by from refunds where id = _refund_id),
      -- His own cash-up counts it, as it does what he pays back in cash.
      'waiter_id', (select refunded_by from refunds where id = _refund_id),
      'order_type', 'takeaway',
      'patron_id', _sale.patron_id,
      'customer_name', _sale.customer_name,
      'subtotal', _net,
      'tax_amount', _total - _net,
      'total_amount', _total,
      -- Day ends go by it: what went back to an account is no voucher.
      'payment_method', case
        when jsonb_array_length(_parts) > 1 then 'split'
        else coalesce(_parts -> 0 ->> 'payment_method', 'voucher')
      end),
    'sale_items', (
      select jsonb_agg(jsonb_build_object(
        'id', gen_random_uuid(),
        'product_id', line -> 'productId',
        'combo_id', line -> 'comboId',
        'product_name', line -> 'name',
        'quantity', line -> 'quantity',
        'unit_price', -(line ->> 'amount')::numeric / (line ->> 'quantity')::numeric,
        'subtotal', -(line ->> 'amount')::numeric))
      from jsonb_array_elements(_refund -> 'lines') as line),
    'order_items', '[]'::jsonb,
    'pos_payments', _parts,
    'refund_ids', jsonb_build_array(_refund_id)));
end $$;

-- What a redemption left over moved on to a voucher of its own, under the redemption's id. This puts it back, unless it was
-- spent from: the customer has the old slip.
create function internal.return_remainder(_redemption_id uuid) returns void
language sql set search_path = public as $$
  with unspent as (
    select id, parent_voucher_id, original_amount from refund_vouchers
    where id = _redemption_id and parent_voucher_id is not null
      and status = 'active' and remaining_balance = original_amount
    for no key update
  ), emptied as (
    update refund_vouchers set remaining_balance = 0, status = 'redeemed' from unspent where refund_vouchers.id = unspent.id
  )
  update refund_vouchers set remaining_balance = remaining_balance + unspent.original_amount, status = 'active'
  from unspent where refund_vouchers.id = unspent.parent_voucher_id
$$;

-- Puts money back on a voucher that was taken off a sale again, less what a refund has made good since. A redemption that
-- hasn't arrived is refused when it does. Returns the voucher.
create function internal.return_redemption(_id uuid, _voucher_id uuid, _made_good numeric default 0) returns refund_vouchers
language plpgsql set search_path = public as $$
declare
  _voucher refund_vouchers;
  _redeemed voucher_redemptions;
begin
  select * into _voucher from refund_vouchers where id = _voucher_id for no key update;
  insert into internal.returned_redemptions (id, refund_voucher_id) values (_id, _voucher_id) on conflict do nothing;
  if not found then return _voucher; end if;
  delete from voucher_redemptions where id = _id and refund_voucher_id = _voucher_id
  returning * into _redeemed;
  if _redeemed.id is null then return _voucher; end if;
  update internal.returned_redemptions set amount = _redeemed.discount_amount, sale_id = _redeemed.sale_id where id = _id;
  perform internal.return_remainder(_id);
  update refund_vouchers set
    remaining_balance = remaining_balance + _redeemed.discount_amount - least(_made_good, _redeemed.discount_amount),
    status = 'active', redeemed_by = null, redeemed_at = null
  where id = _voucher_id
  returning * into _voucher;
  return _voucher;
end $$;

-- What a sale was paid by voucher beyond what it took off any. Only its till says how a sale was paid, and cash that goes
-- into a pocket and is sent as a voucher would agree with everything else.
create function internal.paid_without_voucher(_sale_id uuid) returns numeric
language plpgsql stable set search_path = public as $$
begin
  return greatest(
    (select coalesce(sum(amount), 0) from pos_payments
     where sale_id = _sale_id and lower(payment_method) = 'voucher' and amount > 0)
    - (select coalesce(sum(discount_amount), 0) from voucher_redemptions
       where sale_id = _sale_id and refund_voucher_id is not null),
    0);
end $$;

-- The same for what was paid with the app.
create function internal.paid_without_wallet(_sale_id uuid) returns numeric
language plpgsql stable set search_path = public as $$
begin
  return (
    select greatest(
      internal.paid_by(sales.id, 'wallet') - coalesce(internal.taken_from_wallet(client_sale_id, customer_id), 0), 0)
    from sales join branches on branches.id = branch_id
    where sales.id = _sale_id and (
      sales.payment_method = 'wallet'
      or exists (select from pos_payments where sale_id = _sale_id and pos_payments.payment_method = 'wallet')));
end $$;

-- Corrects how a sale was paid: header and payment rows together, for drawers and reports read one or the other. What was
-- paid by wallet or voucher has moved that money and stays. Onto an account it comes only where that takes the charge.
create function internal.correct_tender(_sale sales, _method text) returns void
language plpgsql set search_path = public as $$
declare
  _tenant_id constant uuid := (select customer_id from branches where id = _sale.branch_id);
  _charge constant text := 'chg_' || coalesce(_sale.client_sale_id, _sale.id::text);
  _account_id uuid;
  _client fin_customers;
  _missing numeric;
begin
  if not exists (select from pos_payments where sale_id = _sale.id) then
    insert into pos_payments (sale_id, payment_method, amount) values (_sale.id, _sale.payment_method, _sale.total_amount);
  end if;
  update pos_payments set payment_method = _method, tendered = null
  where sale_id = _sale.id and payment_method <> _method
    and (payment_method <> 'wallet' or amount > 0 and amount = internal.paid_without_wallet(_sale.id))
    -- A voucher that was taken stays one; where there was none, the money is somewhere else.
    and (lower(payment_method) <> 'voucher' or amount > 0 and amount = internal.paid_without_voucher(_sale.id));
  if not found then
    raise exception 'Nothing of this sale can be moved to another payment type' using errcode = 'check_violation';
  end if;
  update sales set payment_method = (
    select case when count(distinct payment_method) > 1 then 'split' else min(payment_method) end
    from pos_payments where sale_id = _sale.id)
  where id = _sale.id;

  if _method = 'account' then
    select id into _account_id from patron_accounts where patron_id = _sale.patron_id and customer_id = _tenant_id;
    if _account_id is not null then
      select internal.paid_by(_sale.id, 'account') - coalesce(sum(amount), 0) into _missing
      from patron_account_transactions
      where account_id = _account_id and (internal.belongs_to_charge(reference, _charge) or reference = 'back_' || _charge);
      perform internal.demand_credit(_account_id, _missing);
      -- Charged and given back before, it is charged anew.
      insert into patron_account_transactions (account_id, transaction_type, amount, reference, description)
      select
        _account_id, 'charge', _missing,
        _charge || coalesce('_' || nullif(count(*), 0), ''), 'POS Sale — payment corrected to account'
      from patron_account_transactions where account_id = _account_id and internal.belongs_to_charge(reference, _charge)
      having _missing > 0;
    else
      -- What a debtor owes is the sale itself.
      select * into _client from fin_customers
      where id = _sale.patron_id and tenant_id = _tenant_id and is_active and not is_on_hold
      for no key update;
      if not found then
        raise exception 'This sale has no customer with an account' using errcode = 'check_violation';
      elsif internal.client_outstanding(_client.id) + internal.paid_by(_sale.id, 'account') > coalesce(_client.credit_limit, 0) then
        raise exception 'Over credit limit (R%)', coalesce(_client.credit_limit, 0) using errcode = 'check_violation';
      end if;
    end if;
  end if;
  perform internal.give_back_charges(_sale.id, _tenant_id);
end $$;
