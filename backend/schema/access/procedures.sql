-- Whom somebody may administer, and what he may give. Functions, rows and pages all ask here.

-- People stand in this order: nobody administers his equals or those above him.
create function access.rank(_role text) returns integer
language sql immutable as $$
  select case
    when _role in ('super_admin', 'global_admin') then 0
    when _role = 'customer_admin' then 1
    when _role = 'franchisee_admin' then 2
    when _role = 'regional_manager' then 3
    when access.reaches(_role, 'manager') then 4
    else 5
  end
$$;

create function access.own_rank() returns integer
language sql stable security definer set search_path = public, pg_temp as $$
  select access.rank((select role from user_roles where user_id = (select access.caller())))
$$;

-- Super Admins, to all who are none themselves: nobody changes them.
create function access.protected_people() returns uuid[]
language sql stable security definer set search_path = public, pg_temp as $$
  select array(
    select user_id from user_roles
    where role = 'super_admin'
      and not exists (select from user_roles where user_id = (select access.caller()) and role = 'super_admin'))
$$;

-- Whether he administers a whole company. Who does so in one branch does it in all of the demonstration that he trains in, and
-- that lifts him nowhere else.
create function access.heads_company() returns boolean
language sql stable security definer set search_path = public, pg_temp as $$
  select exists (
    select from user_assignments
    where user_id = (select access.caller()) and branch_id is null and customer_id = any (access.tenants('admin')))
$$;

-- The people whose role, rights, PIN, phone and face the caller may change. An administrator of a whole company:
-- everybody who works in it alone, himself too. Franchisees, administrators of branches and whoever holds
-- `manage_users`: people below them who work nowhere else. One who works for two companies is the operator's.
create function access.people() returns uuid[]
language plpgsql stable security definer set search_path = public, pg_temp as $$
declare
  _rank constant integer := access.own_rank();
  _own constant uuid[] := access.tenants('admin');
  _tenants constant uuid[] := access.tenants('admin', '{manage_users}');
  _branches constant uuid[] := access.branches('admin', '{manage_users}');
begin
  if _rank = 0 then
    return array(select id from profiles where id <> all ((select access.protected_people())::uuid[]));
  end if;
  return array(
    select a.user_id
    from user_assignments a
    left join user_roles r on r.user_id = a.user_id
    where a.user_id in (select user_id from user_assignments where customer_id = any (access.tenants()))
      and access.rank(r.role) > 0
    group by a.user_id, r.role
    having bool_and(a.customer_id = any (_own))
      or access.rank(r.role) > _rank
        and bool_and(a.customer_id = any (_tenants) or coalesce(a.branch_id = any (_branches), false)));
end $$;

-- The people whose PIN the caller may read besides: those below him where he is a manager.
create function access.subordinates() returns uuid[]
language plpgsql stable security definer set search_path = public, pg_temp as $$
declare
  _rank constant integer := access.own_rank();
  _tenants constant uuid[] := access.tenants('manager');
  _branches constant uuid[] := access.branches('manager');
begin
  return array(
    select a.user_id
    from user_assignments a
    left join user_roles r on r.user_id = a.user_id
    where access.rank(r.role) > _rank
      and (a.branch_id = any (_branches) or a.branch_id is null and a.customer_id = any (_tenants)));
end $$;

-- Those whose papers and pay the caller leaves alone: he himself, and who stands above him. Of two equals the one who
-- works for the whole company does. Its administrators keep everybody's, for who else would keep theirs?
create function access.superiors() returns uuid[]
language plpgsql stable security definer set search_path = public, pg_temp as $$
declare
  _me constant uuid := access.caller();
  _rank constant integer := access.own_rank();
  _tenants constant uuid[] := access.tenants();
  _at_branches constant boolean := not exists (
    select from user_assignments where user_id = _me and branch_id is null);
begin
  if _rank = 0 or access.heads_company() then
    return '{}';
  end if;
  return array(
    select a.user_id
    from user_assignments a
    left join user_roles r on r.user_id = a.user_id
    where a.customer_id = any (_tenants)
      and (a.user_id = _me or (access.rank(r.role), a.branch_id is not null) < (_rank, _at_branches)));
end $$;

-- The employees whose papers and pay he sees where he has the level or holds one of the permissions. Branches run their
-- own payroll, and head office, whose people have no branch, looks into all of them.
create function access.employees_seen(_level text, _permissions text[] default '{}') returns uuid[]
language plpgsql stable security definer set search_path = public, pg_temp as $$
declare
  _tenants constant uuid[] := access.tenants(case _level when 'manager' then 'office' else _level end, _permissions);
  _branches constant uuid[] := access.branches(_level, _permissions);
  _superiors constant uuid[] := access.superiors();
begin
  return array(
    select id from hr_employees
    where tenant_id = any (_tenants)
      or branch_id = any (_branches) and (user_id = any (_superiors)) is not true);
end $$;

-- Those among them whose papers and pay he changes.
create function access.employees_kept(_level text, _permissions text[] default '{}') returns uuid[]
language plpgsql stable security definer set search_path = public, pg_temp as $$
declare
  _seen constant uuid[] := access.employees_seen(_level, _permissions);
  _superiors constant uuid[] := access.superiors();
begin
  return array(
    select id from hr_employees where id = any (_seen) and (user_id = any (_superiors)) is not true);
end $$;

create function access.administers(_user_id uuid) returns boolean language sql stable as $$
  select case
    when access.is_operator() then _user_id <> all (access.protected_people())
    else coalesce(_user_id = any (access.people()), false)
  end
$$;

-- Whether the caller may give or take a right at a branch or, without one, in the whole company: only what he holds
-- there himself. What holds in all companies is the operator's to give.
create function access.may_give(_permission text, _customer_id uuid, _branch_id uuid default null) returns boolean
language sql stable security definer set search_path = public, pg_temp as $$
  select access.is_operator() or coalesce(
    case
      when _branch_id is null then _customer_id = any (access.tenants('admin', array[_permission]))
      else _branch_id = any (access.branches('admin', array[_permission]))
        and exists (select from branches where id = _branch_id and customer_id = _customer_id)
    end, false)
$$;

-- Whether he may make somebody whom he administers into this: an administrator of the whole company also another one,
-- all others only what stands below them.
create function access.may_appoint(_role text) returns boolean
language sql stable security definer set search_path = public, pg_temp as $$
  select access.is_operator() or access.rank(_role) > 0
    and (access.rank(_role) > access.own_rank() or access.heads_company())
$$;
