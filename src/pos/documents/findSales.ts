import { type ActionFields, type ActionReply, askAtTill } from '@/device/terminalProxy'
import { roundCents } from '@/shared/money'
import { endOfTradingDayIso, sastDateString, startOfTradingDayIso } from '@/shared/tradingDay'

export type FoundSale = ActionReply<'find_sales'>['sales'][number]

type Credited = Pick<FoundSale, 'total_amount' | 'credited'>

/** What a sale came to without the goods that came back in it. A backend of the release before this doesn't tell them. */
export const soldIn = ({ total_amount, credited = 0 }: Credited): number =>
  roundCents(total_amount + credited)

/** It paid out refunds and sold nothing, so it stands in lists as their credit note. */
export const isCreditNote = (sale: Credited): boolean => sale.credited > 0 && soldIn(sale) === 0

/** What the sales have to be besides. */
export type SaleFilter = Pick<ActionFields<'find_sales'>, 'withVoided' | 'limit' | 'from'>

export interface Wanted {
  /** What stands on the receipt, a part of it, an amount or a customer's name. */
  text: string
  /** "YYYY-MM-DD", or empty. */
  day: string
  /** "13:05", or empty. */
  time: string
}

/** Nobody knows to the minute when he paid. */
const ABOUT_MS = 15 * 60 * 1000
/** All that a busy till sells in that time. */
const MOST_ABOUT = 200

const RECEIPT_CODE = /^RECEIPT:(.+):-?[\d.]+$/i
const AMOUNT = /^R?\s*(\d{1,7}(?:[.,]\d{1,2})?)$/i

/** The number on a receipt, whether it was typed or scanned from the receipt's own code. */
export const numberIn = (text: string) => RECEIPT_CODE.exec(text.trim())?.[1] ?? text.trim()

export function amountIn(text: string): number | null {
  const [, amount] = AMOUNT.exec(text.trim()) ?? []
  return amount ? Number(amount.replace(',', '.')) : null
}

export function during({ day, time }: Pick<Wanted, 'day' | 'time'>) {
  if (!day && !time) return {}
  const date = day || sastDateString()
  if (!time) return { from: startOfTradingDayIso(date), to: endOfTradingDayIso(date) }
  const at = Date.parse(`${date}T${time}:00+02:00`)
  const around = (by: number) => new Date(at + by).toISOString()
  return { from: around(-ABOUT_MS), to: around(ABOUT_MS), limit: MOST_ABOUT }
}

/** The branch's sales, the newest first. A row of digits may be the end of a number or an amount: both are looked for. */
export async function findSales(
  branchId: string,
  wanted: Wanted,
  filter: SaleFilter = {},
): Promise<FoundSale[]> {
  const number = numberIn(wanted.text)
  const amount = amountIn(wanted.text)
  const find = async (what: ActionFields<'find_sales'>) => {
    const fields = { ...filter, ...during(wanted), ...what }
    return (await askAtTill('find_sales', branchId, fields)).sales
  }
  if (amount === null) return find(number ? { text: number } : {})
  const found = await Promise.all([/^\d+$/.test(number) ? find({ text: number }) : [], find({ amount })])
  return bestFirst(found.flat(), number, amount)
}

/** Who has typed a number to its end wants that sale, and not the fifty whose number holds these digits too. */
function bestFirst(sales: FoundSale[], number: string, amount: number): FoundSale[] {
  const rankOf = ({ order_number, invoice_number, total_amount }: FoundSale) => {
    if (order_number?.endsWith(number) || invoice_number?.endsWith(number)) return 0
    return total_amount === amount ? 1 : 2
  }
  return [...new Map(sales.map((sale) => [sale.id, sale])).values()].sort(
    (a, b) => rankOf(a) - rankOf(b) || Date.parse(b.created_at) - Date.parse(a.created_at),
  )
}
