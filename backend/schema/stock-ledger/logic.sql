-- What goods are worth in the books: account 1310 holds the quantities on hand at their average costs.

-- Each change of stock is worth so much. What it was already sold or written off for stands in `revalued`.
create function internal.worth_of(_moved stock_movements) returns numeric language sql immutable as $$
  select _moved.quantity * coalesce(_moved.unit_cost, 0) - _moved.revalued
$$;

-- What a sale and its refunds took from the shelves goes from stock to the cost of sales.
create function internal.cost_of_sale(_sale_id uuid) returns jsonb
language sql stable set search_path = public as $$
  select jsonb_build_array(
    jsonb_build_object('account', '1310', 'amount', worth), jsonb_build_object('account', '5100', 'amount', -worth))
  from (
    select round(coalesce(sum(internal.worth_of(moved)), 0), 2) as worth
    from stock_movements as moved
    -- By their ids first: each sale would else read all movements that there ever were.
    where reference_id = any (array(select _sale_id union all select id from refunds where original_sale_id = _sale_id))
      and reference_type = case reference_id when _sale_id then 'sale' else 'refund' end
      and balance_after is not null
  ) as taken
$$;

-- A sale posts when it is completed. What is refunded or corrected afterwards changes what it has cost.
create function internal.post_changed_cost(_source text, _id uuid) returns void
language plpgsql set search_path = public as $$
declare
  _sale_id constant uuid := case _source when 'sale' then _id else (select original_sale_id from refunds where id = _id) end;
begin
  if exists (
    select from journal_entries where source_id = _sale_id::text and source_module = 'pos_sale' and is_posted
  ) then
    insert into internal.unposted_sources (source_module, source_id) values ('pos_sale', _sale_id::text)
    on conflict (source_module, source_id) do update set reason = null;
  end if;
end $$;

-- The other side of what documents move. Deliveries are owed until their invoice is there.
create function internal.account_of_movement(_reference_type text) returns text language sql immutable as $$
  select case
    when _reference_type = 'grv' then '2400'
    when _reference_type in ('transfer', 'sales_order', 'delivery_note', 'sales_invoice', 'credit_note') then '5100'
    else '5110'
  end
$$;

-- What a shop had on its shelves before anybody wrote it down is what its owner has put in, and no profit: the first quantity
-- of a product that a branch ever has, however it is counted or typed, and what goods cost that lay there without a cost.
create function internal.is_opening_stock(_moved stock_movements) returns boolean
language sql stable set search_path = public as $$
  select _moved.reference_type in ('branch_stock', 'stocktake', 'stock_adjustment') and _moved.balance_after > 0
    and (_moved.quantity = 0 or _moved.quantity > 0 and not exists (
      select from stock_movements as earlier
      where product_id = _moved.product_id and branch_id = _moved.branch_id
        and created_at < _moved.created_at and balance_after > 0))
$$;

-- Posts what a document has moved since it posted last, one journal for each book: so a void stands beside the receipt, on
-- its own day. Goods that go from one branch to another change nothing in a book that both keep.
create function internal.post_movements(_reference_type text, _reference_id uuid) returns void
language plpgsql set search_path = public as $$
declare
  _book record;
begin
  for _book in
    with moved as (
      update stock_movements set awaits_posting = false
      where awaits_posting and reference_type = _reference_type and reference_id is not distinct from _reference_id
      returning stock_movements.*
    )
    select
      book_id, (array_agg(branches.id))[1] as branch_id, max(internal.day_of(moved.created_at)) as day,
      round(sum(worth), 2) as worth, round(coalesce(sum(moved.revalued) filter (where not is_opening), 0), 2) as revalued,
      round(coalesce(sum(worth) filter (where is_opening), 0), 2) as opening,
      (array_agg(moved.created_by) filter (where moved.created_by is not null))[1] as person
    from moved
    join branches on branches.id = moved.branch_id
    cross join lateral (
      select internal.worth_of(moved) as worth, internal.is_opening_stock(moved) as is_opening) as judged
    where book_id is not null
    group by book_id
    order by book_id
  loop
    perform internal.write_journal(
      _book.book_id,
      jsonb_build_object(
        'branch_id', _book.branch_id, 'entry_date', _book.day, 'description', 'Stock: ' || replace(_reference_type, '_', ' '),
        'source_module', 'stock', 'source_type', _reference_type, 'created_by', _book.person,
        'source_id', concat_ws(':', _reference_id, gen_random_uuid())),
      internal.merged_lines(jsonb_build_array(
        jsonb_build_object('account', '1310', 'amount', _book.worth),
        jsonb_build_object('account', '3100', 'amount', -_book.opening),
        jsonb_build_object(
          'account', case _reference_type when 'branch_stock' then '5110' else '5100' end, 'amount', _book.revalued),
        jsonb_build_object(
          'account', internal.account_of_movement(_reference_type), 'amount', _book.opening - _book.worth - _book.revalued))));
  end loop;
end $$;

-- At the end of the transaction, for a posting holds the company's accounts. The first movement posts for all of its
-- document. What the books can't take is noted, and goes along with the next.
create function post_movements_at_last() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  if not exists (select from stock_movements where id = new.id and awaits_posting) then return null; end if;
  perform internal.post_movements(new.reference_type, new.reference_id);
  return null;
exception
  when others then
    perform internal.note_unposted('stock', coalesce(new.reference_id, new.id)::text, sqlstate, sqlerrm);
    return null;
end $$;
create constraint trigger post_movement after insert on stock_movements
  deferrable initially deferred
  for each row when (new.awaits_posting) execute function post_movements_at_last();
