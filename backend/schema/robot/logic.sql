-- What is written to the robot's people is kept, for they read it here, and never sent.
create function internal.keep_message_of_robot() returns trigger language plpgsql as $$
begin
  new.sent_at := now();
  return new;
end $$;
create trigger keep_message_of_robot before insert on internal.outbox
  for each row when (internal.is_of_robot(new.recipient)) execute function internal.keep_message_of_robot();

create function note_robot_seeding() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  perform internal.note_admin(
    'admin_robot_seeding_toggled', 'platform_settings', null, null, null,
    jsonb_build_object('allow_robot_seeding', new.allow_robot_seeding));
  return null;
end $$;
create trigger note_robot_seeding after update on platform_settings
  for each row when (new.allow_robot_seeding <> old.allow_robot_seeding) execute function note_robot_seeding();
