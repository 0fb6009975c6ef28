/*
 * Lets three simulated tills sell while prices change in the database, and compares both sides
 * once the line is back. openPage gives a till its network, which can be cut or made unreliable,
 * and openTill adds the catalogue, the cart and the payment. Each till notes in rungUp what it
 * showed at the moment of ringing up. The steps change prices through the office, by SQL or
 * through the kitchen, at the same time as the tills sell. Then the tills are mended, their prices
 * must reach those of asked, and their queues are drained before the stored sales are held against
 * rungUp.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { WebSocket } from 'ws'
import type { Row } from '@/core/writes'
import { resolveRetailPrice } from '@/shared/prices'
import { signInTerminal } from '@/testing/device'
import {
  type Backend,
  newTenant,
  startServerBackend,
  startTestBackend,
  type Tenant,
  trustDevice,
} from '../backend/testing'
import { type Fate, newDevice, type Tab, tabId } from './device'
import { openKitchen } from './kitchen'
import { lossyLine, type Office, openOffice } from './office'
import { type Random, randomFrom } from './random'
import { hushApplication, isLong, MOST_MS, seedsToPlay } from './settings'

/*
 * Prices change on the stock card, by import, by schedule and behind everybody's back, and recipes and choices with them,
 * while the tills of three branches sell and lose their line. In the end each till asks what the price module says, each sale
 * has the prices that its till showed when the goods were rung up, and took what the recipes said when it was booked.
 */

vi.mock('@/ui/layers/toast', () => import('@/testing/toasts'))
// Vitest lifts these mocks above the imports, so the till's modules get them as well. Payments
// then go through without a printer.
vi.mock('@/printing/receipts/printReceipt', () => ({ printReceipt: async () => {} }))
vi.mock('@/printing/kitchen/routeKitchenTicket', () => ({
  routeKitchenTicket: async () => ({ printed: 0, skipped: 0, errors: [] }),
}))

const SEEDS = seedsToPlay(1)
const STEPS = isLong ? 40 : 20
/**
 * They are P1 to P8 and cost 10 to 80 at first. The number is also written into the SQL that
 * creates them.
 */
const PRODUCTS = 8
const LOST: readonly Fate[] = ['cut', 'unheard', 'late']
/** The line comes back without a sign. Its channel tries every ten seconds, and what it hears may be asked for in vain. */
const KNOWN_WITHIN_MS = 20_000

let backend: Backend
/** Of each open page. */
const sockets = new Map<number, Set<WebSocket>>()
/**
 * Tabs whose new sockets must fail. All tabs live in one process and share the global WebSocket,
 * so they are told apart by id.
 */
const cutOff = new Set<number>()

beforeAll(async () => {
  backend = await (process.env.DATABASE_URL ? startServerBackend() : startTestBackend())
  hushApplication()
})
afterAll(() => backend.close())

/**
 * Goes straight to the database, past the office and the tills.
 */
const rows = async <Row>(text: string, ...params: unknown[]) =>
  (await backend.context.db.query<Row>(text, params)).rows

/**
 * The imports run when this is called, by which time openPage has replaced the global WebSocket.
 */
const loadTill = async () => ({
  ...(await import('@tanstack/react-query')),
  ...(await import('@/core/routes/queryClient')),
  ...(await import('@/pos/completion/submitPayment')),
  ...(await import('@/pos/grid/catalogueLine')),
  ...(await import('@/pos/lines/chosenLine')),
  ...(await import('@/pos/lines/combos')),
  ...(await import('@/pos/till/testTill')),
  ...(await import('@/terminal/catalogue/freshCatalogue')),
  ...(await import('@/terminal/catalogue/offlineExtras')),
  ...(await import('@/device/storedExtras')),
})

/** A page whose sockets break and come back with its line. */
async function openPage<More>(load: () => Promise<More>, random: Random) {
  const device = newDevice(backend)
  // Each new page replaces the global again, but the class extends the imported WebSocket, so the
  // replacements don't stack up. It asks for the current tab whenever a socket is made and
  // therefore serves all pages.
  vi.stubGlobal(
    'WebSocket',
    class extends WebSocket {
      constructor(address: string, protocols?: string[]) {
        // A cut tab is sent to where no backend answers, so its channel keeps failing to reconnect
        // until the tab is mended.
        super(cutOff.has(tabId()) ? 'ws://127.0.0.1:1' : address, protocols)
        const own = sockets.get(tabId()) ?? new Set()
        sockets.set(tabId(), own.add(this))
      }
    },
  )
  return {
    device,
    open: () => device.openTab(load),
    // The tab is marked before its sockets are ended, or a quick reconnect could still get
    // through. Requests and sockets are cut separately, so disturb or weaken after a cut changes
    // only the fate of requests and the channel stays down.
    cut({ id }: Tab) {
      cutOff.add(id)
      device.line = () => 'cut'
      for (const socket of sockets.get(id) ?? []) socket.terminate()
      sockets.delete(id)
    },
    /** What it asks for gets lost, and its channel stays. */
    disturb() {
      device.line = () => random.pick(LOST)
    },
    /** Some of it gets through. */
    weaken() {
      device.line = () => (random.chance(0.5) ? 'answered' : random.pick(LOST))
    },
    // Opens no socket itself. The channel has to come back by its own next attempt.
    mend({ id }: Tab) {
      cutOff.delete(id)
      device.line = () => 'answered'
    },
  }
}

async function openTill(place: Tenant, random: Random) {
  const page = await openPage(loadTill, random)
  signInTerminal(await trustDevice(backend, place))
  const tab = await page.open()
  const { queryClient } = tab
  const till = tab.tillOf(place)
  const { id, fullName } = place.people.cashier
  till.change('staff', { activeWaiter: { id, full_name: fullName } })
  const stored = tab.storedCatalogue(place.branchId)
  const close = await tab.run(async () => {
    // An observer keeps its query active, so the query is fetched again when something invalidates
    // it, as on a till with the grid open. The callbacks are empty because the drill reads the
    // cache itself.
    const reads = tab.catalogueReads(queryClient, place.branchId, place.id)
    const stops = [
      new tab.QueriesObserver(queryClient, reads).subscribe(() => {}),
      // The tiles of the combos.
      new tab.QueriesObserver(queryClient, [
        { queryKey: ['pos-combos', place.id], queryFn: () => Date.now() },
      ]).subscribe(() => {}),
      tab.fetchNews(queryClient, place.branchId),
    ]
    // Everything is fetched once while the line is good. Without it shown would have no data to
    // return, and its assertion relies on that data.
    await Promise.all(reads.map((read) => queryClient.fetchQuery({ ...read, staleTime: 0 })))
    await tab.keepCombos(place.branchId, place.id)
    return () =>
      tab.run(async () => {
        for (const stop of stops) stop()
      })
  })
  // Reads what the cache holds at this very moment, without waiting for a fetch that is under way.
  const shown = () => queryClient.getQueryData<Awaited<ReturnType<typeof stored.queryFn>>>(stored.queryKey)!
  const rungUp: string[] = []
  // Combos come from what the device has stored, so they can be read without a line too.
  const combos = () => tab.run(() => tab.readExtras<Row<'combos'>>('combos', place.id))
  const groupsOf = (comboId: string) => tab.run(() => tab.readKeptGroups(comboId))
  return {
    ...place,
    rungUp,
    cut: () => page.cut(tab),
    disturb: page.disturb,
    weaken: page.weaken,
    mend: () => page.mend(tab),
    prices: () => Object.fromEntries(shown().map(({ price, product }) => [product.sku, price])),
    // Runs without a pause from reading the price to noting it, so no change can slip in between.
    // The modifiers cost nothing, so the price of the row stays the one to expect: P3 at 30 is
    // noted as "P3 30".
    ringUp() {
      const row = random.pick(shown())
      const choices = (row.product.modifier_groups ?? []).flatMap(({ items }) => items)
      const modifiers = choices
        .filter(() => random.chance(0.5))
        .map(({ id, name }) => ({ modifierItemId: id, name, priceAdjustment: 0, quantity: 2 }))
      till.cart.addToCart({ ...tab.lineOf(row), ...(modifiers.length > 0 && { modifiers }) })
      rungUp.push(`${row.product.sku} ${row.price}`)
    },
    comboPrices: async () => Object.fromEntries((await combos()).map(({ name, price }) => [name, price])),
    async ringUpCombo() {
      const [combo] = await combos()
      const groups = combo ? await groupsOf(combo.id) : []
      // Without a stored combo or its groups nothing is rung up and nothing noted.
      if (!combo || groups.length === 0) return
      const picks = Object.fromEntries(groups.map(({ id, items }) => [id, [random.pick(items).product_id]]))
      const line = tab.comboLine({ ...combo, price: combo.price! }, tab.picksOf(groups, picks))
      till.cart.addToCart(line)
      // Noted under the name of the combo, since its line in the sale has no product and is found
      // by its name later.
      rungUp.push(`${combo.name} ${line.price}`)
    },
    pay: () =>
      tab.run(async () => {
        // An empty cart is passed over, so this may be called at any time.
        if (till.cart.readCart().lines.length > 0) await tab.acceptPayment(till, { paymentMethod: 'cash' })
      }),
    async close() {
      // A round may leave sales in the queue, so it is drained until it reports none, twenty times
      // at most. Whatever remained after that would be missing when the sales are compared.
      for (let round = 0; round < 20; round++) {
        await tab.run(() => tab.drain.drainAll())
        if ((await tab.run(() => tab.queue.getOfflineSyncSummary())).total === 0) break
      }
      await page.device.settle()
      await close()
      tab.kill()
      // Ends the sockets that the killed tab leaves behind and keeps any new one of this tab from
      // reaching the backend.
      page.cut(tab)
    },
  }
}

/** Ends the branches' own prices with it if the user agrees. */
const saveCard = ({ run, tab }: Office, id: string, price: number, agrees: boolean) =>
  run(async () => {
    const product = (await tab.readProduct(id))!
    // The price read just before goes along as the one the user saw, next to the price he wants.
    const change = { id, isNew: false, values: {} as never, seen: { retail_incl: product.retail_incl! } }
    const ending = agrees ? await tab.readOwnPrices(product) : []
    await tab.saveStockCard({ ...change, changes: { retail_incl: price } }, ending)
  })

/**
 * Gives one tenant per branch. They have the same id and people and differ in branch and terminal,
 * and the order by name makes the first place the same for each seed.
 */
async function openCompany(): Promise<Tenant[]> {
  const tenant = await newTenant(backend)
  await rows(
    `insert into branches (customer_id, name, code) select $1, name, name from unnest(array['Airport', 'Mall']) name`,
    tenant.id,
  )
  // Has to follow the branches, since every product gets an own price in each of them, equal to
  // its retail price at first. P3 and P6 are 'zero' for VAT and the others 'standard'.
  await rows(
    `with made as (
       insert into products (customer_id, name, sku, retail_incl, vat_type)
       select $1, 'P' || n, 'P' || n, 10 * n, case n % 3 when 0 then 'zero' else 'standard' end
       from generate_series(1, ${PRODUCTS}) n returning id, retail_incl)
     insert into branch_products (branch_id, product_id, price)
     select b.id, made.id, retail_incl from made, branches b where customer_id = $1`,
    tenant.id,
  )
  // The first price divided by 10 is the number of the product, so step 1 offers the even ones, P2
  // to P8, and step 2 the odd ones. This only works while the prices are still those just
  // inserted.
  await rows(
    `with combo as (insert into combos (tenant_id, name, price) values ($1, 'Lunch', 80) returning id),
       step as (
         insert into combo_groups (combo_id, name, display_order)
         select id, 'Step ' || n, n from combo, generate_series(1, 2) n returning id, display_order)
     insert into combo_group_items (group_id, product_id, price_adjustment)
     select step.id, p.id, 2.5 from step join products p on p.customer_id = $1 and mod(p.retail_incl::integer / 10, 2) = step.display_order - 1`,
    tenant.id,
  )
  const places = await rows<{ branchId: string; terminalId: string }>(
    `select b.id as "branchId", t.id as "terminalId" from branches b join terminals t on t.branch_id = b.id
     where customer_id = $1 order by b.name`,
    tenant.id,
  )
  return places.map((place) => ({ ...tenant, ...place }))
}

/** By the price module, from what stands in the tables. */
async function asked(branchId: string) {
  const listed = await rows<{
    sku: string
    own: number
    retail_incl: number
    base_price: number
    vat_type: string
  }>(
    `select sku, l.price as own, retail_incl, base_price, vat_type
     from branch_products l join products p on p.id = product_id where l.branch_id = $1`,
    branchId,
  )
  // Keyed by SKU like the prices of a till, so the two can be compared directly. The branch's own
  // price is handed over apart from the product.
  return Object.fromEntries(
    listed.map(({ own, ...product }) => [product.sku, resolveRetailPrice(product, own)]),
  )
}

it.each(SEEDS)(
  'tills ask the price that there is, and keep what was rung up (seed %i)',
  async (seed) => {
    const random = randomFrom(seed)
    const places = await openCompany()
    const [{ id: tenantId }] = places as [Tenant]
    const products = await rows<{ id: string; sku: string }>(
      'select id, sku from products where customer_id = $1 order by sku',
      tenantId,
    )
    const tills: Awaited<ReturnType<typeof openTill>>[] = []
    // One after the other, because opening a page replaces the global WebSocket that all of them
    // use.
    for (const place of places) tills.push(await openTill(place, random))
    const kitchen = await openKitchen(backend, tenantId, products, random)
    const office = await openOffice(backend, places[0]!, places[0]!.people.customer_admin)

    const story: string[] = []
    // At least 5, in whole cents: a draw of 1234 gives 17.34.
    const newPrice = () => 5 + random.upTo(20_000) / 100
    const steps: Record<string, () => Promise<unknown>> = {
      ...kitchen.steps,
      // The change is due at once, but this only puts it in the queue; the product itself is not
      // touched here.
      schedule: () =>
        rows(
          `insert into price_change_queue (tenant_id, product_id, scope, new_price, effective_at)
           values ($1, $2, 'base', $3, now())`,
          tenantId,
          random.pick(products).id,
          newPrice(),
        ),
      card: () => saveCard(office, random.pick(products).id, newPrice(), random.chance(0.5)),
      async import() {
        const lines = products
          .filter(() => random.chance(0.5))
          .map(({ sku }) => `${sku},${sku},${sku},${newPrice()},`)
        // Answers may get lost during the import, and still each line must be counted exactly
        // once. The office gets its good line back before the next step.
        office.device.line = lossyLine(random)
        const { status, overwritten_rows } = await office.importProducts(lines)
        office.device.line = () => 'answered'
        expect({ status, overwritten_rows }).toEqual({ status: 'committed', overwritten_rows: lines.length })
      },
      'price without VAT': () =>
        rows('update products set base_price = $2 where id = $1', random.pick(products).id, newPrice()),
      combo: () => rows('update combos set price = $2 where tenant_id = $1', tenantId, newPrice()),
      'choice of a combo': () =>
        rows(
          `update combo_group_items set price_adjustment = $2
           where product_id = $1`,
          random.pick(products).id,
          random.upTo(1000) / 100,
        ),
      'own price': () =>
        rows(
          'update branch_products set price = $3 where product_id = $1 and branch_id = $2',
          random.pick(products).id,
          random.pick(places).branchId,
          newPrice(),
        ),
    }
    for (let step = 0; step < STEPS; step++) {
      const till = random.pick(tills)
      // As 'mend' stands twice, two draws in five bring the line back. The same till is the one
      // that may ring up a combo and pay in this step.
      const trouble = random.pick(['cut', 'disturb', 'weaken', 'mend', 'mend'] as const)
      till[trouble]()
      const name = random.pick(Object.keys(steps))
      story.push(`${trouble} at ${tills.indexOf(till)}, ${name}`)
      // Not awaited yet, so the goods below are rung up while the change is under way.
      const change = random.chance(0.6) ? steps[name]!() : null
      for (const each of tills) if (random.chance(0.7)) each.ringUp()
      if (random.chance(0.5)) await till.ringUpCombo()
      // Waits for the change and the payment together. A failure of either ends the drill, and no
      // change runs into the next step.
      await Promise.all([change, random.chance(0.4) && till.pay()])
      await new Promise((resolve) => setTimeout(resolve, random.upTo(isLong ? 300 : 50)))
    }

    // What is asked for after the last change gets lost, and nobody tells of it a second time.
    tills[0]!.disturb()
    tills[1]!.cut()
    tills[2]!.weaken()
    await steps.card!()
    await steps.combo!()
    // Leaves the tills time to ask and to lose the answer before their line is mended.
    await new Promise((resolve) => setTimeout(resolve, 1500))
    for (const till of tills) till.mend()
    const since = performance.now()
    for (const till of tills) {
      // Asked once for each till, as the steps are over by now, while the till is looked at again
      // and again until it agrees or the time is up.
      const prices = await asked(till.branchId)
      await vi.waitFor(
        () =>
          expect(till.prices(), `till ${tills.indexOf(till)}; ${story.slice(-10).join('\n')}`).toEqual(
            prices,
          ),
        KNOWN_WITHIN_MS,
      )
    }
    const [combo] = await rows<{ price: number }>('select price from combos where tenant_id = $1', tenantId)
    for (const till of tills) {
      // They change between two customers.
      await till.pay()
      await vi.waitFor(
        async () =>
          expect(
            await till.comboPrices(),
            `till ${tills.indexOf(till)}; ${story.slice(-10).join('\n')}`,
          ).toEqual({
            Lunch: combo!.price,
          }),
        KNOWN_WITHIN_MS,
      )
    }
    process.stdout.write(`Prices ${seed}: known after ${Math.round(performance.now() - since)} ms\n`)

    for (const till of tills) {
      // The till has to pay and drain its queue before the query, since sales made without a line
      // reach the database only then.
      await till.pay()
      await till.close()
      // Leaves out rows that have both a combo and a product, so a combo counts once, by the row
      // that carries its name.
      const sold = await rows<{ sku: string; price: number; quantity: number }>(
        `select coalesce(sku, i.product_name) as sku, unit_price as price, quantity
         from sale_items i join sales s on s.id = sale_id left join products p on p.id = product_id
         where s.branch_id = $1 and (combo_id is null or product_id is null)`,
        till.branchId,
      )
      // A row with quantity 3 becomes three entries, because rungUp has one for each time
      // something was rung up. Both lists are sorted, as the database promises no order.
      const units = sold.flatMap(({ sku, price, quantity }) =>
        Array<string>(quantity).fill(`${sku} ${price}`),
      )
      expect(units.sort()).toEqual(till.rungUp.sort())
    }
    await kitchen.dayAfter()
    expect(await kitchen.wrongSales(), story.join('\n')).toEqual([])
    office.tab.kill()
  },
  MOST_MS,
)
