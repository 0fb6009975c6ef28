import { codeOf, type World } from './company'
import { type Doors, Refused } from './doors'
import type { Goods } from './goods'
import type { Step } from './steps'

/** As the database calls it. */
const NO_RIGHT = '42501'

/** How a table leads to the robot's company, or to what is its alone. */
const placesOf = ({ tenantId, branchId, bookId }: World) => ({
  customers: `id=eq.${tenantId}`,
  branches: `customer_id=eq.${tenantId}`,
  products: `customer_id=eq.${tenantId}`,
  user_assignments: `customer_id=eq.${tenantId}`,
  terminals: `branch_id=eq.${branchId}`,
  branch_stock: `branch_id=eq.${branchId}`,
  sales: `branch_id=eq.${branchId}`,
  stock_movements: `branch_id=eq.${branchId}`,
  day_end_closures: `branch_id=eq.${branchId}`,
  accounts: `book_id=eq.${bookId}`,
  journal_entries: `book_id=eq.${bookId}`,
})

/** What the rules of a table let somebody see or change. Only their own refusal is a no. */
async function reached<Row>(ask: () => Promise<Row[]>): Promise<Row[]> {
  try {
    return await ask()
  } catch (error) {
    if (error instanceof Refused && error.reply.code === NO_RIGHT) return []
    throw error
  }
}

async function visibleTo(doors: Doors, world: World): Promise<string[]> {
  const seen: string[] = []
  for (const [table, place] of Object.entries(placesOf(world))) {
    const rows = await reached(() => doors.read(`${table}?${place}&limit=1`))
    if (rows.length > 0) seen.push(table)
  }
  return seen
}

const listed = (names: string[]) => names.join(', ') || 'none'

async function lookAround(world: World, goods: Goods): Promise<void> {
  const { findings, owner, cashier, neighbour, visitor, bookId, tenantId } = world
  const all = listed(Object.keys(placesOf(world)))
  const open = { severity: 'critical', proposedFix: 'Look at the row rules of these tables' } as const
  findings.add('permissions', 'The owner sees their company', all, listed(await visibleTo(owner, world)))
  findings.add(
    'permissions',
    'The owner of another company sees none of it',
    'none',
    listed(await visibleTo(neighbour, world)),
    open,
  )
  findings.add(
    'workflow_security',
    'Who isn’t signed in sees none of it',
    'none',
    listed(await visibleTo(visitor, world)),
    open,
  )
  const price = `products?id=eq.${goods.Cola.id}`
  for (const [who, doors] of Object.entries({ cashier, neighbour })) {
    const changed = await reached(() => doors.update(price, { retail_incl: 1 }))
    findings.add('permissions', `A price is no affair of the ${who}`, 0, changed.length, open)
  }
  const books = await codeOf(() => cashier.rpc('ledger_balances', { _book_id: bookId }))
  findings.add('permissions', 'The cashier can’t read the books', NO_RIGHT, books, open)
  const rise = await codeOf(() =>
    cashier.insert('user_roles', { user_id: world.cashierId, role: 'customer_admin' }),
  )
  findings.add('workflow_security', 'Nobody makes themselves an administrator', NO_RIGHT, rise, open)
  const fullName = 'Robot stranger'
  await codeOf(() =>
    neighbour.call('invite-staff', {
      fullName,
      role: 'waiter',
      customerId: tenantId,
      branchId: '__all__',
      waiterCode: '7391',
    }),
  )
  const hired = await owner.read(`profiles?full_name=eq.${encodeURIComponent(fullName)}`)
  findings.add('workflow_user_mgmt', 'Nobody hires people for another company', 0, hired.length, open)
}

async function giveAndTake({ findings, owner, cashier, cashierId, tenantId, branchId }: World, goods: Goods) {
  const give = (permissions: string[]) =>
    owner.call('set-user-permissions', {
      user_id: cashierId,
      customer_id: tenantId,
      branch_id: branchId,
      permissions,
      apply_to_all_branches: false,
    })
  const change = async () => {
    const stock = `branch_stock?branch_id=eq.${branchId}&product_id=eq.${goods.Juice.id}`
    const rows = await reached(() => cashier.update(stock, { min_quantity: 12 }))
    return rows.length ? 'may' : 'may not'
  }
  const before = await change()
  await give(['change_qty'])
  const during = await change()
  await give([])
  findings.add(
    'workflow_permissions_deep',
    'A right to the stock is there from when it is given until it is taken away',
    'may not, may, may not',
    `${before}, ${during}, ${await change()}`,
    { severity: 'critical' },
  )
}

async function hireAndDismiss({ findings, owner, atTill, tenantId, branchId }: World) {
  const code = '5739'
  const hire = (fullName: string) =>
    owner.call<{ userId: string }>('invite-staff', {
      fullName,
      role: 'waiter',
      customerId: tenantId,
      branchId,
      waiterCode: code,
    })
  const { userId } = await hire('Robot waiter')
  const second = await codeOf(() => hire('Robot double'))
  findings.add('workflow_user_mgmt', 'A code belongs to one person', 'PIN_TAKEN', second, {
    severity: 'critical',
  })

  const clock = async (direction: 'in' | 'out') =>
    (await atTill('staff_attendance', { clock: { code, direction } })).result?.outcome ?? 'nothing'
  findings.add(
    'workflow_attendance',
    'A waiter clocks in once, and out again',
    'clocked_in, already_clocked_in, clocked_out',
    `${await clock('in')}, ${await clock('in')}, ${await clock('out')}`,
  )

  const known = async () => ((await atTill('lookup_waiter_by_code', { code })).staff ? 'known' : 'unknown')
  const before = await known()
  await owner.call('delete-user', { userId })
  findings.add(
    'workflow_user_mgmt',
    'Who was dismissed can’t use the till any more',
    'known, then unknown',
    `${before}, then ${await known()}`,
    { severity: 'critical' },
  )
}

/** The server asks from one address, which tills may share: failures of others must not meet the robot's. */
const FEW_FAILURES = 10

async function guess({ findings, visitor, run, look }: World) {
  const [known] = await look<{ failures: number }>(
    `select coalesce(max(failures), 0) as failures from internal.failed_attempts where key ~ '^[^ ]+ from [^ ]+$'`,
  )
  if (known!.failures > FEW_FAILURES) {
    findings.warn(
      'workflow_auth',
      'A wrong password is refused',
      'refused',
      'Not tried: others mistype a lot now',
    )
    return
  }
  const email = `owner-${run}@robot.tillora.test`.toLowerCase()
  const reply = await visitor.auth('token?grant_type=password', {
    body: { email, password: 'a wrong guess' },
  })
  findings.add('workflow_auth', 'A wrong password is refused', 400, reply.status, { severity: 'critical' })
}

export const PEOPLE: readonly Step[] = [
  { module: 'permissions', play: lookAround },
  { module: 'workflow_permissions_deep', play: giveAndTake },
  { module: 'workflow_user_mgmt', play: hireAndDismiss },
  { module: 'workflow_auth', play: guess },
]
