-- To Postgres "not a number" is a number, and the largest of all: it passes every "more than nothing", and one such
-- amount makes the sum of a whole day, a member's points or a shelf's quantity no number either, for good. "Infinity"
-- is a date. Programs read neither, nor years and amounts with more digits than they count with: one sale of that time
-- kept all tills of its branch from reading the others.
do $$
declare
  _table record;
begin
  for _table in
    select name, rule, string_agg(
      format('greatest(%1$s) <= %2$L and least(%1$s) >= %3$L', columns, highest, lowest), ' and ') as limits
    from (
      select c.oid::regclass as name, relname || '_finite' as rule, string_agg(quote_ident(attname), ', ') as columns,
        highest, lowest
      from pg_class c
      join pg_attribute on attrelid = c.oid
      join (values
        ('numeric'::regtype, '1e15', '-1e15'),
        ('date', '9999-12-31', '0002-01-01'),
        ('timestamptz', '9999-12-31', '0002-01-01')
      ) as range (type, highest, lowest) on type = atttypid
      where relkind = 'r' and relnamespace = 'public'::regnamespace and attnum > 0 and attgenerated = ''
      group by c.oid, type, highest, lowest
    ) as columns
    group by name, rule
  loop
    execute format('alter table %s add constraint %I check (%s)', _table.name, _table.rule, _table.limits);
  end loop;
end $$;
