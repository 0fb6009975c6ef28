-- Writes a document and its lines, or neither, by the caller's own rights. An attempt whose answer was lost may have
-- left the document already: it is replaced, unless somebody has gone on with it since.
create function insert_with_lines(_table text, _row jsonb, _line_table text, _lines jsonb) returns jsonb
language plpgsql set search_path = public as $$
declare
  _before jsonb;
  _made jsonb;
begin
  execute format('delete from %I as document where id = $1 returning to_jsonb(document)', _table)
    into _before using (_row ->> 'id')::uuid;
  execute format(
    'insert into %1$I as document (%2$s) select %2$s from jsonb_populate_record(null::%1$I, $1)
      returning to_jsonb(document)',
    _table, (select string_agg(quote_ident(name), ', ') from jsonb_object_keys(_row) as name)
  ) into _made using _row;
  if _before ->> 'status' <> _made ->> 'status' then
    raise exception 'This document is % already', replace(_before ->> 'status', '_', ' ')
      using errcode = 'check_violation';
  end if;
  if jsonb_array_length(_lines) > 0 then
    -- All in one statement: what follows from the lines may look at them together.
    execute format(
      'insert into %1$I (%2$s) select %2$s from jsonb_populate_recordset(null::%1$I, $1)',
      _line_table,
      (
        select string_agg(distinct quote_ident(name), ', ')
        from jsonb_array_elements(_lines) as line, jsonb_object_keys(line) as name
      )
    ) using _lines;
  end if;
  return _made;
end $$;
revoke execute on function insert_with_lines(text, jsonb, text, jsonb) from public, anon;

-- Changes a row by the caller's own rights, and only while the columns of `_seen` hold what he saw there: lists, objects and long
-- texts have no place in the address of a request. Null where it has changed since, or where he may not change it.
create function change_seen_row(_table text, _id uuid, _seen jsonb, _changes jsonb) returns jsonb
language plpgsql set search_path = public, pg_temp as $$
declare
  _changed jsonb;
begin
  execute format(
    'update %1$I as stored set (%2$s) = (select %2$s from jsonb_populate_record(null::%1$I, $1))
     where id = $2 and not exists (
       select from jsonb_object_keys($3) as field (key), jsonb_populate_record(null::%1$I, $3) as seen
       where to_jsonb(seen) -> field.key is distinct from to_jsonb(stored) -> field.key)
     returning to_jsonb(stored)',
    _table, (select string_agg(quote_ident(name), ', ') from jsonb_object_keys(_changes) as name)
  ) into _changed using _changes, _id, _seen;
  return _changed;
end $$;
revoke execute on function change_seen_row from public, anon;

-- What was sent a week ago is in somebody's inbox. Here stays that it was sent, and to whom: the rest holds first passwords,
-- links that sign in, and whole invoices.
create function internal.empty_sent_messages() returns integer
language plpgsql set search_path = public as $$
declare
  _done integer;
begin
  update internal.outbox set body = '', html = null, attachments = '[]'
  where id in (
    select id from internal.outbox where coalesce(sent_at, failed_at) < now() - interval '7 days' and body <> ''
    order by coalesce(sent_at, failed_at) limit 500 for update skip locked);
  get diagnostics _done = row_count;
  return _done;
end $$;
