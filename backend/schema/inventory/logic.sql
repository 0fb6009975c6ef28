-- How stock moves. Documents don't change quantities themselves: after each change of a document,
-- internal.settle_stock compares what it means for the stock now (internal.stock_due) with what was moved for
-- it so far, and moves the difference. So a sale that is uploaded twice, or completed, reopened and completed
-- again, takes its goods once, and a voided one gives back exactly what it took.

-- Which location of a branch a movement changes: sales leave the sales location, everything else goes through the one where
-- goods are received. What isn't there is taken from where it is. A location follows a product from the first delivery or
-- transfer into it, and then holds all that the branch has.
create function internal.change_at_location(
  p_branch_id uuid,
  p_product_id uuid,
  p_quantity numeric,
  p_movement_type text,
  p_balance numeric
) returns void
language plpgsql set search_path = public as $$
begin
  update stock_location_inventory set qty_on_hand = qty_on_hand + p_quantity
  where id = (
    select held.id
    from stock_location_inventory held join stock_locations place on place.id = location_id
    where held.branch_id = p_branch_id and product_id = p_product_id
    order by
      case when p_movement_type = 'sale' then is_default_sales else is_default_grv end desc,
      is_default_grv desc, qty_on_hand desc, held.id
    limit 1);
  if not found and p_movement_type in ('grv', 'transfer_in') then
    insert into stock_location_inventory (branch_id, location_id, product_id, qty_on_hand)
    select p_branch_id, id, p_product_id, p_balance from stock_locations
    where branch_id = p_branch_id and is_default_grv limit 1;
  end if;
end $$;

-- Goods that lay there without a cost are worth something from now on.
create function internal.note_known_cost(p_branch_id uuid, p_product_id uuid, p_quantity numeric, p_cost numeric) returns void
language plpgsql set search_path = public as $$
begin
  insert into stock_movements (
    branch_id, product_id, movement_type, quantity, balance_after, unit_cost, revalued, reference_type, notes,
    is_sandbox, awaits_posting
  )
  select
    id, p_product_id, 'adjustment', 0, p_quantity, p_cost, -p_quantity * p_cost, 'branch_stock', 'Its cost is known now',
    is_sandbox, not is_sandbox
  from branches where id = p_branch_id and p_quantity * p_cost <> 0;
end $$;

-- Changes the quantity on hand and what the goods there have cost on average. Goods come in at `cost`, or at the average
-- where nobody says what they cost, and leave at the average. What the shelf lacked was sold at the old average: `revalued`
-- is how much more it has really cost.
create function internal.change_on_hand(
  p_branch_id uuid,
  p_product_id uuid,
  p_quantity numeric,
  p_movement_type text,
  inout cost numeric,
  out balance numeric,
  out revalued numeric
)
language plpgsql security definer set search_path = public as $$
declare
  before record;
  average numeric;
  worth numeric;
begin
  -- Tells record_stock_edit that this change has its own movement.
  perform set_config('tillora.moving_stock', 'yes', true);
  loop
    select id, quantity, average_cost into before from branch_stock
    where branch_id = p_branch_id and product_id = p_product_id
    for no key update;
    exit when found;
    insert into branch_stock (branch_id, product_id) values (p_branch_id, p_product_id) on conflict do nothing;
  end loop;

  balance := before.quantity + p_quantity;
  average := coalesce(
    before.average_cost, (select nullif(cost_excl, 0) from products where id = p_product_id), nullif(cost, 0));
  if before.average_cost is null then
    perform internal.note_known_cost(p_branch_id, p_product_id, before.quantity, average);
  end if;
  revalued := 0;
  cost := coalesce(cost, average, 0);
  if cost <> average then
    worth := before.quantity * average + p_quantity * cost;
    if before.quantity >= 0 and balance > 0 and worth >= 0 then
      average := worth / balance;
    else
      if p_quantity > 0 then average := cost; end if;
      revalued := worth - balance * average;
    end if;
  end if;

  update branch_stock set
    quantity = balance,
    average_cost = average,
    last_restocked_at = case
      when p_quantity > 0 and p_movement_type in ('grv', 'transfer_in') then now()
      else last_restocked_at
    end
  where id = before.id;
  perform set_config('tillora.moving_stock', '', true);
  perform internal.change_at_location(p_branch_id, p_product_id, p_quantity, p_movement_type, balance);
end $$;

-- The one way to move stock: positive into the branch, negative out of it. Returns the new quantity on hand.
-- With p_on_hand false the movement is only put on record, for products that the branch keeps no stock of.
create function internal.move_stock(
  p_branch_id uuid,
  p_product_id uuid,
  p_quantity numeric,
  p_movement_type text,
  p_reference_type text,
  p_reference_id uuid,
  p_unit_cost numeric default null,
  p_notes text default null,
  p_created_by uuid default null,
  p_is_sandbox boolean default null,
  p_on_hand boolean default true,
  p_moved_at timestamptz default null
) returns numeric
language plpgsql security definer set search_path = public as $$
declare
  pack record;
  balance numeric;
  sandbox boolean;
  worth_more numeric := 0;
begin
  if coalesce(p_quantity, 0) = 0 then
    return (select quantity from branch_stock where branch_id = p_branch_id and product_id = p_product_id);
  end if;
  sandbox := coalesce(p_is_sandbox, (select is_sandbox from branches where id = p_branch_id), false);
  if p_on_hand then
    select moved.cost, moved.balance, moved.revalued into p_unit_cost, balance, worth_more
    from internal.change_on_hand(p_branch_id, p_product_id, p_quantity, p_movement_type, p_unit_cost) as moved;
  else
    p_unit_cost := coalesce(p_unit_cost, (select cost_excl from products where id = p_product_id));
  end if;
  insert into stock_movements (
    branch_id, product_id, movement_type, quantity, balance_after, unit_cost, revalued,
    reference_type, reference_id, notes, created_by, is_sandbox, awaits_posting, moved_at
  ) values (
    p_branch_id, p_product_id, p_movement_type, p_quantity, balance, p_unit_cost, worth_more,
    p_reference_type, p_reference_id, p_notes,
    coalesce(p_created_by, access.author()),
    sandbox, p_on_hand and not sandbox and p_reference_type not in ('sale', 'refund'),
    coalesce(p_moved_at, clock_timestamp())
  );

  -- The shelf is empty and a closed pack of the product is in the branch: someone has opened it.
  if p_movement_type = 'sale' and p_quantity < 0 and balance < 0 then
    select link.id, link.parent_product_id, link.child_quantity, stock.quantity, stock.average_cost into pack
    from product_bundles link
    join branch_stock stock on stock.branch_id = p_branch_id and stock.product_id = link.parent_product_id
    where link.child_product_id = p_product_id
      and link.auto_break_down and link.child_quantity > 0 and stock.quantity >= 1
    order by link.child_quantity, link.id
    limit 1;
    if found then
      pack.quantity := least(ceil(-balance / pack.child_quantity), floor(pack.quantity));
      perform internal.move_stock(
        p_branch_id, pack.parent_product_id, -pack.quantity, 'adjustment', 'product_bundle', pack.id,
        p_notes => 'Pack opened', p_created_by => p_created_by, p_is_sandbox => p_is_sandbox
      );
      balance := internal.move_stock(
        p_branch_id, p_product_id, pack.quantity * pack.child_quantity, 'adjustment',
        'product_bundle', pack.id, pack.average_cost / pack.child_quantity,
        p_notes => 'Pack opened', p_created_by => p_created_by, p_is_sandbox => p_is_sandbox
      );
    end if;
  end if;
  return balance;
end $$;

-- A recipe's quantity in the unit in which the ingredient is stocked. Null where the product doesn't tell:
-- 50 g of something stocked by the piece, without its yield, is no quantity to take from the shelf. Its twin in
-- src/catalogue/recipes/recipeUnits.ts says what a dish costs.
create function internal.in_stock_units(
  p_quantity numeric,
  p_unit text,
  p_sold_unit text,
  p_base_unit text,
  p_yield numeric
) returns numeric language sql immutable as $$
  with unit (name, family, factor) as (
    values
      ('mg', 'mass', 0.001), ('g', 'mass', 1), ('oz', 'mass', 28.3495), ('lb', 'mass', 453.592),
      ('kg', 'mass', 1000),
      ('ml', 'volume', 1), ('tsp', 'volume', 5), ('tbsp', 'volume', 15), ('cup', 'volume', 240),
      ('l', 'volume', 1000), ('litre', 'volume', 1000),
      ('each', 'count', 1), ('unit', 'count', 1), ('portion', 'count', 1), ('slice', 'count', 1),
      ('head', 'count', 1), ('piece', 'count', 1)
  ),
  used as (select * from unit where name = coalesce(nullif(lower(trim(p_unit)), ''), 'each'))
  select round(coalesce(
    (
      select p_quantity * used.factor / sold.factor
      from used join unit sold using (family)
      where sold.name = lower(trim(p_sold_unit)) and family <> 'count'
    ),
    (
      select p_quantity * used.factor / base.factor / case when p_yield > 0 then p_yield else 1 end
      from used join unit base using (family)
      where base.name = coalesce(nullif(lower(trim(p_base_unit)), ''), 'each')
        and (family = 'count' or p_yield > 1)
    ),
    -- A pack of what is stocked by the pack, and a whole lettuce although its grams are known.
    case
      when coalesce(nullif(lower(trim(p_unit)), ''), 'each') = coalesce(nullif(lower(trim(p_sold_unit)), ''), 'each')
      then p_quantity
    end
  ), 6)
$$;

-- What leaves the shelf when a product is sold: the single items of a pack that is linked to them, the
-- ingredients of a dish, else the product itself. A product made in batches is on the shelf itself; its
-- ingredients left when the batch was done.
create function internal.stock_sold_with(
  p_branch_id uuid,
  p_product_id uuid,
  p_quantity numeric,
  p_with_dishes boolean default true,
  p_within uuid[] default '{}'
) returns table (product_id uuid, quantity numeric)
language plpgsql stable as $$
#variable_conflict use_column
begin
  if p_product_id = any (p_within) then
    return;
  end if;
  if exists (select from product_bundles where parent_product_id = p_product_id and auto_deduct_child) then
    return query
      select part.product_id, part.quantity
      from product_bundles link
      cross join internal.stock_sold_with(
        p_branch_id, link.child_product_id, p_quantity * coalesce(link.child_quantity, 1), p_with_dishes,
        p_within || p_product_id
      ) part
      where link.parent_product_id = p_product_id and link.auto_deduct_child;
  elsif exists (select from recipe_items where product_id = p_product_id) and not exists (
    select from production_batches
    where product_id = p_product_id and branch_id = p_branch_id and status = 'completed'
  ) then
    if p_with_dishes then
      return query
        select part.product_id, part.quantity
        from recipe_items line
        join products component on component.id = line.component_id
        cross join lateral (
          select p_quantity * line.quantity * (1 + coalesce(line.waste_factor, 0) / 100) as amount
        ) needed
        cross join lateral (
          select sub.product_id, sub.quantity
          from internal.stock_sold_with(
            p_branch_id, line.component_id, needed.amount, true, p_within || p_product_id
          ) sub
          where line.is_sub_recipe
          union all
          select line.component_id, internal.in_stock_units(
            needed.amount, line.unit, component.sold_unit, component.base_unit, component.pack_qty_base
          )
          where not line.is_sub_recipe
        ) part
        where line.product_id = p_product_id and part.quantity is not null;
    end if;
  else
    return query select p_product_id, p_quantity;
  end if;
end $$;

-- What a document has moved of a product had cost so much on average.
create function internal.cost_moved(p_source text, p_id uuid, p_product_id uuid) returns numeric
language sql stable set search_path = public as $$
  select sum(quantity * unit_cost) / nullif(sum(quantity), 0)
  from stock_movements
  where reference_type = p_source and reference_id = p_id and product_id = p_product_id and balance_after is not null
$$;

-- What the supplier charges for a line of a voucher, less its discounts and without VAT. What goes back to him stands below zero.
create function internal.charged_for(p_line grv_lines) returns numeric language sql immutable as $$
  select sign(p_line.quantity_received) * greatest(
    abs(p_line.quantity_received) * p_line.unit_cost * (1 - coalesce(p_line.discount_percent, 0) / 100)
      - coalesce(p_line.trade_disc, 0) - coalesce(p_line.rebate_disc, 0) - coalesce(p_line.other_disc, 0), 0)
$$;

-- What came in with each line of a voucher, free goods too, and what a unit of it has cost: the line less its discounts,
-- with its share of the freight. Null where the voucher names no cost.
create function internal.received_lines(p_grv grv_headers)
returns table (id uuid, product_id uuid, units numeric, unit_cost numeric)
language sql stable set search_path = public as $$
  with line as (
    select
      id, product_id, unit_cost, coalesce(quantity_received, 0) as received,
      coalesce(quantity_received, 0) + coalesce(free_qty, 0) as units,
      internal.charged_for(line) as net
    from grv_lines as line where grv_id = p_grv.id
  ), share as (
    select
      *,
      case when sum(greatest(net, 0)) over () > 0 then greatest(net, 0) / sum(greatest(net, 0)) over ()
        else greatest(units, 0) / nullif(sum(greatest(units, 0)) over (), 0) end as of_freight
    from line
  )
  select
    id, product_id, units,
    case when received = 0 or unit_cost <> 0
      then (coalesce(net, 0) + coalesce(p_grv.freight_amount, 0) * coalesce(of_freight, 0)) / nullif(units, 0) end
  from share
$$;

-- The same for a line of a sale, with the choices that were made for it.
create function internal.stock_sold_with_line(
  p_branch_id uuid,
  p_sale_item_id uuid,
  p_product_id uuid,
  p_quantity numeric
) returns table (product_id uuid, quantity numeric)
language sql stable as $$
  select product_id, quantity from internal.stock_sold_with(p_branch_id, p_product_id, p_quantity)
  where p_product_id is not null
  union all
  select choice.stock_item_id, p_quantity * picked.quantity * coalesce(choice.stock_qty_per_unit, 1)
  from sale_modifiers picked join modifier_items choice on choice.id = picked.modifier_item_id
  where picked.sale_item_id = p_sale_item_id and choice.stock_item_id is not null
$$;

-- What a document, as it stands now, means for the stock of its branches.
create function internal.stock_due(p_source text, p_id uuid)
returns table (branch_id uuid, product_id uuid, quantity numeric, unit_cost numeric)
language plpgsql stable as $$
#variable_conflict use_column
begin
  if p_source = 'sale' then
    return query
      select sale.branch_id, part.product_id, -part.quantity, null::numeric
      from sales sale
      join sale_items item on item.sale_id = sale.id
      cross join internal.stock_sold_with_line(sale.branch_id, item.id, item.product_id, item.quantity) part
      where sale.id = p_id
        and sale.branch_id is not null
        and sale.order_status = 'completed'
        and lower(sale.payment_status) <> 'voided'
        and not sale.is_historical and not item.is_historical
        -- Goods taken back in exchange: the refund has returned them already.
        and item.unit_price >= 0;

  elsif p_source = 'refund' then
    -- Goods come back, at what they had cost, and cooked food doesn't. A sale that is voided or deleted gives everything
    -- back itself.
    return query
      select refund.branch_id, part.product_id, part.quantity, internal.cost_moved('sale', sale.id, part.product_id)
      from refunds refund
      join sales sale on sale.id = refund.original_sale_id
        and sale.order_status = 'completed' and lower(sale.payment_status) <> 'voided'
      join refund_lines line on line.refund_id = refund.id
      cross join internal.stock_sold_with(refund.branch_id, line.product_id, line.quantity, false) part
      where refund.id = p_id and refund.status in ('processed', 'approved') and line.product_id is not null;

  elsif p_source = 'grv' then
    return query
      select grv.branch_id, line.product_id, line.units, line.unit_cost
      from grv_headers grv cross join internal.received_lines(grv) line
      where grv.id = p_id and grv.status in ('received', 'posted') and line.product_id is not null;

  elsif p_source = 'transfer' then
    -- On receipt the source has given only what arrived: what fell short returns to it.
    return query
      with line as (
        select
          from_branch_id, to_branch_id, status, product_id,
          case status
            when 'received' then coalesce(quantity_received, quantity_sent)
            else quantity_sent
          end as quantity
        from transfer_headers join transfer_lines on transfer_id = transfer_headers.id
        where transfer_headers.id = p_id and status in ('in_transit', 'received')
      )
      select from_branch_id, product_id, -quantity, null::numeric from line
      union all
      -- They are worth what they were worth where they came from.
      select to_branch_id, product_id, quantity, nullif(internal.cost_moved('transfer', p_id, product_id), 0)
      from line where status = 'received';

  elsif p_source = 'stock_issue' then
    return query
      select issue.branch_id, item.product_id, -item.quantity, item.unit_cost
      from stock_issues issue join stock_issue_items item on item.stock_issue_id = issue.id
      where issue.id = p_id and issue.status = 'issued';

  elsif p_source = 'production' then
    return query
      select
        batch.branch_id, batch.product_id, coalesce(nullif(batch.actual_yield, 0), batch.quantity_produced),
        batch.cost_per_unit
      from production_batches batch
      where batch.id = p_id and batch.status = 'completed'
      union all
      -- What the kitchen makes fresh for it is on no shelf: its own ingredients are.
      select batch.branch_id, taken.product_id, -taken.quantity, null
      from production_batches batch
      join production_batch_ingredients ingredient on ingredient.batch_id = batch.id
      join products product on product.id = ingredient.product_id
      cross join lateral (
        select internal.in_stock_units(
          ingredient.actual_qty, ingredient.unit, product.sold_unit, product.base_unit, product.pack_qty_base) as quantity
      ) used
      cross join lateral (
        select exists (
          select from recipe_items
          where product_id = batch.product_id and component_id = ingredient.product_id and is_sub_recipe) as is_made
      ) sub
      cross join lateral (
        select ingredient.product_id, used.quantity where not is_made
        union all
        select made.product_id, made.quantity
        from internal.stock_sold_with(
          batch.branch_id, ingredient.product_id, used.quantity, true, array[batch.product_id]) made
        where is_made
      ) taken
      -- What is thrown away after tasting has used them too.
      where batch.id = p_id and batch.status in ('completed', 'rejected');

  elsif p_source = 'sales_order' then
    -- Goods leave once, with the note or with the invoice, whichever comes first.
    return query
      select sold.branch_id, part.product_id, -part.quantity, null::numeric
      from sales_orders sold
      join sales_order_lines line on line.sales_order_id = sold.id
      cross join greatest(line.quantity_delivered, line.quantity_invoiced) as gone
      cross join internal.stock_sold_with(sold.branch_id, line.product_id, gone) part
      where sold.id = p_id and sold.branch_id is not null and line.product_id is not null and gone > 0;

  elsif p_source in ('delivery_note', 'sales_invoice', 'credit_note') then
    return query
      select document.branch_id, part.product_id, document.sign * part.quantity, document.unit_cost
      from (
        select note.branch_id, item.product_id, item.quantity, -1 as sign, null::numeric as unit_cost
        from delivery_notes note join delivery_note_items item on item.delivery_note_id = note.id
        where p_source = 'delivery_note' and note.id = p_id and note.voided_at is null and item.sales_order_line_id is null
        union all
        select invoice.branch_id, line.product_id, line.quantity, -1, null
        from sales_invoices invoice join sales_invoice_lines line on line.invoice_id = invoice.id
        where p_source = 'sales_invoice' and invoice.id = p_id and invoice.voided_at is null
          and line.sales_order_line_id is null and line.delivery_note_item_id is null
        union all
        select credit.branch_id, item.product_id, item.quantity, 1,
          internal.cost_moved('sales_invoice', credit.original_invoice_id, item.product_id)
        from credit_notes credit join credit_note_items item on item.credit_note_id = credit.id
        where p_source = 'credit_note' and credit.id = p_id and credit.status = 'posted' and credit.goods_came_back
      ) document
      cross join internal.stock_sold_with(document.branch_id, document.product_id, document.quantity, document.sign < 0) part
      where document.branch_id is not null and document.product_id is not null and document.quantity > 0;

  else
    raise exception 'No stock rule for "%"', p_source;
  end if;
end $$;

-- With p_changes it moves those alone, and leaves what was moved before as it is.
create function internal.settle_stock(
  p_source text,
  p_id uuid,
  p_actor uuid default null,
  p_is_sandbox boolean default null,
  p_changes jsonb default null
) returns void
language plpgsql security definer set search_path = public as $$
declare
  step record;
  -- A till without a line tells of its sales later. What is changed afterwards happens now.
  happened_at constant timestamptz := case p_source
    when 'sale' then (select created_at from sales where id = p_id)
    when 'refund' then (select created_at from refunds where id = p_id)
  end;
begin
  for step in
    with due as (
      select
        branch_id, product_id, sum(quantity) as quantity,
        sum(quantity * unit_cost) / nullif(sum(quantity) filter (where unit_cost is not null), 0) as unit_cost
      from (
        select * from internal.stock_due(p_source, p_id) where p_changes is null
        union all
        select branch_id, product_id, quantity, null from stock_movements
        where p_changes is not null and reference_type = p_source and reference_id = p_id
        union all
        select branch_id, product_id, quantity, null
        from jsonb_to_recordset(p_changes) as (branch_id uuid, product_id uuid, quantity numeric)
      ) meant
      group by branch_id, product_id
    ),
    moved as (
      select
        branch_id, product_id, sum(quantity) as quantity, bool_or(balance_after is not null) as on_hand,
        bool_or(is_sandbox) as is_sandbox, sum(quantity * unit_cost) / nullif(sum(quantity), 0) as unit_cost
      from stock_movements
      where reference_type = p_source and reference_id = p_id
      group by branch_id, product_id
    )
    select
      branch_id, product_id,
      -- What is taken back goes at the cost at which it came.
      case when (coalesce(due.quantity, 0) - moved.quantity) * moved.quantity < 0 then moved.unit_cost
        else due.unit_cost end as unit_cost,
      coalesce(due.quantity, 0) - coalesce(moved.quantity, 0) as quantity,
      moved.quantity is null as is_first,
      coalesce(moved.is_sandbox, p_is_sandbox) as is_sandbox,
      -- A branch keeps stock of the goods that it lists, also of what somebody has just added by hand. What its kitchen makes
      -- is on no shelf, so it stays without, as does all else that a till sells; deliveries begin a stock.
      coalesce(
        moved.on_hand,
        p_source not in ('sale', 'refund', 'sales_order', 'delivery_note', 'sales_invoice', 'credit_note') or exists (
          select from branch_stock stock
          where stock.branch_id = branches.id and stock.product_id = products.id
        ) or products.kitchen_station_id is null and exists (
          select from branch_products listing
          where listing.branch_id = branches.id and listing.product_id = products.id
        )
      ) as on_hand
    from due
    full join moved using (branch_id, product_id)
    -- A document may go together with its branch or product.
    join branches on branches.id = branch_id
    join products on products.id = product_id
    where coalesce(due.quantity, 0) <> coalesce(moved.quantity, 0)
    -- In one order for everybody, or two tills that sell the same goods wait for each other for ever.
    order by branch_id, product_id
  loop
    perform internal.move_stock(
      step.branch_id, step.product_id, step.quantity,
      case p_source
        when 'refund' then 'sale'
        when 'sales_order' then 'sale'
        when 'delivery_note' then 'sale'
        when 'sales_invoice' then 'sale'
        when 'credit_note' then 'sale'
        when 'stock_issue' then 'adjustment'
        when 'transfer' then case when step.quantity > 0 then 'transfer_in' else 'transfer_out' end
        else p_source
      end,
      p_source, p_id, step.unit_cost,
      p_created_by => p_actor, p_is_sandbox => step.is_sandbox, p_on_hand => step.on_hand,
      p_moved_at => case when step.is_first then happened_at end
    );
  end loop;
  if found and p_source in ('sale', 'refund') then
    perform internal.post_changed_cost(p_source, p_id);
  end if;
end $$;

-- Sales: the header may be completed before or after its lines are written.

create function settle_sale() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  if tg_op = 'DELETE' then
    perform internal.settle_stock('sale', old.id);
  else
    perform internal.settle_stock('sale', new.id, new.user_id, new.is_sandbox);
    perform internal.settle_stock('refund', id, refunded_by) from refunds where original_sale_id = new.id;
  end if;
  return null;
end $$;
-- Only when it begins or ceases to count: settled again for anything else, a sale of last week would be booked by the recipes
-- of today.
create trigger settle_sale after update of order_status, payment_status on sales
  for each row
  when (
    (old.order_status = 'completed' and lower(old.payment_status) <> 'voided')
    is distinct from (new.order_status = 'completed' and lower(new.payment_status) <> 'voided')
  )
  execute function settle_sale();
create trigger settle_deleted_sale after delete on sales
  for each row execute function settle_sale();

create function settle_sale_lines() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  sale record;
begin
  for sale in
    select id, user_id, is_sandbox from sales
    where id in (select sale_id from changed) and order_status = 'completed' and not is_historical
    order by id
    for no key update
  loop
    perform internal.settle_stock('sale', sale.id, sale.user_id, sale.is_sandbox);
  end loop;
  return null;
end $$;
create trigger settle_new_lines after insert on sale_items
  referencing new table as changed for each statement execute function settle_sale_lines();
create trigger settle_removed_lines after delete on sale_items
  referencing old table as changed for each statement execute function settle_sale_lines();

-- A corrected line moves what it sells more or less. All other lines keep what their recipes said when they were booked.
create function settle_changed_sale_lines() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  sale record;
begin
  for sale in
    with line as (
      select sale_id, id, product_id, sum(quantity) as quantity
      from (
        select sale_id, id, product_id, quantity from rows_now where not is_historical and unit_price >= 0
        union all
        select sale_id, id, product_id, -quantity from rows_before where not is_historical and unit_price >= 0
      ) version
      group by sale_id, id, product_id
      having sum(quantity) <> 0
    )
    select id, user_id, is_sandbox, (
      select jsonb_agg(jsonb_build_object('branch_id', branch_id, 'product_id', sold.product_id, 'quantity', -sold.quantity))
      from line cross join internal.stock_sold_with_line(branch_id, line.id, line.product_id, line.quantity) sold
      where line.sale_id = sales.id
    ) as changes
    from sales
    where id in (select sale_id from line)
      and branch_id is not null
      and order_status = 'completed' and lower(payment_status) <> 'voided' and not is_historical
    order by id
    for no key update
  loop
    perform internal.settle_stock('sale', sale.id, sale.user_id, sale.is_sandbox, coalesce(sale.changes, '[]'));
  end loop;
  return null;
end $$;
create trigger settle_changed_lines after update on sale_items
  referencing old table as rows_before new table as rows_now
  for each statement execute function settle_changed_sale_lines();

create function settle_sale_modifiers() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  sale record;
begin
  for sale in
    select id, user_id, is_sandbox from sales
    where order_status = 'completed' and not is_historical and id in (
      select sale_id from sale_items where sale_items.id in (
        select sale_item_id from changed
        join modifier_items on modifier_items.id = modifier_item_id
        where stock_item_id is not null
      )
    )
    order by id
    for no key update
  loop
    perform internal.settle_stock('sale', sale.id, sale.user_id, sale.is_sandbox);
  end loop;
  return null;
end $$;
create trigger settle_new_modifiers after insert on sale_modifiers
  referencing new table as changed for each statement execute function settle_sale_modifiers();

create function settle_refund() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  perform internal.settle_stock('refund', new.id, new.refunded_by);
  return null;
end $$;
create trigger settle_refund after update of status, original_sale_id on refunds
  for each row when ((old.status, old.original_sale_id) is distinct from (new.status, new.original_sale_id))
  execute function settle_refund();

create function settle_refund_lines() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  refund record;
begin
  for refund in
    select id, refunded_by from refunds
    where id in (select refund_id from changed)
    order by id
    for no key update
  loop
    perform internal.settle_stock('refund', refund.id, refund.refunded_by);
  end loop;
  return null;
end $$;
create trigger settle_new_lines after insert on refund_lines
  referencing new table as changed for each statement execute function settle_refund_lines();

-- Documents that book stock when their status changes.

-- The argument lists the changes of status that exist. Two people who act on one document, each on the status
-- that his screen shows, would else move its goods twice.
create function guard_stock_document() returns trigger language plpgsql as $$
begin
  if tg_op = 'INSERT' then
    if new.status <> 'draft' then
      raise exception 'A new document begins as a draft' using errcode = 'check_violation';
    end if;
    return new;
  elsif tg_op = 'DELETE' then
    -- Server functions may clear a branch or a company; a screen may show a draft that was booked meanwhile.
    if old.status not in ('draft', 'cancelled') and current_user in ('authenticated', 'anon') then
      raise exception 'This document is % already and can''t be deleted', replace(old.status, '_', ' ')
        using errcode = 'check_violation';
    end if;
    return old;
  elsif new.status <> old.status and old.status || '>' || new.status !~ tg_argv[0] then
    raise exception 'This document is % already and can''t become %',
      replace(old.status, '_', ' '), replace(new.status, '_', ' ')
      using errcode = 'check_violation';
  end if;
  return new;
end $$;
create trigger guard_status before insert or delete or update of status on grv_headers
  for each row execute function guard_stock_document(
    '^(draft>received|received>posted|(received|posted)>cancelled)$'
  );
create trigger guard_status before insert or delete or update of status on transfer_headers
  for each row execute function guard_stock_document(
    '^(draft>(in_transit|cancelled)|in_transit>(received|cancelled))$'
  );
create trigger guard_status before insert or delete or update of status on stock_issues
  for each row execute function guard_stock_document('^draft>issued$');

-- Received by its status alone, a delivery would bring goods whose serial numbers and batches nobody has taken down.
create function refuse_bare_receipt() returns trigger language plpgsql as $$
begin
  raise exception 'Goods are received by their own action' using errcode = 'check_violation';
end $$;
create trigger guard_receipt before update of status on grv_headers
  for each row when (new.status = 'received' and old.status = 'draft' and current_user in ('authenticated', 'anon'))
  execute function refuse_bare_receipt();

-- What is booked stays as it was booked: a line that is changed afterwards would be booked by the next change of status. The
-- arguments name the document's table, the line's column for it, and what may still be written once the goods are on their way.
create function guard_booked_lines() returns trigger language plpgsql as $$
declare
  _line constant jsonb := to_jsonb(case when tg_op = 'DELETE' then old else new end);
  _status text;
begin
  if tg_op = 'UPDATE' and to_jsonb(old) -> tg_argv[1] <> _line -> tg_argv[1] then
    raise exception 'A line stays on its document' using errcode = 'check_violation';
  end if;
  execute format('select status from %I where id = $1 for share', tg_argv[0])
  into _status using (_line ->> tg_argv[1])::uuid;
  if _status <> 'draft' and not (
    tg_op = 'UPDATE' and _status = 'in_transit' and tg_argv[2] is not null
    and to_jsonb(old) - tg_argv[2] = to_jsonb(new) - tg_argv[2]
  ) then
    raise exception 'This document is % already: its lines can''t be changed any more', replace(_status, '_', ' ')
      using errcode = 'check_violation';
  end if;
  return case when tg_op = 'DELETE' then old else new end;
end $$;
-- For people alone: the backend clears a branch, and forgets products, whatever was booked.
create trigger guard_lines before insert or update or delete on grv_lines
  for each row when (current_user in ('authenticated', 'anon')) execute function guard_booked_lines('grv_headers', 'grv_id');
create trigger guard_lines before insert or update or delete on stock_issue_items
  for each row when (current_user in ('authenticated', 'anon'))
  execute function guard_booked_lines('stock_issues', 'stock_issue_id');
create trigger guard_lines before insert or update or delete on transfer_lines
  for each row when (current_user in ('authenticated', 'anon'))
  execute function guard_booked_lines('transfer_headers', 'transfer_id', 'quantity_received');

-- Where the goods went, and which order brought them, stands with what was booked.
create function guard_booked_place() returns trigger language plpgsql as $$
begin
  raise exception 'This document is % already: its branch and its order can''t be changed any more', replace(old.status, '_', ' ')
    using errcode = 'check_violation';
end $$;
create trigger guard_place before update on grv_headers
  for each row when (
    old.status <> 'draft' and (old.branch_id, old.purchase_order_id, old.freight_amount)
      is distinct from (new.branch_id, new.purchase_order_id, new.freight_amount))
  execute function guard_booked_place();
create trigger guard_place before update on transfer_headers
  for each row when (
    old.status <> 'draft' and (old.from_branch_id, old.to_branch_id) is distinct from (new.from_branch_id, new.to_branch_id))
  execute function guard_booked_place();
create trigger guard_place before update on stock_issues
  for each row when (old.status <> 'draft' and old.branch_id is distinct from new.branch_id)
  execute function guard_booked_place();

-- The argument names the document for internal.settle_stock.
create function settle_stock_document() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  perform internal.settle_stock(tg_argv[0], new.id);
  return null;
end $$;
-- Both branches write a transfer. Its goods leave by the word of the one that gives them, and arrive by that of the other: either
-- could else empty the other's shelf, or fill it with goods that never came.
create function guard_transfer_step() returns trigger language plpgsql as $$
begin
  if not access.serves(case new.status when 'in_transit' then new.from_branch_id else new.to_branch_id end) then
    raise exception 'permission denied: a transfer is sent by its source and received by its destination'
      using errcode = '42501';
  elsif exists (
    select from transfer_lines
    where transfer_id = new.id and coalesce(quantity_received, 0) not between 0 and coalesce(quantity_sent, 0)) then
    raise exception 'No more can arrive than was sent' using errcode = 'check_violation';
  end if;
  return null;
end $$;
create trigger guard_step after update of status on transfer_headers
  for each row when (
    old.status <> new.status and new.status in ('in_transit', 'received') and current_user in ('authenticated', 'anon'))
  execute function guard_transfer_step();

create trigger settle_stock after update of status on transfer_headers
  for each row when (old.status <> new.status) execute function settle_stock_document('transfer');
create trigger settle_stock after update of status on stock_issues
  for each row when (old.status <> new.status) execute function settle_stock_document('stock_issue');
create trigger settle_stock after insert or update of status on production_batches
  for each row execute function settle_stock_document('production');

-- Waste is evidence: it has a name and happened now. Staff who name somebody else are refused by the row's own guard.
create function sign_stock_adjustment() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  if access.author() is not null then
    new.adjusted_by := coalesce(new.adjusted_by, access.author());
    new.created_at := now();
  end if;
  return new;
end $$;
create trigger sign_stock_adjustment before insert on stock_adjustments
  for each row execute function sign_stock_adjustment();

create function book_stock_adjustment() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  perform internal.move_stock(
    new.branch_id, new.product_id, new.quantity_change,
    case when new.adjustment_type in ('waste', 'spoilage', 'damage') then 'waste' else 'adjustment' end,
    'stock_adjustment', new.id,
    p_notes => coalesce(new.reason_code, new.notes), p_created_by => new.adjusted_by
  );
  return null;
end $$;
create trigger book_stock_adjustment after insert on stock_adjustments
  for each row execute function book_stock_adjustment();

-- Goods received

-- A purchase order follows the vouchers received against it. Several lines of one product fill up in order;
-- the last one takes what came beyond the order.
create function internal.follow_purchase_order(p_order_id uuid, p_taken_back boolean) returns void
language plpgsql security definer set search_path = public as $$
begin
  -- Two vouchers of one order may be received at the same time.
  perform from purchase_orders where id = p_order_id for no key update;

  with received as (
    select product_id, sum(quantity_received) as quantity
    from grv_lines join grv_headers on grv_headers.id = grv_id
    where purchase_order_id = p_order_id and status in ('received', 'posted')
    group by product_id
  ),
  line as (
    select
      id, product_id, quantity,
      sum(quantity) over (partition by product_id order by created_at, id) - quantity as ordered_before,
      lead(id) over (partition by product_id order by created_at, id) is null as is_last
    from purchase_order_items
    where purchase_order_id = p_order_id and product_id is not null
  )
  update purchase_order_items item
  set quantity_received = case
    when line.is_last then greatest(coalesce(received.quantity, 0) - line.ordered_before, 0)
    else least(greatest(coalesce(received.quantity, 0) - line.ordered_before, 0), line.quantity)
  end
  from line left join received using (product_id)
  where item.id = line.id;

  update purchase_orders set status = case
    when arrived.everything then 'received'
    when arrived.anything then 'partially_received'
    when approved_at is not null then 'approved'
    else 'sent'
  end
  from (
    select
      bool_or(quantity_received > 0) as anything,
      bool_and(quantity_received >= quantity or backorder_closed_at is not null) as everything
    from purchase_order_items where purchase_order_id = p_order_id and product_id is not null
  ) arrived
  where id = p_order_id
    and status <> 'cancelled'
    and (p_taken_back or (arrived.anything and status <> 'received'));
end $$;

-- A voided voucher takes its serial units and batches back, as long as nothing of them has been used.
create function internal.withdraw_received_goods(p_grv_id uuid) returns void
language plpgsql security definer set search_path = public as $$
declare
  used text;
begin
  select 'Serial ' || serial_number into used
  from stock_units join grv_lines on grv_lines.id = grv_line_id join grv_headers on grv_headers.id = grv_id
  where grv_id = p_grv_id and (stock_units.status <> 'in_stock' or stock_units.branch_id <> grv_headers.branch_id)
  limit 1;
  if used is null then
    select 'Part of batch ' || batch_number into used
    from stock_batches join grv_lines on grv_lines.id = grv_line_id
    where grv_id = p_grv_id and stock_batches.quantity_remaining < stock_batches.quantity_received
    limit 1;
  end if;
  if used is not null then
    raise exception '% has left the stock already, so this voucher can''t be voided', used
      using errcode = 'check_violation';
  end if;

  perform internal.move_units(units, jsonb_build_object('status', status), jsonb_build_object(
    'source_type', 'grv', 'source_id', p_grv_id, 'notes', 'Voucher voided', 'actor_id', auth.uid()))
  from (
    select 'written_off', array(
      select stock_units.id from stock_units join grv_lines on grv_lines.id = grv_line_id where grv_id = p_grv_id)
    union all
    -- What went back to the supplier with it.
    select 'in_stock', array(
      select unit_id from grv_line_units join grv_lines on grv_lines.id = grv_line_id
      where grv_id = p_grv_id and quantity_received < 0)
  ) as withdrawn(status, units);

  update stock_batches set quantity_remaining = 0, status = 'cancelled'
  where grv_line_id in (select id from grv_lines where grv_id = p_grv_id);
end $$;

-- Whoever buys twelve single ones will buy them again, so that the next voucher offers a pack of twelve.
create function internal.learn_packs(_grv grv_headers) returns void
language sql set search_path = public as $$
  update product_units as unit set is_purchase_unit = true
  from grv_lines as line
  where line.grv_id = _grv.id and unit_cost > 0 and quantity_received > 0 and pack_quantity > 1
    and unit.product_id = line.product_id and quantity_per_unit = pack_quantity and is_active and not is_purchase_unit;

  insert into product_units (tenant_id, product_id, unit_name, quantity_per_unit, is_purchase_unit, is_sell_unit)
  select distinct _grv.tenant_id, product_id, 'Pack of ' || trim_scale(quantity_received), quantity_received, true, false
  from grv_lines as line
  where grv_id = _grv.id and product_id is not null and unit_cost > 0 and pack_quantity = 1
    and quantity_received > 1 and quantity_received = trunc(quantity_received)
    and not exists (
      select from product_units as unit
      where unit.product_id = line.product_id and quantity_per_unit = quantity_received and is_active);
$$;

create function book_grv() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  if new.branch_id is null then
    raise exception 'Choose the branch that received the goods' using errcode = 'check_violation';
  end if;
  if new.status = 'cancelled' then
    perform internal.withdraw_received_goods(new.id);
  end if;
  perform internal.settle_stock('grv', new.id);
  if new.status = 'received' then
    -- The last cost is what recipes and price lists go by; a draft may hold a slip of the finger.
    update products set cost_excl = round(line.unit_cost, 4)
    from (
      select distinct on (product_id) product_id, unit_cost from internal.received_lines(new)
      where units > 0 and unit_cost > 0 order by product_id, unit_cost desc
    ) as line
    where products.id = line.product_id and abs(coalesce(cost_excl, 0) - line.unit_cost) > 0.005;
    perform internal.learn_packs(new);
  elsif new.status = 'cancelled' then
    -- Often it is voided for its prices, which must not stay in recipes.
    update products set cost_excl = round(earlier.unit_cost, 4)
    from internal.received_lines(new) as line cross join lateral (
      select unit_cost from stock_movements as moved join grv_headers as other on other.id = reference_id
      where moved.product_id = line.product_id and reference_type = 'grv' and quantity > 0 and unit_cost > 0
        and other.status in ('received', 'posted')
      order by moved.created_at desc limit 1
    ) as earlier
    where products.id = line.product_id and abs(cost_excl - line.unit_cost) <= 0.005;
  end if;
  if new.purchase_order_id is not null then
    perform internal.follow_purchase_order(new.purchase_order_id, new.status = 'cancelled');
  end if;
  return null;
end $$;
create trigger book_grv after update of status on grv_headers
  for each row when (old.status <> new.status) execute function book_grv();

-- Quantities that people set by hand

-- A quantity that is set by hand is worth what the product costs, until goods come in.
create function fill_average_cost() returns trigger language plpgsql security definer set search_path = public as $$
begin
  new.average_cost := (select nullif(cost_excl, 0) from products where id = new.product_id);
  return new;
end $$;
create trigger fill_average_cost before insert or update of quantity on branch_stock
  -- A movement has looked for the cost itself. One that became known since would be missing from what it says the goods are worth.
  for each row when (new.average_cost is null and current_setting('tillora.moving_stock', true) is distinct from 'yes')
  execute function fill_average_cost();

-- Keeps the sum of the movements equal to the quantity on hand, whoever sets it.
create function record_stock_edit() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  stock branch_stock := case when tg_op = 'DELETE' then old else new end;
  change numeric := case tg_op
    when 'INSERT' then new.quantity
    when 'DELETE' then -old.quantity
    else new.quantity - old.quantity
  end;
begin
  if change <> 0 and current_setting('tillora.moving_stock', true) is distinct from 'yes' then
    if tg_op = 'UPDATE' and old.average_cost is null then
      perform internal.note_known_cost(stock.branch_id, stock.product_id, old.quantity, new.average_cost);
    end if;
    insert into stock_movements (
      branch_id, product_id, movement_type, quantity, balance_after, unit_cost,
      reference_type, notes, created_by, is_sandbox, awaits_posting
    )
    select
      branches.id, products.id, 'adjustment', change,
      case when tg_op = 'DELETE' then 0 else stock.quantity end, stock.average_cost,
      'branch_stock', 'Quantity set by hand', access.author(), is_sandbox, not is_sandbox
    from branches, products
    where branches.id = stock.branch_id and products.id = stock.product_id;
    if tg_op <> 'DELETE' then
      perform internal.change_at_location(stock.branch_id, stock.product_id, change, 'adjustment', stock.quantity);
    end if;
  end if;
  return null;
end $$;
create trigger record_stock_edit after insert or delete or update of quantity on branch_stock
  for each row execute function record_stock_edit();

-- Movements are deleted only when test data is wiped, which gives the goods back.
create function return_test_stock() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  if exists (select from branch_stock where branch_id = old.branch_id and product_id = old.product_id) then
    perform internal.change_on_hand(old.branch_id, old.product_id, -old.quantity, old.movement_type, old.unit_cost);
  end if;
  return null;
end $$;
create trigger return_test_stock after delete on stock_movements
  for each row when (old.is_sandbox and old.balance_after is not null) execute function return_test_stock();

-- The least that a shelf should hold is set on two pages.
create function follow_minimum() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  if tg_table_name = 'reorder_levels' then
    update branch_stock set min_quantity = new.min_level
    where branch_id = new.branch_id and product_id = new.product_id and min_quantity is distinct from new.min_level;
  else
    update reorder_levels set min_level = new.min_quantity
    where branch_id = new.branch_id and product_id = new.product_id and min_level is distinct from new.min_quantity;
  end if;
  return null;
end $$;
create trigger follow_minimum after insert or update of min_level on reorder_levels
  for each row execute function follow_minimum();
create trigger follow_minimum after update of min_quantity on branch_stock
  for each row when (old.min_quantity is distinct from new.min_quantity) execute function follow_minimum();

-- Sales leave one place of a branch, and goods are received at one: whoever chooses another takes it from the last.
create function keep_one_default_location() returns trigger language plpgsql as $$
begin
  update stock_locations set
    is_default_sales = is_default_sales and not new.is_default_sales,
    is_default_grv = is_default_grv and not new.is_default_grv
  where branch_id = new.branch_id and id <> new.id
    and (is_default_sales and new.is_default_sales or is_default_grv and new.is_default_grv);
  return new;
end $$;
create trigger keep_one_default before insert or update on stock_locations
  for each row when (new.is_default_sales or new.is_default_grv) execute function keep_one_default_location();

-- Columns that writers leave out

create trigger touch_updated_at before update on grv_headers
  for each row execute function touch_updated_at();
create trigger touch_updated_at before update on transfer_headers
  for each row execute function touch_updated_at();
create trigger touch_updated_at before update on purchase_orders
  for each row execute function touch_updated_at();

-- The finance pages know only the book; the purchasing pages list suppliers by company.
create function fill_supplier_tenant() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  if new.tenant_id is null then
    select customer_id into new.tenant_id from accounting_books where id = new.book_id;
  end if;
  return new;
end $$;
create trigger fill_tenant before insert on fin_suppliers
  for each row execute function fill_supplier_tenant();
