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
