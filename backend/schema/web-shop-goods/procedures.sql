-- How a web shop is to show goods of its branch: `units` is null for what has no stock of its own, such as a dish.
create function internal.goods_for_shop(_store_id uuid, _product_ids uuid[])
returns table (
  product_id uuid, wc_product_id bigint, wc_parent_id bigint, is_shown boolean, is_sold boolean, name text, sku text,
  description text, price numeric, units integer
)
language sql stable set search_path = public as $$
  with store as materialized (
    select woocommerce_stores.*, adds_vat and internal.charges_vat(branch_id) is not false as is_without_vat
    from woocommerce_stores where id = _store_id
  ), ordered as materialized (
    select part.product_id, sum(part.quantity) as quantity
    from store
    join woocommerce_orders as web on web.branch_id = store.branch_id
    join woocommerce_order_items as item on item.order_id = web.id
    cross join lateral internal.stock_sold_with(store.branch_id, item.product_id, item.quantity) as part
    where reserve_stock_on_order and web.tillora_sale_id is null and item.product_id is not null
      -- What was paid is the customer's, however long he takes to come.
      and (web.state in ('received', 'loaded_at_pos')
        or web.state = 'reserved' and web.received_at > now() - make_interval(mins => reservation_ttl_minutes))
    group by part.product_id
  ), shelf as materialized (
    select
      wanted as product_id,
      min(greatest(floor((stock.quantity - coalesce(ordered.quantity, 0)) / part.quantity), 0))::integer as units
    from store
    cross join unnest(_product_ids) as wanted
    cross join lateral internal.stock_sold_with(store.branch_id, wanted, 1, false) as part
    join branch_stock as stock on stock.branch_id = store.branch_id and stock.product_id = part.product_id
    left join ordered on ordered.product_id = part.product_id
    where part.quantity > 0
    group by wanted
  )
  select
    product.id, link.wc_product_id, link.wc_parent_id, link.published is not false,
    product.is_active and coalesce(listing.is_available, false), product.name, product.sku, product.description,
    case when is_without_vat then round(till_price / (1 + internal.vat_rate(vat_type)), 4) else till_price end, shelf.units
  from store
  join products as product on product.id = any (_product_ids)
  left join branch_products as listing on listing.branch_id = store.branch_id and listing.product_id = product.id
  left join woocommerce_product_links as link on link.store_id = store.id and link.product_id = product.id
  cross join internal.till_price(retail_incl, base_price, vat_type, listing.price) as till_price
  left join shelf on shelf.product_id = product.id
$$;

-- Notes what shops have not heard of since they were last told: new prices and names, and once a day everything, for an owner
-- may have changed his shop by hand. What was told long ago is forgotten then.
create function internal.collect_shop_news() returns void language plpgsql set search_path = public as $$
declare
  _store record;
begin
  for _store in
    select store.id, store.branch_id, publish_all_products, catalogue_version, coalesce(version, 0) as version,
      coalesce(goods_told_at < now() - interval '1 day', true) as is_whole
    from woocommerce_stores as store
    left join catalogue_versions as counted on counted.branch_id = store.branch_id
    where active and (coalesce(goods_told_at < now() - interval '1 day', true) or version > catalogue_version)
    for no key update of store skip locked
  loop
    if _store.is_whole then
      perform internal.add_shop_news(_store.branch_id, array(
        select product_id from woocommerce_product_links where store_id = _store.id
        union
        select product_id from branch_products
        where _store.publish_all_products and branch_id = _store.branch_id and is_available));
      delete from woocommerce_sync_jobs
      where store_id = _store.id and state = 'done' and updated_at < now() - interval '2 days';
      delete from woocommerce_webhook_events
      where store_id = _store.id and state = 'done' and created_at < now() - interval '30 days';
      delete from woocommerce_audit_log where branch_id = _store.branch_id and created_at < now() - interval '90 days';
    else
      perform internal.add_shop_news(_store.branch_id, array(
        select distinct product_id from internal.catalogue_changes cross join unnest(product_ids) as product_id
        where branch_id = _store.branch_id and version > _store.catalogue_version));
    end if;
    update woocommerce_stores set
      catalogue_version = _store.version,
      goods_told_at = case when _store.is_whole then now() else goods_told_at end
    where id = _store.id;
  end loop;
end $$;

-- Makes jobs of some of the news: one for each product of a shop that has none waiting. They are told by the interval of the
-- shop. Answers whether there may be more.
create function internal.queue_shop_goods() returns boolean language plpgsql set search_path = public as $$
declare
  _found boolean;
begin
  with recursive waiting as (
    select id, sum(cardinality(product_ids)) over (order by id) - cardinality(product_ids) as before
    from internal.web_shop_news where due_at <= now()
  ), taken as (
    delete from internal.web_shop_news where id in (select id from waiting where before < 500) returning branch_id, product_ids
  ), changed as (
    select branch_id, product_id from taken cross join unnest(product_ids) as product_id
    union
    -- Of bottles on the shelf there are packs in the shop.
    select branch_id, parent_product_id
    from changed join product_bundles on child_product_id = product_id and auto_deduct_child
  ), queued as (
    insert into woocommerce_sync_jobs (store_id, kind, subject, next_run_at)
    select
      store.id, case when link.id is null then 'new_product' else 'product' end, changed.product_id,
      greatest(now(), next_ask_at)
    from changed
    join woocommerce_stores as store on store.branch_id = changed.branch_id and active
    left join woocommerce_product_links as link on link.store_id = store.id and link.product_id = changed.product_id
    where link.id is not null or publish_all_products and exists (
      select from branch_products as listing join products on products.id = listing.product_id
      where listing.branch_id = store.branch_id and listing.product_id = changed.product_id and is_available and is_active
        and product_type is distinct from 'ingredient')
    -- In one order for everybody.
    order by store.id, changed.product_id
    on conflict (store_id, kind, subject) where state in ('queued', 'failed') do nothing
  )
  select count(*) > 0 into _found from taken;
  return _found;
end $$;

-- What is told to a shop, by how far it has come. Counted here, for a page gets no more than 1,000 rows.
create function web_shop_queue(_store_id uuid) returns jsonb language sql stable set search_path = public as $$
  select jsonb_build_object(
    'queued', count(*) filter (where state = 'queued'),
    'running', count(*) filter (where state = 'running'),
    'failed', count(*) filter (where state = 'failed'),
    'dead', count(*) filter (where state = 'dead'),
    'done', count(*) filter (where state = 'done' and updated_at >= now() - interval '24 hours'))
  from woocommerce_sync_jobs where store_id = _store_id
$$;
revoke execute on function web_shop_queue from public, anon;

-- What a branch's web shop has done in the last 24 hours, and what it was asked.
create function web_shop_day(_branch_id uuid) returns jsonb language sql stable set search_path = public as $$
  select jsonb_build_object(
    'operations', (
      select coalesce(jsonb_agg(called order by total desc, first_at), '[]')
      from (
        select
          coalesce(nullif(operation, ''), 'unknown') as operation, count(*) as total,
          count(*) filter (where coalesce(error, '') = '') as success, avg(coalesce(latency_ms, 0)) as latency,
          min(created_at) as first_at
        from woocommerce_audit_log
        where branch_id = _branch_id and created_at >= now() - interval '24 hours'
        group by 1
      ) as called),
    'orders', count(*),
    'revenue', coalesce(sum(total), 0),
    'minutes', coalesce(avg(extract(epoch from ready_at - received_at)) / 60, 0))
  from woocommerce_orders
  where branch_id = _branch_id and received_at >= now() - interval '24 hours'
$$;
revoke execute on function web_shop_day from public, anon;
