-- How many clients have joined within each of these numbers of days; 0 stands for all of them.
create function clients_joined_within(_days integer[]) returns integer[]
language plpgsql stable security definer set search_path = public, pg_temp as $$
begin
  perform internal.demand_operator();
  return array(
    select (select count(*) from customers where not is_demo and (days = 0 or created_at >= now() - make_interval(days => days)))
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

-- How many of these clients have somebody who wants to hear of news by e-mail.
create function clients_wanting_news(_clients uuid[]) returns integer
language plpgsql stable security definer set search_path = public, pg_temp as $$
begin
  perform internal.demand_operator();
  -- Client by client: compared with a list of thousands, each person would take a search of his own.
  return (
    select count(distinct client_id) from unnest(_clients) as client(id) join internal.news_readers on client_id = client.id);
end $$;

-- A notice for all people of these clients. Sent again under the same id, it reaches nobody twice. Gives how many have it.
create function announce_to_clients(_id uuid, _title text, _message text, _clients uuid[]) returns integer
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  perform internal.demand_operator();
  return internal.notify_people(_id, _title, _message, 'announcement', '/dashboard', _clients);
end $$;
