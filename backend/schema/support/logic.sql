create trigger refuse_change before update or delete on security_audit_log
  for each row execute function refuse_change();
create trigger refuse_change before update or delete on support_remote_input_log
  for each row execute function refuse_change();
create trigger refuse_change before update or delete on login_attempts
  for each row execute function refuse_change();
create trigger refuse_change before update or delete on cookie_consent_log
  for each row execute function refuse_change();

create trigger touch_updated_at before update on popia_config
  for each row execute function touch_updated_at();
create trigger touch_updated_at before update on dsar_requests
  for each row execute function touch_updated_at();
