-- Takes one month off every asset of a book that was bought by then and is still in use, in equal parts; the last one leaves
-- exactly the residual value. Months may be run in any order, each once. The run's entry has its id. Whoever calls is its
-- author, whatever the page says.
create function fn_run_depreciation(p_book_id uuid, p_period_end_date date, p_user_id uuid default null) returns jsonb
language plpgsql volatile security definer set search_path = public as $$
declare
  _month constant text := to_char(p_period_end_date, 'FMMonth YYYY');
  _run depreciation_runs;
begin
  perform internal.demand_book(p_book_id);
  -- One run at a time: each counts on from the one before.
  perform from accounting_books where id = p_book_id for no key update;
  if p_period_end_date is null then
    return jsonb_build_object('error', 'Choose the end of the period');
  elsif exists (
    select from depreciation_runs
    where book_id = p_book_id and date_trunc('month', period_end_date::timestamp) = date_trunc('month', p_period_end_date::timestamp)
  ) then
    return jsonb_build_object('error', format('Depreciation for %s was posted already', _month));
  end if;

  perform from fixed_assets where book_id = p_book_id order by id for no key update;
  insert into depreciation_runs (book_id, period_end_date) values (p_book_id, p_period_end_date) returning * into _run;
  insert into internal.depreciation_shares (run_id, asset_id, amount)
  select
    _run.id, id,
    case
      when month >= useful_life_months then lost
      else round(lost * month / useful_life_months, 2)
    end - accumulated_depreciation
  from (
    select
      asset.*, purchase_cost - residual_value as lost,
      1 + (select count(*) from internal.depreciation_shares where asset_id = asset.id) as month
    from fixed_assets as asset
    where book_id = p_book_id and not is_disposed and coalesce(purchase_date <= p_period_end_date, true)
  ) as used
  where accumulated_depreciation < lost;
  update fixed_assets set accumulated_depreciation = accumulated_depreciation + share.amount
  from internal.depreciation_shares as share where run_id = _run.id and asset_id = fixed_assets.id;
  update depreciation_runs set (assets_count, total_depreciation) = (
    select count(*), coalesce(sum(amount), 0) from internal.depreciation_shares where run_id = _run.id)
  where id = _run.id returning * into _run;
  if _run.total_depreciation = 0 then
    delete from depreciation_runs where id = _run.id;
    return jsonb_build_object('error', format('No asset has anything to depreciate in %s', _month));
  end if;

  perform internal.write_journal(
    p_book_id,
    jsonb_build_object(
      'id', _run.id, 'entry_date', p_period_end_date, 'description', 'Depreciation for ' || _month,
      'source_module', 'depreciation', 'source_type', 'depreciation_run', 'source_id', _run.id,
      'created_by', access.author()),
    jsonb_build_array(
      jsonb_build_object('account', '6900', 'amount', _run.total_depreciation),
      jsonb_build_object('account', '1190', 'amount', -_run.total_depreciation)));
  perform internal.log_finance_audit(
    'finance.depreciation.run', p_book_id, 'depreciation_runs', _run.id,
    jsonb_build_object('reference', _month, 'amount', _run.total_depreciation));
  return jsonb_build_object('assets_depreciated', _run.assets_count, 'total_depreciation', _run.total_depreciation);
end $$;

-- Takes a run back, for example to register an asset that it lacked; its month can be run again. Asked again it changes nothing.
create function reverse_depreciation(_run_id uuid, _reason text) returns void
language plpgsql volatile security definer set search_path = public as $$
declare
  _entry journal_entries;
begin
  select * into _entry from journal_entries where id = _run_id and source_type = 'depreciation_run';
  perform internal.demand_book(_entry.book_id);
  perform from accounting_books where id = _entry.book_id for no key update;
  if not exists (select from depreciation_runs where id = _run_id) then return; end if;
  if coalesce(trim(_reason), '') = '' then
    raise exception 'Say why the run is taken back' using errcode = 'check_violation';
  end if;
  perform from fixed_assets where book_id = _entry.book_id order by id for no key update;
  if exists (
    select from internal.depreciation_shares join fixed_assets on fixed_assets.id = asset_id
    where run_id = _run_id and is_disposed
  ) then
    raise exception 'An asset of this run was disposed of since, at the value that it had left' using errcode = 'check_violation';
  end if;
  update fixed_assets set accumulated_depreciation = accumulated_depreciation - share.amount
  from internal.depreciation_shares as share where run_id = _run_id and asset_id = fixed_assets.id;
  delete from depreciation_runs where id = _run_id;
  perform internal.reverse_entry(_entry, access.author(), trim(_reason));
  perform internal.log_finance_audit(
    'finance.depreciation.reversed', _entry.book_id, 'depreciation_runs', _run_id,
    jsonb_build_object('reference', _entry.description, 'reason', trim(_reason)));
end $$;

-- An asset leaves the books with what was taken off it so far; what it brought above the value that it had left is a gain, and
-- what it brought below a loss. The entry has the asset's id. Later runs leave the asset out.
create function dispose_asset(_asset_id uuid, _amount numeric, _date date) returns void
language plpgsql volatile security definer set search_path = public as $$
declare
  _asset fixed_assets;
  _loss numeric;
begin
  select * into _asset from fixed_assets where id = _asset_id for no key update;
  perform internal.demand_book(_asset.book_id);
  if _asset.is_disposed and (_asset.disposed_amount, _asset.disposed_date) = (_amount, _date) then return; end if;
  if _asset.is_disposed then
    raise exception '% was disposed of already, on %', _asset.name, _asset.disposed_date using errcode = 'check_violation';
  elsif _date is null or _amount >= 0 is not true then
    raise exception 'Say what the asset brought, and when' using errcode = 'check_violation';
  elsif _date < _asset.purchase_date then
    raise exception '% was bought on %, after that day', _asset.name, _asset.purchase_date using errcode = 'check_violation';
  end if;
  update fixed_assets set is_disposed = true, disposed_date = _date, disposed_amount = _amount where id = _asset_id;
  _loss := _asset.purchase_cost - _asset.accumulated_depreciation - round(_amount, 2);
  perform internal.write_journal(
    _asset.book_id,
    jsonb_build_object(
      'id', _asset_id, 'entry_date', _date, 'description', 'Disposal of ' || _asset.name, 'reference', _asset.asset_code,
      'source_module', 'disposal', 'source_type', 'asset_disposal', 'source_id', _asset_id,
      'created_by', access.author()),
    jsonb_build_array(
      jsonb_build_object('account', '1180', 'amount', -_asset.purchase_cost),
      jsonb_build_object('account', '1190', 'amount', _asset.accumulated_depreciation),
      jsonb_build_object('account', '1100', 'amount', _amount),
      jsonb_build_object('account', case when _loss > 0 then '6800' else '4200' end, 'amount', _loss)));
  perform internal.log_finance_audit(
    'finance.asset.disposed', _asset.book_id, 'fixed_assets', _asset_id,
    jsonb_build_object('reference', coalesce(_asset.asset_code, _asset.name), 'amount', _amount));
end $$;

-- Registered by mistake, or with a wrong cost or life, an asset may go as long as nothing was posted of it.
create function remove_asset(_asset_id uuid) returns void
language plpgsql volatile security definer set search_path = public as $$
declare
  _asset fixed_assets;
begin
  select * into _asset from fixed_assets where id = _asset_id for update;
  perform internal.demand_book(_asset.book_id);
  if _asset.is_disposed or _asset.accumulated_depreciation <> 0 then
    raise exception '% has been depreciated or disposed of: take that back first', _asset.name using errcode = 'check_violation';
  end if;
  delete from fixed_assets where id = _asset_id;
  perform internal.log_finance_audit(
    'finance.asset.removed', _asset.book_id, 'fixed_assets', _asset_id,
    jsonb_build_object('reference', coalesce(_asset.asset_code, _asset.name), 'amount', _asset.purchase_cost));
end $$;
revoke execute on function fn_run_depreciation, reverse_depreciation, dispose_asset, remove_asset from public, anon;
