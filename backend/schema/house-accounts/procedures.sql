-- A member's account between two days, both included: what he owed before, each movement with what he owed after it, and what
-- they come to. One value, for a reply of rows ends at 1,000 and its sums would be wrong.
create function house_account_statement(
  _account_id uuid, _from date default '-infinity', _to date default 'infinity'
) returns jsonb
language plpgsql stable security definer set search_path = public as $$
declare
  _account patron_accounts;
begin
  select * into _account from patron_accounts
  where id = _account_id and customer_id = any (access.tenants('manager', '{manage_customers,add_edit_patron_details}'));
  if not found then
    raise exception 'permission denied for this account' using errcode = '42501';
  end if;
  return (
    with moved as materialized (
      select id, created_at, internal.day_of(created_at) as day, description, reference, amount
      from patron_account_transactions where account_id = _account_id
    ), opening as (
      select coalesce(sum(amount), 0) as amount from moved where day < _from
    ), line as (
      select moved.*, opening.amount + sum(moved.amount) over (order by created_at, id) as balance
      from moved, opening where day between _from and _to
    )
    select jsonb_build_object(
      'account_number', _account.account_number,
      'member', (select jsonb_build_object('name', name, 'phone', phone_number, 'email', email) from patrons where id = _account.patron_id),
      'issuer', (select jsonb_build_object('name', name, 'phone', phone, 'email', email) from customers where id = _account.customer_id),
      'opening', (select amount from opening),
      'charges', coalesce(sum(amount) filter (where amount > 0), 0),
      'payments', -coalesce(sum(amount) filter (where amount < 0), 0),
      'closing', (select amount from opening) + coalesce(sum(amount), 0),
      'lines', coalesce(jsonb_agg(to_jsonb(line) order by created_at, id), '[]'))
    from line);
end $$;
revoke execute on function house_account_statement from public, anon;
