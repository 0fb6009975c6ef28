/*
 * Sends the demo company's ids from another company's people and till to the terminal actions, the
 * functions of this folder and the public procedures, then checks that no reply told its texts and
 * that its rows are as before. The ids come from the database's foreign keys, the bodies from
 * input schemas and argument types. Both tests share one backend and one shop, which are opened
 * first. The second adds a kiosk to that shop and compares what it isn't refused with a fixed
 * list.
 */
import { randomUUID } from 'node:crypto'
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { z } from 'zod'
import { readAccessList } from '../access/list'
import { companyOf } from '../access/references'
import { DEMO_TENANT_ID } from '../seed/company'
import { type Backend, type Client, clientFor, startTestBackend, trustDevice } from '../testing'
import type { ServerFunction } from './runtime/define'
import { ACTIONS } from './sync-terminal-data'
import { newSale, openShop, type Shop } from './sync-terminal-data/fixtures'

/*
 * A company that knows the ids of another one's rows and sends them wherever an id can be sent. Actions, functions and
 * procedures are found by themselves: whoever adds one needn't add it here.
 */

let backend: Backend
let shop: Shop
beforeAll(async () => {
  backend = await startTestBackend()
  shop = await openShop(backend)
})
afterAll(() => backend.close())

async function rowsOf<Row>(text: string, params: unknown[] = []): Promise<Row[]> {
  return (await backend.context.db.query<Row>(text, params)).rows
}

/**
 * Pairs a table with an SQL expression that gives the company of a row called "r". Tables for
 * which companyOf finds none are left out, and so escape the comparisons built on this list.
 */
const OWNED = readAccessList().flatMap((entry) => {
  const company = companyOf(entry, (column) => `r.${column}`)
  return company ? [{ table: entry.table, company }] : []
})

/** All rows that are the other company's, or are not, table by table. */
async function rowsWhere(isTheirs: '=' | 'is distinct from'): Promise<Record<string, string>> {
  const found: Record<string, string> = {}
  for (const { table, company } of OWNED) {
    // Sorted by the row's own text, so that two snapshots differ when a row does and not when the
    // database reads in another order. "is distinct from" also takes rows whose company is null,
    // which "<>" would drop.
    const [all] = await rowsOf<{ rows: string | null }>(
      `select string_agg(row, e'\n' order by row) as rows
       from (select to_jsonb(r)::text as row from ${table} r where ${company} ${isTheirs} $1) as found`,
      [DEMO_TENANT_ID],
    )
    // string_agg over no rows is null; the empty text stands for a table without any.
    found[table] = all!.rows ?? ''
  }
  return found
}

/** Columns in which a row of one company names that of another. */
async function crossings(): Promise<string[]> {
  // Comparing conkey with an array of one keeps to foreign keys of a single column.
  const references = await rowsOf<{ table: string; column: string; parent: string }>(`
    select c.relname as table, attname as column, p.relname as parent
    from pg_constraint join pg_class c on c.oid = conrelid join pg_class p on p.oid = confrelid
    join pg_attribute on attrelid = conrelid and conkey = array[attnum]
    where contype = 'f' and p.relname <> 'profiles'`)
  // The expressions are written for "r", but the join below has two rows: "r.x" becomes "a.x" for
  // the child and "b.x" for the parent.
  const companyIn = (name: string, row: string) =>
    OWNED.find(({ table }) => table === name)?.company.replaceAll('r.', `${row}.`)
  const found: string[] = []
  for (const { table, column, parent } of references) {
    const [ours, theirs] = [companyIn(table, 'a'), companyIn(parent, 'b')]
    if (!ours || !theirs) continue
    // A null company on either side makes "<>" null, so such a pair is no crossing. One row is
    // enough to name the column.
    const rows = await rowsOf(
      `select from ${table} a join ${parent} b on b.id = a.${column} where ${ours} <> ${theirs} limit 1`,
    )
    if (rows.length) found.push(`${table}.${column}`)
  }
  return found
}

/** By the name of the column that holds such ids. */
async function othersIds(): Promise<Map<string, string[]>> {
  const references = await rowsOf<{ column: string; table: string }>(`
    select distinct attname as column, p.relname as table
    from pg_constraint join pg_class p on p.oid = confrelid join pg_attribute on attrelid = conrelid and conkey = array[attnum]
    where contype = 'f' order by 1, 2`)
  const ids = new Map<string, string[]>()
  for (const { column, table } of references) {
    const company = OWNED.find((owned) => owned.table === table)?.company
    if (!company) continue
    const [row] = await rowsOf<{ id: string }>(`select id from ${table} r where ${company} = $1 limit 1`, [
      DEMO_TENANT_ID,
    ])
    // A column name that points at several tables gathers one id from each. A table in which the
    // demo company has no row adds nothing.
    if (row) ids.set(column, [...(ids.get(column) ?? []), row.id])
  }
  return ids
}

/** "p_branch_id", "branchId" and "branchIds" hold what "branch_id" does. */
const columnOf = (name: string) =>
  name
    .replace(/^p?_/, '')
    .replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`)
    .replace(/_ids$/, '_id')

interface Schema {
  type?: string | string[]
  format?: string
  const?: unknown
  enum?: unknown[]
  anyOf?: Schema[]
  items?: Schema
  properties?: Record<string, Schema>
}

const TEXTS: Record<string, string> = {
  date: '2026-12-31',
  'date-time': '2026-12-01T08:00:00.000Z',
  email: 'a@example.com',
}

/** Something that the schema lets pass, with ids of the other company. `turn` chooses where there is a choice. */
function sample(schema: Schema, name: string, idFor: (column: string) => string, turn: number): unknown {
  const { format, properties, items } = schema
  // A schema may list several types; the first one counts.
  const [type] = [schema.type].flat()
  // Null is no choice here, so that a nullable id is sent and not left empty.
  const choices = schema.anyOf?.filter((choice) => choice.type !== 'null')
  // With three choices, turns 0 to 3 take the first, second, third and first again.
  if (choices) return sample(choices[turn % choices.length]!, name, idFor, turn)
  if (schema.enum) return schema.enum[turn % schema.enum.length]
  if (schema.const !== undefined) return schema.const
  if (properties) {
    return Object.fromEntries(
      Object.entries(properties).map(([key, value]) => [key, sample(value, key, idFor, turn)]),
    )
  }
  if (type === 'object') return {}
  // The entry goes by the list's name, so what stands in "branchIds" is still taken for a branch's
  // id.
  if (type === 'array') return [sample(items ?? {}, name, idFor, turn)]
  if (type === 'number' || type === 'integer') return 1
  if (type === 'boolean') return turn % 2 === 0
  // The name counts as well as the format: an id that the schema takes as plain text gets a real
  // one too.
  if (format === 'uuid' || /_id$/.test(columnOf(name))) return idFor(columnOf(name))
  return TEXTS[format ?? ''] ?? '3842'
}

type Send = (who: string, what: string, reply: Promise<unknown>) => Promise<void>

async function invoke(client: Client, name: string, body: object): Promise<unknown> {
  const { data, error } = await client.functions.invoke(name, { body })
  // A refusal can give something away as well, so its body is read as text and returned like any
  // other reply.
  return error?.context instanceof Response ? error.context.text() : data
}

async function sendActions(ids: Map<string, string[]>, send: Send): Promise<void> {
  const { tenant, identity, client } = shop
  // The first id of each column.
  const foreign = Object.fromEntries([...ids].map(([column, [id]]) => [column, id]))
  const sale = () => {
    const item = newSale(shop)
    // Foreign ids replace the row's own and are added where it has no such column. The branch
    // comes last and stays the shop's, so that the sale isn't turned away for its branch before
    // the other ids are looked at.
    const named = <Row extends object>(row: Row) => ({ ...row, ...foreign, branch_id: tenant.branchId })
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
  const owner = await clientFor(backend, tenant.people.customer_admin)
  // The place is spread last into the body and wins over a sampled field of the same name. The
  // third caller is the same owner, who claims the other company's branch.
  const callers = [
    ['a till', client, { terminalAuth: identity }],
    ['the owner', owner, { branchId: tenant.branchId }],
    ['the owner, as if at home there,', owner, { branchId: foreign.branch_id }],
  ] as const
  for (const [action, { fields }] of Object.entries(ACTIONS)) {
    const schema = z.toJSONSchema(fields, { io: 'input', unrepresentable: 'any' }) as Schema
    for (const [who, caller, place] of callers) {
      for (const turn of [0, 1, 2, 3]) {
        const given = sample(schema, '', idsFor(ids, turn), turn) as object
        // These two actions get a whole sale, which replaces the sampled item. For other actions
        // the lookup gives undefined, and spreading that adds nothing.
        const sales = { sync_sale: { item: sale() }, sync_sales: { items: [sale()] } }[action]
        const body = { action, ...given, ...sales, ...place }
        await send(who, action, invoke(caller, 'sync-terminal-data', body))
      }
    }
  }
}

/** Every other time the own branch, or most requests would end there. */
const idsFor = (ids: Map<string, string[]>, turn: number) => (column: string) => {
  if (column === 'branch_id' && turn % 2) return shop.tenant.branchId
  const known = ids.get(column) ?? []
  // With two ids, turns 0 to 3 take the first, second, first and second. Without any, turn % 0 is
  // NaN, the lookup finds nothing, and a random id of the right form goes out instead.
  return known[turn % known.length] ?? randomUUID()
}

async function sendFunctions(ids: Map<string, string[]>, callers: [string, Client][], send: Send) {
  const { identity } = shop
  // The till's true identity, under the different names by which a function may ask for it.
  const own = {
    ...identity,
    terminalAuth: identity,
    terminal_id: identity.terminalId,
    device_id: identity.deviceId,
  }
  // A further dot rules a name out, so this test isn't picked up itself. Whatever does match has
  // to export a server function by default.
  for (const file of readdirSync(import.meta.dirname).filter((name) => /^[a-z0-9-]+\.ts$/.test(name))) {
    const { default: definition } = (await import(join(import.meta.dirname, file))) as {
      default: ServerFunction
    }
    const schema = z.toJSONSchema(definition.input, { io: 'input', unrepresentable: 'any' }) as Schema
    for (const [who, caller] of callers) {
      for (const turn of [0, 1]) {
        const given = Object.entries((sample(schema, '', idsFor(ids, turn), turn) ?? {}) as object)
        // On odd turns the fields that "own" knows carry the till's true identity, so that a
        // request can get past the terminal check with foreign ids in the rest. On even turns they
        // keep what was sampled.
        const body = Object.fromEntries(
          given.map(([key, value]) => [key, turn % 2 && key in own ? own[key as keyof typeof own] : value]),
        )
        const name = file.replace('.ts', '')
        await send(who, name, invoke(caller, name, body))
      }
    }
  }
}

async function callProcedures(ids: Map<string, string[]>, callers: [string, Client][], send: Send) {
  // proargnames can also name output columns, while proargtypes holds inputs only. Cutting the
  // names at pronargs lets both lists pair up by place, as long as the inputs stand first.
  const procedures = await rowsOf<{ name: string; args: string[]; types: string[] }>(`
    select proname as name, to_json(proargnames[1:pronargs]) as args,
      (select json_agg(format_type(type, null) order by place) from unnest(proargtypes) with ordinality a (type, place)) as types
    from pg_proc where pronamespace = 'public'::regnamespace and pronargs > 0 and prorettype <> 'trigger'::regtype`)
  const schemaOf = (type: string): Schema => {
    if (/numeric|int/.test(type)) return { type: 'number' }
    // A type that isn't listed leaves the format undefined: the argument's name then decides
    // whether it gets an id or the default text.
    return {
      type: 'string',
      format: { uuid: 'uuid', date: 'date', 'timestamp with time zone': 'date-time' }[type],
    }
  }
  for (const { name, args, types } of procedures) {
    for (const [who, caller] of callers) {
      for (const turn of [0, 1]) {
        const given = args.map((arg, at) => [arg, sample(schemaOf(types[at]!), arg, idsFor(ids, turn), turn)])
        const body = Object.fromEntries(given)
        // An error is searched like data, since a database message can quote a row.
        const reply = caller.rpc(name as never, body as never).then(({ data, error }) => error ?? data)
        await send(who, name, Promise.resolve(reply))
      }
    }
  }
}

/** The texts that a row holds, without the names of its columns. */
const textsIn = (rows: string[]) =>
  new Set(rows.flatMap((row) => [...row.matchAll(/: "([^"\\]{8,})"/g)].map(([, text]) => text!)))

it('lets nobody read, change or name anything of another company, whatever ids he sends', async () => {
  // Has to be taken before the first request, as the last check compares with it.
  const before = await rowsWhere('=')
  const ids = await othersIds()
  // If the query for references found next to nothing, the rest would pass without having tried
  // much.
  expect(ids.size).toBeGreaterThan(50)
  const common = textsIn(Object.values(await rowsWhere('is distinct from')))
  const known = [...ids.values()].flat()
  // A secret has a capital, a space or two hyphens, is no mere number or time, and stands in no
  // row outside the demo company. "2026-12-01T08:00:00" passes the first test but falls to the
  // second. The ids that are sent don't count either, because a reply may simply echo them.
  const secrets = [...textsIn(Object.values(before))].filter(
    (text) =>
      /[A-Z ]|-.*-/.test(text) && !/^[\d.:T+ -]+$/.test(text) && !common.has(text) && !known.includes(text),
  )

  // Findings are gathered and compared at the end, so one run can show several, and the same one
  // from two turns stands here once.
  const wrong = new Set<string>()
  const send: Send = async (who, what, reply) => {
    // JSON.stringify gives undefined for undefined, hence the empty text.
    const said = JSON.stringify(await reply) ?? ''
    const told = secrets.find((text) => said.includes(text))
    if (told) wrong.add(`${what} tells ${who} "${told}"`)
    // Else it would end there, and nothing would have been tried.
    if (said.includes('Invalid input')) wrong.add(`${what}: ${said}`)
  }
  const { customer_admin: owner, cashier } = shop.tenant.people
  const callers: [string, Client][] = [
    ['a stranger', shop.client],
    ['the owner', await clientFor(backend, owner)],
    ['the cashier', await clientFor(backend, cashier)],
  ]
  await sendActions(ids, send)
  await sendFunctions(ids, callers, send)
  await callProcedures(ids, callers, send)
  // A foreign id that was accepted may show only later, when the till reads its sales back with
  // the names that belong to them.
  const sales = await shop.ask('pull_sales_delta', { sinceISO: '2020-01-01T00:00:00Z' })
  await send('a till', 'its own sales', Promise.resolve(sales))
  expect([...wrong]).toEqual([])

  // A reply can be silent about a foreign id that was stored all the same, so the tables
  // themselves are searched.
  expect(await crossings()).toEqual([])
  const after = await rowsWhere('=')
  // Left over are the tables whose snapshot differs, by a changed, added or missing row, so a
  // failure names them.
  expect(OWNED.filter(({ table }) => after[table] !== before[table])).toEqual([])
}, 300_000)

/** Everything that a kiosk in a public place may ask for in its own name. */
const OPEN_TO_KIOSKS = {
  actions: ['fetch_pos_catalog', 'fetch_tenant_table', 'raise_alert_ticket', 'sync_sale', 'sync_sales'],
  tables: ['branches', 'department_groups', 'kitchen_stations', 'product_categories', 'tenant_themes'],
  functions: [
    'authenticate-terminal',
    'terminal-bootstrap-data',
    'terminal-contact-manager',
    'terminal-heartbeat',
  ],
}

it('opens to a kiosk its sign-in, its menu and its own sales, and nothing else', async () => {
  const { tenant, client } = shop
  const [terminal] = await rowsOf<{ id: string }>(
    `insert into terminals (branch_id, terminal_code, kind) values ($1, 'KIOSK-1', 'kiosk') returning id`,
    [tenant.branchId],
  )
  const identity = await trustDevice(backend, { ...tenant, terminalId: terminal!.id })
  // Open means only that the reply lacks NOT_FOR_KIOSKS: a request that fails for want of fields
  // counts as open. A bare action is therefore enough to ask with, provided that the kiosk is
  // turned away before the fields are checked.
  const isOpen = async (name: string, body: object) =>
    !JSON.stringify(await invoke(client, name, body)).includes('NOT_FOR_KIOSKS')
  const ask = (fields: object) => isOpen('sync-terminal-data', { terminalAuth: identity, ...fields })
  // Asks one after the other and keeps the order of the names, which matters because toEqual
  // compares lists place by place.
  const openOf = async (names: string[], test: (name: string) => Promise<boolean>) => {
    const open: string[] = []
    for (const name of names) if (await test(name)) open.push(name)
    return open
  }

  expect(await openOf(Object.keys(ACTIONS), (action) => ask({ action }))).toEqual(OPEN_TO_KIOSKS.actions)
  const tables = OWNED.map(({ table }) => table).sort()
  // Stricter than isOpen: a table is readable only if the reply says ok, so a refusal for whatever
  // reason counts as closed.
  const readable = await openOf(tables, async (table) => {
    const reply = await invoke(client, 'sync-terminal-data', {
      terminalAuth: identity,
      action: 'fetch_tenant_table',
      table,
    })
    return (reply as { ok: boolean }).ok
  })
  expect(readable).toEqual(OPEN_TO_KIOSKS.tables)

  const own = {
    ...identity,
    terminalAuth: identity,
    terminal_id: identity.terminalId,
    branch_id: identity.branchId,
    device_id: identity.deviceId,
    metrics: { status: 'healthy' },
    phone: '+27825550177',
    otp_code: '384216',
  }
  const functions = readdirSync(import.meta.dirname).flatMap(
    (file) => /^([a-z0-9-]+)\.ts$/.exec(file)?.[1] ?? [],
  )
  const forTerminals: string[] = []
  const answering = await openOf(functions, async (name) => {
    const { default: definition } = (await import(join(import.meta.dirname, `${name}.ts`))) as {
      default: ServerFunction
    }
    const schema = z.toJSONSchema(definition.input, { io: 'input', unrepresentable: 'any' }) as Schema
    const fields = Object.keys(schema.properties ?? {})
    // The heartbeat is taken by its name, whatever its fields are. Others count if they ask for
    // terminalAuth or a device id in either spelling; a terminal id alone isn't enough.
    const takesTerminals =
      name === 'terminal-heartbeat' || fields.some((field) => /^(terminalAuth|device_?id)$/i.test(field))
    // Functions without a terminal count as closed without being called, and the actions of
    // sync-terminal-data were tried one by one above.
    if (!takesTerminals || name === 'sync-terminal-data') return false
    forTerminals.push(name)
    const given = sample(schema, '', (column) => (column === 'branch_id' ? tenant.branchId : randomUUID()), 0)
    // The kiosk's identity is spread last, over the sampled values, so that a refusal is about its
    // kind and not about an unknown device.
    return isOpen(`${name}?action=key`, { ...(given as object), ...own })
  })
  expect(answering).toEqual(OPEN_TO_KIOSKS.functions)
  // Keeps the list above from passing merely because hardly any function was recognised as one for
  // terminals.
  expect(forTerminals.length).toBeGreaterThan(10)

  // That sync_sale is open doesn't settle it, as the item counts too: the kiosk's own order gets
  // through, while a sale that carries an open_sale_id is refused as not for kiosks.
  const order = newSale(shop, { terminal_id: terminal!.id })
  const settling = { ...newSale(shop), open_sale_id: randomUUID() }
  expect(await ask({ action: 'sync_sale', item: order })).toBe(true)
  expect(await ask({ action: 'sync_sale', item: settling })).toBe(false)
}, 60_000)
