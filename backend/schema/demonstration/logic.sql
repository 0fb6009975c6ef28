-- Which parts of the system are tried out where companies train: one row for each statement that somebody causes there. While a
-- demonstration is being filled its company doesn't name it yet, and nobody is there.
create function note_demo_activity() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  -- All that one statement touches is one company's.
  _row constant jsonb := (select to_jsonb(changed) from changed limit 1);
  _tenant_id constant uuid := coalesce(
    (select customer_id from branches where id = (_row ->> 'branch_id')::uuid),
    (_row ->> 'customer_id')::uuid,
    (_row ->> 'tenant_id')::uuid,
    (select customer_id from accounting_books where id = (_row ->> 'book_id')::uuid),
    internal.company_of_sale((_row ->> 'sale_id')::uuid));
begin
  if (select is_demo from customers where id = _tenant_id) and access.home_of(_tenant_id) <> _tenant_id then
    insert into demo_activity_log (tenant_id, module) values (_tenant_id, tg_argv[0]);
  end if;
  return null;
end $$;
create trigger note_demo_activity after insert on sales
  referencing new table as changed for each statement execute function note_demo_activity('POS & Sales');
create trigger note_demo_activity after insert on products
  referencing new table as changed for each statement execute function note_demo_activity('Products & Menu');
create trigger note_changed_demo_activity after update on products
  referencing new table as changed for each statement execute function note_demo_activity('Products & Menu');
create trigger note_demo_activity after insert on grv_headers
  referencing new table as changed for each statement execute function note_demo_activity('Stock & Inventory');
create trigger note_demo_activity after insert on transfer_headers
  referencing new table as changed for each statement execute function note_demo_activity('Stock & Inventory');
create trigger note_demo_activity after insert on stocktakes
  referencing new table as changed for each statement execute function note_demo_activity('Stock & Inventory');
create trigger note_demo_activity after insert on stock_adjustments
  referencing new table as changed for each statement execute function note_demo_activity('Stock & Inventory');
create trigger note_demo_activity after insert on purchase_invoices
  referencing new table as changed for each statement execute function note_demo_activity('Finance & GL');
create trigger note_demo_activity after insert on bank_transactions
  referencing new table as changed for each statement execute function note_demo_activity('Finance & GL');
create trigger note_demo_activity after update on order_items
  referencing new table as changed for each statement execute function note_demo_activity('Kitchen (KDS)');
create trigger note_demo_activity after insert on user_assignments
  referencing new table as changed for each statement execute function note_demo_activity('Staff & Permissions');

-- Whoever practises writes to made-up people, whose addresses belong to somebody. So nothing leaves a demonstration but what goes
-- to people of the company that trains there. Who was invited while training is none of them.
create function internal.keep_message_of_demonstration() returns trigger language plpgsql set search_path = public as $$
declare
  _home_id constant uuid := access.home_of(new.customer_id);
  _known text[];
begin
  if not (select is_demo from customers where id = new.customer_id) then return new; end if;
  select coalesce(array_agg(address), '{}') into _known
  from user_assignments as work join profiles as person on person.id = user_id
  cross join lateral (values (lower(email)), (phone)) as reached (address)
  where work.customer_id = _home_id and _home_id <> new.customer_id and address is not null;
  new.cc := array(select address from unnest(new.cc) as address where lower(address) = any (_known));
  if lower(new.recipient) <> all (_known) then new.sent_at := now(); end if;
  return new;
end $$;
create trigger keep_message_of_demonstration before insert on internal.outbox
  for each row when (new.customer_id is not null) execute function internal.keep_message_of_demonstration();

-- An invitation names no company; its guest does.
create function internal.keep_invitation_to_demonstration() returns trigger language plpgsql set search_path = public as $$
begin
  if exists (
    select from auth.users as account join profiles using (id) join customers on customers.id = customer_id
    where account.email = lower(new.recipient) and is_demo
  ) then
    new.sent_at := now();
  end if;
  return new;
end $$;
create trigger keep_invitation_to_demonstration before insert on internal.outbox
  for each row when (new.customer_id is null and new.kind = 'email')
  execute function internal.keep_invitation_to_demonstration();

-- Web shops and delivery platforms are real ones: a demonstration is connected to none, so none is ever called for it.
create function refuse_for_demonstration() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  if exists (
    select from branches join customers on customers.id = customer_id
    where branches.id = new.branch_id and customers.is_demo and demo_tenant_id is not null)
  then
    raise exception 'A demonstration is connected to nothing outside. Switch to your real branches for this.'
      using errcode = 'check_violation';
  end if;
  return null;
end $$;
create trigger refuse_for_demonstration after insert on woocommerce_stores
  for each row execute function refuse_for_demonstration();
create trigger refuse_for_demonstration after insert or update of branch_id on delivery_platform_stores
  for each row execute function refuse_for_demonstration();
