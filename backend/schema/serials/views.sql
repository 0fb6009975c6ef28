-- Units and batches are looked for by what their product is called.
create view stock_unit_list with (security_invoker = true) as
  select
    unit.id, unit.tenant_id, unit.branch_id, unit.product_id, unit.unit_number, unit.serial_number, unit.status, unit.condition,
    unit.cost, unit.received_at, product.name as product_name, product.sku as product_sku
  from stock_units as unit left join products as product on product.id = unit.product_id;

create view stock_batch_list with (security_invoker = true) as
  select
    batch.id, batch.tenant_id, batch.branch_id, batch.product_id, batch.batch_number, batch.received_at, batch.expiry_date,
    batch.quantity_remaining, product.name as product_name, branch.name as branch_name
  from stock_batches as batch
  left join products as product on product.id = batch.product_id
  left join branches as branch on branch.id = batch.branch_id;
