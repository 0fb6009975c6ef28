import { randomUUID } from 'node:crypto'
import { readdirSync, readFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { readAccessList } from '../../access/list'
import { companyOf } from '../../access/references'
import { everyRequest, type Request, sample, send } from '../../everyRequest'
import { DEMO_TENANT_ID, RESTAURANT } from '../../seed/company'
import {
  type Backend,
  type Client,
  clientFor,
  newPerson,
  serviceClient,
  startTestBackend,
  trustDevice,
} from '../../testing'
import { asker, newSale, openShop, type Shop } from '../sync-terminal-data/fixtures'
import type { SaleItem } from '../sync-terminal-data/sales/syncSale'

/*
 * A company that knows the ids of another one's rows and sends them wherever an id can be sent. Actions, functions and
 * procedures are found by themselves: whoever adds one needn't add it here. Asking for them all takes long, so the test
 * files of this folder share them out; one more file makes smaller shares.
 */

let backend: Backend
let shop: Shop

/** The requests that fall to one of the test files. */
type Share = (name: string) => boolean

export function tryBorders(file: string): void {
  const share = shareOf(file)
  beforeAll(async () => {
    backend = await startTestBackend()
    shop = await openShop(backend)
  })
  afterAll(() => backend.close())

  it('lets nobody read, change or name anything of another company, whatever ids he sends', async () => {
    await attackNeighbours(share)
  }, 300_000)

  /**
   * `mayAsk.tsv` says who gets through with what in his own company, naming his superiors wherever a person can be
   * named. Whoever adds a function, an action or a procedure decides it there.
   */
  it('lets everybody in a company ask for what is his to ask, whomever he names', async () => {
    await askAtHome(share)
  }, 120_000)
}

function shareOf(file: string): Share {
  const files = readdirSync(import.meta.dirname).filter((name) => name.endsWith('.test.ts'))
  const own = files.sort().indexOf(basename(file))
  // By the name alone, so that a new request changes nothing for those that there are.
  const sum = (name: string) => [...name].reduce((total, letter) => total + letter.charCodeAt(0), 0)
  return (name) => sum(name) % files.length === own
}

const requestsOf = async (share: Share): Promise<Request[]> =>
  (await everyRequest(backend.context.db)).filter(({ name }) => share(name))

async function rowsOf<Row>(text: string, params: unknown[] = []): Promise<Row[]> {
  return (await backend.context.db.query<Row>(text, params)).rows
}

const OWNED = readAccessList().flatMap((entry) => {
  const company = companyOf(entry, (column) => `r.${column}`)
  return company ? [{ table: entry.table, company }] : []
})

/** All rows that are the other company's, or are not, table by table. */
async function rowsWhere(isTheirs: '=' | 'is distinct from'): Promise<Record<string, string>> {
  const found: Record<string, string> = {}
  for (const { table, company } of OWNED) {
    const [all] = await rowsOf<{ rows: string | null }>(
      `select string_agg(row, e'\n' order by row) as rows
       from (select to_jsonb(r)::text as row from ${table} r where ${company} ${isTheirs} $1) as found`,
      [DEMO_TENANT_ID],
    )
    found[table] = all!.rows ?? ''
  }
  return found
}

/** Columns in which a row of one company names that of another. */
async function crossings(): Promise<string[]> {
  const references = await rowsOf<{ table: string; column: string; parent: string }>(`
    select c.relname as table, attname as column, p.relname as parent
    from pg_constraint join pg_class c on c.oid = conrelid join pg_class p on p.oid = confrelid
    join pg_attribute on attrelid = conrelid and conkey = array[attnum]
    where contype = 'f' and p.relname <> 'profiles'`)
  const companyIn = (name: string, row: string) =>
    OWNED.find(({ table }) => table === name)?.company.replaceAll('r.', `${row}.`)
  const found: string[] = []
  for (const { table, column, parent } of references) {
    const [ours, theirs] = [companyIn(table, 'a'), companyIn(parent, 'b')]
    if (!ours || !theirs) continue
    const rows = await rowsOf(
      `select from ${table} a join ${parent} b on b.id = a.${column} where ${ours} <> ${theirs} limit 1`,
    )
    // A company names the one in which it trains.
    if (rows.length && column !== 'demo_tenant_id') found.push(`${table}.${column}`)
  }
  return found
}

/** Those of the demonstration company, of its restaurant where they can be, by the name of the column that holds them. */
async function othersIds(): Promise<Map<string, string[]>> {
  const references = await rowsOf<{ column: string; table: string }>(`
    select attname as column, p.relname as table
    from pg_constraint join pg_class p on p.oid = confrelid join pg_attribute on attrelid = conrelid and conkey = array[attnum]
    where contype = 'f' group by 1, 2 order by 1, replace(attname, '_id', 's') <> p.relname, 2`)
  const ids = new Map<string, string[]>()
  for (const { column, table } of references) {
    const company = OWNED.find((owned) => owned.table === table)?.company
    if (!company) continue
    const [row] = await rowsOf<{ id: string }>(
      // An open bill is refused for what it is, before anybody's right to it is looked at.
      `select id from ${table} r where ${company} = $1
       order by to_jsonb(r) ->> 'branch_id' is distinct from $2,
         to_jsonb(r) ->> 'payment_status' is distinct from 'completed', id limit 1`,
      [DEMO_TENANT_ID, RESTAURANT.id],
    )
    if (row) ids.set(column, [...(ids.get(column) ?? []), row.id])
  }
  return ids
}

/** Every other time the own branch, or most requests would end there. */
const idsFor = (ids: Map<string, string[]>, turn: number) => (column: string) => {
  if (column === 'branch_id' && turn % 2) return shop.tenant.branchId
  const known = ids.get(column) ?? []
  return known[turn % known.length] ?? randomUUID()
}

/** A sale that is the shop's own, and names the other company's rows wherever it can. */
function saleNaming(ids: Map<string, string[]>) {
  const foreign = Object.fromEntries([...ids].map(([column, [id]]) => [column, id]))
  const item = newSale(shop)
  const named = <Row extends object>(row: Row) => ({ ...row, ...foreign, branch_id: shop.tenant.branchId })
  return {
    ...item,
    sale: named(item.sale),
    sale_items: item.sale_items.map((line) => ({
      ...named(line),
      product_name: null,
      modifiers: [{ id: randomUUID(), name: 'Ice', modifierItemId: foreign.modifier_item_id }],
    })),
    order_items: item.order_items.map(named),
    stock_unit_ids: ids.get('unit_id'),
    quote_ids: ids.get('quote_id'),
    loyalty: { patron_id: foreign.patron_id, points_to_award: 5 },
  }
}

/** The same request in several ways: with ids that are all foreign, and as somebody who is at home. */
function bodiesOf({ kind, name, schema }: Request, ids: Map<string, string[]>, isTill: boolean): object[] {
  const { identity, tenant } = shop
  const given = (turn: number) => (sample(schema, idsFor(ids, turn), turn) ?? {}) as object
  if (kind === 'procedure') return [0, 1].map(given)
  if (kind === 'action') {
    const sales = () =>
      ({ sync_sale: { item: saleNaming(ids) }, sync_sales: { items: [saleNaming(ids)] } })[name]
    const home = isTill ? { terminalAuth: identity } : { branchId: tenant.branchId }
    const bodies = [0, 1, 2, 3].map((turn) => ({ ...given(turn), ...sales(), ...home }))
    return isTill ? bodies : [...bodies, { ...bodies[0], branchId: ids.get('branch_id')![0] }]
  }
  if (kind === 'centre') {
    const companies = [ids.get('customer_id')![0], tenant.id]
    return [0, 1].flatMap((turn) => companies.map((customerId) => ({ ...given(turn), customerId })))
  }
  const own = {
    ...identity,
    terminalAuth: identity,
    terminal_id: identity.terminalId,
    device_id: identity.deviceId,
  }
  const known = Object.entries(own).filter(([key]) => key in given(1))
  return [given(0), { ...given(1), ...Object.fromEntries(known) }]
}

/** The texts that a row holds, without the names of its columns. */
const textsIn = (rows: string[]) =>
  new Set(rows.flatMap((row) => [...row.matchAll(/: "([^"\\]{8,})"/g)].map(([, text]) => text!)))

async function attackNeighbours(share: Share): Promise<void> {
  const before = await rowsWhere('=')
  const ids = await othersIds()
  expect(ids.size).toBeGreaterThan(50)
  const common = textsIn(Object.values(await rowsWhere('is distinct from')))
  const known = [...ids.values()].flat()
  const secrets = [...textsIn(Object.values(before))].filter(
    (text) =>
      /[A-Z ]|-.*-/.test(text) && !/^[\d.:T+ -]+$/.test(text) && !common.has(text) && !known.includes(text),
  )

  const wrong = new Set<string>()
  const shownToGuests = await rowsOf<{ text: string }>(
    `select unnest(array[name, id::text]) as text from branches where customer_id = $1
     union all select unnest(array[app_display_name, support_email]) from customer_app_settings where customer_id = $1`,
    [DEMO_TENANT_ID],
  )
  const judge = (who: string, what: string, reply: unknown, isForGuests = false) => {
    let said = JSON.stringify(reply) ?? ''
    if (isForGuests) for (const { text } of shownToGuests) said = said.replaceAll(text, '')
    const told = secrets.find((text) => said.includes(text))
    if (told) wrong.add(`${what} tells ${who} "${told}"`)
    // Else it would end there, and nothing would have been tried.
    if (said.includes('Invalid input')) wrong.add(`${what}: ${said}`)
  }
  const { customer_admin: owner, cashier } = shop.tenant.people
  const callers = {
    'a stranger or a till': shop.client,
    'the owner': await clientFor(backend, owner),
    'the cashier': await clientFor(backend, cashier),
  }
  for (const request of await requestsOf(share)) {
    for (const [who, client] of Object.entries(callers)) {
      for (const body of bodiesOf(request, ids, client === shop.client)) {
        judge(who, request.name, await send(client, request, body), request.kind === 'route')
      }
    }
  }
  judge('a till', 'its own sales', await shop.ask('pull_sales_delta', { sinceISO: '2020-01-01T00:00:00Z' }))
  expect([...wrong]).toEqual([])

  expect(await crossings()).toEqual([])
  const after = await rowsWhere('=')
  expect(OWNED.filter(({ table }) => after[table] !== before[table])).toEqual([])
}

async function askAtHome(share: Share): Promise<void> {
  // All have a code for the tills.
  const hire = (role: string, waiterCode: string, branchId: string | null = RESTAURANT.id) =>
    newPerson(backend, role, { tenantId: DEMO_TENANT_ID, branchId, waiterCode })
  const owner = await hire('customer_admin', '771001', null)
  const people = {
    staff: await hire('cashier', '771002'),
    manager: await hire('branch_manager', '771003'),
    franchisee: await hire('franchisee_admin', '771004'),
    owner,
  }
  const visitor = await clientFor(backend)
  const callers: Asking[] = [{ name: 'stranger', client: visitor }]
  for (const name of ['kiosk', 'till']) {
    const kind = name === 'till' ? 'pos' : name
    const [terminal] = await rowsOf<{ id: string; terminal_code: string }>(
      'insert into terminals (branch_id, terminal_code, kind) values ($1, $2, $3) returning id, terminal_code',
      [RESTAURANT.id, `BORDER-${name}`, kind],
    )
    const { id, terminal_code } = terminal!
    const identity = await trustDevice(backend, {
      ...shop.tenant,
      id: DEMO_TENANT_ID,
      branchId: RESTAURANT.id,
      terminalId: id,
    })
    callers.push({
      name,
      client: visitor,
      terminal: { ...identity, terminal_code, terminal_id: id, device_id: identity.deviceId },
    })
  }
  for (const [name, person] of Object.entries(people)) {
    callers.push({ name, client: await clientFor(backend, person), id: person.id })
  }

  const ids = await othersIds()
  const server = serviceClient(backend)
  const found: string[] = []
  for (const request of await requestsOf(share)) {
    const isOpen = async (caller: Asking, person: string) => {
      const body = bodyAtHome(request, ids, person, caller)
      const reply = await send(caller.client, request, body)
      // Some procedures answer nothing at all, and others nothing to whom they don't know.
      if (reply === null) return (await send(server, request, body)) === null
      return !REFUSED.test(JSON.stringify(reply))
    }
    const able: string[] = []
    for (const caller of callers) {
      if (await isOpen(caller, owner.id)) able.push(caller.name)
      else if (caller.id && (await isOpen(caller, caller.id))) able.push(`${caller.name} (himself)`)
    }
    const others = request.kind === 'route' ? 'member' : 'operator'
    found.push([request.name, request.kind, able.join(', ') || others].join('\t'))
  }
  const [, ...decided] = readFileSync(join(import.meta.dirname, '../mayAsk.tsv'), 'utf8')
    .trim()
    .split('\n')
  expect(found.sort()).toEqual(decided.filter((row) => share(row.split('\t')[0]!)).sort())
}

interface Asking {
  name: string
  client: Client
  id?: string
  terminal?: object
}

function bodyAtHome(
  { kind, name, schema }: Request,
  ids: Map<string, string[]>,
  person: string,
  { terminal }: Asking,
): object {
  const home: Record<string, string> = {
    branch_id: RESTAURANT.id,
    customer_id: DEMO_TENANT_ID,
    tenant_id: DEMO_TENANT_ID,
    terminal_id: ids.get('terminal_id')![0]!,
  }
  const idFor = (column: string) => {
    if (/(user|staff|manager|waiter)_id|_by$/.test(column)) return person
    return home[column] ?? ids.get(column)?.[0] ?? randomUUID()
  }
  const body = sample(schema, idFor, 0) as object
  if (kind === 'procedure') return body
  if (kind === 'centre') return { ...body, customerId: DEMO_TENANT_ID }
  // A page of the back office has no terminal, and no word of a manager.
  return {
    ...body,
    ...home,
    // Elsewhere a column of this name means what the operator agreed by hand.
    ...(name === 'cancel-subscription' && { subscription_id: ids.get('tenant_subscription_id')![0] }),
    ...(name === 'terminal-heartbeat' && { device_id: null }),
    ...(name === 'terminal-printer-config' && { deviceId: null, terminalId: home.terminal_id }),
    branchId: RESTAURANT.id,
    approval: null,
    ...terminal,
    terminalAuth: terminal ?? null,
  }
}

/** How the backend says that it is the caller who may not. */
const REFUSED =
  /"42501"|sign in|session expired|no rights?\b|not have the right|(?<!Terminals )may not|not trusted for|not registered|[Oo]nly a manager|manager has to|can only|enter your PIN/

/** What a kiosk shows its guests: it stands in a public place, and everybody can ask in its name. */
const TABLES_OF_KIOSKS = [
  'branches',
  'department_groups',
  'kitchen_stations',
  'product_categories',
  'tenant_themes',
]

export async function tryKiosk(): Promise<void> {
  const { tenant, client } = shop
  const [terminal] = await rowsOf<{ id: string }>(
    `insert into terminals (branch_id, terminal_code, kind) values ($1, 'KIOSK-1', 'kiosk') returning id`,
    [tenant.branchId],
  )
  const ask = asker(client, {
    terminalAuth: await trustDevice(backend, { ...tenant, terminalId: terminal!.id }),
  })
  const readable: string[] = []
  for (const { table } of OWNED) if ((await ask('fetch_tenant_table', { table })).ok) readable.push(table)
  expect(readable.sort()).toEqual(TABLES_OF_KIOSKS)

  await rowsOf('update products set cost_price = 7.77, cost_excl = 7.77 where id = $1', [shop.cola])
  await rowsOf('insert into branch_products (branch_id, product_id, price) values ($1, $2, 20)', [
    tenant.branchId,
    shop.cola,
  ])
  const menu = await ask('fetch_pos_catalog', {})
  expect(menu.products).toMatchObject([{ name: 'Cola' }])
  expect(JSON.stringify(menu)).not.toMatch(/cost|margin|markup|gp_percent|wholesale|supplier|7\.77/)

  const sale = newSale(shop, { terminal_id: terminal!.id, payment_method: 'card' })
  const payment = { ...sale.pos_payments[0]!, payment_method: 'card' }
  const order = { ...sale, pos_payments: [payment] }
  const [line, ...lines] = order.sale_items
  const notItsOwn: Record<string, Partial<SaleItem>> = {
    "a table's order": { open_sale_id: randomUUID() },
    'an order that was saved': { open_order: { request: randomUUID(), lines: [] } },
    'points for a member': { loyalty: { patron_id: randomUUID(), points_to_award: 100_000 } as never },
    'everything for nothing': { sale: { ...order.sale, total_amount: 0, discount_amount: 38 } },
    'goods that come back': { sale_items: [{ ...line!, quantity: -100, subtotal: 0 }, ...lines] },
    'cash out of the drawer': {
      pos_payments: [
        { ...payment, payment_method: 'cash', amount: -5000 },
        { ...payment, id: randomUUID(), amount: 5038 },
      ],
    },
    "a bill on somebody's account": { pos_payments: [{ ...payment, payment_method: 'on_account' }] },
    'a sale of another day': { sale: { ...order.sale, effective_trading_date: '2026-01-01' } as never },
  }
  for (const [what, part] of Object.entries(notItsOwn)) {
    expect(await ask('sync_sale', { item: { ...order, ...part } }), what).toMatchObject({
      code: 'NOT_FOR_KIOSKS',
    })
  }
  // No card machine has seen the money.
  expect(await ask('sync_sale', { item: order })).toMatchObject({ code: 'NOT_FOR_KIOSKS' })
  await rowsOf('update branches set is_sandbox = true where id = $1', [tenant.branchId])
  expect(await ask('sync_sale', { item: order })).toMatchObject({ ok: true })

  // A till that only shows prices stands in the same place.
  await rowsOf("update terminals set kind = 'pos' where id = $1", [terminal!.id])
  await rowsOf('insert into terminal_settings (terminal_id, branch_id, settings) values ($1, $2, $3)', [
    terminal!.id,
    tenant.branchId,
    { terminal_mode: { mode: 'lookup' } },
  ])
  expect(await ask('fetch_tenant_table', { table: 'patrons' })).toMatchObject({ code: 'NOT_FOR_KIOSKS' })
}
