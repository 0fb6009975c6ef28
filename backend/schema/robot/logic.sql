-- What is written to the robot's people is kept, for they read it here, and never sent.
create function internal.keep_message_of_robot() returns trigger language plpgsql as $$
begin
  new.sent_at := now();
  return new;
end $$;
create trigger keep_message_of_robot before insert on internal.outbox
  for each row when (internal.is_of_robot(new.recipient)) execute function internal.keep_message_of_robot();
