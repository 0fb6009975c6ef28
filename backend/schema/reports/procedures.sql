-- Reports. Each is a function `internal.report_<name>(internal.report_scope) returns jsonb`, a list of rows, which the
-- description of the same name in `src/reports` turns into a page, a file, paper and mail. Nobody calls them but `run_report`,
-- which knows who may see what.
--
-- A figure has one home. Turnover is `total_amount` of the sales that `internal.counted_sales` counts: with VAT, after
-- discounts and refunds, without tips. Below the level of a sale it is `net + vat` of `internal.sold_lines`. Rows hold sums and
-- counts alone: a long period is read month by month and added up, and whatever is divided is divided on the page.

-- The branches of a company whose figures the caller may see, or one of them. Those for practice have no place among others.
create function internal.reported_branches(_customer_id uuid, _branch_id uuid) returns uuid[]
language sql stable set search_path = public as $$
  select array(
    select id from branches
    where customer_id = _customer_id and id = any (access.branches('manager', '{view_analytics}'))
      and case when _branch_id is null then internal.counts_in_figures(branches) else id = _branch_id end)
$$;

-- A report, and how many sales in it came late and wait for a manager's decision.
create function run_report(
  _report text, _customer_id uuid, _from date, _to date, _branch_id uuid default null, _options jsonb default '{}'
) returns jsonb
language plpgsql stable security definer set search_path = public
-- Compiling a query over a month of sales takes longer than the query.
set jit = off set work_mem = '64MB' as $$
declare
  _function constant text := 'report_' || replace(_report, '-', '_');
  _scope internal.report_scope;
  _rows jsonb;
begin
  _scope := (_customer_id, internal.reported_branches(_customer_id, _branch_id), _from, _to, _options);
  if _scope.branch_ids = '{}' then
    raise exception 'permission denied for the reports of this company' using errcode = '42501';
  elsif not exists (
    select from pg_proc where proname = _function and pronamespace = 'internal'::regnamespace
  ) then
    raise exception 'There is no report %', _report using errcode = 'undefined_function';
  end if;
  execute format('select internal.%I($1)', _function) into _rows using _scope;
  return jsonb_build_object(
    'rows', coalesce(_rows, '[]'),
    'undecided', (
      select count(*) from late_sales_reconciliation_queue as late join sales on sales.id = sale_id
      where late.branch_id = any (_scope.branch_ids) and late.status = 'awaiting_review'
        and trading_date between _from and _to));
end $$;
revoke execute on function run_report from public, anon;

-- The lines of counted sales. Who sold them is the waiter, else whoever stood at the till.
create function internal.sold_lines(_scope internal.report_scope)
returns table (
  sale_id uuid, branch_id uuid, trading_date date, sold_at timestamptz, person_id uuid, item_id uuid, product_id uuid,
  combo_id uuid, product_name text, quantity numeric, net numeric, vat numeric, vat_code text, cost numeric
)
language sql stable as $$
  select
    sale.id, sale.branch_id, trading_date, sale.created_at, coalesce(waiter_id, user_id), item.id, item.product_id,
    item.combo_id, item.product_name, internal.quantity_sold(item), coalesce(net_amount, 0), coalesce(vat_amount, 0), vat_code,
    coalesce(cost_amount, 0)
  from internal.counted_sales((_scope).branch_ids, (_scope).first_day, (_scope).last_day) as sale
  join public.sale_items as item on item.sale_id = sale.id
$$;

-- How a sale was paid, a row for each payment.
create function internal.sale_payments(_scope internal.report_scope)
returns table (sale_id uuid, trading_date date, method text, amount numeric, tip numeric, paid_at timestamptz)
language sql stable as $$
  select
    sale.id, sale.trading_date, coalesce(part.payment_method, sale.payment_method), coalesce(part.amount, sale.total_amount),
    -- Of several payments each says its own tip, if any.
    coalesce(part.tip_amount, case when lower(sale.payment_method) is distinct from 'split' then sale.tip_amount end),
    coalesce(part.created_at, sale.created_at)
  from internal.counted_sales((_scope).branch_ids, (_scope).first_day, (_scope).last_day) as sale
  left join public.pos_payments as part on part.sale_id = sale.id
$$;

-- A receipt that only gives money back is no sale: averages go by those that sell something.
create function internal.sells(_sale sales) returns boolean language sql stable parallel safe as $$
  select _sale.total_amount > 0 or exists (select from public.sale_items where sale_id = _sale.id and subtotal > 0)
$$;

-- The others. They are few, and an index has them.
create function internal.credits(_branch_ids uuid[], _from date, _to date) returns setof sales
language sql stable parallel safe as $$
  select sale.* from internal.counted_sales(_branch_ids, _from, _to) as sale
  where total_amount <= 0 and not internal.sells(sale)
$$;

-- The name under which reports add up a line's goods.
create function internal.category_of(_category text, _is_combo boolean) returns text
language sql immutable parallel safe as $$
  select coalesce(nullif(trim(_category), ''), case when _is_combo then 'Combos' end, 'Uncategorised')
$$;

-- None while somebody is still at work.
create function internal.hours_worked(_shift staff_attendance) returns numeric language sql immutable as $$
  select coalesce(
    nullif(_shift.hours_worked, 0), round(extract(epoch from _shift.clock_out - _shift.clock_in) / 3600, 2), 0)
$$;

create function internal.report_tender_report(_scope internal.report_scope) returns jsonb
language sql stable set search_path = public as $$
  with paid as (
    select trading_date, internal.tender_group(method) as tender, sum(amount) as amount
    from internal.sale_payments(_scope) group by 1, 2
  ), sold as (
    select trading_date, count(*) filter (where internal.sells(sale)) as txns, sum(total_amount) as total
    from internal.counted_sales((_scope).branch_ids, (_scope).first_day, (_scope).last_day) as sale group by 1
  )
  select jsonb_agg(jsonb_build_object('day', trading_date, 'txns', txns, 'total', total) || (
    select coalesce(jsonb_object_agg(tender, amount), '{}') from paid where paid.trading_date = sold.trading_date
  ) order by trading_date)
  from sold
$$;

-- The payments of a day, one by one. As many as a person reads.
create function internal.report_payment_legs(_scope internal.report_scope) returns jsonb
language sql stable set search_path = public as $$
  select jsonb_agg(to_jsonb(leg) order by paid_at, sale_id)
  from (
    select sale_id, order_number, method, amount, tip, paid_at
    from internal.sale_payments(_scope) join sales on sales.id = sale_id
    order by paid_at, sale_id limit 2000
  ) as leg
$$;
