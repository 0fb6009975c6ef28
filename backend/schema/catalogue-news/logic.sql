-- Counts what a transaction has changed, at its end: whoever counts earlier keeps all others who change products waiting,
-- and each of two could wait for the other. The first row counts for all.
create function internal.count_catalogue_news() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  _news record;
  _before bigint;
  _version bigint;
begin
  for _news in
    with news as (delete from internal.catalogue_news returning *)
    select
      branch_id,
      coalesce(array_agg(distinct product) filter (where product is not null), '{}') as product_ids,
      array_agg(distinct list) as lists
    from news
    -- One that goes takes its products along.
    join branches on branches.id = branch_id
    left join lateral unnest(product_ids) product on true
    group by branch_id
    order by branch_id
  loop
    insert into catalogue_versions (branch_id, version) values (_news.branch_id, 0) on conflict do nothing;
    select version into _before from catalogue_versions where branch_id = _news.branch_id for update;
    _version := greatest(_before + 1, extract(epoch from clock_timestamp())::bigint);
    update catalogue_versions set version = _version, updated_at = now() where branch_id = _news.branch_id;
    insert into internal.catalogue_changes values (_news.branch_id, _version, _news.product_ids, _news.lists);
    -- A till that was off for longer asks for everything.
    delete from internal.catalogue_changes
    where branch_id = _news.branch_id and version < least(_before, _version - 7 * 24 * 60 * 60);
  end loop;
  return null;
end $$;
create constraint trigger count_catalogue_news after insert on internal.catalogue_news
  deferrable initially deferred for each row execute function internal.count_catalogue_news();

-- Notes for which branches and products a statement matters. Its first argument is a query that gives them for the rows
-- in `changed`; the columns in the second mean nothing to tills.
create function internal.note_catalogue_news() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  _changed text := '';
begin
  if tg_op = 'UPDATE' then
    select format(
        'with changed as (
           (select %1$s from rows_before except select %1$s from rows_now)
           union all (select %1$s from rows_now except select %1$s from rows_before)) ',
        string_agg(quote_ident(attname), ', '))
      into _changed
      from pg_attribute
      where attrelid = tg_relid and attnum > 0 and not attisdropped and attname <> all (tg_argv[1]::text[]);
  end if;
  execute format(
    'insert into internal.catalogue_news (branch_id, product_ids, list)
     %s select branch, coalesce(array_agg(distinct product) filter (where product is not null), ''{}''), %L
     from (%s) news (branch, product) group by branch',
    _changed, tg_table_name, tg_argv[0]);
  return null;
end $$;

-- All that tills sell by. Purchase costs and stock change all day, and no till shows them. Barcodes are left out: for one
-- that it doesn't know a till asks by itself.
do $$
declare
  _offered constant text := 'select l.branch_id, l.product_id from changed c
    join branch_products l on l.product_id = c.%s and l.is_available';
  _beside constant text := 'select distinct l.branch_id, null::uuid from changed c
    join branch_products l on l.product_id = c.product_id and l.is_available';
  _asked constant text := 'select l.branch_id, l.product_id from changed c
    join product_modifier_groups g on g.modifier_group_id = c.%s
    join branch_products l on l.product_id = g.product_id and l.is_available';
  _company constant text := 'select b.id, null::uuid from changed c join branches b on b.customer_id = c.%s';
  _watched record;
begin
  for _watched in
    select * from (values
      ('products', format(_offered, 'id'), '{cost_excl,cost_price}'),
      ('branch_products', 'select branch_id, product_id from changed', '{}'),
      ('product_variants', format(_offered, 'product_id'), '{stock_quantity}'),
      ('product_modifier_groups', format(_offered, 'product_id'), '{}'),
      ('modifier_groups', format(_asked, 'id'), '{}'),
      ('modifier_items', format(_asked, 'group_id'), '{}'),
      ('branch_modifier_groups', 'select c.branch_id, g.product_id from changed c
        join product_modifier_groups g using (modifier_group_id)', '{}'),
      ('branch_modifier_items', 'select c.branch_id, g.product_id from changed c
        join modifier_items i on i.id = c.modifier_item_id
        join product_modifier_groups g on g.modifier_group_id = i.group_id', '{}'),
      ('department_groups', format(_company, 'tenant_id'), '{}'),
      ('combos', format(_company, 'tenant_id'), '{}'),
      ('combo_groups', 'select b.id, null::uuid from changed c
        join combos on combos.id = c.combo_id join branches b on b.customer_id = combos.tenant_id', '{}'),
      ('combo_group_items', 'select b.id, null::uuid from changed c join combo_groups g on g.id = c.group_id
        join combos on combos.id = g.combo_id join branches b on b.customer_id = combos.tenant_id', '{}'),
      ('product_units', _beside, '{}'),
      -- Stations of one name make the same in all stores.
      ('kitchen_stations', 'select l.branch_id, l.product_id from changed c
        join branches home on home.id = c.branch_id
        join products p on p.customer_id = home.customer_id and p.kitchen_station_id is not null
        join branch_products l on l.product_id = p.id and l.is_available',
        '{station_type,workflow_order,kds_access_token,kds_token_hash,kds_token_created_at,kds_token_expires_at}'),
      -- How tills sell: what they are told at their start.
      ('branches', 'select id, null::uuid from changed', '{}'),
      ('customers', format(_company, 'id'), '{demo_tenant_id,deleting_since}'),
      ('receipt_templates', format(_company, 'customer_id'), '{}'),
      ('loyalty_settings', format(_company, 'customer_id'), '{}'),
      ('zapper_config', format(_company, 'tenant_id'), '{}'),
      ('yoco_config', format(_company, 'tenant_id'), '{}'),
      ('branch_printers', 'select branch_id, null::uuid from changed', '{status,last_heartbeat}')
    ) watched (name, news, ignored)
  loop
    execute format(
      'create trigger note_added after insert on %1$I referencing new table as changed
         for each statement execute function internal.note_catalogue_news(%2$L);
       create trigger note_removed after delete on %1$I referencing old table as changed
         for each statement execute function internal.note_catalogue_news(%2$L);
       create trigger note_changed after update on %1$I referencing old table as rows_before new table as rows_now
         for each statement execute function internal.note_catalogue_news(%2$L, %3$L);',
      _watched.name, _watched.news, _watched.ignored);
  end loop;
end $$;
