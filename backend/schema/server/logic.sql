-- To Postgres "not a number" is a number, and the largest of all. It passes every "more than nothing", and one such
-- amount makes the sum of a whole day, a member's points or a shelf's quantity no number either, for good.
do $$
declare
  _table record;
begin
  for _table in
    select c.oid::regclass as name, c.relname || '_finite' as rule, string_agg(quote_ident(attname), ', ') as numbers
    from pg_class c join pg_attribute on attrelid = c.oid
    where c.relkind = 'r' and c.relnamespace = 'public'::regnamespace
      and atttypid = 'numeric'::regtype and attnum > 0 and attgenerated = ''
    group by c.oid
  loop
    execute format(
      'alter table %s add constraint %I check (not array[%s]::numeric[] && ''{NaN,Infinity,-Infinity}'')',
      _table.name, _table.rule, _table.numbers
    );
  end loop;
end $$;
