-- How many clients have joined within each of these numbers of days; 0 stands for all of them.
create function clients_joined_within(_days integer[]) returns integer[]
language plpgsql stable security definer set search_path = public, pg_temp as $$
begin
  perform internal.demand_operator();
  return array(
    select (select count(*) from internal.clients where days = 0 or created_at >= now() - make_interval(days => days))
    from unnest(_days) with ordinality as given(days, place) order by place);
end $$;

-- Who these people are. Whoever is online says that himself and could name anybody.
create function online_people(_ids uuid[])
returns table (id uuid, full_name text, email text, customer_id uuid, customer_name text)
language plpgsql stable security definer set search_path = public, pg_temp as $$
begin
  perform internal.demand_operator();
  return query
    select person.id, person.full_name, person.email, company.id, company.name
    from profiles as person left join customers as company on company.id = person.customer_id
    where person.id = any (_ids);
end $$;

-- Whom a mail to these clients would miss.
create function missed_by_outreach(_clients uuid[]) returns jsonb
language plpgsql stable security definer set search_path = public, pg_temp as $$
begin
  perform internal.demand_operator();
  return (
    select jsonb_build_object(
      'without_address', count(*) filter (where address is null),
      'without_consent', count(*) filter (where not wants_news))
    from unnest(_clients) as client(id) left join internal.client_addresses using (id));
end $$;

-- A notice for all people of these clients. Sent again under the same id, it reaches nobody twice. Gives how many have it.
create function announce_to_clients(_id uuid, _title text, _message text, _clients uuid[]) returns integer
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  perform internal.demand_operator();
  return internal.notify_people(_id, _title, _message, 'announcement', '/dashboard', _clients);
end $$;
