import { backendNow } from '@/device/backendClock'
import { getDrawerPayoutsForCashUpWindow } from '@/device/drawerPayouts'
import type { CachedSale } from '@/device/history/cachedSales'
import { getPaymentLegsForSales } from '@/device/history/readSales'
import { groupBySale, isSplit } from '@/device/history/storeSales'
import type { QueuedSale } from '@/device/queue/queueRecords'
import { roundCents } from '@/shared/money'
import { type TenderBucket, tenderOfMethod } from '@/shared/tenders'
import type { TradingDate } from '@/shared/tradingDay'
import { getQueuedOfflineSalesForCashUpWindow, readCashUpWindow } from './cashUpWindow'

const SLIP_TENDERS = ['voucher', 'account', 'wallet'] as const
type SlipTender = (typeof SLIP_TENDERS)[number]

/** Null for a split sale, whose payments count one by one. */
export function normaliseTenderMethod(method: string | null | undefined): TenderBucket | null {
  if (isSplit(method)) return null
  return tenderOfMethod(method)?.countsAs ?? 'other'
}

export interface CashUpWindow {
  windowStartIso: string
  windowEndIso?: string
  tradingDate?: TradingDate | null
  openingFloat?: number | null
  /** For the count of one drawer. Without it the figures are the branch's. */
  terminalId?: string | null
  /** Counts what one waiter has sold. Pay-outs and discarded sales are everybody's. */
  waiterId?: string | null
}

/** What should have come in, in rand. */
export interface CashUpTenderTotals extends Record<TenderBucket, number> {
  /** Of all sales, with VAT. */
  total: number
  vat: number
  discount: number
  /** How many sales were paid with each, one that was split with several. */
  counts: Record<TenderBucket, number>
  /** What was paid with slips. One that a customer got for goods that came back lies in his pocket, not in the drawer. */
  slips: Record<SlipTender, number>
  /** Tips taken on cards: the card machine's total holds them, `card` doesn't. */
  cardTips: number
  txCount: number
  syncedCount: number
  /** Sales that the backend doesn't hold yet. */
  queuedCount: number
  source: 'cache' | 'cache+queue'
  drawerPayoutsTotal: number
  /** Paid for sales that were discarded on a till: no takings, but in the drawer. */
  discardedCash: number
  openingFloat: number
  expectedCashInDrawer: number
  windowStartIso: string
  windowEndIso: string
}

interface Payment {
  payment_method?: string | null
  amount: number
  tip_amount?: number | null
}

interface CountedSale {
  method: string | null | undefined
  total: number
  vat: number
  discount: number
  tip: number
  payments: readonly Payment[]
}

/** What a drawer, or all drawers of the branch, should hold, from what this device knows, online or not. */
export async function computeExpectedTendersForCashUpWindow(
  branchId: string,
  window: CashUpWindow,
): Promise<CashUpTenderTotals> {
  const { windowStartIso, windowEndIso = backendNow().toISOString(), tradingDate, terminalId } = window
  const place = [branchId, windowStartIso, windowEndIso] as const
  const isWanted = ({ waiter_id }: { waiter_id?: string | null }) =>
    !window.waiterId || waiter_id === window.waiterId
  const { sold, discarded } = await readCashUpWindow(...place, tradingDate, terminalId)
  const cached = sold.filter(isWanted)
  const waitingHere = await getQueuedOfflineSalesForCashUpWindow(...place, tradingDate, terminalId)
  const queued = waitingHere.filter(({ discarded, sale }) => !discarded && isWanted(sale))
  const payouts = await getDrawerPayoutsForCashUpWindow(...place, terminalId)

  const counted = new Set(cached.map(({ client_sale_id }) => client_sale_id))
  const onlyQueued = queued.filter(({ client_sale_id }) => !counted.has(client_sale_id))
  const totals = sumTenders([...(await withPayments(cached, queued)), ...onlyQueued.map(countedQueuedSale)])

  for (const { client_sale_id } of discarded) counted.add(client_sale_id)
  const onlyDiscarded = waitingHere.filter((sale) => sale.discarded && !counted.has(sale.client_sale_id))
  const { cash: discardedCash } = sumTenders([
    ...(await withPayments(discarded, waitingHere)),
    ...onlyDiscarded.map(countedQueuedSale),
  ])

  const waiting = cached.filter(({ payment_status }) => payment_status === 'queued')
  const queuedCount = waiting.length + onlyQueued.length
  const txCount = cached.length + onlyQueued.length
  const openingFloat = Number(window.openingFloat ?? 0)
  const drawerPayoutsTotal = roundCents(payouts.reduce((sum, { amount }) => sum + amount, 0))
  return {
    ...totals,
    txCount,
    syncedCount: txCount - queuedCount,
    queuedCount,
    source: queuedCount > 0 ? 'cache+queue' : 'cache',
    drawerPayoutsTotal,
    discardedCash,
    openingFloat,
    expectedCashInDrawer: roundCents(openingFloat + totals.cash + discardedCash - drawerPayoutsTotal),
    windowStartIso,
    windowEndIso,
  }
}

const headerFigures = (
  sale: Partial<
    Pick<CachedSale, 'payment_method' | 'total_amount' | 'tax_amount' | 'discount_amount' | 'tip_amount'>
  >,
) => ({
  method: sale.payment_method,
  total: Number(sale.total_amount ?? 0),
  vat: Number(sale.tax_amount ?? 0),
  discount: Number(sale.discount_amount ?? 0),
  tip: Number(sale.tip_amount ?? 0),
})

const countedQueuedSale = ({ sale, pos_payments }: QueuedSale): CountedSale => ({
  ...headerFigures(sale),
  payments: pos_payments ?? [],
})

async function withPayments(
  sales: readonly CachedSale[],
  queued: readonly QueuedSale[],
): Promise<CountedSale[]> {
  const split = sales.filter(({ payment_method }) => isSplit(payment_method))
  const legs = groupBySale(await getPaymentLegsForSales(split.map(({ id }) => id)))
  const inQueue = new Map(queued.map((record) => [record.client_sale_id, record.pos_payments]))
  return sales.map((sale) => ({
    ...headerFigures(sale),
    payments: legs.get(sale.id) ?? inQueue.get(sale.client_sale_id ?? sale.id) ?? [],
  }))
}

type Sums = Pick<CashUpTenderTotals, TenderBucket | 'total' | 'vat' | 'discount' | 'cardTips'>

const noTenders = () => ({ cash: 0, card: 0, eft: 0, voucher: 0, account: 0, wallet: 0, other: 0 })

function sumTenders(sales: readonly CountedSale[]): Sums & Pick<CashUpTenderTotals, 'slips' | 'counts'> {
  const slips = { voucher: 0, account: 0, wallet: 0 }
  const counts: Record<TenderBucket, number> = noTenders()
  let paidWith = new Set<TenderBucket>()
  const add = (bucket: TenderBucket, amount: number) => {
    paidWith.add(bucket)
    sums[bucket] += amount
    const slip = SLIP_TENDERS.find((tender) => tender === bucket)
    if (slip) slips[slip] = roundCents(slips[slip] + Math.max(0, amount))
  }
  const sums: Sums = {
    ...noTenders(),
    ...{ total: 0, vat: 0, discount: 0, cardTips: 0 },
  }
  for (const { method, total, vat, discount, tip, payments } of sales) {
    sums.total += total
    sums.vat += vat
    sums.discount += discount
    paidWith = new Set()
    const bucket = normaliseTenderMethod(method)
    if (bucket) {
      add(bucket, total)
      if (bucket === 'card') sums.cardTips += tip
    } else if (payments.length > 0) {
      for (const part of payments) {
        const partBucket = normaliseTenderMethod(part.payment_method) ?? 'other'
        add(partBucket, part.amount)
        if (partBucket === 'card') sums.cardTips += part.tip_amount ?? 0
      }
    } else {
      // Nobody knows how it was paid. Cash and card is what tills split into.
      const cash = roundCents(total / 2)
      add('cash', cash)
      add('card', total - cash)
    }
    for (const tender of paidWith) counts[tender]++
  }
  for (const name of Object.keys(sums) as (keyof Sums)[]) sums[name] = roundCents(sums[name])
  return { ...sums, slips, counts }
}
