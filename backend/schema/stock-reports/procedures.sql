-- What counts have found. A year of them has more lines than a page can read, so they are added up here. Like stock_list,
-- these run under the caller's own row rules. Days are local ones, both of them included.

create function posted_counts(_tenant_id uuid, _from date, _to date, _branch_id uuid default null)
returns table (
  id uuid, posted_at timestamptz, stocktake_number text, branch_name text, lines integer, variance_lines integer,
  loss numeric, gain numeric, net numeric
)
language sql stable as $$
  select
    count.id, count.posted_at, count.stocktake_number, branch.name, found.lines, found.variance_lines, found.loss, found.gain,
    -- An earlier system has left counts without their values by line.
    coalesce(nullif(found.loss + found.gain, 0), count.total_variance_value, 0)
  from public.stocktakes count
  left join public.branches branch on branch.id = count.branch_id
  cross join lateral (
    select
      count(*)::integer as lines,
      (count(*) filter (where variance_qty <> 0))::integer as variance_lines,
      coalesce(sum(variance_value) filter (where variance_value < 0), 0) as loss,
      coalesce(sum(variance_value) filter (where variance_value > 0), 0) as gain
    from public.stocktake_items where stocktake_id = count.id
  ) as found
  where count.tenant_id = _tenant_id and count.status = 'posted' and (_branch_id is null or count.branch_id = _branch_id)
    and count.posted_at >= (_from::timestamp at time zone interval '2 hours')
    and count.posted_at < ((_to + 1)::timestamp at time zone interval '2 hours')
$$;
revoke execute on function posted_counts from public, anon;

-- By product, what posted counts have missed.
create function stock_losses(_tenant_id uuid, _from date, _to date, _branch_id uuid default null)
returns table (product_id uuid, product_name text, sku text, occurrences integer, shortage numeric, loss numeric)
language sql stable as $$
  select missed.product_id, product.name, product.sku, missed.occurrences, missed.shortage, missed.loss
  from (
    select
      line.product_id, count(*)::integer as occurrences, sum(least(line.variance_qty, 0)) as shortage,
      sum(least(line.variance_value, 0)) as loss
    from public.stocktakes count join public.stocktake_items line on line.stocktake_id = count.id
    where count.tenant_id = _tenant_id and count.status = 'posted' and (_branch_id is null or count.branch_id = _branch_id)
      and count.posted_at >= (_from::timestamp at time zone interval '2 hours')
      and count.posted_at < ((_to + 1)::timestamp at time zone interval '2 hours')
      and (line.variance_qty < 0 or line.variance_value < 0)
    group by line.product_id
  ) as missed
  left join public.products product on product.id = missed.product_id
$$;
revoke execute on function stock_losses from public, anon;

-- How thoroughly was counted, whatever became of the counts.
create function count_coverage(_tenant_id uuid, _from date, _to date, _branch_id uuid default null)
returns table (
  id uuid, stocktake_number text, branch_name text, started_at timestamptz, completed_at timestamptz,
  lines integer, counted integer, counters integer
)
language sql stable as $$
  select
    count.id, count.stocktake_number, branch.name, count.started_at, count.completed_at, found.lines, found.counted,
    found.counters
  from public.stocktakes count
  left join public.branches branch on branch.id = count.branch_id
  cross join lateral (
    select
      count(*)::integer as lines, count(counted_qty)::integer as counted, count(distinct counted_by)::integer as counters
    from public.stocktake_items where stocktake_id = count.id
  ) as found
  where count.tenant_id = _tenant_id and (_branch_id is null or count.branch_id = _branch_id)
    and count.started_at >= (_from::timestamp at time zone interval '2 hours')
    and count.started_at < ((_to + 1)::timestamp at time zone interval '2 hours')
$$;
revoke execute on function count_coverage from public, anon;
