-- A dish that is part of itself has no cost, and nobody could cook it.
create function refuse_recipe_loop() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  if exists (
    with recursive part (id) as (
      select new.component_id
      union
      select line.component_id from part join recipe_items line on line.product_id = part.id where line.is_sub_recipe
    )
    select from part where id = new.product_id
  ) then
    raise exception '"%" is part of this recipe already, so its own recipe can''t contain it.',
      (select name from products where id = new.product_id) using errcode = 'check_violation';
  end if;
  return null;
end $$;
create trigger refuse_loop after insert or update of product_id, component_id, is_sub_recipe on recipe_items
  for each row when (new.is_sub_recipe) execute function refuse_recipe_loop();

-- New customers get the level that the company has marked for them, the oldest if there are several.
create function give_default_price_level() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  select id into new.price_level_id from price_levels
  where tenant_id = (to_jsonb(new) ->> tg_argv[0])::uuid and is_default and is_active
  order by created_at, id limit 1;
  return new;
end $$;
create trigger default_price_level before insert on patrons
  for each row when (new.price_level_id is null) execute function give_default_price_level('customer_id');
create trigger default_price_level before insert on fin_customers
  for each row when (new.price_level_id is null) execute function give_default_price_level('tenant_id');

-- Writes the scheduled prices that are due, in the order in which they fall due, and says how many that were. It takes a
-- hundred at a time, for tills that sell wait for it, and is called again until nothing is left (backend/timedJobs.ts).
create function internal.apply_due_prices(_tenant_id uuid default null) returns integer
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  _due constant uuid[] := array(
    select id from price_change_queue
    where status = 'pending' and effective_at <= now() and (_tenant_id is null or tenant_id = _tenant_id)
    order by effective_at, created_at, id
    limit 100
    for no key update);
begin
  update price_change_queue change
  set status = case when fault is null then 'applied' else 'failed' end, error = fault
  from (
    select id, case
      when new_price is null or new_price < 0 then 'The new price is missing.'
      when scope = 'base' and new_price = 0 then 'Tills take R0.00 for no price. Switch the product off instead.'
      when scope is distinct from 'base' and price_level_id is null then 'No price level was chosen.'
    end as fault
    from price_change_queue where id = any (_due)
  ) checked
  where change.id = checked.id;

  -- Of several for one product the last one stays.
  update products set retail_incl = new_price
  from (
    select distinct on (product_id) product_id, new_price from price_change_queue
    where id = any (_due) and status = 'applied' and scope = 'base'
    order by product_id, effective_at desc, created_at desc, id desc
  ) change
  where products.id = change.product_id;

  insert into product_price_level_prices (price_level_id, product_id, price)
  select distinct on (price_level_id, product_id) price_level_id, product_id, new_price from price_change_queue
  where id = any (_due) and status = 'applied' and scope <> 'base'
  order by price_level_id, product_id, effective_at desc, created_at desc, id desc
  on conflict (price_level_id, product_id) do update set price = excluded.price;
  return cardinality(_due);
end $$;

-- Whoever enters a price that is due now sees it applied.
create function apply_prices_due_now() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  _tenant_id uuid;
begin
  for _tenant_id in
    select distinct tenant_id from added where status = 'pending' and effective_at <= now() order by tenant_id
  loop
    perform internal.apply_due_prices(_tenant_id);
  end loop;
  return null;
end $$;
create trigger apply_due_now after insert on price_change_queue
  referencing new table as added for each statement execute function apply_prices_due_now();
