-- What counts wherever the platform's operator reads how large the platform is. Companies that have left, demos and the
-- stores on which a company tries things out would make it larger than it is.

create view internal.clients as
select * from customers where is_active and not is_demo;

create view internal.client_stores as
select branches.* from branches join internal.clients on clients.id = branches.customer_id
where branches.is_active and not branches.is_demo and not branches.is_sandbox;

create view internal.client_terminals as
select terminals.* from terminals join internal.client_stores on client_stores.id = terminals.branch_id;

-- Who was dismissed keeps his profile, for old sales name him, and has no role. The platform's own people have no company.
create view internal.working_people as
select profiles.* from profiles
where exists (select from user_roles where user_id = profiles.id)
  and (customer_id is null or customer_id in (select id from internal.clients));
