create function internal.stems(_text text) returns text[] language sql immutable parallel safe as $$
  select tsvector_to_array(to_tsvector('english', coalesce(_text, '')))
$$;

-- The help centre's articles for a portal, cut at their headings: a question is answered by a passage, not by a page.
create function internal.help_passages(_portal text) returns jsonb
language sql stable set search_path = public as $$
  select coalesce(jsonb_agg(jsonb_build_object(
    'title', title, 'link', '/dashboard?tab=academy&article=' || id, 'words', concat_ws(', ', heading, array_to_string(tags, ', ')),
    'text', concat_ws(E'\n', heading, body))), '[]')
  from academy_articles
  cross join lateral regexp_split_to_table(
    replace(coalesce(content, summary), '\n', E'\n'), E'\n+(?=#{1,3} )') as section
  cross join lateral (select
    substring(section from '^#+ ([^\n]*)') as heading, trim(E'\n ' from regexp_replace(section, '^#+ [^\n]*', '')) as body) as part
  where is_published and _portal = any (portal_levels) and body <> ''
$$;

-- Which of these passages ({title, words, text, …}) answer a question, the best first. `share` is how much of the question they
-- have: rare words count for more, and one that no passage knows for most. So what nobody has written about has no answer.
create function internal.answering_passages(_question text, _passages jsonb) returns table (passage jsonb, share numeric)
language sql stable set search_path = public as $$
  with passages as (
    select
      place, passage, internal.stems(passage ->> 'title') as title,
      internal.stems(concat_ws(' ', passage ->> 'title', passage ->> 'words')) as head,
      internal.stems(passage ->> 'text') as body,
      (
        select coalesce(max(length(phrase)), 0) from unnest(string_to_array(lower(passage ->> 'words'), ', ')) as phrase
        where position(' ' || phrase || ' ' in regexp_replace(lower(_question), '[^[:alnum:]]+|^|$', ' ', 'g')) > 0) as named
    from jsonb_array_elements(_passages) with ordinality as given(passage, place)
  ), weights as (
    select word, ln(1 + (select count(*) from passages) / (count(place) + 0.5)) as weight
    from unnest(internal.stems(_question)) as word left join passages on word = any (head || body)
    group by word
    -- Whose product it is or which town doesn't change how something is done.
    having count(place) > 0 or position(' ' || initcap(word) in regexp_replace(_question, '[^[:alnum:]]+', ' ', 'g')) = 0
  )
  select
    passage,
    sum(weight * (0.7 * (word = any (head))::integer + 0.3 * (word = any (body))::integer)) / sum(weight) as share
  from passages cross join weights
  group by place, passage, title, named
  -- Of those that know the same: what people call so, then what is about nothing else.
  order by
    share desc, named desc,
    count(*) filter (where word = any (title)) / greatest(cardinality(title), 1)::numeric desc, place
$$;

-- The pages that a question names, the longest name first.
create function internal.named_pages(_question text, _titles text[]) returns setof text
language sql stable set search_path = public as $$
  select title
  from (select distinct title from unnest(_titles) as title) as titles
  cross join lateral internal.stems(title) as words
  where words <> '{}' and words <@ internal.stems(_question)
  order by cardinality(words) desc, title
$$;

-- Those of the words that our own texts never use, and the names of people whom the company knows. Capitals count, as in
-- "Mark": the sender writes the first word of a sentence small.
create function internal.private_words(_words text[], _customer_id uuid, _texts text) returns setof text
language sql stable set search_path = public as $$
  with texts as (
    select concat_ws(E'\n', _texts, string_agg(concat_ws(E'\n', title, summary, content, array_to_string(tags, ' ')), E'\n')) as all_of_it
    from academy_articles where is_published
  ), known as (
    select all_of_it, internal.stems(all_of_it) as stems from texts
  ), staff as (
    select regexp_split_to_table(lower(full_name), '[^[:alpha:]]+') as name from profiles where customer_id = _customer_id
  )
  select word
  from unnest(_words) as word cross join known cross join lateral internal.stems(word) as its
  where lower(word) in (select name from staff)
    or not its <@ stems
    or its <> '{}' and word ~ '^[[:upper:]]' and _texts !~ ('\m' || word || '\M')
      and all_of_it !~ ('[[:alnum:],] ' || word || '\M')
$$;
