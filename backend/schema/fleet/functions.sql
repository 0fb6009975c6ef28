-- A text that a terminal has sent with its heartbeat; null when it is blank or no text.
create function internal.said_text(_metrics jsonb, _key text) returns text language sql immutable parallel safe as $$
  select nullif(btrim(_metrics ->> _key, E' \t\r\n'), '') where jsonb_typeof(_metrics -> _key) = 'string'
$$;

-- Versions in the order of their numbers, as `compareVersions` reads them on pages.
create function internal.version_order(_version text) returns text language sql immutable parallel safe as $$
  select string_agg(lpad(coalesce(substring(part from '^\s*\+?(\d{1,9})'), '0'), 9, '0'), '.' order by place)
  from string_to_table(_version, '.') with ordinality as parts (part, place)
$$;
