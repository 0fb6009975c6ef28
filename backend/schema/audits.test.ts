/*
 * Checks the figures an operator sees about lost report mails and demo data runs, and that a
 * company's own admin may not call them. Rows are written straight to the database in known
 * numbers, then the figures are read through the operator's client. All tests share one backend
 * and one tenant.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { type Backend, clientFor, newPerson, newTenant, startTestBackend, type Tenant } from '../testing'

let backend: Backend
let tenant: Tenant
let operator: Awaited<ReturnType<typeof clientFor>>
beforeAll(async () => {
  backend = await startTestBackend()
  tenant = await newTenant(backend)
  operator = await clientFor(backend, await newPerson(backend, 'global_admin'))
  // The totals below are exact, so rows already in these two tables would spoil them.
  await backend.context.db.exec('delete from bi_report_schedule_runs; delete from demo_seed_audit')
})
afterAll(() => backend.close())

const query = async (text: string, ...values: unknown[]) =>
  (await backend.context.db.query(text, values)).rows

it('counts the lost report mails of 520 companies, by company, till and day', async () => {
  await query(
    `insert into customers (name, code) select 'Shop ' || n, 'S' || n from generate_series(1, 520) as n`,
  )
  // Five a company: two within the week, one in the week before, one earlier, and one that is too old.
  await query(`
    insert into error_logs (tenant_id, error_type, created_at)
    select id, 'REPORT_EMAIL_AUDIT_GAP', now() - days * interval '1 day'
    from customers, unnest('{1,1,9,20,31}'::integer[]) as days where code ~ '^S[0-9]+$'`)
  // Two more gaps belong to no company, and only one of them names a till, because the other has
  // an empty terminal id. The row of type OTHER must not be counted.
  await query(
    `insert into error_logs (tenant_id, error_type, context)
     values (null, 'REPORT_EMAIL_AUDIT_GAP', '{"terminal_id": ""}'),
       (null, 'REPORT_EMAIL_AUDIT_GAP', jsonb_build_object('terminal_id', $1::text)), (null, 'OTHER', null)`,
    tenant.terminalId,
  )
  // Of the two runs only the one that finished two hours ago counts as unchecked; the one that
  // finished just now does not.
  await query(
    `insert into bi_report_schedule_runs (customer_id, report_key, finished_at) values
       ($1, 'sales', now() - interval '2 hours'), ($1, 'sales', now())`,
    tenant.id,
  )
  const { data } = await operator.rpc('email_gap_figures')
  // The week has 520 × 2 + 2 = 1042 gaps, the week before 520, and the month 520 × 4 + 2 = 2082,
  // since those 31 days old are left out.
  expect(data).toMatchObject({ week: 1042, week_before: 520, month: 2082, unchecked: 1 })
  const { companies, tills, days } = data as Record<string, { name: string; week: number; gaps: number }[]>
  // The 520 companies and one line named Unassigned for the gaps without a company.
  expect(companies).toHaveLength(521)
  expect(companies!.find(({ name }) => name === 'Unassigned')).toMatchObject({ week: 2, month: 2 })
  expect(companies!.find(({ name }) => name === 'Shop 520')).toMatchObject({ week: 2, month: 4 })
  expect(tills).toMatchObject([{ id: tenant.terminalId, week: 1, month: 1 }])
  expect(days).toHaveLength(30)
  // The 30 days must add up to the same total as the month.
  expect(days!.reduce((sum, { gaps }) => sum + gaps, 0)).toBe(2082)
})

it('counts attempts at demo data by how they ended, and finds them by company', async () => {
  // Success with warnings counts as successful. The states started and odd appear only among the
  // attempts: 2 + 1201 + 1 + 2 = 1206.
  await query(
    `insert into demo_seed_audit (tenant_id, status)
     select $1, status from unnest('{success,success_with_warnings,failed,skipped_locked,started,odd}'::text[]) as status`,
    tenant.id,
  )
  await query(`insert into demo_seed_audit (status) select 'failed' from generate_series(1, 1200)`)
  expect((await operator.rpc('demo_run_figures')).data).toEqual({
    attempts: 1206,
    successful: 2,
    failed: 1201,
    skipped: 1,
  })
  // Only the six rows written for the tenant match, as the 1200 failed ones have no company.
  const { data } = await operator.from('demo_runs').select('status').ilike('company_text', `%${tenant.id}%`)
  expect(data).toHaveLength(6)
})

it('shows no company the figures of all', async () => {
  const owner = await clientFor(backend, tenant.people.customer_admin)
  for (const name of ['demo_run_figures', 'email_gap_figures'] as const) {
    // The refusal has to come from the database as a missing right, not as an empty result.
    expect((await owner.rpc(name)).error).toMatchObject({ code: '42501' })
  }
})
