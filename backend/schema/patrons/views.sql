create view patron_app_orders with (security_invoker = true) as
select
  id, customer_id, branch_id, order_number, state, payment_state, fulfilment_type, total, promised_at,
  created_at, tillora_sale_id, sale_handoff_status
from external_orders
where source = 'customer_app';
