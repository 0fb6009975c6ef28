-- Accounts with whose they are: a list searches only what stands in its own rows.
create view house_accounts with (security_invoker = true) as
select account.*, patrons.name as patron_name, patrons.phone_number as patron_phone
from patron_accounts as account join patrons on patrons.id = account.patron_id;
