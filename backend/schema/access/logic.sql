-- Who the caller is and what he may reach. Row rules ask these functions inside `(select ...)`, so that
-- Postgres answers them once a statement and not once a row; procedures that run with the owner's rights
-- ask them too. They read the tables past the row rules, which is what keeps those from calling themselves.

create schema access;
grant usage on schema access to anon, authenticated, service_role;

-- Where people work. Who works for a company also works, as what he is at home, in the demonstration that it trains in: there in
-- every store, and without an assignment of his own. People of a demonstration have no place in the real company.
create view access.workplaces as
select user_id, customer_id, branch_id, customer_id as home_id from user_assignments
union all
select work.user_id, demonstration.id, null, work.customer_id
from user_assignments as work
join customers as company on company.id = work.customer_id
join customers as demonstration on demonstration.id = company.demo_tenant_id and demonstration.is_demo;

-- Whether a session, the caller's own unless another is named, was opened with the password alone, although its person
-- has a second factor.
create function access.owes_code(
  _user_id uuid default auth.uid(), _session_id uuid default (auth.jwt() ->> 'session_id')::uuid
) returns boolean
language sql stable security definer set search_path = public, pg_temp as $$
  select exists (select from user_mfa_settings where user_id = _user_id and sms_mfa_enabled)
    and not exists (select from internal.second_factors where session_id = _session_id and user_id = _user_id)
$$;

-- Whether the operator has shut somebody out. Each statement asks, so it is planned once, and looks past the view that hides
-- columns of `profiles`: that alone would take as long as the rest.
create function access.is_blocked(_user_id uuid) returns boolean
language plpgsql stable security definer set search_path = public, pg_temp as $$
begin
  return exists (select from access.profiles where id = _user_id and blocked_at is not null);
end $$;

-- The person who calls. Everything that depends on him asks here, and not `auth.uid()`: the password alone opens
-- nothing while a second factor is on, and a token is good for up to an hour after its person was blocked. It refuses instead of answering null, for a till would take the empty lists
-- that follow from it for the truth.
create function access.caller() returns uuid
language plpgsql stable security definer set search_path = public, pg_temp as $$
declare
  _me constant uuid := auth.uid();
begin
  if access.owes_code(_me) then
    raise exception 'permission denied: enter the code of your second factor first' using errcode = '42501';
  end if;
  if access.is_blocked(_me) then
    raise exception 'permission denied: this account is blocked' using errcode = '42501', hint = 'account_blocked';
  end if;
  return _me;
end $$;

-- Who is written down for what happens now; nobody, when the server does it by itself. It is no question of rights.
create function access.author() returns uuid
language sql stable security definer set search_path = public, pg_temp as $$
  select id from profiles where id = auth.uid()
$$;

create function access.is_operator() returns boolean
language sql stable security definer set search_path = public, pg_temp as $$
  select exists (
    select from user_roles where user_id = (select access.caller()) and role in ('super_admin', 'global_admin'))
$$;

-- Whether a role alone lifts its holder to the level, in every company and branch he is assigned to.
create function access.reaches(_role text, _level text) returns boolean
language sql immutable as $$
  select _level = 'member'
    or _role in ('customer_admin', 'franchisee_admin')
    or _level in ('manager', 'office')
      and _role in ('branch_manager', 'regional_manager', 'finance_manager', 'brand_manager', 'hr_admin', 'hr_manager')
$$;

-- The companies where the caller has the level by his role, or holds one of the permissions. For 'member' and 'manager'
-- an assignment to one branch is enough. 'office' and 'admin' are managers and administrators of the whole company: they
-- need an assignment without a branch, and a grant without one. A franchisee runs branches, and is no company's
-- administrator.
-- The operator has them all, as a list like everybody's: "or he is the operator" would cost each query its index.
-- Nearly every statement asks this. Planned anew for each set of arguments, it would take three times as long.
create function access.tenants(_level text default 'member', _permissions text[] default '{}') returns uuid[]
language plpgsql stable security definer
set search_path = public, pg_temp set plan_cache_mode = force_generic_plan as $$
declare
  _me uuid := access.caller();
  _role text := (select role from user_roles where user_id = _me);
  _whole boolean := _level in ('office', 'admin');
begin
  if _role in ('super_admin', 'global_admin') then
    -- In order: each join to another table goes through the list, which has to be sorted for that.
    return array(select id from customers order by id);
  end if;
  return array(
    select distinct a.customer_id
    from access.workplaces a
    where a.user_id = _me
      and (a.branch_id is null or not _whole)
      and (access.reaches(_role, _level) and (_level <> 'admin' or _role = 'customer_admin') or exists (
        select from user_permissions p
        where p.user_id = a.user_id and p.permission = any(_permissions)
          and (p.customer_id is null or p.customer_id = a.home_id)
          and (p.branch_id is null or not _whole and (a.branch_id is null or p.branch_id = a.branch_id)))));
end
$$;

-- The same for branches. An assignment without a branch reaches all of the company. Administrators, franchisees too,
-- are that of the branches where they work.
create function access.branches(_level text default 'member', _permissions text[] default '{}') returns uuid[]
language plpgsql stable security definer
set search_path = public, pg_temp set plan_cache_mode = force_generic_plan as $$
declare
  _me uuid := access.caller();
  _role text := (select role from user_roles where user_id = _me);
begin
  if _role in ('super_admin', 'global_admin') then
    return array(select id from branches order by id);
  end if;
  return array(
    select distinct b.id
    from access.workplaces a
    join branches b on b.customer_id = a.customer_id and (a.branch_id is null or a.branch_id = b.id)
    where a.user_id = _me
      and (a.branch_id is null or _level <> 'office')
      and (access.reaches(_role, _level) or exists (
        select from user_permissions p
        where p.user_id = a.user_id and p.permission = any(_permissions)
          and (p.customer_id is null or p.customer_id = a.home_id)
          and (p.branch_id is null or p.branch_id = b.id or a.home_id <> a.customer_id))));
end
$$;

-- The same for accounting books. One holds the money of every store that sells into it, so who keeps it has the right at each
-- of them, and where there is none, in the whole company.
create function access.books(_level text default 'member', _permissions text[] default '{}') returns uuid[]
language plpgsql stable security definer
set search_path = public, pg_temp set plan_cache_mode = force_generic_plan as $$
declare
  _branches uuid[];
  _tenants uuid[];
  _whole uuid[];
begin
  if access.is_operator() then return array(select id from accounting_books); end if;
  _tenants := access.tenants(_level, _permissions);
  if _level = 'member' then
    return array(
      select id from accounting_books
      where customer_id = any (_tenants) and (branch_id is null or branch_id = any (access.branches())));
  end if;
  _branches := access.branches(_level, _permissions);
  _whole := access.tenants('office', _permissions);
  return array(
    select book.id from accounting_books as book
    where customer_id = any (_tenants) and case
      when exists (select from branches where book_id = book.id)
        then not exists (select from branches where book_id = book.id and id <> all (_branches))
          -- Where some stores have books of their own, the company's still knows what it and they did before.
          and (scope_type <> 'customer' or customer_id = any (_whole) or not exists (
            select from branches where customer_id = book.customer_id and book_id is distinct from book.id))
      else customer_id = any (_whole)
    end);
end
$$;

-- Whether the caller keeps all books of a company.
create function access.keeps_company(_customer_id uuid) returns boolean
language sql stable security definer set search_path = public, pg_temp as $$
  select _customer_id = any (access.tenants('manager', '{manage_finance}')) and not exists (
    select from accounting_books
    where customer_id = _customer_id and id <> all (access.books('manager', '{manage_finance}')))
$$;

-- Whether the server itself calls a procedure that runs with its owner's rights: it has checked its caller and may
-- do anything. The database's own word counts, for a token needs no role in it, such as the one in a file's link.
create function access.is_server() returns boolean language sql stable as $$
  select coalesce(current_setting('role', true), 'none') not in ('anon', 'authenticated')
$$;

-- Whether such a procedure may act at a branch for whoever calls it. What a till does asks for 'manager': cashiers work
-- on tills, which call through the server.
create function access.serves(_branch_id uuid, _level text default 'member') returns boolean language sql stable as $$
  select case when access.is_server() then true else coalesce(_branch_id = any (access.branches(_level)), false) end
$$;

-- Whether it may act for a whole company. Triggers that run before a row is written ask too, before they speak of other
-- rows: the row rules look at the new one only after them.
create function access.serves_company(_customer_id uuid) returns boolean language sql stable as $$
  select case when access.is_server() then true else coalesce(_customer_id = any (access.tenants()), false) end
$$;

-- The employees who report to the caller.
create function access.reports() returns uuid[]
language sql stable security definer set search_path = public, pg_temp as $$
  select array(
    select e.id
    from hr_employees e
    join hr_employees lead on lead.id = e.reports_to_employee_id
    where lead.user_id = (select access.caller()))
$$;

-- An open order may be thrown away. What was paid on it would go with it, and the money be nobody's.
create function access.is_unpaid(_sale_id uuid) returns boolean
language sql stable security definer set search_path = public, pg_temp as $$
  select not exists (select from pos_payments where sale_id = _sale_id)
$$;

-- The company that trains in a demonstration; every other company is its own.
create function access.home_of(_customer_id uuid) returns uuid
language plpgsql stable security definer set search_path = public, pg_temp as $$
begin
  return coalesce(
    (select company.id from customers as company join customers as demonstration on demonstration.id = company.demo_tenant_id
     where demonstration.id = _customer_id and demonstration.is_demo),
    _customer_id);
end $$;

-- The caller's companies whose rows one of this company may name. What is practised in a demonstration must not reach the real
-- company, nor may anything be hidden there.
create function access.tenants_beside(_customer_id uuid) returns uuid[]
language plpgsql stable security definer set search_path = public, pg_temp as $$
declare
  _is_demo constant boolean := coalesce((select is_demo from customers where id = _customer_id), false);
begin
  return array(
    select id from customers
    where id = any (access.tenants()) and case when _is_demo then id = _customer_id else not is_demo end);
end $$;

-- Answers for any member of staff, for a till asks about the person who stands at it, and to nobody about people whom
-- he doesn't work with. What is left out doesn't limit. Administrators need no grant where they work, and the operator
-- none at all.
create function has_permission(
  _user_id uuid, _permission text, _customer_id uuid default null, _branch_id uuid default null
) returns boolean
language plpgsql stable security definer set search_path = public, pg_temp as $$
declare
  _company constant uuid := coalesce((select customer_id from branches where id = _branch_id), _customer_id);
begin
  if not (access.is_server() or _user_id = access.caller() or exists (
    select from user_assignments where user_id = _user_id and customer_id = any (access.tenants())
  )) then
    return false;
  end if;
  return not access.is_blocked(_user_id) and (exists (
    select from user_roles r
    where r.user_id = _user_id
      and (r.role in ('super_admin', 'global_admin')
        or r.role in ('customer_admin', 'franchisee_admin') and exists (
          select from user_assignments a
          where a.user_id = _user_id
            and (_customer_id is null or a.customer_id = _customer_id)
            and (_branch_id is null or exists (
              select from branches b
              where b.id = _branch_id and b.customer_id = a.customer_id
                and (a.branch_id is null or a.branch_id = b.id)))))
  ) or exists (
    select from user_permissions p
    where p.user_id = _user_id and p.permission = _permission
      and (_customer_id is null or p.customer_id is null or p.customer_id = _customer_id)
      and (_branch_id is null or p.branch_id is null or p.branch_id = _branch_id)
      -- One that names no company holds where its person works.
      and (coalesce(_customer_id, _branch_id) is null or exists (
        select from user_assignments a
        where a.user_id = _user_id
          and (_customer_id is null or a.customer_id = _customer_id)
          and (_branch_id is null or a.customer_id = _company)))
  )
  -- While he trains he may do what he may at home. Without a company there is no home, and this would ask itself for ever.
  or case when access.home_of(_company) <> _company then has_permission(_user_id, _permission, access.home_of(_company))
    else false end);
end $$;
revoke execute on function has_permission(uuid, text, uuid, uuid) from public, anon;
