/*
 * Plays a day's trade in the robot's company through the same doors that staff and tills use, and
 * notes what was expected beside what the backend then holds. Each step gets the shared world,
 * with its ids, doors and findings, and the goods; it acts, reads the result back and writes both
 * sides as short texts or numbers. Where earlier steps may have moved an account or a shelf, a
 * step reads it before and after and judges the difference. The steps run one after another in the
 * order of SERVICE against one and the same branch, so a sale or a new price stays for those that
 * follow. A step that throws loses only its own remaining findings, as playSteps catches the error
 * and goes on.
 */
import { codeOf, type World } from './company'
import type { Doors } from './doors'
import type { Goods, Product } from './goods'
import { movedOn } from './ledger'
import { cents, rand } from './money'
import type { Step } from './steps'
import { moved } from './stockroom'
import { lineOf, saleItem, sell, totalOf } from './till'

/** What comes in on a card with its tip is the shop's, but for the tip: that is the waiter's. */
async function dineIn(world: World, goods: Goods): Promise<void> {
  const { findings } = world
  // What is owed to the waiter comes out of movedOn below zero, so the sign is turned to make a
  // growing debt read as a positive amount.
  const books = async () => ({ card: await movedOn(world, '1110'), tips: -(await movedOn(world, '2330')) })
  const before = await books()
  const dishes = [goods.Fries, goods.Cola, goods.Wrap, goods.Juice].map((dish) => lineOf(dish, 2))
  // saleItem keeps the tip out of total_amount and out of the payment's amount and sends it apart.
  // That is why the finding adds the 20 to the total for the card, and expects exactly 20 more on
  // the tips.
  await sell(world, dishes, { method: 'card', session: null, tip: 20 })
  const after = await books()
  findings.add(
    'workflow_sale',
    'Four dishes for two and a tip, by card: the books owe the waiter their tip',
    `card ${rand(totalOf(dishes) + 20)}, tips ${rand(20)}`,
    `card ${rand(after.card - before.card)}, tips ${rand(after.tips - before.tips)}`,
    { severity: 'high', proposedFix: 'See internal.journal_of_sale' },
  )
}

/**
 * Sells two colas and voids the sale, then looks at three traces of it: the shelf, the revenue and
 * the event. The shelf is read three times, before the sale, between sale and void, and after the
 * void, so that a sale which never took anything can't pass for a void that put it back.
 */
async function voidSale(world: World, goods: Goods): Promise<void> {
  const { findings, owner, atTill, branchId, managerId } = world
  // A missing stock row gives NaN here, not 0, so the finding shows NaN instead of a shelf that
  // seems unchanged.
  const onShelf = async () => {
    const [stock] = await owner.read<{ quantity: number }>(
      `branch_stock?select=quantity&branch_id=eq.${branchId}&product_id=eq.${goods.Cola.id}`,
    )
    return Number(stock?.quantity)
  }
  await world.callManager()
  // Both are read before the sale. Taken any later they would hold the two colas already, and a
  // void that works would look wrong.
  const [before, revenue] = [await onShelf(), await movedOn(world, '4100')]
  const { saleId } = await sell(world, [lineOf(goods.Cola, 2)], { method: 'card', session: null })
  // Has to be reckoned before the void: with 50 on the shelf, 48 after the sale gives -2, and
  // after the void the same sum should give 0.
  const sold = (await onShelf()) - before
  await atTill('void_sale', { saleId, reason: 'Rung up twice', allowed: { staffId: managerId } })
  findings.add(
    'workflow_void',
    'A voided sale puts the goods back',
    'sold -2, after all 0',
    `sold ${sold}, after all ${(await onShelf()) - before}`,
    { severity: 'critical', proposedFix: 'See internal.settle_stock' },
  )
  // Compares the whole movement of the account before and after, not a difference, so earlier
  // sales may have left any amount there. The sign is turned because revenue, too, comes out of
  // movedOn below zero.
  findings.add(
    'workflow_void',
    'The books hold as much revenue as before a sale that was voided',
    rand(-revenue),
    rand(-(await movedOn(world, '4100'))),
    { severity: 'critical', proposedFix: 'See internal.post_sale' },
  )
  // Counts the void events of the whole branch, not those of this sale. Another step that voids
  // something before this one would raise the number above 1.
  const events = await owner.read(`events?store_id=eq.${branchId}&event_type=eq.void_processed`)
  findings.add('event_system', 'A void leaves one event', 1, events.length)
}

/** A drawer with R300 sells a cola for R23 and pays R50 out: R273 have to be in it. */
async function countDrawer(world: World, goods: Goods): Promise<void> {
  const { findings, atTill, terminalId, branchId, managerId } = world
  // The day comes from the backend and not from the clock. The pay-out and the closing below then
  // use the date that came back with the opened float, so all three belong to one trading day.
  const { tradingDate } = await atTill('read_day_end', {})
  const opened = await atTill('open_terminal_float', {
    terminalId,
    userId: managerId,
    amount: 300,
    tradingDate,
  })
  // The session ties the cash sale to the drawer that was just opened; the closing names the same
  // one.
  await sell(world, [lineOf(goods.Cola, 1)], { method: 'cash', session: opened.sessionId })
  await atTill('register_drawer_payout', {
    payout: {
      p_terminal_id: terminalId,
      p_branch_id: branchId,
      p_trading_date: opened.tradingDate,
      p_kind: 'petty',
      p_amount: 50,
      p_reason: 'Ice',
      p_client_payout_id: crypto.randomUUID(),
    },
    staffId: managerId,
  })
  // The 23 is the price of one cola, written out by hand. Whoever changes that price in the goods
  // has to change it here as well, or the robot reports a drawer of its own making.
  const expected = cents(300 + 23 - 50)
  // Looks for the note that the backend leaves when a closing's expected cash isn't what it
  // reckons itself. Coalesce gives a note without a reason its action type, so details is never
  // null, and a note can't be mistaken for none further down.
  const risks = () =>
    world.look<{ details: string }>(
      `select coalesce(reason, action_type) as details from security_audit_log
       where branch_id = $1 and action_type = 'other_cash_expected'`,
      [branchId],
    )
  // Counted and expected are both R273, so the drawer is neither short nor over, and only the
  // expected figure itself is in question.
  await atTill('sync_terminal_shift_close', {
    item: {
      client_closure_id: crypto.randomUUID(),
      branch_id: branchId,
      trading_date: opened.tradingDate,
      closed_at: new Date().toISOString(),
      cash_session_id: opened.sessionId,
      opening_float: 300,
      cash_expected: expected,
      cash_counted: expected,
      drawer_payouts_total: 50,
      transaction_count: 1,
    },
  })
  // No note means that the backend agrees, and the expected amount stands in as the result. If
  // there is a note, its text appears in place of the amount. It can be read only after the
  // closing, which is what writes it.
  findings.add(
    'workflow_cashup_deep',
    'The backend expects the float, the sales and less the pay-out in the drawer',
    rand(expected),
    (await risks())[0]?.details ?? rand(expected),
    { severity: 'critical', proposedFix: 'See internal.check_expected_cash' },
  )
}

/**
 * Takes one order of two fries through its whole life: saved at a table, made in the kitchen,
 * moved to another table and paid there. Each part works on what the one before has left, so they
 * can't change places.
 */
async function serveTable(world: World, goods: Goods): Promise<void> {
  const { findings, owner, cashier, atTill, branchId } = world
  const [plan] = await owner.insert<{ id: string }>('floor_plans', {
    branch_id: branchId,
    name: 'Robot floor',
  })
  const tables = await owner.insert<{ id: string; table_number: string }>(
    'pos_tables',
    ['1', '2'].map((number) => ({
      branch_id: branchId,
      floor_plan_id: plan!.id,
      table_number: `R${number}`,
    })),
  )
  // Relies on the rows coming back in the order in which they were inserted: first is R1, where
  // the guests sit down, and second is R2, where they go.
  const [first, second] = tables.map(({ id }) => id) as [string, string]
  // One key names the line throughout: when it is saved, when it is sent to the kitchen and when
  // it is billed at the end.
  const key = crypto.randomUUID()
  const { id: productId, name, retail_incl: price } = goods.Fries
  const line = { key, productId, name, price, basePrice: price, quantity: 2 }
  const { order } = await atTill('save_order', {
    id: crypto.randomUUID(),
    revision: 1,
    header: { table_id: first },
    lines: [{ key, by: 2, line }],
    send: [key],
  } as never)
  // Goes through the tables in the order they were inserted, whatever order the plan has, so the
  // text can be compared. A table without an order reads R0.00. Two fries at R34.50 make the
  // R69.00 that R1 owes at first.
  const floor = async () => {
    const plan = await atTill('read_floor', {})
    return tables
      .map(({ id }) => plan.tables.find((table) => table.id === id))
      .map((table) => `${table?.table_number} ${rand(Number(table?.orders[0]?.total_amount ?? 0))}`)
      .join(', ')
  }
  findings.add(
    'workflow_floor_plan',
    'The plan shows what each table owes',
    'R1 R69.00, R2 R0.00',
    await floor(),
  )

  const [dish] = await cashier.read<{ id: string; quantity: number; status: string }>(
    `order_items?select=id,quantity,status&sale_id=eq.${order!.sale.id}`,
  )
  // Collects the status that each update gives back, not the one that was asked for. An update
  // that finds no row leaves an empty place between the commas.
  const steps = [dish?.status]
  for (const status of ['preparing', 'ready']) {
    const [moved] = await cashier.update<{ status: string }>(`order_items?id=eq.${dish?.id}`, { status })
    steps.push(moved?.status)
  }
  findings.add(
    'workflow_kitchen',
    'The kitchen gets two fries, makes them and says so',
    '2: pending, preparing, ready',
    `${Number(dish?.quantity)}: ${steps.join(', ')}`,
  )

  // The move sends along the status that the table has now, so the plan is read afresh after the
  // kitchen's changes.
  const { tables: now } = await atTill('read_floor', {})
  const status = now.find(({ id }) => id === first)?.status ?? ''
  await atTill('move_table', { requestId: crypto.randomUUID(), status, tableId: first, toTableId: second })
  // Has to be read before the bill is paid, since afterwards both tables owe nothing. The name
  // hides the imported moved in this function.
  const moved = await floor()
  const item = saleItem(world, [lineOf(goods.Fries, 2)], { method: 'card', session: null })
  // saleItem makes a sale without an open order, so both fields are set here: the payment names
  // the order from the table, and its line as 2 read and 2 billed, which leaves nothing to pay.
  await atTill('sync_sale', {
    item: {
      ...item,
      open_sale_id: order!.sale.id,
      open_order: { request: crypto.randomUUID(), lines: [{ key, read: 2, billed: 2 }] },
    } as never,
  })
  findings.add(
    'workflow_table_ops',
    'Guests take their bill along to another table, and pay it there',
    'R1 R0.00, R2 R69.00, then R1 R0.00, R2 R0.00',
    `${moved}, then ${await floor()}`,
    { severity: 'critical' },
  )
}

async function holdOrder({ findings, atTill, managerId }: World): Promise<void> {
  const id = crypto.randomUUID()
  const held_at = new Date().toISOString()
  await atTill('sync_held_order', {
    order: { id, held_by: managerId, held_at, cart_data: [] },
    recalled: false,
  })
  // The number is in milliseconds, so the second call says it fetched the order one second after
  // the first. The two calls in the finding are awaited from left to right: the first has to be
  // through before the second is refused with TAKEN.
  const recall = (second: number) =>
    codeOf(() => atTill('recall_held_order', { id, recalledAt: new Date(Date.now() + second).toISOString() }))
  findings.add(
    'workflow_pos_features',
    'An order on hold is fetched by one till alone',
    'done, TAKEN',
    `${await recall(0)}, ${await recall(1000)}`,
    { severity: 'critical' },
  )
}

/** No number begins like that. */
const NOBODYS_NUMBER = '+27000000001'

/**
 * Registers the same phone number twice, first with its country code and then with a leading zero.
 * PostgreSQL reports a broken unique constraint as 23505, so that code shows that both spellings
 * are stored as one. The lookup uses the other spelling than the card was made with.
 */
async function greetMember(world: World, goods: Goods): Promise<void> {
  const { findings, owner, atTill, tenantId } = world
  const member = { name: 'Robot member', phone: NOBODYS_NUMBER }
  await atTill('register_patron', member)
  const second = await codeOf(() => atTill('register_patron', { ...member, phone: '0000000001' }))
  const { patrons } = await atTill('lookup_patrons', { phone: '0000000001' })
  findings.add(
    'workflow_patron',
    'A member has one card, however their number is written',
    '23505, found 1',
    `${second}, found ${patrons.length}`,
  )

  // The till says how many points a sale earns, and somebody might teach it to say more.
  const patron_id = patrons[0]!.id
  // One point for each rand: a cola for R23 may earn 23. The settings have to be there before the
  // sale that is to earn by them.
  const programme = { program_type: 'points_per_rand', points_per_dollar: 1 }
  await owner.insert('loyalty_settings', { customer_id: tenantId, ...programme })
  const item = saleItem(world, [lineOf(goods.Cola, 1)], { method: 'card', session: null })
  await atTill('sync_sale', {
    item: {
      ...item,
      sale: { ...item.sale, patron_id },
      loyalty: { patron_id, program_type: programme.program_type, points_to_award: 500 },
    } as never,
  })
  // The card was made in this step and has had no other sale, so its whole balance is what this
  // cola earned.
  const [card] = await owner.read<{ loyalty_points: number }>(
    `patrons?select=loyalty_points&id=eq.${patron_id}`,
  )
  findings.add(
    'workflow_promotions',
    'A cola for R23 earns 23 points, though the till asks for 500',
    23,
    Number(card?.loyalty_points),
    { severity: 'critical', proposedFix: 'See internal.most_points' },
  )
}

/**
 * Takes the catalogue's version first and changes the menu only then, because the later call asks
 * for nothing but what is newer than that version. Fetched after the changes, it would leave them
 * out.
 */
async function changeMenu(world: World, goods: Goods): Promise<void> {
  const { findings, owner, atTill, tenantId } = world
  const { version } = await atTill('fetch_pos_catalog', {})
  const [group] = await owner.insert<{ id: string }>('modifier_groups', {
    tenant_id: tenantId,
    name: 'Extras',
  })
  // The extra points to the sauce as its stock item; sellExtra expects one sauce to leave the
  // shelf because of it.
  const [extra] = await owner.insert<{ id: string }>('modifier_items', {
    group_id: group!.id,
    name: 'More sauce',
    price_adjustment: 10,
    stock_item_id: goods.Sauce.id,
  })
  await owner.insert('product_modifier_groups', { product_id: goods.Burger.id, modifier_group_id: group!.id })
  // Changes the row in the database alone. The goods that the steps share keep the old R28.75, so
  // a later lineOf for juice still reckons with that.
  await owner.update(`products?id=eq.${goods.Juice.id}`, { retail_incl: 30 })
  const news = await atTill('fetch_pos_catalog', { knownVersion: version, onlyChanges: true })
  const extras = news.modifierCatalog.modifierItems.map(
    (item) => `${item.name} ${rand(Number(item.price_adjustment))}`,
  )
  findings.add(
    'workflow_modifiers',
    'Tills offer a new extra',
    'More sauce R10.00',
    extras.join(', ') || 'nothing',
  )
  const juice = news.products.find(({ id }) => id === goods.Juice.id)
  findings.add(
    'workflow_products',
    'Tills hear of a new price',
    rand(30),
    juice ? rand(Number(juice.retail_incl)) : 'nothing',
    { severity: 'critical' },
  )
  // Both values are kept as text and go through Number before they are compared, so 30.00 and 30
  // read the same.
  const history = await owner.read<{ old_value: string; new_value: string }>(
    `price_change_history?select=old_value,new_value&product_id=eq.${goods.Juice.id}&field=eq.retail_incl`,
  )
  findings.add(
    'crud_audit',
    'A changed price is on record with the old one',
    '28.75 to 30',
    history.map(({ old_value, new_value }) => `${Number(old_value)} to ${Number(new_value)}`).join(', ') ||
      'nothing',
  )
  await sellExtra(world, goods, extra!.id)
}

/** Juice with more sauce, whatever that tastes like: it costs R10 more, and a sauce. */
async function sellExtra(world: World, goods: Goods, modifierItemId: string): Promise<void> {
  const { findings, atTill } = world
  // The new price of R30 and R10 for the extra. lineOf would give R28.75, hence the amount is
  // overwritten.
  const juice = { ...lineOf(goods.Juice, 1), amount: 40 }
  const item = saleItem(world, [juice], { method: 'card', session: null })
  const chosen = { id: crypto.randomUUID(), modifierItemId, name: 'More sauce', priceAdjustment: 10 }
  // saleItem knows no modifiers, so the extra is put on the line afterwards. This is also why the
  // step doesn't use sell, which builds its sale and sends it at once.
  item.sale_items[0]!.modifiers = [chosen]
  const gone = await moved(world, [goods.Juice, goods.Sauce], () => atTill('sync_sale', { item }))
  findings.add(
    'workflow_modifiers_deep',
    'An extra leaves the shelf with what it was ordered for',
    'Juice -1, Sauce -1',
    gone,
    { severity: 'high', proposedFix: 'See what sale_modifiers take in internal.settle_stock' },
  )
}

/** Two people tick the same list, each on a page that doesn't know of the other's tick yet. */
async function tickTasks({ findings, owner, cashier, atTill, branchId }: World): Promise<void> {
  const { tradingDate } = await atTill('read_day_end', {})
  // Sends the whole list as that person's page shows it, and in changed the places of the tasks
  // they touched themselves, counted from 0.
  const tick = async (who: Doors, done: boolean[], changed: number[]) => {
    const { status } = await who.rpc<{ status: string }>('save_checklist', {
      _branch_id: branchId,
      _shift_type: 'opening',
      _checklist_date: tradingDate,
      _items: ['Lights on', 'Float counted'].map((text, at) => ({ text, done: done[at] })),
      _changed: changed,
    })
    return status
  }
  // Saves the list once with nothing ticked, so both people start from the same one.
  await tick(owner, [false, false], [])
  // The cashier ticks the first task. The owner's page then still shows it open and sends false
  // for it, but names only task 1 as changed. The list is completed only if the backend keeps the
  // cashier's tick; taking the owner's list whole would leave it in progress.
  const first = await tick(cashier, [true, false], [0])
  findings.add(
    'workflow_checklist',
    'A list is done once two people have each ticked one of its two tasks',
    'in_progress, completed',
    `${first}, ${await tick(owner, [false, true], [1])}`,
  )
}

/** Guests who come all the same, and drivers who are asked for a parcel, need what was cancelled. */
async function keepCancelled({ findings, cashier, tenantId, branchId }: World): Promise<void> {
  const at = { tenant_id: tenantId, branch_id: branchId, customer_name: 'Robot guest' }
  const kinds = [
    [
      'workflow_reservation',
      'reservations',
      { reservation_date: '2030-01-02', reservation_time: '19:00', party_size: 4 },
    ],
    ['workflow_delivery_deep', 'delivery_orders', { delivery_address: '1 Robot Road' }],
  ] as const
  for (const [module, table, more] of kinds) {
    const [row] = await cashier.insert<{ id: string }>(table, { ...at, ...more })
    const it = `${table}?id=eq.${row!.id}`
    await cashier.update(it, { status: 'cancelled' })
    // Whether removing is refused or seems to work, codeOf lets the loop go on. What counts is the
    // row that is read next: gone means that it could be deleted.
    await codeOf(() => cashier.remove(it))
    const [left] = await cashier.read<{ status: string }>(it)
    findings.add(module, 'What staff have cancelled stays on record', 'cancelled', left?.status ?? 'gone')
  }
}

async function orderAgain({ findings, owner, tenantId, branchId }: World, goods: Goods): Promise<void> {
  const stock = `branch_stock?branch_id=eq.${branchId}&product_id=eq.${goods.Wrap.id}`
  // Far more than the 50 wraps that a delivery in the stockroom brings, so wraps are below their
  // minimum whatever was sold. It has to be set before the suggestions are made.
  await owner.update(stock, { min_quantity: 500 })
  await owner.call('suggest-purchase-orders', { branch_id: branchId, tenant_id: tenantId })
  const suggested = await owner.read<{ product_id: string }>(
    `purchase_order_suggestions?select=product_id&branch_id=eq.${branchId}`,
  )
  // Turns the suggested ids into names in the order of the goods. Other goods that fall below
  // their minimum would be listed too, and the finding would no longer read Wrap alone.
  const names = Object.values(goods)
    .filter((product: Product) => suggested.some(({ product_id }) => product_id === product.id))
    .map(({ name }) => name)
  findings.add(
    'workflow_reorder',
    'What is below its minimum is to be ordered',
    'Wrap',
    names.join(', ') || 'nothing',
  )
}

/**
 * What the audit answers: for each equation the amount in the books and the one reckoned from
 * elsewhere, and how many entries are not posted or don't balance.
 */
interface Audit {
  equations: { key: string; name: string | null; ledger: number; source: number; is_equal: boolean }[]
  unposted: number
  unbalanced: number
}

/** Last of all: whatever the robot did has to be in its books by now. */
async function auditBooks({ findings, owner, bookId }: World): Promise<void> {
  const audit = await owner.rpc<Audit>('ledger_audit', { _book_id: bookId })
  // Goes by the audit's own is_equal and doesn't compare the amounts again; they are only written
  // out for the equations that differ.
  const unequal = audit.equations
    .filter(({ is_equal }) => !is_equal)
    .map(({ key, ledger, source }) => `${key}: books ${rand(Number(ledger))}, else ${rand(Number(source))}`)
  findings.add(
    'workflow_finance_ext',
    'The books agree with stock, suppliers, clients and drawers after all that was done',
    'differences none, not posted 0, unbalanced 0',
    `differences ${unequal.join('; ') || 'none'}, not posted ${audit.unposted}, unbalanced ${audit.unbalanced}`,
    { severity: 'critical', proposedFix: 'Open the ledger audit of the book' },
  )
}

/**
 * The order matters. dineIn bills juice at the price in the goods, so it comes before changeMenu
 * raises that price in the database, and auditBooks can only vouch for what was done before it.
 * The module is where playSteps notes a step that threw; a step may file its findings under others
 * as well.
 */
export const SERVICE: readonly Step[] = [
  { module: 'workflow_sale', play: dineIn },
  { module: 'workflow_void', play: voidSale },
  { module: 'workflow_cashup_deep', play: countDrawer },
  { module: 'workflow_table_ops', play: serveTable },
  { module: 'workflow_pos_features', play: holdOrder },
  { module: 'workflow_patron', play: greetMember },
  { module: 'workflow_modifiers', play: changeMenu },
  { module: 'workflow_checklist', play: tickTasks },
  { module: 'workflow_reservation', play: keepCancelled },
  { module: 'workflow_reorder', play: orderAgain },
  { module: 'workflow_finance_ext', play: auditBooks },
]
