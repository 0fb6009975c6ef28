-- A unit is picked for an order while it still lies in the store. With a delivery note it has gone, and a note says nothing any
-- more once the unit has been back on the shelf.
create function internal.left_with_note(_unit_id uuid) returns boolean
language sql stable set search_path = public as $$
  select exists (
    select from document_line_units as pick join delivery_notes as note on note.id = pick.doc_id
    where pick.unit_id = _unit_id and pick.doc_type = 'delivery_note' and note.voided_at is null
      and pick.created_at >= coalesce((
        select max(occurred_at) from stock_unit_events where unit_id = _unit_id and new_status in ('in_stock', 'allocated')),
        '-infinity'))
$$;

-- Whether the stock figure of its branch counts it. What is lent or in repair is still the store's.
create function internal.is_on_hand(_unit stock_units) returns boolean language sql stable as $$
  select _unit.status in ('in_stock', 'allocated', 'returned', 'in_repair', 'on_loan', 'rented_out', 'consigned')
    or _unit.status = 'picked' and not internal.left_with_note(_unit.id)
$$;

create function internal.units_on_hand(_branch_id uuid, _product_id uuid) returns integer
language sql stable set search_path = public as $$
  select count(*)::integer from stock_units as unit
  where branch_id = _branch_id and product_id = _product_id and internal.is_on_hand(unit)
$$;

-- Holds the product's stock record, which tills take before its units too, and says how many of them the branch has.
create function internal.hold_stock(_branch_id uuid, _product_id uuid) returns numeric
language sql set search_path = public as $$
  select quantity from branch_stock where branch_id = _branch_id and product_id = _product_id for no key update
$$;

-- The line with which a branch received a product last.
create function internal.last_delivery(_branch_id uuid, _product_id uuid) returns uuid
language sql stable set search_path = public as $$
  select line.id from grv_lines as line join grv_headers as grv on grv.id = grv_id
  where product_id = _product_id and branch_id = _branch_id and status in ('received', 'posted') and quantity_received > 0
  order by line.created_at desc, line.id limit 1
$$;

-- Units come and go by hand where no document has moved them. The stock figure goes along, unless it knew before: goods were
-- counted, or sold without their numbers. `_before` is how many units the branch had on hand.
create function internal.follow_units_by_hand(
  _branch_id uuid, _product_id uuid, _change integer, _before integer, _unit_id uuid, _cost numeric
) returns void
language plpgsql set search_path = public as $$
declare
  _surplus constant numeric := internal.hold_stock(_branch_id, _product_id) - _before;
  _unknown constant numeric := case
    when _change > 0 then greatest(_change - greatest(floor(coalesce(_surplus, 0)), 0), 0)
    when _surplus >= 0 then _change
    else 0
  end;
begin
  if _unknown <> 0 then
    perform internal.move_stock(
      _branch_id, _product_id, _unknown, 'adjustment', 'stock_unit', _unit_id, _cost);
  end if;
end $$;
