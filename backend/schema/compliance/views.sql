create view v_stock_unit_timeline with (security_invoker = true) as
  select
    event.id,
    event.unit_id,
    event.event_type,
    event.occurred_at,
    event.previous_status,
    event.new_status,
    actor.full_name as actor_name,
    event.source_type,
    case event.source_type
      when 'grv' then (select grv_number from grv_headers where id = event.source_id)
      when 'grv_line' then (
        select grv_number from grv_headers join grv_lines on grv_id = grv_headers.id
        where grv_lines.id = event.source_id
      )
      when 'sale' then (select order_number from sales where id = event.source_id)
      when 'sales_order' then (select order_number from sales_orders where id = event.source_id)
      when 'delivery_note' then (select note_number from delivery_notes where id = event.source_id)
      when 'invoice' then (select invoice_number from sales_invoices where id = event.source_id)
      when 'credit_note' then (select credit_note_number from credit_notes where id = event.source_id)
      when 'refund' then (select refund_number from refunds where id = event.source_id)
      when 'transfer' then (select transfer_number from transfer_headers where id = event.source_id)
      when 'stock_issue' then (select issue_number from stock_issues where id = event.source_id)
    end as source_number,
    event.notes
  from stock_unit_events event
  left join profiles actor on actor.id = event.actor_id;

-- An inspector asks for a serial number, a surname or an identity number, which no single column holds.
create view fc_register_list with (security_invoker = true) as
  select
    entry.*,
    concat_ws(
      ' ', make, model, calibre, stock_number, array_to_string(serial_numbers, ' '), ammo_make, ammo_calibre, party_full_names,
      party_surname, party_id_number, party_registration_no) as words,
    (
      select jsonb_agg(jsonb_build_object('entry_seq', entry_seq, 'correction_reason', correction_reason) order by entry_seq)
      from fc_register_entries where supersedes_entry_id = entry.id
    ) as corrections
  from fc_register_entries as entry;
