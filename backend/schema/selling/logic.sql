create trigger touch_updated_at before update on sales
  for each row execute function touch_updated_at();
create trigger fill_tenant before insert on refunds
  for each row execute function fill_tenant_from_branch();
create trigger fill_tenant before insert on voids
  for each row execute function fill_tenant_from_branch();
create trigger fill_tenant before insert on refund_vouchers
  for each row execute function fill_tenant_from_branch();

-- A till may upload a sale hours after it was made. A terminal, table, colleague or product that was deleted
-- meanwhile must not hold the sale back for ever, so the triggers on sales and their rows drop references to
-- what is gone. They read with the owner's rights: what the caller may not see is not gone. What belongs to another
-- company has never been there: a till may send any id, and would else read that product's name and cost in its sale.
create function internal.company_of_sale(_sale_id uuid) returns uuid
language plpgsql stable set search_path = public as $$
begin
  return (select customer_id from sales join branches on branches.id = branch_id where sales.id = _sale_id);
end $$;

create function prepare_sale() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  if not exists (select from terminals where id = new.terminal_id) then new.terminal_id := null; end if;
  if not exists (select from profiles where id = new.user_id) then new.user_id := null; end if;
  if not exists (select from profiles where id = new.waiter_id) then new.waiter_id := null; end if;
  if not exists (select from profiles where id = new.hdc_activated_by) then new.hdc_activated_by := null; end if;
  if not exists (select from pos_tables where id = new.table_id and branch_id = new.branch_id) then
    new.table_id := null;
  end if;
  if not exists (select from cash_register_sessions where id = new.cash_session_id) then
    new.cash_session_id := null;
  end if;

  -- Nobody says so of an order that he only saves, and it would take its goods off the shelf at once.
  if new.payment_status = 'pending' and not new.is_historical then new.order_status := 'pending'; end if;

  new.trading_date := coalesce(
    new.trading_date,
    new.effective_trading_date,
    internal.day_of(new.created_at)
  );

  -- A sale made offline keeps the mark it was made with: uploaded while the branch tests, a real one would
  -- be wiped together with the test sales.
  if new.offline_sync_status is null and new.is_sandbox is not true then
    new.is_sandbox := coalesce((select is_sandbox from branches where id = new.branch_id), false);
  end if;
  return new;
end $$;
create trigger prepare_sale before insert on sales
  for each row execute function prepare_sale();

create function prepare_sale_item() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  -- Imported history may have no branch.
  company uuid := internal.company_of_sale(new.sale_id);
  product text;
  combo text;
begin
  if new.product_id is not null then
    select name into product from products
    where id = new.product_id and customer_id = coalesce(company, customer_id);
    if not found then new.product_id := null; end if;
  end if;
  if new.combo_id is not null then
    select name into combo from combos
    where id = new.combo_id and tenant_id = coalesce(company, tenant_id);
    if not found then new.combo_id := null; end if;
  end if;
  new.product_name := coalesce(new.product_name, product, combo);
  return new;
end $$;
create trigger prepare_sale_item before insert on sale_items
  for each row execute function prepare_sale_item();

create function prepare_sale_modifier() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  if new.modifier_item_id is not null and not exists (
    select from modifier_items join modifier_groups on modifier_groups.id = group_id
    where modifier_items.id = new.modifier_item_id
      and tenant_id = coalesce(
        (select internal.company_of_sale(sale_id) from sale_items where id = new.sale_item_id), tenant_id)
  ) then
    new.modifier_item_id := null;
  end if;
  return new;
end $$;
create trigger prepare_sale_modifier before insert on sale_modifiers
  for each row execute function prepare_sale_modifier();

-- Payments and kitchen rows are test data when their sale is.
create function copy_sandbox_from_sale() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  new.is_sandbox := coalesce((select is_sandbox from sales where id = new.sale_id), false);
  return new;
end $$;
create trigger copy_sandbox_from_sale before insert on pos_payments
  for each row execute function copy_sandbox_from_sale();
create trigger copy_sandbox_from_sale before insert on order_items
  for each row execute function copy_sandbox_from_sale();

create function prepare_voucher_redemption() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  if new.refund_voucher_id is null and exists (select from refund_vouchers where id = new.voucher_id) then
    new.refund_voucher_id := new.voucher_id;
    new.voucher_id := null;
  end if;
  if new.tenant_id is null then
    select customer_id into new.tenant_id from branches where id = new.branch_id;
  end if;
  if not exists (select from patrons where id = new.patron_id) then new.patron_id := null; end if;
  if not exists (select from profiles where id = new.redeemed_by) then new.redeemed_by := null; end if;
  return new;
end $$;
create trigger prepare_voucher_redemption before insert on voucher_redemptions
  for each row execute function prepare_voucher_redemption();

-- After the insert, so that a repeated upload ends at the duplicate id before the balance is looked at.
create function book_voucher_redemption() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  if new.refund_voucher_id is not null then
    update refund_vouchers
    set remaining_balance = remaining_balance - new.discount_amount,
        status = case when remaining_balance = new.discount_amount then 'redeemed' else status end,
        redeemed_by = new.redeemed_by,
        redeemed_at = new.redeemed_at
    where id = new.refund_voucher_id
      and tenant_id = new.tenant_id
      and status = 'active'
      and remaining_balance >= new.discount_amount
      and (expires_at is null or expires_at > new.redeemed_at);
    if not found then
      raise exception 'Voucher not found or already redeemed';
    end if;
  elsif new.voucher_id is not null then
    update vouchers set times_used = times_used + 1 where id = new.voucher_id and tenant_id = new.tenant_id;
  end if;
  return null;
end $$;
create trigger book_voucher_redemption after insert on voucher_redemptions
  for each row execute function book_voucher_redemption();

-- Managers correct paid sales directly. Drawer, reports and day end then follow the new figures, so what was there before
-- is written down.
create function note_changed_sale() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  _sale sales;
  _action constant text := 'paid_sale_' || case tg_op when 'DELETE' then 'deleted' else 'changed' end;
begin
  if tg_table_name = 'sales' then
    _sale := old;
  else
    select * into _sale from sales where id = old.sale_id;
  end if;
  if _sale.payment_status is distinct from 'completed' or _sale.is_historical or _sale.is_sandbox then return null; end if;
  insert into audit_logs (action_type, table_name, record_id, customer_id, branch_id, user_id, old_data, new_data)
  select _action, tg_table_name, _sale.id, customer_id, id, access.caller(), to_jsonb(old), to_jsonb(new)
  from branches where id = _sale.branch_id;
  perform internal.note_risk(
    (select customer_id from branches where id = _sale.branch_id), _sale.branch_id, _action, 'sale', access.caller(), _sale.total_amount,
    'Sale ' || coalesce(_sale.order_number, _sale.id::text), now());
  return null;
end $$;
create trigger note_changed_sale
  after delete or update of
    branch_id, terminal_id, cash_session_id, created_at, trading_date, total_amount, tax_amount, payment_method,
    payment_status, order_status, is_historical, is_sandbox
  on sales for each row when (current_user in ('anon', 'authenticated')) execute function note_changed_sale();
create trigger note_changed_sale after delete or update on pos_payments
  for each row when (current_user in ('anon', 'authenticated')) execute function note_changed_sale();

-- A corrected line has other goods, whose cost is worked out anew.
create function forget_line_cost() returns trigger language plpgsql as $$
begin
  new.cost_amount := null;
  return new;
end $$;
create trigger forget_cost before update of quantity, product_id on sale_items
  for each row when ((old.quantity, old.product_id) is distinct from (new.quantity, new.product_id))
  execute function forget_line_cost();
