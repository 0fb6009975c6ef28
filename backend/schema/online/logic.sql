create trigger touch_updated_at before update on woocommerce_sync_jobs
  for each row execute function touch_updated_at();
create trigger touch_updated_at before update on branch_online_order_settings
  for each row execute function touch_updated_at();
create trigger fill_tenant before insert on delivery_orders
  for each row execute function fill_tenant_from_branch();
create trigger fill_tenant before insert on delivery_platform_stores
  for each row execute function fill_tenant_from_branch();

-- Counts what has come in or moved on, for all tills of the branch. One row a branch, locked until the transaction ends, so
-- nothing slow may follow in it.
create function count_orders_from_outside() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  insert into order_versions as known (branch_id)
  select distinct branch_id from changed order by branch_id
  on conflict (branch_id) do update set version = known.version + 1, updated_at = now();
  return null;
end $$;
create trigger count_new after insert on woocommerce_orders
  referencing new table as changed for each statement execute function count_orders_from_outside();
create trigger count_changed after update on woocommerce_orders
  referencing new table as changed for each statement execute function count_orders_from_outside();
create trigger count_new after insert on external_orders
  referencing new table as changed for each statement execute function count_orders_from_outside();
create trigger count_changed after update on external_orders
  referencing new table as changed for each statement execute function count_orders_from_outside();
