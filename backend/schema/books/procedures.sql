-- A new book takes the stores that it is for: one, those of a franchisee, or those of the company that sell into none yet.
create function internal.link_stores(_book_id uuid) returns void
language sql set search_path = public as $$
  update branches set book_id = book.id
  from accounting_books as book
  where book.id = _book_id and branches.customer_id = book.customer_id and branches.book_id is distinct from book.id
    and case book.scope_type
      when 'branch' then branches.id = book.branch_id
      when 'franchisee' then branches.franchisee_id = book.franchisee_id
      else branches.book_id is null
    end
$$;

-- A store without a book posts nothing. Who keeps a book follows from its stores, so this is for the finances of the whole
-- company alone.
create function link_store(_book_id uuid, _branch_id uuid) returns void
language plpgsql volatile security definer set search_path = public as $$
declare
  _book accounting_books;
begin
  select * into _book from accounting_books where id = _book_id;
  if not access.is_server() and (_book.customer_id = any (access.tenants('office', '{manage_finance}'))) is not true then
    raise exception 'permission denied: stores are linked by who manages the finances of the whole company'
      using errcode = '42501';
  end if;
  update branches set book_id = _book_id
  where id = _branch_id and customer_id = _book.customer_id and (book_id is null or book_id = _book_id)
    and id = coalesce(_book.branch_id, id)
    and (_book.franchisee_id is null or franchisee_id = _book.franchisee_id);
  if not found then
    raise exception 'This store sells into another book, or this book is for other stores' using errcode = 'check_violation';
  end if;
end $$;
revoke execute on function link_store from public, anon;
