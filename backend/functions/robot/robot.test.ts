import { afterAll, beforeAll, expect, it } from 'vitest'
import type { FunctionReply } from '../../../src/core/serverFunctions'
import { type Backend, type Client, clientFor, newPerson, startTestBackend } from '../../testing'

let backend: Backend
let operator: Client
beforeAll(async () => {
  backend = await startTestBackend()
  operator = await clientFor(backend, await newPerson(backend, 'global_admin'))
})
afterAll(() => backend.close())

const rows = async <Row = Record<string, unknown>>(text: string, ...params: unknown[]) =>
  (await backend.context.db.query<Row>(text, params)).rows

async function call<Reply>(name: string, body: object = {}): Promise<Reply> {
  const { data, error } = await operator.functions.invoke(name, { body })
  return error ? { status: error.context.status, ...(await error.context.json()) } : data
}
const runRobot = () =>
  call<FunctionReply<'run-robot-test'>>('run-robot-test', { scopes: ['all'], mode: 'full_test' })

async function counts() {
  const tables = await rows<{ name: string }>(
    `select format('%I.%I', n.nspname, c.relname) as name from pg_class c join pg_namespace n on n.oid = c.relnamespace
     where c.relkind = 'r' and n.nspname in ('public', 'access', 'internal', 'auth', 'storage')
       and relname not like 'robot_test%'`,
  )
  const found: Record<string, number> = {}
  for (const { name } of tables) found[name] = (await rows<{ n: number }>(`select count(*)::int n from ${name}`))[0]!.n
  return found
}

it('trades', async () => {
  await rows('update platform_settings set allow_robot_seeding = true')
  const before = await counts()
  const t = Date.now()
  const reply = await runRobot()
  console.log(Date.now() - t, 'ms')
  console.log(reply.results.filter((r: any) => r.status !== 'pass'))
  for (const t of ['internal.cleared_shift_closures','internal.number_counters','internal.failed_attempts','internal.counted_requests','internal.people_at_tills','internal.used_addresses',"(select id,kind,recipient,subject,sent_at from internal.outbox) o","(select * from audit_logs order by created_at desc limit 2) a"]) console.log(t, JSON.stringify((await rows('select * from '+t)).slice(-6), null, 0))
  const after = await counts()
  console.log(Object.fromEntries(Object.entries(after).filter(([k, n]) => n !== before[k]).map(([k, n]) => [k, n - before[k]!])))
  expect(reply).toBeTruthy()
}, 200_000)
