-- The phones of the members whom a campaign is for, and whether each agrees to hear from it at this moment: of what he said
-- the newest counts. Who has asked to be forgotten is left alone.
create function internal.campaign_devices(_campaign internal.push_campaigns)
returns table (patron_id uuid, device_id uuid, token text, agrees boolean)
language sql stable set search_path = public as $$
  select
    patrons.id, device.id, device.token, coalesce((
      select is_given from internal.member_consents as consent
      where consent.patron_id = patrons.id and kind = 'marketing' order by id desc limit 1), false)
  from patrons
  join patron_app_profiles as profile on profile.patron_id = patrons.id and profile.status = 'active'
  join internal.app_devices as device on profile_id = profile.id and device.is_active
  where patrons.customer_id = (_campaign).customer_id and patrons.is_active
    and case (_campaign).cohort
      when 'active' then last_visit >= now() - interval '60 days'
      when 'inactive' then (last_visit >= now() - interval '60 days') is not true
      else true
    end
    and ((_campaign).tiers = '{}' or tier = any ((_campaign).tiers))
    and not exists (
      select from patron_deletion_requests as request
      where request.patron_id = patrons.id and request.status <> 'cancelled')
$$;

create function internal.campaign_audience(_campaign internal.push_campaigns) returns jsonb
language sql stable set search_path = public as $$
  select jsonb_build_object(
    'patrons', count(distinct patron_id) filter (where agrees),
    'devices', count(*) filter (where agrees),
    'suppressed', count(distinct patron_id) filter (where not agrees))
  from internal.campaign_devices(_campaign)
$$;

-- Sends the next campaign that is due. Returns how many it has dealt with.
create function internal.send_due_campaign() returns integer
language plpgsql set search_path = public as $$
declare
  _campaign internal.push_campaigns;
  _device record;
  _message bigint;
  _sent integer := 0;
begin
  select * into _campaign from internal.push_campaigns
  where status = 'scheduled' and scheduled_at <= now() order by scheduled_at, id limit 1
  for update skip locked;
  if not found then return 0; end if;
  if not exists (
    select from customer_app_settings where customer_id = _campaign.customer_id and marketing_push_enabled) then
    update internal.push_campaigns set status = 'missed' where id = _campaign.id;
    return 1;
  end if;
  for _device in select * from internal.campaign_devices(_campaign) where agrees loop
    insert into internal.outbox (kind, recipient, subject, body, customer_id)
    values ('push', _device.token, _campaign.title, _campaign.body, _campaign.customer_id) returning id into _message;
    insert into internal.push_messages (campaign_id, device_id, outbox_id) values (_campaign.id, _device.device_id, _message);
    _sent := _sent + 1;
  end loop;
  update internal.push_campaigns set status = 'sent', targeted_count = _sent where id = _campaign.id;
  return 1;
end $$;
