create trigger touch_updated_at before update on patron_wallet_topups
  for each row execute function touch_updated_at();
create trigger touch_updated_at before update on patron_support_tickets
  for each row execute function touch_updated_at();
