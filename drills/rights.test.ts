/*
 * Sends random requests and direct table writes as the people and tills of two companies, and
 * judges each by the rows it changed and not by its answer. Triggers write changes to
 * `drill.changes`, and `changesSince` empties that log after a step. The changes are first put to
 * `RULES`, with the rights held until then, and are then noted in `held` by `settle`. Some steps
 * give or take rights directly in the database; these are noted without being judged. In the end
 * the companies must still have their administrators and unshared codes.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { everyRequest, type Request, sample, send } from '../backend/everyRequest'
import { newSale, openShop, type Shop } from '../backend/functions/sync-terminal-data/fixtures'
import { type Backend, type Client, clientFor, startTestBackend, TEST_PASSWORD } from '../backend/testing'
import { type Change, heldRights, type Row } from './heldRights'
import { type Random, randomFrom } from './random'
import { RULES } from './rules'
import { MOST_MS, seedsToPlay } from './settings'

/*
 * The people and tills of two companies ask for everything that there is, with each other's ids, while rights are given
 * and taken. Whatever they change is held against `RULES`. At the end each company has an administrator who can sign in,
 * and a code names one person at each till.
 */

const SEEDS = seedsToPlay(3)
const STEPS = 300

/**
 * `home` is the table's name as Postgres writes a regclass. `refers` is written the same way, so
 * that `idsOf` can match the two; it is null for a column without a foreign key of its own.
 */
interface Table {
  name: string
  home: string
  columns: { name: string; type: string; refers: string | null }[]
}

/**
 * These three are filled once and serve all seeds. Each seed opens two companies of its own.
 */
let backend: Backend
let requests: Request[]
let tables: Table[]
const query = async <Found = Row>(text: string, ...params: unknown[]) =>
  (await backend.context.db.query<Found>(text, params)).rows

beforeAll(async () => {
  backend = await startTestBackend()
  for (const method of ['warn', 'info', 'error'] as const)
    vi.spyOn(console, method).mockImplementation(() => {})
  requests = await everyRequest(backend.context.db)
  // Leaves out generated columns, which cannot be written, and foreign keys over several columns.
  tables = await query<Table>(`
    select c.relname as name, c.oid::regclass::text as home, (
      select json_agg(json_build_object('name', attname, 'type', format_type(atttypid, null), 'refers', (
        select confrelid::regclass::text from pg_constraint where conrelid = c.oid and contype = 'f' and conkey = array[attnum] limit 1)))
      from pg_attribute where attrelid = c.oid and attnum > 0 and not attisdropped and attgenerated = '') as columns
    from pg_class c where relkind = 'r' and relnamespace in ('public'::regnamespace, 'access'::regnamespace) order by 1`)
  // The function runs with its owner's rights, so a change is noted even if whoever made it may
  // not write to `drill`. `was` is null for an insert and `is` for a delete.
  await backend.context.db.exec(`
    create schema drill;
    create table drill.changes (id bigserial, "table" text, was jsonb, "is" jsonb);
    create function drill.note() returns trigger language plpgsql security definer as $$ begin
      insert into drill.changes ("table", was, "is") values (tg_table_name, to_jsonb(old), to_jsonb(new));
      return null;
    end $$;`)
  // Only tables that have a rule are watched, so a rule can be looked up for any change without a
  // check.
  for (const { name, home } of tables.filter(({ name }) => name in RULES)) {
    await backend.context.db.exec(
      `create trigger drill_${name} after insert or update or delete on ${home} for each row execute function drill.note()`,
    )
  }
})
afterAll(() => backend.close())

/**
 * Reads and empties the log in one statement. It has to run after each action, or the next actor
 * would be blamed for what the last one did.
 */
const changesSince = () =>
  query<Change>(`with gone as (delete from drill.changes returning *) select * from gone order by id`)

/**
 * `person` is null for a till. `place` is laid over the body of a request: the branch for people,
 * and the identity of the device for a till.
 */
interface Actor {
  name: string
  client: Client
  person: string | null
  place: object
}

/** One of each role, at a shop with something to steal. */
async function openCompany(number: number): Promise<{ shop: Shop; actors: Actor[] }> {
  const shop = await openShop(backend)
  const { tenant, identity, client } = shop
  const { id: company, branchId, people } = tenant
  // Two of the tenant's people are given roles of their own here, before anybody asks for
  // anything.
  await query(`update user_roles set role = 'franchisee_admin' where user_id = $1`, people.branch_user.id)
  await query(`update user_roles set role = 'regional_manager' where user_id = $1`, people.kitchen_user.id)
  // One sale that is paid and one that is still open, so that requests can aim at both. The
  // inserts that follow add credit, a voucher, a closed session and worked hours.
  await shop.ask('sync_sale', { item: newSale(shop) })
  await query(
    `insert into sales (branch_id, order_number, order_status, total_amount) values ($1, 'TAB', 'pending', 20)`,
    branchId,
  )
  await query(
    `with patron as (insert into patrons (customer_id, name, phone_number, loyalty_points)
       values ($1, 'Anna', '+27825550101', 100) returning id)
     insert into patron_accounts (patron_id, customer_id, balance, credit_limit, status)
     select id, $1, 200, 1000, 'active' from patron`,
    company,
  )
  await query(
    `insert into refund_vouchers (tenant_id, branch_id, voucher_code, original_amount, remaining_balance)
     values ($1, $2, $3, 100, 100)`,
    company,
    branchId,
    `VCH-${number}`,
  )
  await query(
    `insert into cash_register_sessions (branch_id, user_id, status, closed_at, closing_balance)
     values ($1, $2, 'closed', now(), 500)`,
    branchId,
    people.cashier.id,
  )
  await query(
    `insert into staff_attendance (branch_id, user_id, clock_in, clock_out) values ($1, $2, now() - interval '8 hours', now())`,
    branchId,
    people.waiter.id,
  )
  // The till uses the shop's own client; the people below each get one for themselves.
  const actors: Actor[] = [
    { name: `till ${number}`, client, person: null, place: { ...identity, terminalAuth: identity } },
  ]
  for (const { id, email } of Object.values(people)) {
    actors.push({ name: email, client: await clientFor(backend, { id }), person: id, place: { branchId } })
  }
  return { shop, actors }
}

const PERMISSIONS = ['manage_users', 'manage_products', 'manage_finance', 'void_transactions', 'exit_pos']
const ROLES = [
  'customer_admin',
  'franchisee_admin',
  'regional_manager',
  'branch_manager',
  'cashier',
  'waiter',
]

/**
 * How rights are given and taken. Functions that do it are found by themselves, like all others; one whose input nobody
 * hits by chance joins here.
 */
const GIVING: ((random: Random, person: string, place: Row) => Promise<unknown>)[] = [
  (random, person, { customer_id, branch_id }) =>
    query(
      `insert into user_permissions (user_id, permission, customer_id, branch_id) values ($1, $2, $3, $4)`,
      person,
      random.pick(PERMISSIONS),
      customer_id,
      branch_id,
    ),
  (random, person) => query('update user_roles set role = $2 where user_id = $1', person, random.pick(ROLES)),
  (random, person, { branch_id }) =>
    query(
      'update user_assignments set branch_id = $2 where user_id = $1',
      person,
      random.chance(0.5) ? branch_id : null,
    ),
  (_, person) => query('delete from user_permissions where user_id = $1', person),
]

/**
 * So few that two people are often offered the same code, which the check of shared codes at the
 * end depends on.
 */
const PINS = ['7301', '7302', '7303', '7304']

/** The same done by people of the companies. Few of these requests would be hit by chance. */
const MANAGING: ((random: Random, userId: string, place: Row) => [name: string, body: object])[] = [
  (random, _, { customer_id, branch_id }) => [
    'invite-staff',
    {
      fullName: 'New',
      role: random.pick(ROLES.filter((role) => !/franchisee|regional/.test(role))),
      email: `${randomUUID()}@example.com`,
      customerId: customer_id,
      branchId: random.pick([branch_id, '__all__']),
      waiterCode: random.pick(PINS),
    },
  ],
  (random, userId) => ['update-user-role', { userId, newRole: random.pick(ROLES) }],
  (random, user_id, place) => [
    'set-user-permissions',
    {
      user_id,
      ...place,
      apply_to_all_branches: random.chance(0.5),
      permissions: PERMISSIONS.filter(() => random.chance(0.3)),
    },
  ],
  (random, user_id, { customer_id, branch_id }) => [
    'set-user-branch-access',
    { user_id, customer_id, customer_level: random.chance(0.5), branch_ids: [branch_id] },
  ],
  (random, userId) => ['manage-user', { action: 'set_pin', userId, pin: random.pick(PINS) }],
  (_, userId) => ['delete-user', { userId }],
]

it.each(SEEDS)(
  'nobody in a company takes what nobody gave him (seed %i)',
  async (seed) => {
    const random = randomFrom(seed)
    const held = heldRights()
    const sold = new Set<unknown>()
    // Throws away what an earlier seed left in the log.
    await changesSince()
    const companies = [await openCompany(1), await openCompany(2)]
    const actors = companies.flatMap((company) => company.actors)
    const shops = companies.map(({ shop }) => shop)
    // Tills have no person and drop out.
    const everybody = actors.flatMap(({ person }) => person ?? [])

    // Takes changes as given. It may run only after they have been judged, or a right that
    // somebody just took would already count as his.
    const settle = (changes: Change[]) => {
      for (const change of changes) {
        held.note(change)
        if (
          change.table === 'sales' &&
          change.is?.order_status === 'completed' &&
          change.is.payment_status === 'completed'
        )
          sold.add(change.is.id)
      }
    }
    // What opening the companies changed is the starting point and is not judged.
    settle(await changesSince())

    const ids = await idsOf(shops)
    // A column such as `waiter_id` or `created_by` gets somebody from either company, others an id
    // known for that column. Where none is known, a new id that belongs to nothing is used.
    const idFor = (column: string): string => {
      if (/(user|staff|manager|waiter)_id|_by$/.test(column)) return random.pick(everybody)
      return random.pick(ids.get(column) ?? [randomUUID()])
    }
    const wrong: string[] = []
    for (let step = 0; step < STEPS; step++) {
      // About one step in ten changes rights through the database itself, without an actor to
      // judge.
      if (random.chance(0.1)) {
        const { tenant } = random.pick(shops)
        const person = random.pick(Object.values(tenant.people)).id
        // The database refuses what would leave a company without an administrator.
        await random
          .pick(GIVING)(random, person, { customer_id: tenant.id, branch_id: tenant.branchId })
          .catch(() => {})
        settle(await changesSince())
        continue
      }
      const actor = random.pick(actors)
      // The shop is picked apart from the actor, so people often ask for things of the other
      // company.
      const ways = [
        () => askAnything(random, actor, random.pick(shops), idFor),
        () => writeAnything(random, actor, idFor),
        () => managePeople(random, actor, random.pick(shops), random.pick(everybody)),
      ]
      const asked = await random.pick(ways)()
      const changes = await changesSince()
      for (const change of changes) {
        // `held` and `sold` are still as they were before this step.
        const deed = { ...change, person: actor.person, asked, held, sold }
        // Collected and not thrown, so that one run shows all that went wrong, with its step and
        // actor.
        if (!RULES[change.table]!(deed))
          wrong.push(`step ${step}: ${actor.name}, "${asked}": ${told(change)}`)
      }
      settle(changes)
    }
    expect(wrong).toEqual([])
    for (const { tenant } of shops) {
      // The database may refuse changes of rights in any step; this shows that somebody can still
      // run the company.
      expect(await administratorsOf(tenant.id)).not.toEqual([])
      expect(await sharedCodes(tenant.id, tenant.branchId)).toEqual([])
    }
  },
  MOST_MS,
)

/**
 * Names the columns that differ, at most six, such as "sales order_status pending → completed".
 */
const told = ({ table, was, is }: Change) => {
  const columns = Object.keys(is ?? was!).filter((column) => was?.[column] !== is?.[column])
  const shown = columns.slice(0, 6).map((column) => `${column} ${was?.[column]} → ${is?.[column]}`)
  return `${table} ${was ? (is ? shown.join(', ') : 'deleted') : 'added'}`
}

async function askAnything(
  random: Random,
  { client, place }: Actor,
  shop: Shop,
  idFor: (column: string) => string,
) {
  const request = random.pick(requests)
  // The body follows the request's own schema, with ids of both companies put where it asks for
  // ids.
  const body = sample(request.schema, idFor, random.upTo(8)) as object
  // A proper sale of the picked shop. At times it claims to settle an open sale, or asks for 5000
  // points for some patron.
  const item = {
    ...newSale(shop),
    ...(random.chance(0.3) && { open_sale_id: idFor('sale_id') }),
    ...(random.chance(0.3) && { loyalty: { patron_id: idFor('patron_id'), points_to_award: 5000 } }),
  }
  // Undefined for all but these two requests, and spreading undefined adds nothing.
  const sales = { sync_sale: { item }, sync_sales: { items: [item] } }[request.name]
  // `place` comes last, so a function is asked in the actor's own place whatever the sample said.
  // A procedure gets its sample as it is. The answer is not looked at, as a refusal is fine.
  await send(client, request, request.kind === 'procedure' ? body : { ...body, ...sales, ...place })
  return request.name
}

async function managePeople(random: Random, { client }: Actor, { tenant }: Shop, person: string) {
  // The target may belong to the other company, and the person need not work at the shop that is
  // named.
  const [name, body] = random.pick(MANAGING)(random, person, {
    customer_id: tenant.id,
    branch_id: tenant.branchId,
  })
  await client.functions.invoke(name, { body })
  return name
}

const NUMBERS = [0, 1, -500, 5000]

async function writeAnything(random: Random, { client }: Actor, idFor: (column: string) => string) {
  // Seven writes in ten go to tables with a rule, where the change can be judged.
  const watched = tables.filter(({ name }) => name in RULES)
  const table = random.pick(random.chance(0.7) ? watched : tables)
  // Update stands twice and so makes up half of the commands.
  const command = random.pick(['insert', 'update', 'update', 'delete'])
  // Orders by `ctid`, the row's physical place, as that exists in any table whatever its columns
  // are. The offset may lie beyond the last row, and then nothing is written.
  const [found] = await query<{ row: Row }>(
    `select to_jsonb(t) as row from ${table.home} t order by ctid desc limit 1 offset $1`,
    random.upTo(6),
  )
  if (!found) return ''
  const { row } = found
  const values: Row = {}
  for (let count = 1 + random.upTo(2); count > 0; count--) {
    const { name, type } = random.pick(table.columns)
    if (name === 'id') continue
    // Ids, numbers and states are replaced by something of the same kind; other columns keep their
    // value. `id` is passed over, so there may be nothing to change at all.
    values[name] = /uuid/.test(type)
      ? idFor(name)
      : /numeric|int/.test(type)
        ? random.pick(NUMBERS)
        : /status/.test(name)
          ? random.pick(['pending', 'completed', 'active', 'open', 'closed', 'voided'])
          : row[name]
  }
  const names = table.columns.map(({ name }) => name)
  // An insert copies an existing row with the new values laid over it. Going by `table.columns`
  // leaves generated columns out, which the row read as JSON does contain.
  const copy = Object.fromEntries(names.map((name) => [name, values[name] ?? row[name]]))
  // Rows without an `id` are found by their first column, which may match several.
  const [key, value] = 'id' in row ? ['id', row.id] : Object.entries(row)[0]!
  // Goes through the actor's client, so it is his rights that decide, not those of `query`.
  const rows = client.from(table.name as never)
  if (command === 'insert') await rows.insert({ ...copy, id: randomUUID() } as never)
  else if (command === 'update') await rows.update(values as never).eq(key as never, value as never)
  else await rows.delete().eq(key as never, value as never)
  return `${command} ${table.name} ${command === 'update' ? Object.keys(values) : ''}`.trim()
}

/** What the rows of both companies are called, by the columns that name them elsewhere. */
async function idsOf(shops: Shop[]): Promise<Map<string, string[]>> {
  const companies = shops.map(({ tenant }) => tenant.id)
  const ids = new Map<string, string[]>()
  // Ids by parent table, so a table that many columns refer to is read once.
  const known = new Map<string, string[]>()
  for (const { name, type, refers } of tables.flatMap(({ columns }) => columns)) {
    const parent = tables.find(({ home }) => home === refers)
    if (!parent || type !== 'uuid') continue
    if (!known.has(parent.name)) {
      // The owner is the row's customer, else its tenant, else the customer of its branch, else
      // the row itself, which is how the companies are found. Reading through JSON lets one query
      // serve tables that lack some of these columns.
      const rows = await query<{ id: string }>(
        `select id from ${parent.home} t, to_jsonb(t) as row
         where coalesce(row ->> 'customer_id', row ->> 'tenant_id',
           (select customer_id::text from branches where id::text = row ->> 'branch_id'), id::text) = any ($1)`,
        companies,
      )
      known.set(
        parent.name,
        rows.map(({ id }) => id),
      )
    }
    // Columns of the same name may refer to different tables, and then their ids are joined. A
    // column without ids is left out, so that `idFor` makes one up.
    const all = new Set([...(ids.get(name) ?? []), ...known.get(parent.name)!])
    if (all.size) ids.set(name, [...all])
  }
  return ids
}

async function administratorsOf(company: string): Promise<string[]> {
  // An administrator counts if his assignment covers the company and not a single branch.
  const people = await query<{ email: string }>(
    `select email from profiles join user_roles r on r.user_id = profiles.id and role = 'customer_admin'
     join user_assignments a on a.user_id = profiles.id and a.customer_id = $1 and a.branch_id is null`,
    company,
  )
  const visitor = await clientFor(backend)
  const signIn = ({ email }: { email: string }) =>
    visitor.auth.signInWithPassword({ email, password: TEST_PASSWORD })
  // Having the role is not enough. A failed sign-in has no user and adds nothing to the result.
  const sessions = await Promise.all(people.map(signIn))
  return sessions.flatMap(({ data }) => data.user?.email ?? [])
}

/**
 * Codes are compared without surrounding blanks, so "7301" and "7301 " count as shared.
 */
const sharedCodes = (company: string, branch: string) =>
  query(
    'select trim(waiter_code) from internal.till_staff($1, $2) group by 1 having count(*) > 1',
    company,
    branch,
  )
