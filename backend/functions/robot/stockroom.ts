/*
 * Moves goods in the ways a stockroom knows, by delivery, recipe, production, issue, adjustment,
 * transfer and stocktake, and checks what each does to the shelf. Most checks go through moved,
 * which reads the quantities, lets something happen, reads them again and writes the differences
 * as a text to compare. The steps share one branch, and its quantities carry over from step to
 * step, which is why differences are judged and not totals. STOCKROOM gives the order, with the
 * delivery first. The other robot steps borrow moved for sales that take extras.
 */
import { codeOf, type World } from './company'
import type { Goods, Product } from './goods'
import { rand } from './money'
import type { Step } from './steps'
import { lineOf, sell } from './till'

/** What is on the branch's shelf. */
async function quantityOf({ owner, branchId }: World, { id }: Product, at = branchId): Promise<number> {
  // A product without a stock row counts as 0. The new depot in send may have none for wraps until
  // the transfer is received. There, too, at names a branch other than the world's.
  const [stock] = await owner.read<{ quantity: number }>(
    `branch_stock?select=quantity&branch_id=eq.${at}&product_id=eq.${id}`,
  )
  return Number(stock?.quantity ?? 0)
}

/** By how much the shelves differ after something was done. */
export async function moved(world: World, products: Product[], act: () => Promise<unknown>): Promise<string> {
  // The first reading has to be finished before act begins, and act before the second. With 50
  // juices before and 47 after, the text is Juice -3. Names follow the order of products, so an
  // expected text has to list them in the same order.
  const before = await Promise.all(products.map((product) => quantityOf(world, product)))
  await act()
  const after = await Promise.all(products.map((product) => quantityOf(world, product)))
  return products.map(({ name }, at) => `${name} ${after[at]! - before[at]!}`).join(', ')
}

/**
 * Shared by the findings about the shelf. One that matters more spreads it and sets its own
 * severity after it.
 */
const IN_STOCK = {
  severity: 'high',
  proposedFix: 'See internal.settle_stock for this kind of document',
} as const

/**
 * Plays two dealings with one supplier that don't touch each other: an order for bun, patty and
 * sauce that is sent but not delivered, and a delivery of four other goods. So the 25 of each stay
 * outstanding, whatever comes in.
 */
async function buy(world: World, goods: Goods): Promise<void> {
  const { findings, owner, tenantId, branchId, bookId, run } = world
  const [supplier] = await owner.insert<{ id: string }>('fin_suppliers', {
    tenant_id: tenantId,
    name: 'Fresh Foods',
    contact_person: 'Robot',
    payment_terms: '30 days',
  })
  const ordered = [goods.Bun, goods.Patty, goods.Sauce]
  const [order] = await owner.insert<{ id: string }>('purchase_orders', {
    tenant_id: tenantId,
    branch_id: branchId,
    supplier_id: supplier!.id,
    po_number: `PO-${run}`,
  })
  await owner.insert(
    'purchase_order_items',
    ordered.map(({ id, name }) => ({
      purchase_order_id: order!.id,
      product_id: id,
      description: name,
      quantity: 25,
      unit_cost: 10,
    })),
  )
  // The order goes out only once its lines are in, as it is the sent order that counts as on its
  // way.
  await owner.update(`purchase_orders?id=eq.${order!.id}`, { status: 'sent' })
  const onOrder = await owner.rpc<{ description: string; outstanding: number }[]>('outstanding_on_order', {})
  // Sorted because the rows may come in any order; the expected text is alphabetical too.
  const awaited = onOrder
    .map(({ description, outstanding }) => `${description} ${Number(outstanding)}`)
    .sort()
  findings.add(
    'workflow_po',
    'Goods of an order that was sent are on their way',
    'Bun 25, Patty 25, Sauce 25',
    awaited.join(', '),
  )

  const delivered = [goods.Fries, goods.Cola, goods.Wrap, goods.Juice]
  const lines = delivered.map(({ id, name }) => ({
    id: crypto.randomUUID(),
    productId: id,
    name,
    quantity: 50,
    unitCost: 10,
  }))
  // One id for the delivery in all that follows: saving it, receiving it twice and billing it. The
  // second receipt is a repeat only because this id stays the same.
  const voucher = crypto.randomUUID()
  const receive = () =>
    atDesk(world, 'receive_goods', { grvId: voucher, captured: lines.map(({ id }) => ({ lineId: id })) })
  const came = await moved(world, delivered, async () => {
    await atDesk(world, 'save_goods_in', {
      id: voucher,
      number: `GRV-${run}`,
      reference: `INV-${run}`,
      supplierId: supplier!.id,
      lines,
    })
    await receive()
  })
  const expected = 'Fries 50, Cola 50, Wrap 50, Juice 50'
  findings.add('workflow_grv', 'A delivery comes onto the shelf', expected, came, IN_STOCK)
  // Receives the very same voucher again, so no quantity may change. The call isn't wrapped in
  // codeOf: if the backend answered the repeat with an error, the step would end here and the
  // invoice would not be tried.
  findings.add(
    'workflow_grv',
    'The same delivery comes in once',
    'Fries 0, Cola 0, Wrap 0, Juice 0',
    await moved(world, delivered, receive),
    { ...IN_STOCK, severity: 'critical' },
  )
  // Four goods, 50 of each at R10, make R2000; 15 % VAT adds R300, which gives the R2300 in total.
  // The caller passes a new id each time, while supplier and invoice number stay the same.
  const invoice = (id: string) => ({
    _invoice: {
      id,
      book_id: bookId,
      supplier_id: supplier!.id,
      invoice_number: `INV-${run}`,
      total_cost: 2300,
      vat_amount: 300,
    },
    _deliveries: [voucher],
  })
  await owner.rpc('record_purchase_invoice', invoice(crypto.randomUUID()))
  const [captured] = await owner.read<{ total_cost: number }>(
    `purchase_invoices?select=total_cost&supplier_id=eq.${supplier!.id}`,
  )
  // The same invoice number under a new id. It names no delivery, so a refusal can't come from the
  // voucher having been billed already. 23514 is PostgreSQL's code for a failed check.
  const again = await codeOf(() =>
    owner.rpc('record_purchase_invoice', { ...invoice(crypto.randomUUID()), _deliveries: [] }),
  )
  findings.add(
    'workflow_supplier',
    'The supplier is owed for what they have delivered, and once for each invoice',
    'R2300.00, the second 23514',
    `${rand(Number(captured?.total_cost))}, the second ${again}`,
    { severity: 'critical' },
  )
}

/**
 * Sends the action as the owner with the branch added, not through the till.
 */
const atDesk = ({ owner, branchId }: World, action: string, fields: object) =>
  owner.call('sync-terminal-data', { action, branchId, ...fields })

/**
 * Uses the same three parts in two ways. A burger that is sold takes them off the shelf at the
 * sale, and twenty that are made in advance take them when the batch is completed.
 */
async function cook(world: World, goods: Goods): Promise<void> {
  const { findings, owner, tenantId, branchId } = world
  const parts = [goods.Bun, goods.Patty, goods.Sauce]
  await owner.insert(
    'recipe_items',
    parts.map(({ id }) => ({ product_id: goods.Burger.id, component_id: id, quantity: 1, unit: 'each' })),
  )
  // The burger itself is measured along with its parts: it has to stay at 0, or the sale would
  // take both the dish and what it is made of.
  const eaten = await moved(world, [goods.Burger, ...parts], () =>
    sell(world, [lineOf(goods.Burger, 1)], { method: 'card', session: null }),
  )
  findings.add(
    'workflow_recipe',
    'A burger that is made to order takes what it is made of off the shelf',
    'Burger 0, Bun -1, Patty -1, Sauce -1',
    eaten,
    IN_STOCK,
  )

  const made = await moved(world, [goods.Burger, ...parts], async () => {
    const [batch] = await owner.insert<{ id: string }>('production_batches', {
      tenant_id: tenantId,
      branch_id: branchId,
      product_id: goods.Burger.id,
      quantity_produced: 20,
      unit: 'each',
    })
    await owner.insert(
      'production_batch_ingredients',
      parts.map(({ id }) => ({
        batch_id: batch!.id,
        product_id: id,
        expected_qty: 20,
        actual_qty: 20,
        unit: 'each',
      })),
    )
    // Completed only after the ingredients are in, since the batch takes what its rows list: 20 of
    // each part, one for every burger. The whole batch is made inside moved, so goods taken too
    // early or twice would show as well.
    await owner.update(`production_batches?id=eq.${batch!.id}`, { status: 'completed' })
  })
  const expected = 'Burger 20, Bun -20, Patty -20, Sauce -20'
  findings.add('workflow_production', 'Twenty burgers use up what they are made of', expected, made, IN_STOCK)
}

async function take(world: World, goods: Goods): Promise<void> {
  const { findings, owner, tenantId, branchId, run } = world
  const issued = await moved(world, [goods.Juice], async () => {
    const [issue] = await owner.insert<{ id: string }>('stock_issues', {
      tenant_id: tenantId,
      branch_id: branchId,
      issue_number: `SI-${run}`,
      issue_type: 'staff_meal',
    })
    await owner.insert('stock_issue_items', {
      stock_issue_id: issue!.id,
      product_id: goods.Juice.id,
      quantity: 3,
    })
    // The issue is filled first and set to issued last, so its line of three juices is there when
    // the status changes.
    await owner.update(`stock_issues?id=eq.${issue!.id}`, { status: 'issued' })
  })
  findings.add(
    'workflow_stock_issue',
    'What staff take for themselves leaves the shelf',
    'Juice -3',
    issued,
    IN_STOCK,
  )

  // The change is signed: below zero takes goods off the shelf, above zero adds them. The type
  // gives only the reason.
  const adjust = (product: Product, quantity_change: number, adjustment_type: string) =>
    owner.insert('stock_adjustments', {
      branch_id: branchId,
      product_id: product.id,
      quantity_change,
      adjustment_type,
    })
  const wasted = await moved(world, [goods.Fries, goods.Sauce], async () => {
    await adjust(goods.Fries, -5, 'spoilage')
    await adjust(goods.Sauce, -2, 'damage')
  })
  findings.add(
    'workflow_wastage',
    'Spoilt and broken goods leave the shelf',
    'Fries -5, Sauce -2',
    wasted,
    IN_STOCK,
  )
  // Two corrections of the same product have to add up, -3 and 5 making 2. If the second replaced
  // the first, the text would read Cola 5.
  const corrected = await moved(world, [goods.Cola], async () => {
    await adjust(goods.Cola, -3, 'correction')
    await adjust(goods.Cola, 5, 'correction')
  })
  findings.add(
    'workflow_stock_adj',
    'Three too many and five found make two more',
    'Cola 2',
    corrected,
    IN_STOCK,
  )
}

async function send(world: World, goods: Goods): Promise<void> {
  const { findings, owner, tenantId, branchId, run } = world
  const { branch } = await owner.call<{ branch: { id: string } }>('create-branch', {
    customerId: tenantId,
    name: 'Robot depot',
    code: 'DEPOT',
  })
  // Reads the depot's shelf and not the branch's. It is a function because the shelf is read
  // twice, before and after the wraps are received.
  const there = () => quantityOf(world, goods.Wrap, branch.id)
  const [transfer] = await owner.insert<{ id: string }>('transfer_headers', {
    tenant_id: tenantId,
    from_branch_id: branchId,
    to_branch_id: branch.id,
    transfer_number: `TR-${run}`,
  })
  const [line] = await owner.insert<{ id: string }>('transfer_lines', {
    transfer_id: transfer!.id,
    product_id: goods.Wrap.id,
    quantity_sent: 10,
  })
  const left = await moved(world, [goods.Wrap], () =>
    owner.update(`transfer_headers?id=eq.${transfer!.id}`, { status: 'in_transit' }),
  )
  // Has to come before receive_transfer. At this moment the ten wraps have left the one branch and
  // must not be at the other yet, so 0 is expected.
  const onTheWay = await there()
  await owner.rpc('receive_transfer', {
    _transfer_id: transfer!.id,
    _received: [{ id: line!.id, quantity: 10 }],
  })
  findings.add(
    'workflow_transfers',
    'Ten wraps leave one branch and come to the other, and are nowhere twice',
    'Wrap -10, then 0 and 10',
    `${left}, then ${onTheWay} and ${await there()}`,
    IN_STOCK,
  )
}

async function countShelf(world: World, goods: Goods): Promise<void> {
  const { findings, owner, tenantId, branchId } = world
  const [stocktake] = await owner.insert<{ id: string }>('stocktakes', {
    tenant_id: tenantId,
    branch_id: branchId,
    scope_type: 'full',
  })
  const counted = 42
  // Only the patties get a count. The items aren't inserted here, so the step depends on their
  // being there as soon as the stocktake is.
  await owner.update(`stocktake_items?stocktake_id=eq.${stocktake!.id}&product_id=eq.${goods.Patty.id}`, {
    counted_qty: counted,
  })
  const others = [goods.Bun, goods.Wrap]
  // With exclude, what has no count is left alone. Bun and wrap stand for that and have to show 0;
  // if a missing count were taken as nothing on the shelf, they would drop by all they had.
  const changed = await moved(world, others, () =>
    owner.rpc('post_stocktake', { p_stocktake_id: stocktake!.id, p_uncounted_decision: 'exclude' }),
  )
  // Patty is read as a quantity and not as a difference, because a count sets the shelf to 42
  // whatever it held before.
  findings.add(
    'workflow_stocktakes',
    'The shelf holds what was counted, and what nobody has counted stays',
    `Patty ${counted}, Bun 0, Wrap 0`,
    `Patty ${await quantityOf(world, goods.Patty)}, ${changed}`,
    IN_STOCK,
  )
}

/**
 * buy comes first because take and send draw on the fries, cola, wraps and juice that it brings
 * in. countShelf sets the patties to a fixed number, so after cook it can't disturb what that step
 * measures.
 */
export const STOCKROOM: readonly Step[] = [
  { module: 'workflow_grv', play: buy },
  { module: 'workflow_production', play: cook },
  { module: 'workflow_stock_issue', play: take },
  { module: 'workflow_transfers', play: send },
  { module: 'workflow_stocktakes', play: countShelf },
]
