/*
 * Plays payments at a till, kills its tab at a drawn step, and lets a second tab on the same
 * device pick up what is left. The second one recovers the cart, resumes the payment, prints owed
 * slips, pays if lines remain, and uploads. The drill then gathers what the queue, the backend,
 * the wallet and the kitchen hold, and the test compares that with one of two outcomes: paid once,
 * or unpaid and held. The kitchen's slips are shared between the mock and the drill, which empties
 * them at the start of each round.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import type { QueuedSale } from '@/device/queue/queueRecords'
import { type Backend, startTestBackend, takeWallets, trustDevice } from '../backend/testing'
import { isDead, newDevice } from './device'
import { type Random, randomFrom } from './random'
import { hushApplication, seedsToPlay } from './settings'
import { openShop, type Shop } from './shop'

/*
 * The power fails somewhere between the first touch of Pay and the end of the upload. Afterwards the sale is there
 * once: on the backend, or on the screen to be paid, but never both, and no wallet has paid twice. Of two guests who
 * share it, whoever has paid isn't asked again. The kitchen hears of each sale, and where it may have heard before, the
 * slip says so.
 */

vi.mock('@/ui/layers/toast', () => import('@/testing/toasts'))
vi.mock('@/printing/receipts/printReceipt', () => ({ printReceipt: async () => {} }))
vi.mock('@/printing/slips/walletSlip', () => ({ printWalletApprovalSlip: async () => {} }))
/**
 * Hoisted, because vitest moves the mocks above the imports and their factories would otherwise
 * meet a variable that isn't there yet. isDead is an import itself, so it is put in only below.
 */
const kitchen = vi.hoisted(() => ({
  slips: [] as { isMarked: boolean }[],
  isOff: () => false as boolean | undefined,
}))
kitchen.isOff = isDead
vi.mock('@/printing/kitchen/routeKitchenTicket', () => ({
  routeKitchenTicket: async (_: unknown, { mayBeCopy = false }: { mayBeCopy?: boolean }) => {
    // Code of a dead tab may still run on to this point; its slip must not count as printed.
    if (!kitchen.isOff()) kitchen.slips.push({ isMarked: mayBeCopy })
    return { printed: 1, skipped: 0, errors: [] }
  },
}))

const SEEDS = seedsToPlay(3)

/** More than a sale takes, so that some come through untouched. */
const STEPS = 14
const STEPS_OF_TWO_BILLS = 18

let backend: Backend
beforeAll(async () => {
  backend = await startTestBackend()
  // Only now: the embedded database would take itself to be in a browser.
  vi.stubGlobal('location', { origin: 'http://till', hostname: 'till' })
  hushApplication()
})
afterAll(() => backend.close())

const query = async (text: string, ...params: unknown[]) =>
  (await backend.context.db.query<Record<string, number>>(text, params)).rows[0]!

const loadTill = async () => ({
  ...(await import('@/pos/completion/requestPayment')),
  ...(await import('@/pos/completion/settleSale')),
  ...(await import('@/pos/completion/submitPayment')),
  ...(await import('@/pos/completion/paymentUnderWay')),
  ...(await import('@/sale/splitSale')),
  ...(await import('@/pos/completion/owedSlips')),
  ...(await import('@/pos/till/selling/autosave')),
  ...(await import('@/pos/till/testTill')),
})

async function openTill(shop: Shop, device: ReturnType<typeof newDevice>) {
  const tab = await device.openTab(loadTill)
  const { tenant } = shop
  const session = { terminal_id: tenant.terminalId, branch_id: tenant.branchId, customer_id: tenant.id }
  const till = tab.testTill({ session })
  const { id, fullName } = tenant.people.cashier
  till.change('staff', { activeWaiter: { id, full_name: fullName } })
  // Each change of the cart is saved, which is what the tab after the power cut recovers from.
  till.cart.subscribe(() => tab.autosaveCart(till))
  return { tab, till }
}

async function openWallet({ tenant, patron }: Shop): Promise<string> {
  await takeWallets(backend, tenant)
  // The wallet refers to the id of the new app profile, not to that of the patron. The top-up of
  // 1000 below is what the spent amount is later reckoned from.
  const { id } = await query(
    `with profile as (insert into patron_app_profiles (customer_id, patron_id) values ($1, $2) returning id),
       wallet as (insert into patron_wallets (customer_id, patron_id) select $1, id from profile returning id)
     select id from wallet`,
    tenant.id,
    patron.id,
  )
  await query(
    `insert into patron_wallet_transactions (wallet_id, amount, transaction_type) values ($1, 1000, 'topup')
     returning amount`,
    id,
  )
  return id as unknown as string
}

const PRICE = 36

async function drill(random: Random) {
  const shop = await openShop(backend)
  const device = newDevice(backend)
  const { tenant } = shop
  kitchen.slips.length = 0
  await query('update branches set uses_kds = true where id = $1 returning 1', tenant.branchId)
  const identity = await trustDevice(backend, tenant)
  localStorage.setItem('terminal_session', JSON.stringify({ ...sessionOf(tenant), kind: 'pos' }))
  localStorage.setItem('terminal_device_trust', JSON.stringify({ v: 2, ...identity, issuedAt: '2027-01-01' }))
  const walletId = await openWallet(shop)
  const wallet = { id: walletId, status: 'active', balance: 1000, memberName: null, memberPhone: null }
  const isWallet = random.chance(0.5)
  const isShared = random.chance(0.5)
  const walletAt = random.upTo(2)
  let taken = 0

  const { tab, till } = await openTill(shop, device)
  const choose = (at: typeof till) =>
    at.change('sale', isWallet ? { selectedPatron: shop.patron, patronWallet: wallet } : {})
  const fatal = random.upTo(isShared ? STEPS_OF_TWO_BILLS : STEPS)
  let steps = 0
  let isDown = () => {}
  const down = new Promise<void>((resolve) => {
    isDown = resolve
  })
  device.onStep = () => {
    // Steps count from 0, so a fatal of 0 kills the tab at the first one. A payment that takes no
    // more steps than fatal ends undisturbed.
    if (steps++ !== fatal) return
    tab.kill()
    isDown()
  }
  if (random.chance(0.4)) device.line = () => random.pick(['answered', 'unheard', 'late', 'cut'])
  // Goes on until acceptPayment returns something. The split is read anew each time, since its
  // paid bills grow: with walletAt at 1 the first bill finds none paid and goes by cash, the
  // second finds one and goes by wallet.
  const pay = async (on: typeof till, { acceptPayment }: typeof tab) => {
    for (;;) {
      const { split } = on.read().sale
      const isByWallet = isWallet && (!split || split.paid.length === walletAt)
      const accepted = await acceptPayment(on, { paymentMethod: isByWallet ? 'wallet' : 'cash' })
      taken++
      if (accepted) return accepted
    }
  }
  let unflushed: string | null = null
  const paying = tab.run(async () => {
    till.cart.addToCart({ productId: shop.products[3]!.id, name: 'Coffee', price: PRICE })
    choose(till)
    if (isShared) till.change('sale', { split: tab.splitInto([PRICE / 2, PRICE / 2]) })
    tab.openPayment(till)
    // The cart as saved before any bill is paid, to be put back after the cut.
    unflushed = localStorage.getItem('tillora_autosave_cart')
    const accepted = await pay(till, tab)
    await tab.settleSale(till, accepted)
  })
  // Work in a killed tab may never settle, so down ends the wait as well.
  await Promise.race([paying.catch(() => {}), down])
  tab.kill()
  // Fixed here, because paying at the second till raises taken further.
  const takenBefore = taken
  await new Promise((resolve) => setTimeout(resolve, 50))
  device.onStep = () => {}
  device.line = () => 'answered'
  await device.settle()
  // Browsers write local storage down some seconds late: the cart that was cleared may be back.
  if (random.chance(0.5) && unflushed) localStorage.setItem('tillora_autosave_cart', unflushed)

  const next = await openTill(shop, device)
  await next.tab.run(async () => {
    await next.tab.recoverAutosavedCart(next.till)
    await next.tab.resumePayment(next.till)
    // An installed terminal uploads before its till is open.
    if (random.chance(0.5)) await next.tab.drain.drainAll()
    await next.tab.printOwedSlips(next.till)
    if (next.till.cart.readCart().lines.length > 0) {
      choose(next.till)
      // Bills taken before the cut must still count as paid. Without a split the left side is 0,
      // so an unshared sale that was taken must not come back to be paid.
      expect(next.till.read().sale.split?.paid.length ?? 0).toBeGreaterThanOrEqual(takenBefore)
      const accepted = await pay(next.till, next.tab)
      await next.tab.settleSale(next.till, accepted)
    }
    await next.tab.drain.drainAll()
    // Owed slips have been printed by now, so asking once more must add nothing.
    const told = kitchen.slips.length
    await next.tab.printOwedSlips(next.till)
    expect(kitchen.slips).toHaveLength(told)
  })
  const left = await next.tab.run(() => next.tab.store.offlineStorage.getAll<QueuedSale>('pending_sales'))
  const held = await query(
    'select count(*)::int as orders from held_orders where branch_id = $1',
    tenant.branchId,
  )
  const { sales, total } = await query(
    `select count(*)::int as sales, coalesce(sum(total_amount), 0)::float8 as total from sales
     where branch_id = $1 and order_status = 'completed'`,
    tenant.branchId,
  )
  // The top-up is part of the sum and payments are negative: after a payment of 18 the sum is 982,
  // and 1000 - 982 gives 18 spent.
  const spent = await query(
    'select 1000 - sum(amount)::float8 as amount from patron_wallet_transactions where wallet_id = $1',
    walletId,
  )
  // 36 for the whole sale, 18 for one of two bills, nothing without the wallet.
  const due = !isWallet ? 0 : isShared ? PRICE / 2 : PRICE
  // The first slip may go unmarked; unmarked counts the further ones that don't say they may be
  // copies.
  return {
    ...{ fatal, due, isTaken: takenBefore > 0, left: left.length, held: held.orders!, sales, total },
    spent: spent.amount!,
    isKitchenTold: kitchen.slips.length > 0,
    unmarked: kitchen.slips.slice(1).filter(({ isMarked }) => !isMarked).length,
  }
}

const sessionOf = ({ terminalId, branchId, id }: Shop['tenant']) => ({
  terminal_id: terminalId,
  branch_id: branchId,
  customer_id: id,
})

it.each(SEEDS)('a power cut during a payment loses no sale and makes none twice (seed %i)', async (seed) => {
  const random = randomFrom(seed)
  for (let round = 0; round < 6; round++) {
    const { fatal, due, isTaken, ...end } = await drill(random)
    // The cut can fall after the sale was made but before it was counted as taken, so one
    // completed sale on the backend means paid as well. Two sales fail either way, against an
    // expected 1 or 0.
    const isPaid = isTaken || end.sales === 1
    expect(end, `R${due} by wallet, power cut at step ${fatal}`).toEqual({
      left: 0,
      // A customer who has not paid finds the order among the held ones.
      held: isPaid ? 0 : 1,
      sales: isPaid ? 1 : 0,
      total: isPaid ? PRICE : 0,
      spent: isPaid ? due : 0,
      isKitchenTold: isPaid,
      unmarked: 0,
    })
  }
})
