-- What a shop's own word for an order means here. Null for words that mean nothing, such as our own "ready for pickup".
create function internal.web_order_state(_status text) returns text language sql immutable as $$
  select case
    when _status in ('pending', 'on-hold') then 'reserved'
    when _status in ('processing', 'completed') then 'received'
    when _status = 'failed' then 'failed'
    when _status in ('cancelled', 'refunded', 'trash') then 'cancelled'
  end
$$;

-- How far an order has come by the shop's word.
create function internal.web_order_progress(_status text) returns integer language sql immutable as $$
  select coalesce(array_position('{pending,on-hold,failed,processing,completed,cancelled,refunded,trash}', _status), 5)
$$;

-- Which product a line of a shop's order is. A variation is linked by itself, and its parent only where all are one product.
create function internal.linked_product(_store_id uuid, _product bigint, _variation bigint) returns uuid
language sql stable set search_path = public as $$
  select product_id from woocommerce_product_links
  where store_id = _store_id and wc_product_id in (nullif(_variation, 0), nullif(_product, 0))
  order by wc_product_id = _variation desc, last_pushed_at desc nulls last, created_at desc
  limit 1
$$;

create function internal.write_web_lines(_order_id uuid, _store_id uuid, _lines jsonb) returns void
language sql set search_path = public as $$
  delete from woocommerce_order_items where order_id = _order_id;
  insert into woocommerce_order_items (
    order_id, product_id, wc_product_id, wc_variation_id, name, sku, quantity, unit_price, line_total, choices, is_charge, position)
  select
    _order_id, internal.linked_product(_store_id, line.wc_product_id, line.wc_variation_id), line.wc_product_id,
    line.wc_variation_id, line.name, line.sku, line.quantity, line.unit_price, line.line_total,
    coalesce(line.choices, '{}'), coalesce(line.is_charge, false), place
  from jsonb_array_elements(_lines) with ordinality as given(line_json, place)
  cross join jsonb_populate_record(null::woocommerce_order_items, line_json) as line
$$;

-- Writes what a shop says of one of its orders: a new one, a change, or the same once more. The customer has often paid before
-- anybody here knows of it, so nothing that the shop says takes away what was done here. `_is_notice` for what was on its way:
-- notices overtake each other, and an answer says how the order stands.
create function internal.take_web_order(_store_id uuid, _order jsonb, _is_notice boolean) returns uuid
language plpgsql set search_path = public as $$
declare
  _given constant woocommerce_orders := jsonb_populate_record(null::woocommerce_orders, _order);
  _paid_at constant timestamptz := _order ->> 'paid_at';
  _said constant text := internal.web_order_state(_given.wc_status);
  _store woocommerce_stores;
  _known woocommerce_orders;
  _next woocommerce_orders;
  _is_new boolean;
begin
  -- Whoever cuts the link waits, or there is none any more.
  select * into _store from woocommerce_stores where id = _store_id for key share;
  if not found then
    return null;
  end if;
  -- Of an order that was deleted a shop says no more than its number.
  if _given.wc_status is distinct from 'trash' then
    insert into woocommerce_orders (store_id, store_url, branch_id, wc_order_id, state)
    values (_store_id, _store.store_url, _store.branch_id, _given.wc_order_id, 'reserved')
    on conflict (store_id, wc_order_id) do nothing;
    _is_new := found;
  end if;
  select * into _known from woocommerce_orders
  where store_id = _store_id and wc_order_id = _given.wc_order_id for no key update;
  if not found then
    return null;
  end if;
  -- Of two changes in one second the older one is that which had not come as far.
  if _given.modified_at < _known.modified_at
    or _is_notice and _given.modified_at = _known.modified_at
      and internal.web_order_progress(_given.wc_status) < internal.web_order_progress(_known.wc_status) then
    return _known.id;
  end if;
  _next := _known;
  _next.wc_status := _given.wc_status;
  _next.modified_at := coalesce(_given.modified_at, _known.modified_at);
  if _given.wc_status is distinct from 'trash' then
    _next.wc_order_number := _given.wc_order_number;
    _next.fulfilment_type := _given.fulfilment_type;
    _next.payment_method := _given.payment_method;
    -- A shop calls an order paid that is paid on collection, once it is completed.
    _next.paid_online := _paid_at is not null
      and (_store.payment_method_map ->> _given.payment_method) is distinct from 'cash';
    _next.currency := _given.currency;
    _next.customer_name := _given.customer_name;
    _next.customer_email := _given.customer_email;
    _next.customer_phone := _given.customer_phone;
    _next.customer_note := _given.customer_note;
    _next.received_at := least(coalesce(_given.received_at, now()), now());
  end if;

  _next.state := case
    when _known.tillora_sale_id is not null or _known.state = 'completed' or _known.cancelled_here then _known.state
    when _is_new and _next.received_at < _store.orders_since and _said in ('received', 'reserved') then 'completed'
    when _said is null and not _is_new then _known.state
    when _said is null then case when _next.paid_online then 'received' else 'reserved' end
    when _known.state = 'loaded_at_pos' and _said in ('received', 'reserved') then _known.state
    else _said
  end;
  if _next.state = 'completed' and _is_new then
    _next.completed_at := _next.received_at;
  elsif _next.state = 'received' and _known.state <> 'received' then
    _next.due_since := least(coalesce(_paid_at, _given.modified_at, _next.received_at), now());
    _next.cancelled_at := null;
    _next.loaded_at := null;
    _next.loaded_terminal_id := null;
    -- The kitchen has thrown the first slip away.
    if _known.kitchen_cancel_claimed_at is not null then
      _next.kitchen_claimed_at := null;
      _next.kitchen_printed_at := null;
      _next.kitchen_slips := null;
      _next.kitchen_cancel_claimed_at := null;
      _next.kitchen_cancel_printed_at := null;
    end if;
  elsif _next.state in ('cancelled', 'failed') and _known.state not in ('cancelled', 'failed') then
    _next.cancelled_at := now();
  end if;

  -- What is on the fire or on a till's screen stays as it is: shops change lines of unpaid orders only.
  if _given.wc_status is distinct from 'trash'
    and (_is_new or _known.state <> 'loaded_at_pos' and _known.kitchen_claimed_at is null and _known.tillora_sale_id is null
      and _known.state <> 'completed') then
    _next.total := _given.total;
    perform internal.write_web_lines(_known.id, _store_id, _order -> 'items');
  end if;
  if _next is distinct from _known then
    update woocommerce_orders set (
      wc_order_number, wc_status, modified_at, fulfilment_type, payment_method, paid_online, currency, total, customer_name,
      customer_email, customer_phone, customer_note, received_at, state, completed_at, due_since, cancelled_at, loaded_at,
      loaded_terminal_id, kitchen_claimed_at, kitchen_printed_at, kitchen_slips, kitchen_cancel_claimed_at,
      kitchen_cancel_printed_at
    ) = (
      _next.wc_order_number, _next.wc_status, _next.modified_at, _next.fulfilment_type, _next.payment_method,
      _next.paid_online, _next.currency, _next.total, _next.customer_name, _next.customer_email, _next.customer_phone,
      _next.customer_note, _next.received_at, _next.state, _next.completed_at, _next.due_since, _next.cancelled_at,
      _next.loaded_at, _next.loaded_terminal_id, _next.kitchen_claimed_at, _next.kitchen_printed_at, _next.kitchen_slips,
      _next.kitchen_cancel_claimed_at, _next.kitchen_cancel_printed_at)
    where id = _known.id;
  end if;
  return _known.id;
end $$;

-- Has the shop told of something, once its queue is worked through. What changes again before that is told once.
create function internal.tell_web_shop(_store_id uuid, _kind text, _subject text, _payload jsonb) returns void
language sql set search_path = public as $$
  insert into woocommerce_sync_jobs (store_id, kind, subject, payload)
  select id, _kind, _subject, _payload from woocommerce_stores where id = _store_id
  on conflict (store_id, kind, subject) where state in ('queued', 'failed') do update
    set payload = excluded.payload, state = 'queued', attempts = 0, next_run_at = now()
$$;

create function internal.web_order_name(_order woocommerce_orders) returns text language sql immutable as $$
  select '#' || coalesce(nullif(_order.wc_order_number, ''), _order.wc_order_id::text, left(_order.id::text, 8))
$$;

-- Locks the web orders that a new sale rings up. One that was sold already and that nothing but the web shop has paid for isn't
-- sold again: no goods and no money have changed hands for the second sale.
create function internal.demand_unsold_web_orders(_branch_id uuid, _item jsonb) returns void
language plpgsql set search_path = public as $$
declare
  _sold woocommerce_orders;
begin
  perform from woocommerce_orders
  where branch_id = _branch_id
    and id in (select rung_up::uuid from jsonb_array_elements_text(nullif(_item -> 'woo_order_ids', 'null')) as rung_up)
  order by id for no key update;
  if exists (
    select from jsonb_array_elements(_item -> 'pos_payments') as part
    where (part ->> 'amount')::numeric <> 0 and part ->> 'payment_method' <> 'paid_online') then
    return;
  end if;
  select * into _sold from woocommerce_orders
  where branch_id = _branch_id and tillora_sale_id is not null
    and id in (select rung_up::uuid from jsonb_array_elements_text(nullif(_item -> 'woo_order_ids', 'null')) as rung_up)
  limit 1;
  if found then
    raise exception 'This order was settled on another till: web order % was rung up as order %',
      internal.web_order_name(_sold), (select order_number from sales where id = _sold.tillora_sale_id)
      using errcode = 'TL002';
  end if;
end $$;

-- Ties the web orders that a sale has rung up to it. Returns what a person should look at.
create function internal.settle_web_orders(_sale_id uuid, _item jsonb) returns text[]
language plpgsql set search_path = public as $$
declare
  _orders constant uuid[] := array(
    select rung_up::uuid from jsonb_array_elements_text(nullif(_item -> 'woo_order_ids', 'null')) as rung_up);
  _sale sales;
  _order woocommerce_orders;
  _is_told boolean;
  _paid numeric := 0;
  _unknown numeric;
  _warnings text[] := '{}';
begin
  if _orders = '{}' and _item #>> '{sale,payment_method}' is distinct from 'paid_online' and not exists (
    select from jsonb_array_elements(_item -> 'pos_payments') as part where part ->> 'payment_method' = 'paid_online') then
    return _warnings;
  end if;
  select * into _sale from sales where id = _sale_id;
  if _sale.payment_status = 'voided' then
    return _warnings;
  end if;
  for _order in
    select * from woocommerce_orders where id = any (_orders) and branch_id = _sale.branch_id order by id for no key update
  loop
    if _order.tillora_sale_id = _sale_id then
      continue;
    elsif _order.tillora_sale_id is not null then
      _warnings := _warnings || format('Its web order %s was rung up before, as order %s',
        internal.web_order_name(_order), (select order_number from sales where id = _order.tillora_sale_id));
      continue;
    end if;
    _paid := _paid + case when _order.paid_online then _order.total else 0 end;
    if _order.state in ('cancelled', 'failed') then
      _warnings := _warnings || format('Web order %s was cancelled before', internal.web_order_name(_order));
    end if;
    update woocommerce_orders set
      tillora_sale_id = _sale_id,
      state = case when state = 'completed' then state else 'loaded_at_pos' end,
      loaded_at = coalesce(loaded_at, now()),
      loaded_terminal_id = coalesce(loaded_terminal_id, _sale.terminal_id)
    where id = _order.id;
    -- The till tells the kitchen with the sale. One that takes the kitchen to know is wrong where nobody has said so: the next till
    -- then prints the slip.
    _is_told := exists (
      select from jsonb_array_elements(_item -> 'order_items') as row where row ->> 'woo_order_id' = _order.id::text);
    update woocommerce_orders set
      kitchen_claimed_at = coalesce(kitchen_claimed_at, now()),
      kitchen_failed = false,
      kitchen_printed_at = case when _is_told then now() end,
      kitchen_slips = case when _is_told then 1 end,
      kitchen_cancel_claimed_at = null,
      kitchen_cancel_printed_at = null
    -- The kitchen has thrown away what was cancelled, and is sold all the same.
    where id = _order.id and (kitchen_cancel_claimed_at is not null
      or kitchen_printed_at is null and not internal.is_web_slip_coming(_order));
  end loop;
  if _paid <> 0 and abs(_paid - internal.paid_by(_sale_id, 'paid_online')) > 0.01 then
    _warnings := _warnings || format('R%s was paid in the web shop, and R%s of it was rung up',
      _paid, internal.paid_by(_sale_id, 'paid_online'));
  elsif _paid = 0 then
    -- No drawer and no card machine would miss it.
    _unknown := internal.paid_by(_sale_id, 'paid_online')
      - (select coalesce(sum(total), 0) from woocommerce_orders where tillora_sale_id = _sale_id and paid_online)
      - (select coalesce(sum(total), 0) from external_orders where tillora_sale_id = _sale_id and payment_state = 'paid');
    if _unknown > 0.01 then
      _warnings := _warnings || format('R%s was rung up as paid online, and no order was', _unknown);
    end if;
  end if;
  if _warnings <> '{}' then
    perform internal.note_risk(
      customer_id, id, 'web_order_differs', 'sale', _sale.user_id, _sale.total_amount,
      concat_ws(': ', _sale.order_number, array_to_string(_warnings, ' | ')), now())
    from branches where id = _sale.branch_id;
  end if;
  return _warnings;
end $$;

-- Orders that are older reach the kitchen when they are rung up: nobody waits for them at the counter any more.
create function internal.web_slip_limit() returns timestamptz language sql stable as $$
  select now() - interval '30 minutes'
$$;

-- A till that has claimed a slip and says nothing for so long is gone.
create function internal.web_claim_limit() returns timestamptz language sql stable as $$
  select clock_timestamp() - interval '60 seconds'
$$;

-- A till has taken the slip upon itself. Where that one is gone, the next one prints it and says that it may be a copy.
create function internal.is_web_slip_coming(_order woocommerce_orders) returns boolean language sql stable as $$
  select _order.kitchen_claimed_at is not null and _order.kitchen_printed_at is null and not _order.kitchen_failed
    and _order.due_since > internal.web_slip_limit()
$$;

-- Which lines of a sale the kitchen knows already, as `internal.leave_behind` tells it: another till has printed the slip of their
-- web order since, or has rung it up.
create function internal.told_web_lines(_branch_id uuid, _item jsonb) returns jsonb
language plpgsql stable set search_path = public as $$
begin
  return (
    select coalesce(jsonb_object_agg(row ->> 'line', 0), '{}')
    from jsonb_array_elements(_item -> 'order_items') as row
    join woocommerce_orders as known on known.id = (row ->> 'woo_order_id')::uuid and known.branch_id = _branch_id
    where row ->> 'line' is not null and kitchen_cancel_claimed_at is null and (
      tillora_sale_id is not null or kitchen_printed_at is not null and kitchen_slips <> 0
      or internal.is_web_slip_coming(known)));
end $$;

-- Web orders of which the kitchen is still to be told.
create function internal.due_web_orders(_branch_id uuid) returns setof woocommerce_orders
language sql stable set search_path = public as $$
  select orders.* from woocommerce_orders as orders join woocommerce_stores as store on store.id = store_id
  where orders.branch_id = _branch_id and auto_print_kitchen and kitchen_printed_at is null
    -- One that a till had claimed before another has loaded it is on that till's cart as known to the kitchen, and stays so when
    -- it is rung up.
    and (state = 'received' or state = 'loaded_at_pos' and kitchen_claimed_at is not null)
$$;

-- Orders that the kitchen has on paper, or may have, and that were cancelled since.
create function internal.due_web_cancellations(_branch_id uuid) returns setof woocommerce_orders
language sql stable set search_path = public as $$
  select * from woocommerce_orders
  where branch_id = _branch_id and state in ('cancelled', 'failed') and cancelled_at > internal.web_slip_limit()
    and tillora_sale_id is null and kitchen_claimed_at is not null and kitchen_slips is distinct from 0
    and kitchen_cancel_printed_at is null
$$;

-- Gives one till the next slip that the kitchen should have, and keeps it from the others while that one prints.
create function internal.claim_web_slip(_branch_id uuid) returns jsonb
language plpgsql set search_path = public as $$
declare
  _order woocommerce_orders;
  _is_cancelled boolean := false;
begin
  select orders.* into _order from woocommerce_orders as orders
  where id in (
      select id from internal.due_web_orders(_branch_id)
      where due_since > internal.web_slip_limit()
        and (kitchen_claimed_at is null or kitchen_claimed_at < internal.web_claim_limit()))
  order by due_since limit 1 for no key update skip locked;
  if not found then
    _is_cancelled := true;
    select orders.* into _order from woocommerce_orders as orders
    where id in (
        select id from internal.due_web_cancellations(_branch_id)
        where kitchen_cancel_claimed_at is null or kitchen_cancel_claimed_at < internal.web_claim_limit())
    order by cancelled_at limit 1 for no key update skip locked;
    if not found then
      return null;
    end if;
  end if;
  -- Somebody may have claimed it between the search and the lock.
  if not _is_cancelled and (_order.kitchen_claimed_at >= internal.web_claim_limit() or _order.kitchen_printed_at is not null)
    or _is_cancelled
      and (_order.kitchen_cancel_claimed_at >= internal.web_claim_limit() or _order.kitchen_cancel_printed_at is not null) then
    return internal.claim_web_slip(_branch_id);
  end if;
  update woocommerce_orders set
    kitchen_claimed_at = case when _is_cancelled then kitchen_claimed_at else clock_timestamp() end,
    kitchen_failed = false,
    kitchen_cancel_claimed_at = case when _is_cancelled then clock_timestamp() end
  where id = _order.id;
  return jsonb_build_object(
    'orderId', _order.id,
    'isCancelled', _is_cancelled,
    'mayBeCopy', case
      when _is_cancelled then _order.kitchen_cancel_claimed_at is not null
      else _order.kitchen_claimed_at is not null and not _order.kitchen_failed
    end,
    'number', internal.web_order_name(_order),
    'fulfilmentType', _order.fulfilment_type,
    'customerName', _order.customer_name,
    'customerNote', _order.customer_note,
    'orderedAt', _order.due_since,
    'items', (
      select coalesce(jsonb_agg(jsonb_build_object(
        'name', item.name, 'quantity', coalesce(quantity, 1), 'choices', choices, 'kitchenStationId',
        internal.station_at(_branch_id, kitchen_station_id)
      ) order by position), '[]')
      from woocommerce_order_items as item
      left join products on products.id = product_id
      where order_id = _order.id and not is_charge));
end $$;
