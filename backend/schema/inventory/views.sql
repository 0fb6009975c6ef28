create view suppliers with (security_invoker = true) as
  select id, tenant_id, name, is_active, created_at from fin_suppliers;

create view goods_received_vouchers with (security_invoker = true) as
  select id, tenant_id, branch_id, grv_number, received_date, status, created_at from grv_headers;

-- The store overview counts what still waits to be received.
create view goods_receipts with (security_invoker = true) as
  select id, branch_id, case status when 'draft' then 'pending' else status end as status, created_at
  from grv_headers;

create view wastage_logs with (security_invoker = true) as
  select
    id,
    branch_id,
    product_id,
    -quantity_change as quantity,
    coalesce(reason_code, notes, adjustment_type) as reason,
    (
      select coalesce(cost_excl, 0) from products where products.id = stock_adjustments.product_id
    ) as unit_cost,
    adjusted_by as recorded_by,
    created_at
  from stock_adjustments
  where adjustment_type in ('waste', 'spoilage', 'damage');
