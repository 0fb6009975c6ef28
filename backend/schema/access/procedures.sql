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
    return array(select id from profiles);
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

create function access.administers(_user_id uuid) returns boolean language sql stable as $$
  select access.is_operator() or coalesce(_user_id = any (access.people()), false)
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
    and (access.rank(_role) > access.own_rank() or access.tenants('admin') <> '{}')
$$;
