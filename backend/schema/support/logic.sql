create trigger refuse_change before update or delete on security_audit_log
  for each row execute function refuse_change();
create trigger refuse_change before update or delete on login_attempts
  for each row execute function refuse_change();
create trigger refuse_change before update or delete on cookie_consent_log
  for each row execute function refuse_change();

-- Anybody may write here, and must not fill the database: a busy site has a few new visitors a minute, and 60 rows are
-- some 15 MB a day. A page goes on by the visitor's answer also when the log takes no more.
create function limit_consents() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  if access.is_server() then
    return new;
  end if;
  -- The visitor's own time could lie outside the minute that is counted.
  new.created_at := now();
  perform pg_advisory_xact_lock(hashtext('cookie_consent_log'));
  if (select count(*) from cookie_consent_log where created_at > now() - interval '1 minute') >= 60 then
    raise exception 'Too many answers in one minute' using errcode = 'PT429';
  end if;
  return new;
end $$;
create trigger limit_consents before insert on cookie_consent_log
  for each row execute function limit_consents();

create trigger touch_updated_at before update on popia_config
  for each row execute function touch_updated_at();
create trigger touch_updated_at before update on dsar_requests
  for each row execute function touch_updated_at();

-- Managers read here what was risky, whichever road it came by. Each follows the insert of its own row, so an upload
-- that is repeated adds nothing.
create function internal.note_risk(
  _tenant_id uuid, _branch_id uuid, _action text, _entity text, _person uuid, _amount numeric, _reason text,
  _at timestamptz, _allowed_by uuid default null
) returns void language sql set search_path = public as $$
  insert into security_audit_log (
    tenant_id, branch_id, action_type, entity_type, user_name, amount, reason, risk_level, created_at
  ) values (
    _tenant_id, _branch_id, _action, _entity,
    -- Whoever reads of a discount asks for both: who gave it, and who allowed it.
    nullif(concat_ws(', allowed by ',
      (select full_name from profiles where id = _person),
      (select full_name from profiles where id = _allowed_by and id is distinct from _person)), ''),
    _amount, _reason,
    coalesce((select risk_level from internal.security_risks where action_type = _action), 'medium'), _at)
$$;

create trigger stamp_created_at before insert on voids
  for each row when (current_user in ('anon', 'authenticated')) execute function stamp_created_at();
create function note_void() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  _sale sales;
begin
  select * into _sale from sales where id = new.sale_id;
  perform internal.note_risk(
    new.tenant_id, new.branch_id,
    case when _sale.order_status = 'completed' then 'void_after_payment' else 'sale_voided' end,
    'sale', new.voided_by, _sale.total_amount, new.reason, new.created_at, new.approved_by);
  return null;
end $$;
create trigger note_void after insert on voids
  for each row execute function note_void();

create function note_refund() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  _refund refunds;
begin
  select * into _refund from refunds where id = new.id;
  if found then
    perform internal.note_risk(
      _refund.tenant_id, _refund.branch_id, 'sale_refunded', 'refund', _refund.refunded_by, _refund.total_amount,
      _refund.reason, _refund.created_at, _refund.approved_by);
  end if;
  return null;
end $$;
-- What it comes to is known once its lines are there.
create constraint trigger note_refund after insert on refunds deferrable initially deferred
  for each row execute function note_refund();

-- This log names people as they were called then. Whoever took a colleague's name for an hour would leave his voids to him.
create function note_new_name() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  perform internal.note_risk(
    new.customer_id, new.branch_id, 'user_renamed', 'user', new.id, null, format('Was called %s', old.full_name), now());
  return null;
end $$;
create trigger note_new_name after update on profiles
  -- Without an address he has left, and his name goes because nobody shall find it any more.
  for each row when (old.full_name <> new.full_name and new.customer_id is not null and new.email is not null)
  execute function note_new_name();

create function note_till_action() returns trigger
language plpgsql security definer set search_path = public as $$
declare
  _amount constant jsonb := new.new_data -> 'total_amount';
  _allowed_by constant text := new.new_data ->> 'authorized_by_id';
  -- Without a line the device judged the PIN, and nobody but the till says whose it was.
  _is_confirmed constant boolean := new.new_data ->> 'manager_confirmed' is distinct from 'false';
begin
  perform internal.note_risk(
    new.customer_id, new.branch_id, new.action_type, 'terminal', new.user_id,
    -- A till may send anything, and an entry must not be lost for an amount that is none.
    case when jsonb_typeof(_amount) = 'number' and abs(_amount::numeric) < 1e10 then _amount::numeric end,
    nullif(concat_ws('; ', new.new_data ->> 'reason',
      case when not _is_confirmed then 'allowed without a line, by ' || (new.new_data ->> 'authorized_by_name') end), ''),
    new.created_at,
    case when _is_confirmed and _allowed_by ~ '^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$' then _allowed_by::uuid end);
  return null;
end $$;
create trigger note_till_action after insert on audit_logs
  for each row when (new.table_name = 'pos_terminal' and new.customer_id is not null)
  execute function note_till_action();

-- Keys that begin with "__" count no records.
create function describe_backup() returns trigger language plpgsql set search_path = public as $$
begin
  new.company := (select name from customers where id = new.customer_id);
  new.place := case when new.backup_scope = 'global' then 'Entire system' else coalesce(
    (select terminal_code from terminals where id = new.terminal_id),
    (select name || coalesce(' (' || code || ')', '') from branches where id = new.branch_id),
    new.company, 'Unknown') end;
  new.records := (
    select coalesce(sum(records::text::bigint), 0) from jsonb_each(new.record_counts) as counted(name, records)
    where jsonb_typeof(records) = 'number' and not starts_with(name, '__'));
  return new;
end $$;
create trigger describe_backup before insert on system_backups for each row execute function describe_backup();
