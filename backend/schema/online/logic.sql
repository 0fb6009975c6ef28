create trigger touch_updated_at before update on woocommerce_sync_jobs
  for each row execute function touch_updated_at();
create trigger fill_tenant before insert on delivery_orders
  for each row execute function fill_tenant_from_branch();
create trigger fill_tenant before insert on delivery_platform_stores
  for each row execute function fill_tenant_from_branch();
