/*
 * Drives the server function from outside, as signed-in people do, and reads straight from the
 * database what it left behind. The tests share one backend and one company and must run in this
 * order: the first ends with the demonstration deleted, the second makes a new one, and the third
 * works in that.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { type Backend, type Client, clientFor, newTenant, startTestBackend, type Tenant } from '../../testing'

let backend: Backend
let home: Tenant
let owner: Client
beforeAll(async () => {
  backend = await startTestBackend()
  home = await newTenant(backend)
  owner = await clientFor(backend, home.people.customer_admin)
})
afterAll(() => backend.close())

const rows = async <Row extends object>(text: string, ...params: unknown[]) =>
  (await backend.context.db.query<Row>(text, params)).rows

interface Reply {
  ok: boolean
  done?: boolean
  error?: string
  readiness?: { passed: boolean; checks: object[] }
}

/**
 * A refusal is an ordinary answer with ok false and is returned; what throws is a call that failed
 * as such. The body comes last, so a test can name another company.
 */
async function ask(body: object, client = owner): Promise<Reply> {
  const { data, error } = await client.functions.invoke('seed-demo-data', {
    body: { customer_id: home.id, ...body },
  })
  if (error) throw error
  return data
}

/** As the page does it. Stops after so many calls, as if it had been closed. */
async function carryOut(body: object, { client = owner, atMost = 1000 } = {}): Promise<Reply> {
  // One id for all calls lets the server find the run and take up its next step. With a new id
  // each time, the second call would be refused, as the first run is still under way.
  const run = crypto.randomUUID()
  for (let call = 1; ; call += 1) {
    const reply = await ask({ ...body, run }, client)
    if (!reply.ok || reply.done || call === atMost) return reply
  }
}

/**
 * Null while the company has no demonstration.
 */
const trainsAt = async () => {
  const [company] = await rows<{ id: string | null }>(
    'select demo_tenant_id as id from customers where id = $1',
    home.id,
  )
  return company!.id
}

/** All rows of the database but those that say what was asked for, by their table. */
async function digest(): Promise<Record<string, string>> {
  const tables = await rows<{ name: string }>(
    `select oid::regclass::text as name from pg_class
     where relkind = 'r' and relnamespace::regnamespace::text in ('public', 'access', 'internal', 'auth')
       and relname not in ('demo_seed_audit', 'used_addresses', 'error_logs')`,
  )
  const found: Record<string, string> = {}
  for (const { name } of tables) {
    // Each row is hashed and the hashes are sorted, so the order in which rows are stored doesn't
    // matter. An empty table gives a count of 0 and no hash.
    const [table] = await rows<{ digest: string }>(
      `select concat(count(*), ' ', md5(string_agg(md5(t::text), '' order by md5(t::text)))) as digest from ${name} as t`,
    )
    found[name] = table!.digest
  }
  return found
}

it('is made, renewed and deleted without a trace anywhere else', async () => {
  // Taken before there is any demonstration, to be compared at the end with what is left after
  // deletion.
  const before = await digest()
  expect(await carryOut({ business_type: 'bakery' })).toMatchObject({
    done: true,
    readiness: { passed: true },
  })
  const first = await trainsAt()
  expect(await ask({ business_type: 'bar' })).toMatchObject({
    ok: false,
    error: 'This company has a demonstration already.',
  })

  // Whoever gives up in the middle leaves the old one as it was.
  await carryOut({ reset: true }, { atMost: 10 })
  // The company is led to the new demonstration only after the last filling step, and ten calls
  // stop short of that.
  expect(await trainsAt()).toBe(first)
  expect(await ask({ reset: true })).toMatchObject({
    ok: false,
    error: expect.stringMatching(/working on this demonstration/),
  })
  // Ages the run left in the middle, so that it counts as given up and the next one may take its
  // place.
  await rows(`update internal.demonstrations_in_progress set touched_at = now() - interval '1 hour'`)
  expect(await carryOut({ reset: true })).toMatchObject({ done: true })
  const second = await trainsAt()
  expect(second).not.toBe(first)
  const left = await rows(
    'select id, business_type from customers where demo_tenant_id = $1 and is_demo',
    home.id,
  )
  // Both the first one and the half-made one are gone. No type was sent with the reset: bakery
  // comes from the last run that succeeded.
  expect(left).toEqual([{ id: second, business_type: 'bakery' }])

  expect(await carryOut({ reset: true, delete_only: true })).toMatchObject({ done: true })
  expect(await digest()).toEqual(before)
})

it('answers the same run again, and only who runs the whole company', async () => {
  const stranger = await newTenant(backend)
  const refused = { ok: false, error: expect.stringMatching(/no right/) }
  // The manager belongs to the company without running all of it; the other runs all of a
  // different company. Both get the same refusal.
  const manager = await clientFor(backend, home.people.branch_manager)
  expect(await ask({}, manager)).toMatchObject(refused)
  const other = await clientFor(backend, stranger.people.customer_admin)
  expect(await ask({}, other)).toMatchObject(refused)

  const run = crypto.randomUUID()
  while (!(await ask({ run, business_type: 'food_truck' })).done);
  const made = await trainsAt()
  // A finished run is answered from its record. Had it begun anew, the answer would be that there
  // is a demonstration already.
  expect(await ask({ run, business_type: 'food_truck' })).toMatchObject({ ok: true, done: true })
  expect(await trainsAt()).toBe(made)
  // Nobody gets at a real company by naming it as a demonstration.
  expect(await ask({ customer_id: stranger.id, reset: true, delete_only: true })).toMatchObject(refused)
})

it('writes down what is tried out there, and lets no message to strangers out', async () => {
  const demonstration = await trainsAt()
  const [branch] = await rows<{ id: string }>('select id from branches where customer_id = $1', demonstration)
  const activity = () => rows('select module from demo_activity_log where tenant_id = $1', demonstration)
  // Making and trying out leave no activity: the log is emptied after the check, and no older
  // demonstration is left to take entries over from.
  expect(await activity()).toEqual([])
  const product = { name: 'Practice', sku: 'P1', base_price: 10 }
  await owner
    .from('products')
    .insert([
      { ...product, customer_id: demonstration! },
      { ...product, customer_id: demonstration!, sku: 'P2' },
    ])
    .throwOnError()
  await owner
    .from('products')
    .insert({ ...product, customer_id: home.id })
    .throwOnError()
  // Two products in one insert make one entry, and the product of the real company adds none here.
  expect(await activity()).toEqual([{ module: 'Products & Menu' }])

  const colleague = home.people.branch_manager.email
  // A message whose sent_at is filled on insert counts as kept back. One that is to go out has
  // none yet.
  const send = (company: string | null, recipient: string) =>
    rows<{ kept: boolean; cc: string[] }>(
      `insert into internal.outbox (kind, recipient, cc, body, customer_id) values ('email', $1, $2, 'Hello', $3)
       returning sent_at is not null as kept, cc`,
      recipient,
      ['stranger@example.com', colleague],
      company,
    )
  // To a stranger it is kept back, and the stranger is struck from the copies too. To a colleague
  // it goes out, and from the real company both copies stay.
  expect(await send(demonstration, 'stranger@example.com')).toEqual([{ kept: true, cc: [colleague] }])
  expect(await send(demonstration, colleague)).toMatchObject([{ kept: false }])
  expect(await send(home.id, 'stranger@example.com')).toMatchObject([{ kept: false, cc: { length: 2 } }])
  await expect(
    rows(
      `insert into woocommerce_stores (branch_id, store_url) values ($1, 'https://shop.example')`,
      branch!.id,
    ),
  ).rejects.toThrow(/connected to nothing outside/)
})
