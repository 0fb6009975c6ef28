-- For records that must stay as they were written. What a key does when a company or a person is deleted still
-- passes: it runs inside the trigger of that key.
create function refuse_change() returns trigger language plpgsql as $$
begin
  if pg_trigger_depth() > 1 then
    return case tg_op when 'DELETE' then old else new end;
  end if;
  raise exception 'Rows of % can be neither changed nor deleted', tg_table_name using errcode = '42501';
end $$;
