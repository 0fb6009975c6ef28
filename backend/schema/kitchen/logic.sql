-- Products are the company's, and each names a station of one store. In the others its namesake makes them. Null where there
-- is none.
create function internal.station_at(_branch_id uuid, _station_id uuid) returns uuid
language plpgsql stable set search_path = public as $$
begin
  return (
    select own.id
    from kitchen_stations as named
    join kitchen_stations as own on own.branch_id = _branch_id
      and (own.id = named.id or own.is_active and lower(trim(own.name)) = lower(trim(named.name)))
    where named.id = _station_id
    order by own.id <> named.id, own.display_order, own.id
    limit 1);
end $$;

-- As with the lines of a sale, a row sent late must not fail for a product or station deleted meanwhile.
create function prepare_order_item() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  company uuid := internal.company_of_sale(new.sale_id);
begin
  if not exists (select from products where id = new.product_id and customer_id = coalesce(company, customer_id)) then
    new.product_id := null;
  end if;
  -- Nobody stands at one that is not in use: then every screen shows it. What none shows is never cooked.
  new.kitchen_station_id := (
    select id from kitchen_stations where is_active and id = internal.station_at(
      (select branch_id from sales where id = new.sale_id), new.kitchen_station_id));
  return new;
end $$;
create trigger prepare_order_item before insert on order_items
  for each row execute function prepare_order_item();

-- A dish that leaves the kitchen's screens was somebody's doing, whatever they write down. A station's link has nobody signed in.
create function sign_kitchen_step() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  if access.author() is not null then
    new.prepared_by := access.author();
    if new.prepared_at <> old.prepared_at or old.prepared_at is null and new.prepared_at is not null then
      new.prepared_at := now();
    end if;
  end if;
  return new;
end $$;
create trigger sign_kitchen_step before update of status, prepared_at, prepared_by on order_items
  for each row when (
    new.status <> old.status and new.status not in ('pending', 'preparing')
    or (new.prepared_at, new.prepared_by) is distinct from (old.prepared_at, old.prepared_by))
  execute function sign_kitchen_step();

-- Nobody would look for what waits on a printer that is gone.
create function fail_jobs_of_printer() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  update print_jobs set status = 'failed', error_message = 'Its printer "' || old.name || '" was removed'
  where printer_id = old.id and status in ('queued', 'retrying');
  return old;
end $$;
create trigger fail_jobs_of_printer before delete on branch_printers
  for each row execute function fail_jobs_of_printer();

create trigger touch_updated_at before update on print_document_templates
  for each row execute function touch_updated_at();
