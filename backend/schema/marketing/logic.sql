-- Who runs a client and wants to hear of news.
create view internal.news_readers as
select administrators.customer_id as client_id, users.email
from internal.administrators
join profiles on profiles.id = user_id and marketing_consent
join auth.users on users.id = user_id and users.email is not null;
