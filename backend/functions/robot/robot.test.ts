import { afterAll, beforeAll, expect, it } from 'vitest'
import type { FunctionName, FunctionReply } from '../../../src/core/serverFunctions'
import {
  type Backend,
  type Client,
  clientFor,
  messagesTo,
  newPerson,
  type Person,
  startTestBackend,
} from '../../testing'
import { play } from './play'

let backend: Backend
let person: Person
let operator: Client
beforeAll(async () => {
  backend = await startTestBackend()
  person = await newPerson(backend, 'global_admin')
  operator = await clientFor(backend, person)
})
afterAll(() => backend.close())

const rows = async <Row = Record<string, unknown>>(text: string, ...params: unknown[]) =>
  (await backend.context.db.query<Row>(text, params)).rows

async function call<Name extends FunctionName>(name: Name, body: object = {}) {
  const { data, error } = await operator.functions.invoke(name, { body })
  return (error ? await error.context.json() : data) as FunctionReply<Name> & { error?: string }
}
const runRobot = () => call('run-robot-test', { scopes: ['all'], mode: 'full_test' })
const allowSeeding = () => rows('update platform_settings set allow_robot_seeding = true')

/** The rows of every table but those for which a run is made, and the address from which operators work. */
async function tableSizes(): Promise<Record<string, number>> {
  const tables = await rows<{ name: string }>(
    `select format('%I.%I', nspname, relname) as name from pg_class join pg_namespace as space on space.oid = relnamespace
     where relkind = 'r' and nspname in ('public', 'access', 'internal', 'auth', 'storage')
       and relname not like 'robot_test_%' and relname <> 'used_addresses'`,
  )
  const sizes = await rows<{ name: string; size: number }>(
    tables
      .map(({ name }) => `select '${name}' as name, count(*)::integer as size from ${name}`)
      .join(' union all '),
  )
  return Object.fromEntries(sizes.map(({ name, size }) => [name, size]))
}

it('trades a whole day through the doors of tills and pages, and leaves no row behind', async () => {
  await allowSeeding()
  const before = await tableSizes()
  const [run, second] = await Promise.all([runRobot(), runRobot()])
  const [{ run_id, results, defects, summary }, refused] = run.error ? [second, run] : [run, second]
  expect(refused.error).toContain('trading already')
  expect(results.filter(({ status }) => status !== 'pass')).toEqual([])
  expect(
    results
      .filter(({ actual_result }) => actual_result.includes('turnover R215.00, VAT R15.00, cash R215.00'))
      .map(({ test_name }) => test_name.split(':')[0]),
  ).toEqual(['The sales', 'The sales report', 'The day end', 'The books'])
  expect([defects, summary]).toMatchObject([[], { pass: results.length, fail: 0, score: 100 }])
  expect(await tableSizes()).toEqual(before)

  const report = { run_id, email_to_admin: true }
  const stored = await call('generate-audit-report', report)
  expect(stored).toMatchObject({ email_sent: true, admin_email: person.email })
  const again = await call('generate-audit-report', { ...report, email_to_admin: false })
  for (const { report_url } of [stored, again]) {
    expect(await (await fetch(report_url)).text()).toContain(
      `Total: ${results.length} | Pass: ${summary.pass}`,
    )
  }
  expect(await messagesTo(backend, person.email)).toHaveLength(1)
}, 60_000)

it('names what is broken, and puts right only sums that follow from the entries', async () => {
  const [book] = await rows<{ name: string; id: string }>(
    `update accounts set balance = balance + 1 from accounting_books as book
     where accounts.id = (select account_id from journal_lines limit 1) and book.id = book_id returning book.name, accounts.id`,
  )
  const before = await tableSizes()
  const [posting] = await rows<{ code: string }>(
    `select pg_get_functiondef('internal.post_sale'::regproc) as code`,
  )
  await rows(`create or replace function internal.post_sale(_sale_id uuid) returns uuid language plpgsql as
    $$ begin raise exception 'No such account: 4100'; end $$`)
  const { defects, summary } = await runRobot()
  await rows(posting!.code)
  const failed = 'post_sale_to_gl failed: No such account: 4100'
  expect(defects.slice(0, 4)).toMatchObject([
    { module: 'finance', auto_fixed: true, issue: expect.stringContaining(book!.name) },
    { module: 'finance', severity: 'critical', root_cause: failed },
    { module: 'finance', severity: 'critical', root_cause: failed },
    { module: 'finance', root_cause: 'The books could not take a sale: No such account: 4100' },
  ])
  expect(summary).toMatchObject({ score: 69, fixes_applied: 1, retest_count: 1, retest_pass: 1 })
  expect(await tableSizes()).toEqual(before)

  await rows('alter table sales disable trigger user')
  const { test_results, defect_register } = await call('run-qa-suite')
  await rows('alter table sales enable trigger user')
  expect(test_results['3_triggers']).toMatchObject({
    status: 'FAIL',
    details: expect.stringContaining('sales: '),
  })
  expect(defect_register).toHaveLength(1)
}, 60_000)

it('only reads while seeding is off, and says who has switched it off', async () => {
  await operator
    .from('platform_settings')
    .update({ allow_robot_seeding: false })
    .eq('id', true)
    .throwOnError()
  expect(
    await rows(`select user_id, new_data from audit_logs where action_type = 'admin_robot_seeding_toggled'`),
  ).toEqual([{ user_id: person.id, new_data: { allow_robot_seeding: false } }])
  const before = await tableSizes()
  const { results } = await runRobot()
  expect(results.map(({ module }) => module)).not.toContain('workflow_sale')
  expect(await tableSizes()).toEqual(before)
}, 60_000)

it('clears away what a run has left that was killed, and nothing of others', async () => {
  await allowSeeding()
  await rows(
    `insert into products (customer_id, name, sku) select id, 'Toy', 'ROBOT-7' from customers limit 1`,
  )
  const before = await tableSizes()
  const { data } = await operator.auth.getSession()
  const headers = { authorization: `Bearer ${data.session!.access_token}`, apikey: backend.anonKey }
  await play({
    input: {},
    request: new Request(backend.url, { headers }),
    address: '127.0.0.1',
    setting: () => undefined,
    read: rows as never,
    inTransaction: undefined as never,
    backendUrl: backend.url,
    readFile: async () => null,
  })
  expect((await call('cleanup-robot-data', { dryRun: false })).error).toContain('trading at the moment')
  await rows(`update customers set created_at = now() - interval '1 hour' where code like 'ROBOT-%'`)
  expect(
    await rows(
      `select
         (select count(*)::int from internal.fleet where customer_name like '%obot%') as terminals,
         (select customers from internal.order_backups(true, null)) = (
           select count(*) from customers where not is_demo) as "backups without it"`,
    ),
  ).toEqual([{ terminals: 0, 'backups without it': true }])
  await rows('delete from internal.backup_jobs')
  await rows('delete from internal.backup_readings')

  // Row rules let nobody write such a row; a restored backup might.
  await backend.context.db.exec(`
    set session_replication_role = replica;
    insert into stock_movements (branch_id, product_id, movement_type, quantity)
    select (select id from branches where code not like 'ROBOT-%' limit 1), products.id, 'sale', -1
    from products join internal.robot_companies() as company on company.id = customer_id limit 1;
    set session_replication_role = origin;`)
  const blocked = await call('cleanup-robot-data', { dryRun: true })
  expect([blocked.products.length, blocked.blockedByHistory]).toEqual([8, { stock_movements: 1 }])
  expect((await call('cleanup-robot-data', { dryRun: false })).error).toContain('stock_movements (1)')
  await rows(`delete from stock_movements as moved using products, branches
    where products.id = product_id and branches.id = branch_id and products.customer_id <> branches.customer_id`)

  const found = await call('cleanup-robot-data', { dryRun: true })
  expect([found.companies.length, found.products.length, found.suppliers.length]).toEqual([2, 8, 1])
  expect(found).toMatchObject({ blockedByHistory: {}, deleted: {} })
  const { deleted } = await call('cleanup-robot-data', { dryRun: false })
  expect(deleted).toMatchObject({ customers: 2, products: 8, fin_suppliers: 1 })
  const log = await rows(
    `delete from audit_logs where action_type like 'admin_cleanup_robot%' returning user_id`,
  )
  expect(log).toEqual([1, 2, 3].map(() => ({ user_id: person.id })))
  expect(await tableSizes()).toEqual(before)
}, 60_000)
