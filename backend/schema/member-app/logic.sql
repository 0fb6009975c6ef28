-- Slips are good for 90 days. Who gets a link in place of money that was his has three years.
create function internal.keep_linked_voucher() returns trigger
language plpgsql set search_path = public as $$
begin
  update refund_vouchers set expires_at = created_at + interval '3 years'
  where id = new.voucher_id and expires_at < created_at + interval '3 years';
  return null;
end $$;
create trigger keep_linked_voucher after insert on internal.voucher_links
  for each row execute function internal.keep_linked_voucher();

-- A till without a line may still know whom the company has forgotten.
create function internal.forget_buyer() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  if exists (select from patron_deletion_requests where patron_id = new.patron_id and status = 'completed') then
    new.customer_name := null;
  end if;
  return new;
end $$;
create trigger forget_buyer before insert or update of customer_name on sales
  for each row when (new.patron_id is not null and new.customer_name is not null)
  execute function internal.forget_buyer();
