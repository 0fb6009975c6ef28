-- As with the lines of a sale, a row sent late must not fail for a product or station deleted meanwhile.
create function prepare_order_item() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  company uuid := internal.company_of_sale(new.sale_id);
begin
  if not exists (select from products where id = new.product_id and customer_id = coalesce(company, customer_id)) then
    new.product_id := null;
  end if;
  if not exists (
    select from kitchen_stations join branches on branches.id = branch_id
    where kitchen_stations.id = new.kitchen_station_id and customer_id = coalesce(company, customer_id)
  ) then
    new.kitchen_station_id := null;
  end if;
  return new;
end $$;
create trigger prepare_order_item before insert on order_items
  for each row execute function prepare_order_item();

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
