/*
 * Runs the branch, store setup and online ordering functions against a test backend, signed in as
 * different people. Each test gets a company of its own and begins as that company's
 * administrator; a test that needs somebody else swaps the client in the shared mock. Rows that
 * the functions under test don't write are put straight into the database, and some results are
 * read back from there too.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import {
  type Backend,
  clientFor,
  newPerson,
  newTenant,
  startTestBackend,
  type Tenant,
} from '../../../backend/testing'

/**
 * vi.mock is moved above the imports, so the object its factory returns has to be hoisted as well
 * or it wouldn't exist yet. The tests later put a client into this same object, and the functions
 * under test pick up whichever one is there when they run.
 */
const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

import {
  faultsOf,
  newBlock,
  type OnlineOrdering,
  readOnlineOrdering,
  saveOnlineOrdering,
} from '@/online/app/onlineOrdering'
import { terminalsOfAll } from '@/platform-admin/clients/activeTerminals'
import { branchesOfAll, countBranchesOfAll, deactivateBranch, readBranches } from './branches'
import { readOpenWork } from './openWork'
import { newSetup, newStaffMember, openStore, type StoreSetup } from './storeSetup'

/**
 * One backend serves the whole file, so rows of earlier tests are still there in later ones. Only
 * the tenant is new each time.
 */
let backend: Backend
let tenant: Tenant
beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())
// Sets the client back to the administrator too, so a test that signed in as somebody else doesn't
// affect the next.
beforeEach(async () => {
  tenant = await newTenant(backend)
  core.backendClient = await clientFor(backend, tenant.people.customer_admin)
})

/**
 * Goes to the database directly and not through the signed-in client, for setting up rows and for
 * looking at what was really stored.
 */
const run = (text: string, ...params: unknown[]) => backend.context.db.query(text, params)

it('lists the branches of the company, those that are switched off too, with their terminals', async () => {
  // Switched off before the first read, so that the result shows an inactive branch staying in the
  // list with its terminal still counted.
  await deactivateBranch(tenant.branchId)
  expect(await readBranches(tenant.id, false)).toMatchObject([
    { id: tenant.branchId, is_active: false, terminal_count: 1 },
  ])
  // The tenant's branch isn't a demo one, so asking for demo branches finds nothing.
  expect(await readBranches(tenant.id, true)).toEqual([])
})

it('lists the stores and terminals of all companies for the operator, and for nobody else', async () => {
  const other = await newTenant(backend)
  // Reads through whichever client is set when it is called, so the same function serves before
  // and after the change of person. branchesOfAll only builds a source, hence the second pair of
  // brackets that runs it.
  const read = async () => {
    const { data: stores } = await branchesOfAll(false, true)()
    const { data: terminals } = await terminalsOfAll()
    return { stores, terminals }
  }
  // A company's administrator gets empty lists and zero counts here, not an error.
  expect(await read()).toEqual({ stores: [], terminals: [] })
  expect(await countBranchesOfAll(false)).toEqual({ active: 0, archived: 0 })

  core.backendClient = await clientFor(backend, await newPerson(backend, 'global_admin'))
  const { stores, terminals } = await read()
  // Looks for both companies among the rows instead of comparing whole lists, because stores from
  // earlier tests are in the same database.
  for (const { id, branchId, terminalId } of [tenant, other]) {
    expect(stores).toContainEqual(
      expect.objectContaining({ id: branchId, customer_id: id, terminal_count: 1 }),
    )
    expect(terminals).toContainEqual(expect.objectContaining({ id: terminalId, branch_id: branchId }))
  }
  // The number of archived stores is left open, since other tests may have switched some off.
  expect(await countBranchesOfAll(false)).toMatchObject({ active: stores!.length })
})

it('names what people are in the middle of before a branch is switched off, and each table once', async () => {
  const { branchId, terminalId, people } = tenant
  // A branch with nothing going on gives an empty list, which is what keeps the warning out of the
  // dialogs.
  expect(await readOpenWork(branchId)).toEqual([])
  // Three tables for three outcomes: 4 also gets an unpaid sale below, 5 has guests but no sale,
  // and 6 is free and must not be named.
  await run(
    `insert into pos_tables (branch_id, table_number, status)
     values ($1, '4', 'ordered'), ($1, '5', 'seated'), ($1, '6', 'available')`,
    branchId,
  )
  // Sets no payment_status, although readOpenWork looks for 'pending' there, so the test also
  // relies on what the database fills in. The same goes for the status of the drawer and of the
  // held order below.
  await run(
    `insert into sales (branch_id, table_number, total_amount, order_status) values ($1, '4', 320, 'pending')`,
    branchId,
  )
  await run(
    `insert into cash_register_sessions (branch_id, terminal_id, user_id, opened_at)
     values ($1, $2, $3, '2027-01-16T06:00:00Z')`,
    branchId,
    terminalId,
    people.cashier.id,
  )
  await run('insert into held_orders (branch_id) values ($1)', branchId)
  // Table 4 is both 'ordered' and unpaid, yet has one line, the one with the amount. The drawer
  // opened at 06:00 UTC is shown as 08:00, in local time.
  expect(await readOpenWork(branchId)).toEqual([
    'Table 4 is open, with R320.00 to pay',
    'Guests sit at table 5',
    expect.stringMatching(/^Test cashier has had the drawer of .+-T1 open since .*08:00/),
    'One order is on hold',
  ])
})

it('opens a store with its tills and people once, whatever is refused or lost on the way', async () => {
  // The second person gets an address that is already in use further down, so exactly one of the
  // staff should be refused.
  const [manager, taken] = [newStaffMember(), newStaffMember()]
  const setup: StoreSetup = {
    ...newSetup(),
    name: 'Airport',
    code: 'AIR',
    terminalCount: 4,
    staff: [
      { ...manager, email: `thandi-${manager.id}@example.co.za`, role: 'branch_manager' },
      { ...taken, email: tenant.people.branch_manager.email },
      newStaffMember(),
    ],
  }
  // Opens the same setup twice, with the same ids, as a second press of the button would. The
  // refusal must come back both times, and nothing may be made twice.
  for (let press = 0; press < 2; press++) {
    expect(await openStore(tenant.id, setup)).toEqual([
      expect.stringContaining('already exists in the system'),
    ])
  }
  const { rows } = await run(
    `select stock_management_type, contact_email,
       (select count(*)::int from terminals where branch_id = b.id) as terminals,
       (select count(*)::int from user_assignments where branch_id = b.id) as people
     from branches b where id = $1`,
    setup.id,
  )
  // Four terminals are one that came with the store and three that the first round added; the
  // second round counts four and adds none. One person is the manager: the second was refused, and
  // the third has no address and is never sent.
  expect(rows).toEqual([
    { stock_management_type: 'client_managed', contact_email: null, terminals: 4, people: 1 },
  ])
})

it('opens a store for whoever may set up no tills, and names what is missing', async () => {
  const manager = await newPerson(backend, 'branch_manager', { tenantId: tenant.id })
  // The right is given for the whole company, with no branch named, and covers opening a store but
  // not setting up its terminals.
  await run(
    `insert into user_permissions (user_id, permission, customer_id) values ($1, 'manage_branches', $2)`,
    manager.id,
    tenant.id,
  )
  core.backendClient = await clientFor(backend, manager)
  const setup: StoreSetup = { ...newSetup(), name: 'Harbour', code: 'HAR', terminalCount: 3 }
  // Of the three terminals asked for, one comes with the store, so 3 - 1 = 2 are missing. They
  // share one line because openStore stops at the first refusal.
  expect(await openStore(tenant.id, setup)).toEqual([
    '2 terminals: You have no right to set up terminals at this branch.',
  ])
})

describe('online ordering', () => {
  it('comes back as it was saved, and begins with suggestions that nobody takes for hours', async () => {
    const fresh = await readOnlineOrdering(tenant.branchId)
    expect(fresh).toMatchObject({ isEnabled: false, prepMinutes: 20, slotMinutes: 15, blocks: [] })
    expect(fresh.days).toHaveLength(7)
    // Until something is saved, all seven days are suggestions and none is online.
    expect(fresh.days.every(({ isSuggested, isOnline }) => isSuggested && !isOnline)).toBe(true)

    // Index 1 is Monday, as the messages in the next test show.
    const monday = { ...fresh.days[1]!, isOnline: true, firstOnline: '09:30', maxOrders: 3 }
    const saved: OnlineOrdering = {
      ...fresh,
      isEnabled: true,
      days: fresh.days.with(1, monday).with(0, { ...fresh.days[0]!, isClosed: true }),
      blocks: [{ ...newBlock(), label: 'Lunch' }],
    }
    // Saves a copy, so fresh keeps the state from before and can play the outdated page in the
    // next step.
    await saveOnlineOrdering(tenant.branchId, saved)
    // Somebody else has had the page open since before that.
    await expect(saveOnlineOrdering(tenant.branchId, fresh)).rejects.toMatchObject({ code: 'TL004' })
    // After a save no day counts as a suggestion any more, not even those left as they were. The
    // time of storing and the block's id are checked by type only.
    expect(await readOnlineOrdering(tenant.branchId)).toEqual({
      ...saved,
      storedAt: expect.any(String),
      days: saved.days.map((day) => ({ ...day, isSuggested: false })),
      blocks: [{ ...saved.blocks[0], id: expect.any(String) }],
    })
  })

  it('is refused where customers would come to a closed door', async () => {
    const fine = await readOnlineOrdering(tenant.branchId)
    // Turns Monday online unless the change says otherwise, since the change is spread last. The
    // other six days stay as they were read.
    const onMonday = (change: object): Partial<OnlineOrdering> => ({
      days: fine.days.with(1, { ...fine.days[1]!, isOnline: true, ...change }),
    })
    // Pairs of a change and the messages it should give. The limits are tried from both sides,
    // such as 5 minutes accepted and 121 refused. Wrong numbers on a day that is closed or not
    // online give no message, as 101 orders do only while Monday is online.
    const cases: [Partial<OnlineOrdering>, string[]][] = [
      [{}, []],
      [{ slotMinutes: 5 }, []],
      [{ slotMinutes: 121 }, ['Slot interval must be between 5 and 120 minutes.']],
      [{ ordersPerSlot: null }, ['Default orders per slot must be between 1 and 100.']],
      [onMonday({}), []],
      [
        onMonday({ firstOnline: '07:30' }),
        ['Monday: online collection times must sit inside trading hours.'],
      ],
      [onMonday({ firstOnline: '16:00' }), ['Monday: the online window must open before it ends.']],
      [onMonday({ opensAt: '' }), ['Monday: opening time must be before closing time.']],
      [onMonday({ maxOrders: 101 }), ['Monday: orders per slot must be 1–100.']],
      [onMonday({ maxOrders: 101, isOnline: false }), []],
      [onMonday({ opensAt: '18:00', isClosed: true }), []],
      [{ blocks: [{ ...newBlock(), endsAt: '13:00' }] }, ['Blocked period 1: start must be before end.']],
    ]
    // Lays each change over the same valid settings, so a message can come from that change alone.
    for (const [change, faults] of cases) expect(faultsOf({ ...fine, ...change })).toEqual(faults)
  })
})
