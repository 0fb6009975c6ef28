-- For lists of rows that somebody may see: asking the rules of `customers` again for each of ten thousand takes seconds.
create function internal.company_name(_id uuid) returns text
language plpgsql stable security definer set search_path = public as $$
begin
  return (select name from customers where id = _id);
end $$;
