-- The ways to pay, as payments name them. `src/shared/tenders.ts` is the twin for tills and pages, and a test compares the two.
-- The functions below are made of this table when the schema is: they run for every payment of every report.
create table internal.tenders (
  method text primary key,
  -- How a drawer and a day end count it.
  counts_as text not null check (counts_as in ('cash', 'card', 'eft', 'voucher', 'account', 'wallet', 'other')),
  -- The column of reports. Processors and delivery platforms settle by themselves.
  shown_as text not null,
  -- Where its money waits until the bank has it.
  account_code text not null,
  -- Whether tips come in with the money: the business then owes them to its waiters.
  owes_tips boolean not null,
  -- Methods that only contain the name are meant too, such as "Zapper QR".
  names_others boolean not null default false
);
insert into internal.tenders values
  ('cash', 'cash', 'cash', '1010', false, false),
  ('card', 'card', 'card', '1110', true, false),
  ('credit_card', 'card', 'card', '1110', true, false),
  ('debit_card', 'card', 'card', '1110', true, false),
  ('zapper', 'other', 'zapper', '1130', true, true),
  ('yoco', 'other', 'yoco', '1120', true, true),
  ('snapscan', 'other', 'other', '1140', true, false),
  ('eft', 'eft', 'eft', '1150', false, false),
  ('bank_transfer', 'eft', 'eft', '1150', false, false),
  ('voucher', 'voucher', 'voucher', '1160', false, false),
  ('loyalty', 'other', 'other', '1160', false, false),
  ('account', 'account', 'account', '1300', false, false),
  ('on_account', 'account', 'account', '1300', false, false),
  ('tab', 'account', 'account', '1300', false, false),
  ('wallet', 'wallet', 'wallet', '2320', false, false),
  ('app_wallet', 'wallet', 'wallet', '2320', false, false),
  ('uber', 'other', 'platform', '1150', false, true),
  ('mr_d', 'other', 'platform', '1150', false, true),
  ('mrd', 'other', 'platform', '1150', false, true),
  ('platform', 'other', 'platform', '1150', false, true);

do $make$
declare
  _asked record;
begin
  for _asked in
    select * from (values
      ('internal.tender_of', 'counts_as', 'text', 'lower(_method)', 'other', false),
      ('internal.account_of_tender', 'account_code', 'text', 'lower(_method)', '1150', false),
      ('internal.tender_group', 'shown_as', 'text', 'lower(trim(_method))', 'other', true),
      ('internal.owes_tips', 'owes_tips', 'boolean', 'lower(trim(_method))', 'false', true)
    ) as asked(name, value, kind, method, otherwise, by_part)
  loop
    execute format(
      'create function %s(_method text) returns %s language sql immutable parallel safe as %L',
      _asked.name, _asked.kind, (
        select format('select (case %s else %L end)::%s', string_agg(
          format('when %s %s %L then %L', _asked.method, case when _asked.by_part and names_others then '~' else '=' end, method,
            to_jsonb(tender) ->> _asked.value),
          ' ' order by names_others desc, method), _asked.otherwise, _asked.kind)
        from internal.tenders as tender));
  end loop;
end $make$;
