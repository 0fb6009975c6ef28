-- Every branch, also one that has sold nothing. What a score is stands in words: months are added up, and scores can't be.
create function internal.report_branch_summary(_scope internal.report_scope) returns jsonb
language sql stable set search_path = public as $$
  with sold as (
    select
      branch_id, count(*) filter (where internal.sells(sale)) as orders, sum(total_amount) as total,
      sum(discount_amount + loyalty_discount_amount) as discounts
    from internal.counted_sales((_scope).branch_ids, (_scope).first_day, (_scope).last_day) as sale group by 1
  ), goods as (
    select
      branch_id, sum(quantity) as items, sum(net) as net, sum(cost) as cost,
      -sum(net + vat) filter (where net + vat < 0) as refunds
    from internal.sold_lines(_scope) group by 1
  )
  select jsonb_agg(jsonb_build_object(
    'branch_id', id, 'branch', name, 'code', code, 'orders', coalesce(orders, 0), 'total', coalesce(total, 0),
    'discounts', coalesce(discounts, 0), 'refunds', coalesce(refunds, 0), 'items', coalesce(items, 0),
    'net', coalesce(net, 0), 'cost', coalesce(cost, 0),
    'health', (select overall_score::text from health_scores where store_id = branches.id order by score_date desc limit 1)
  ) order by name, id)
  from branches left join sold on sold.branch_id = id left join goods on goods.branch_id = id
  where id = any ((_scope).branch_ids) and (is_active or total is not null)
$$;

-- What each branch has sold on the last day, in its week and in its month up to then.
create function internal.report_branches_to_date(_scope internal.report_scope) returns jsonb
language sql stable set search_path = public as $$
  with calendar as (
    select
      (_scope).last_day as today, date_trunc('week', (_scope).last_day)::date as week,
      date_trunc('month', (_scope).last_day)::date as month
  )
  select jsonb_agg(to_jsonb(sold))
  from (
    select
      branch_id, coalesce(sum(total_amount) filter (where trading_date = today), 0) as today,
      coalesce(sum(total_amount) filter (where trading_date >= week), 0) as week,
      coalesce(sum(total_amount) filter (where trading_date >= month), 0) as month
    from calendar, internal.counted_sales((_scope).branch_ids, least(week, month), today)
    group by 1) as sold
$$;

create function internal.report_branch_categories(_scope internal.report_scope) returns jsonb
language sql stable set search_path = public as $$
  select jsonb_agg(to_jsonb(sold) order by branch, total desc)
  from (
    select
      branch_id, branches.name as branch,
      internal.category_of(products.category, combo_id is not null) as category,
      sum(quantity) as items, sum(net + vat) as total, sum(net) as net, sum(cost) as cost
    from internal.sold_lines(_scope) as line
    join branches on branches.id = branch_id left join products on products.id = product_id
    group by 1, 2, 3) as sold
$$;

-- The same beside what was sold in as many days before.
create function internal.report_weekly_performance(_scope internal.report_scope) returns jsonb
language sql stable set search_path = public as $$
  with before as (
    select branch_id::text, sum(total_amount) as total
    from internal.counted_sales(
      (_scope).branch_ids, (_scope).first_day - ((_scope).last_day - (_scope).first_day + 1), (_scope).first_day - 1)
    group by 1
  )
  select jsonb_agg(branch || jsonb_build_object('before', coalesce(total, 0)))
  from jsonb_array_elements(internal.report_branch_summary(_scope)) as branch
  left join before on branch_id = branch ->> 'branch_id'
$$;

-- Runs that lie wholly within the days. Those of no branch are the company's, for who works for all of it.
create function internal.report_royalty_calculations(_scope internal.report_scope) returns jsonb
language sql stable set search_path = public as $$
  select jsonb_agg(jsonb_build_object(
    'id', run.id, 'from', period_start, 'to', period_end, 'branch', name, 'code', code, 'gross_sales', gross_sales,
    'royalty', royalty_amount, 'status', status) order by period_start desc, name, run.id)
  from royalty_calculations as run left join branches on branches.id = store_id
  where tenant_id = (_scope).customer_id and period_start >= (_scope).first_day and period_end <= (_scope).last_day
    and (store_id = any ((_scope).branch_ids)
      or store_id is null and tenant_id = any (access.tenants('office', '{view_analytics}')))
$$;

-- Who has spent the most, with how many there were in all and what they have spent together.
create function internal.report_customer_insights(_scope internal.report_scope) returns jsonb
language sql stable set search_path = public as $$
  with shopped as (
    select patron_id, count(*) filter (where internal.sells(sale)) as visits, sum(total_amount) as spent
    from internal.counted_sales((_scope).branch_ids, (_scope).first_day, (_scope).last_day) as sale
    where patron_id is not null group by 1
  ), top as (
    select
      id, name, phone_number as phone, tier, visits, spent, loyalty_points as points, last_visit,
      count(*) over () as customers, sum(spent) over () as spent_by_all
    from shopped join patrons on patrons.id = patron_id
    where customer_id = (_scope).customer_id
    order by spent desc, id limit 50
  )
  select jsonb_agg(to_jsonb(top) order by spent desc, id) from top
$$;

-- The members of the whole company, wherever they shop.
create function internal.report_loyalty_members(_scope internal.report_scope) returns jsonb
language sql stable set search_path = public as $$
  select jsonb_agg(to_jsonb(level) order by members desc, tier)
  from (
    select
      coalesce(nullif(tier, ''), 'bronze') as tier, count(*) as members,
      count(*) filter (
        where internal.day_of(created_at) between (_scope).first_day and (_scope).last_day) as new_members,
      count(*) filter (where last_visit >= now() - interval '30 days') as active_30d,
      sum(loyalty_points) as total_points, sum(lifetime_points) as lifetime_points, sum(cumulative_spend) as spend
    from patrons where customer_id = (_scope).customer_id and is_active
    group by 1) as level
$$;

create function internal.report_points_activity(_scope internal.report_scope) returns jsonb
language sql stable set search_path = public as $$
  select jsonb_agg(to_jsonb(activity))
  from (
    select
      transaction_type as type, count(*) as count, coalesce(sum(points_change) filter (where points_change > 0), 0) as points_in,
      coalesce(-sum(points_change) filter (where points_change < 0), 0) as points_out
    from loyalty_transactions as moved join patrons on patrons.id = patron_id
    where customer_id = (_scope).customer_id
      and internal.is_within(moved.created_at, (_scope).first_day, (_scope).last_day)
    group by 1) as activity
$$;

create function internal.report_ar_statements(_scope internal.report_scope) returns jsonb
language sql stable set search_path = public as $$
  select jsonb_agg(jsonb_build_object(
    'id', account.id, 'account', account_number, 'customer', coalesce(nullif(name, ''), phone_number, email),
    'credit_limit', credit_limit, 'balance', balance, 'terms', payment_terms_days, 'status', status
  ) order by balance desc, account.id)
  from patron_accounts as account join patrons on patrons.id = patron_id
  where account.customer_id = (_scope).customer_id
$$;
