import { afterAll, beforeAll, expect, it } from 'vitest'
import type { World } from '../backend/functions/robot/company'
import { tradeADay } from '../backend/functions/robot/day'
import { doorsOf } from '../backend/functions/robot/doors'
import { Findings } from '../backend/functions/robot/findings'
import { stockUp } from '../backend/functions/robot/goods'
import { playSteps } from '../backend/functions/robot/steps'
import { STOCKROOM } from '../backend/functions/robot/stockroom'
import { DEMO_TENANT_ID, RESTAURANT } from '../backend/seed/company'
import { SEEDED_PEOPLE } from '../backend/seed/people'
import { type Client, clientFor, trustDevice } from '../backend/testing'
import { DEMO_BUSINESS_TYPES } from '../src/shared/businessTypes'
import { type MortalBackend, startMortalBackend } from './mortalBackend'
import { fork, type Random, randomFrom } from './random'
import { hushApplication, isLong, MOST_MS, seedsToPlay } from './settings'

/*
 * A company with goods, members, stock and books trains: its people buy, sell, count and close days in two stores at once, while
 * its owner begins the demonstration anew, gives up in the middle and takes it away under their hands, and the backend dies. At the
 * end not one row of the whole database has changed, and the books that were practised with have balanced all along.
 */

const SEEDS = seedsToPlay(1)
const DEEDS = isLong ? 12 : 3
/** Until the backend dies: somewhere on the way to a new demonstration. */
const MOST_STATEMENTS = 600

let backend: MortalBackend
let owner: Client
let token: string
beforeAll(async () => {
  hushApplication()
  backend = await startMortalBackend()
  owner = await clientFor(backend.alive, personWith('customer_admin'))
  token = (await owner.auth.getSession()).data.session!.access_token
})
afterAll(() => backend.close())

const personWith = (role: string) => SEEDED_PEOPLE.find((person) => person.role === role)!
const MANAGER = SEEDED_PEOPLE.find(({ role, branch }) => role === 'branch_manager' && branch === RESTAURANT)!

const rows = async <Row>(text: string, params: readonly unknown[] = []) =>
  (await backend.alive.context.db.query<Row & object>(text, params)).rows as Row[]

/** While a dead backend starts again. */
const MOST_LOST_ANSWERS = 50

/** Up to so many calls, as if the page had been closed then. A lost answer is asked for again. */
async function carryOut(body: object, atMost = 1000): Promise<{ ok: boolean; error?: string }> {
  const run = crypto.randomUUID()
  let lost = 0
  for (let call = 1; ; call += 1) {
    const { data, error } = await owner.functions.invoke('seed-demo-data', {
      body: { customer_id: DEMO_TENANT_ID, run, ...body },
    })
    if (error) {
      lost += 1
      if (lost > MOST_LOST_ANSWERS) throw error
      await new Promise((resolve) => setTimeout(resolve, 100))
      continue
    }
    if (!data.ok || data.done || call === atMost) return data
  }
}

/** Nobody waits two minutes here until a run counts as given up. */
const forgetGivenUp = () =>
  rows(`update internal.demonstrations_in_progress set touched_at = now() - interval '1 hour'`)

/** What people do in a store of the demonstration, through the doors of tills and pages. */
async function train(random: Random, store: number): Promise<void> {
  const [place] = await rows<Pick<World, 'tenantId' | 'branchId' | 'bookId' | 'terminalId'>>(
    `select customer_id as "tenantId", branches.id as "branchId", book_id as "bookId", terminals.id as "terminalId"
     from branches join terminals on branch_id = branches.id
     where customer_id = (select demo_tenant_id from customers where id = $1)
     order by branches.created_at offset $2 limit 1`,
    [DEMO_TENANT_ID, store],
  )
  if (!place) return
  const till = await trustDevice(backend.alive, { ...place, id: place.tenantId, people: {} as never })
  const address = {
    url: backend.alive.url,
    apiKey: backend.alive.anonKey,
    signal: AbortSignal.timeout(60_000),
  }
  const visitor = doorsOf(address, backend.alive.anonKey)
  const atTill: World['atTill'] = (action, fields) =>
    visitor.call('sync-terminal-data', { action, terminalAuth: till, ...fields })
  const findings = new Findings()
  const office = visitor.as(token)
  const world: World = {
    ...place,
    run: String(random.upTo(1e9)),
    findings,
    till,
    atTill,
    visitor,
    owner: office,
    cashier: office,
    neighbour: visitor,
    neighbourId: place.tenantId,
    managerId: MANAGER.id,
    cashierId: MANAGER.id,
    callManager: () => atTill('lookup_waiter_by_code', { code: MANAGER.code! }),
    look: rows,
  }
  await world.callManager()
  await playSteps(world, await stockUp(world), [{ module: 'day_end', play: tradeADay }, ...STOCKROOM])
}

/** While they train it may be taken away: then they are refused, and nothing else goes wrong. */
const mayBeRefused = (error: Error) => {
  expect(error.message).not.toMatch(/internal server error/i)
}

async function booksBalance(): Promise<void> {
  const wrong = await rows(
    `select equation.* from accounting_books as book
     join customers on customers.id = customer_id and is_demo and deleting_since is null
     cross join lateral internal.ledger_equations(book.id) as equation
     where not is_equal`,
  )
  expect(wrong).toEqual([])
}

/** Logs of who asked for what are no part of anybody's business. */
const LOGS = [
  'demo_seed_audit',
  'error_logs',
  'internal.used_addresses',
  'auth.sessions',
  'auth.refresh_tokens',
]

async function digest(): Promise<Record<string, string>> {
  const tables = await rows<{ name: string }>(
    `select oid::regclass::text as name from pg_class
     where relkind = 'r' and relnamespace::regnamespace::text in ('public', 'access', 'internal', 'auth', 'storage')`,
  )
  const found: Record<string, string> = {}
  for (const { name } of tables.filter((table) => !LOGS.includes(table.name))) {
    const [table] = await rows<{ digest: string }>(
      `select concat(count(*), ' ', md5(string_agg(md5(t::text), '' order by md5(t::text)))) as digest from ${name} as t`,
    )
    found[name] = table!.digest
  }
  return found
}

it.each(SEEDS)(
  'what people practise changes nothing of their company (seed %i)',
  async (seed) => {
    const random = randomFrom(seed)
    await carryOut({ reset: true, delete_only: true })
    const before = await digest()

    const create = () => carryOut({ business_type: random.pick(DEMO_BUSINESS_TYPES).value })
    await create()
    for (let deed = 0; deed < DEEDS; deed += 1) {
      const people = [train(fork(random), 0), train(fork(random), 1)].map((work) => work.catch(mayBeRefused))
      if (random.chance(0.4)) {
        await carryOut({ reset: true }, 1 + random.upTo(40))
        await forgetGivenUp()
      }
      if (random.chance(0.5)) {
        const reset = carryOut({ reset: true })
        await backend.dieAfter(random.upTo(MOST_STATEMENTS))
        await backend.revive()
        expect(await reset).toMatchObject({ ok: true, done: true })
      }
      if (random.chance(0.6)) {
        await Promise.all(people)
        await booksBalance()
      }
      if (random.chance(0.7)) await carryOut({ reset: true })
      else await carryOut({ reset: true, delete_only: true }).then(create)
      await Promise.all(people)
    }
    expect(await carryOut({ reset: true, delete_only: true })).toMatchObject({ ok: true })
    expect(await digest()).toEqual(before)
  },
  MOST_MS,
)
