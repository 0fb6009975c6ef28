-- In parts that are told without any till noticing, however many goods there are.
create function internal.add_shop_news(_branch_id uuid, _product_ids uuid[], _due_at timestamptz default now()) returns void
language sql set search_path = public as $$
  insert into internal.web_shop_news (branch_id, product_ids, due_at)
  select _branch_id, array_agg(id), _due_at
  from unnest(_product_ids) with ordinality as given(id, place)
  where id is not null
  group by (place - 1) / 500
$$;

create function internal.note_shop_stock() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  perform internal.add_shop_news(branch_id, array_agg(product_id))
  from changed join woocommerce_stores using (branch_id)
  where active
  group by branch_id;
  return null;
end $$;
create trigger note_shop_stock_added after insert on branch_stock
  referencing new table as changed for each statement execute function internal.note_shop_stock();
create trigger note_shop_stock after update on branch_stock
  referencing new table as changed for each statement execute function internal.note_shop_stock();
create trigger note_shop_stock_removed after delete on branch_stock
  referencing old table as changed for each statement execute function internal.note_shop_stock();

-- An order takes its goods off what the shop shows, and gives them back when nobody pays for it in time.
create function internal.note_ordered_goods() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  perform
    internal.add_shop_news(web.branch_id, array_agg(product_id)),
    internal.add_shop_news(
      web.branch_id, array_agg(product_id), web.received_at + make_interval(mins => reservation_ttl_minutes, secs => 1))
  from changed
  join woocommerce_orders as web on web.id = order_id
  join woocommerce_stores as store on store.id = store_id
  group by web.id, reservation_ttl_minutes;
  return null;
end $$;
create trigger note_ordered_goods after insert on woocommerce_order_items
  referencing new table as changed for each statement execute function internal.note_ordered_goods();

create function internal.note_moved_order() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  perform internal.add_shop_news(new.branch_id, array_agg(product_id)) from woocommerce_order_items where order_id = new.id;
  return null;
end $$;
create trigger note_moved_order after update of state, tillora_sale_id on woocommerce_orders
  for each row when (old.state <> new.state or old.tillora_sale_id is distinct from new.tillora_sale_id)
  execute function internal.note_moved_order();

-- A product of the shop is one product here, that which was linked to it last.
create function internal.take_over_link() returns trigger language plpgsql set search_path = public as $$
begin
  delete from woocommerce_product_links
  where store_id = new.store_id and wc_product_id = new.wc_product_id and product_id <> new.product_id;
  return new;
end $$;
create trigger take_over_link before insert or update of wc_product_id on woocommerce_product_links
  for each row execute function internal.take_over_link();

create function internal.note_new_links() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  perform internal.add_shop_news(branch_id, array_agg(product_id)) from changed group by branch_id;
  return null;
end $$;
create trigger note_new_links after insert on woocommerce_product_links
  referencing new table as changed for each statement execute function internal.note_new_links();

create function internal.note_moved_link() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  perform internal.add_shop_news(new.branch_id, array[new.product_id]);
  return null;
end $$;
create trigger note_moved_link after update of wc_product_id on woocommerce_product_links
  for each row when (old.wc_product_id is distinct from new.wc_product_id) execute function internal.note_moved_link();

-- Somebody tries again what was given up. What has changed since stands in the queue already.
create function internal.retry_web_shop_job() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  if exists (
    select from woocommerce_sync_jobs
    where store_id = new.store_id and kind = new.kind and subject = new.subject and state in ('queued', 'failed')) then
    new.state := 'done';
  end if;
  return new;
end $$;
create trigger retry_web_shop_job before update of state on woocommerce_sync_jobs
  for each row when (old.state = 'dead' and new.state = 'queued') execute function internal.retry_web_shop_job();
