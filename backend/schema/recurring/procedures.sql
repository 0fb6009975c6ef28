-- The day after a run on which a journal is due again. One of the 31st comes on the last day of a shorter month, and on the
-- 31st again after it.
create function internal.next_run(_frequency text, _day date, _day_of_month integer) returns date
language sql immutable as $$
  select case _frequency
    when 'weekly' then _day + 7
    else (
      select month + least(_day_of_month, extract(day from month + interval '1 month' - interval '1 day')::integer) - 1
      from (
        select (date_trunc('month', _day) + case _frequency
          when 'quarterly' then interval '3 months'
          when 'annually' then interval '1 year'
          else interval '1 month'
        end)::date
      ) as following(month))
  end
$$;

-- Posts what a template says and moves it on. Returns null, and leaves it due, where there is nothing that could be posted.
create function internal.run_recurring(_template recurring_journals, _day date) returns uuid
language plpgsql set search_path = public as $$
declare
  _lines jsonb;
  _difference numeric;
  _day_of_month constant integer := coalesce(_template.day_of_month, extract(day from _template.next_run_date));
begin
  select
    jsonb_agg(jsonb_build_object('account_id', account_id, 'amount', debit - credit, 'description', description)
      order by created_at, id),
    sum(debit - credit)
  into _lines, _difference
  from recurring_journal_lines where recurring_journal_id = _template.id;
  if (_difference = 0) is not true then return null; end if;

  update recurring_journals
  set last_run_date = internal.day_of(now()), day_of_month = _day_of_month,
    next_run_date = internal.next_run(frequency, next_run_date, _day_of_month)
  where id = _template.id;
  return internal.write_journal(
    _template.book_id,
    jsonb_build_object(
      'entry_date', _day, 'description', concat_ws(' ', '[Recurring]', nullif(_template.description, '')),
      'reference', 'RJ-' || _template.name, 'source_module', 'recurring', 'source_id', _template.id,
      'created_by', access.author()),
    _lines);
exception
  when others then raise exception '%: %', _template.name, sqlerrm using errcode = sqlstate;
end $$;

-- Posts one template today, ahead of its day too. It names the day that stood on the screen: of two people who press at
-- once, and of a press that is repeated for want of an answer, one posts. The other gets null.
create function run_recurring_journal(_id uuid, _seen date) returns uuid
language plpgsql volatile security definer set search_path = public as $$
declare
  _template recurring_journals;
  _entry_id uuid;
begin
  select * into _template from recurring_journals where id = _id for update;
  perform internal.demand_book(_template.book_id);
  if _template.next_run_date is distinct from _seen then return null; end if;
  if not _template.is_active then
    raise exception '% is switched off', _template.name using errcode = 'check_violation';
  end if;
  _entry_id := internal.run_recurring(_template, internal.day_of(now()));
  if _entry_id is null then
    raise exception 'No template lines found, or their debits and credits differ' using errcode = 'check_violation';
  end if;
  return _entry_id;
end $$;
revoke execute on function run_recurring_journal from public, anon;

-- Posts each active template that is due, on the day on which it was.
create function fn_run_due_recurring_journals(p_book_id uuid, p_user_id uuid default null) returns jsonb
language plpgsql volatile security definer set search_path = public as $$
declare
  _template recurring_journals;
  _created integer := 0;
  _skipped integer := 0;
begin
  perform internal.demand_book(p_book_id);
  for _template in
    select * from recurring_journals
    where book_id = p_book_id and is_active and next_run_date <= internal.day_of(now())
      and exists (select from recurring_journal_lines where recurring_journal_id = recurring_journals.id)
    order by id
    for update
  loop
    if internal.run_recurring(_template, _template.next_run_date) is null then
      _skipped := _skipped + 1;
    else
      _created := _created + 1;
    end if;
  end loop;
  return jsonb_build_object('created', _created, 'skipped_unbalanced', _skipped);
end $$;
revoke execute on function fn_run_due_recurring_journals from public, anon;
comment on function fn_run_due_recurring_journals is 'p_user_id is what pages send; the entries are written in the caller''s name';
