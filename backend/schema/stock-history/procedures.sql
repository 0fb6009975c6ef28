-- Why a product's stock is what it is, one row for each change, with the document behind it. Quantities come from the
-- movements alone: the lines of documents say the same once more, and drafts say what never happened. Only sales from
-- before the company came here have nothing but their lines.
--
-- Without settings of its own, so that Postgres reads no more of it than a list shows.
create function stock_history(_product_id uuid, _branch_id uuid default null)
returns table (
  id uuid, created_at timestamptz, branch_name text, movement_type text, quantity numeric, balance_after numeric,
  unit_cost numeric, document_type text, document_id uuid, document_number text, notes text, user_name text,
  is_sandbox boolean
)
language sql stable as $$
  select
    change.id,
    change.created_at,
    (select name from branches where branches.id = change.branch_id),
    change.movement_type,
    change.quantity,
    change.balance_after,
    change.unit_cost,
    change.reference_type,
    change.reference_id,
    case change.reference_type
      when 'sale' then (select order_number from sales where sales.id = change.reference_id)
      when 'legacy_sale' then (select order_number from sales where sales.id = change.reference_id)
      when 'refund' then (select refund_number from refunds where refunds.id = change.reference_id)
      when 'grv' then (select grv_number from grv_headers where grv_headers.id = change.reference_id)
      when 'transfer' then (select transfer_number from transfer_headers where transfer_headers.id = change.reference_id)
      when 'stock_issue' then (select issue_number from stock_issues where stock_issues.id = change.reference_id)
      when 'stocktake' then (select stocktake_number from stocktakes where stocktakes.id = change.reference_id)
      when 'sales_order' then (select order_number from sales_orders where sales_orders.id = change.reference_id)
      when 'delivery_note' then (select note_number from delivery_notes where delivery_notes.id = change.reference_id)
      when 'sales_invoice' then (select invoice_number from sales_invoices where sales_invoices.id = change.reference_id)
      when 'credit_note' then (select credit_note_number from credit_notes where credit_notes.id = change.reference_id)
      when 'stock_unit' then (select coalesce(serial_number, unit_number) from stock_units where stock_units.id = change.reference_id)
      when 'production' then (select batch_number from production_batches where production_batches.id = change.reference_id)
    end,
    coalesce(
      nullif(change.notes, ''),
      case change.reference_type
        when 'grv' then (
          select concat_ws(' — ',
            format('Ordered: %s, Received: %s',
              trim_scale(sum(quantity_ordered)), trim_scale(sum(quantity_received + coalesce(free_qty, 0)))),
            nullif(string_agg(nullif(line.notes, ''), ', '), ''))
          from grv_lines line where line.grv_id = change.reference_id and line.product_id = _product_id
        )
        when 'stocktake' then (
          select format('System: %s, Counted: %s, Variance: %s',
            trim_scale(system_qty), trim_scale(counted_qty), trim_scale(variance_qty))
          from stocktake_items item
          where item.stocktake_id = change.reference_id and item.product_id = _product_id
        )
      end
    ),
    (select coalesce(nullif(full_name, ''), email) from profiles where profiles.id = change.created_by),
    change.is_sandbox
  from (
    select
      moved.id, moved.created_at, moved.branch_id, moved.movement_type, moved.quantity, moved.balance_after,
      moved.unit_cost, moved.reference_type, moved.reference_id, moved.notes, moved.created_by, moved.is_sandbox
    from stock_movements moved
    where moved.product_id = _product_id and (_branch_id is null or moved.branch_id = _branch_id)
    union all
    select
      line.id, sale.created_at, sale.branch_id, 'sale', -line.quantity, null, null, 'legacy_sale', sale.id, null,
      sale.user_id, false
    from sale_items line join sales sale on sale.id = line.sale_id
    where line.product_id = _product_id and (_branch_id is null or sale.branch_id = _branch_id)
      and (line.is_historical or sale.is_historical)
  ) change
$$;
revoke execute on function stock_history from public, anon;
