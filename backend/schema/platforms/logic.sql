create function fill_platform_of_store() returns trigger language plpgsql as $$
begin
  new.platform := (select platform from delivery_platforms where id = new.platform_id);
  return new;
end $$;
create trigger fill_platform before insert or update on delivery_platform_stores
  for each row execute function fill_platform_of_store();
