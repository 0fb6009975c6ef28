-- Clients as the office lists them. A list searches and filters only what stands in its own rows; what isn't asked for
-- isn't worked out.
create view client_cards with (security_invoker = true) as
select
  client.*,
  concat_ws(' ', client.name, client.client_code, client.vat_number, client.phone, client.email) as words,
  internal.card_balance(client.id, client.tenant_id) as balance,
  internal.card_turnover(client.id, client.tenant_id) as turnover,
  -- The first of his papers to run out counts, as in `src/shared/expiry.ts`.
  (
    select case
      when min(expires_at) < internal.day_of(now()) then 'expired'
      when min(expires_at) <= internal.day_of(now()) + 90 then 'expiring'
      when min(expires_at) is not null then 'valid'
    end
    from party_identifiers where party_type = 'client' and party_id = client.id
  ) as licences
from fin_customers as client;
