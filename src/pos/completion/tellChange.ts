import { CHARGE_MESSAGE } from '@/sale/cart/cart'
import type { SaleSnapshot } from '@/sale/saleSnapshot'
import { amountDue } from '@/sale/tender'
import { money } from '@/shared/officeText'
import { notify } from '@/ui/layers/toast'

/** Notes and coins are counted out by it, from a drawer that has only now sprung open. */
const CHANGE_SHOWN_MS = 15_000
/** Read at arm's length, with the hands in the drawer. */
const LARGE = 'whitespace-nowrap font-bold! text-2xl leading-7!'

/** For what is counted out after a sale. */
export const changeWords = ({ totals }: Pick<SaleSnapshot, 'totals'>) =>
  amountDue(totals) < 0 ? 'Give back' : 'Change'

let latestSale: string | null = null

/** What the customer gets back, as soon as the sale is taken. The change of the one before him is counted by then. */
export function tellChange(clientSaleId: string, change: number, words = 'Change'): void {
  notify.dismiss(CHARGE_MESSAGE)
  if (latestSale) notify.dismiss(latestSale)
  latestSale = clientSaleId
  if (change <= 0) return
  notify.success(`${words} ${money(change)}`, {
    id: clientSaleId,
    duration: CHANGE_SHOWN_MS,
    classNames: { toast: 'keeps-middle', title: LARGE },
  })
}

/** Takes the place of the message before it. The change stays where it was: it may still be being counted. */
export function tellSaleDone(clientSaleId: string, text: string, change: number, words = 'Change'): void {
  const isCounted = latestSale !== null && latestSale !== clientSaleId
  if (change <= 0 || isCounted) return void notify.success(text, { id: clientSaleId })
  notify.success(text, {
    id: clientSaleId,
    description: `${words} ${money(change)}`,
    classNames: {
      toast: 'keeps-middle',
      content: 'flex flex-wrap items-center justify-between gap-x-3',
      description: `order-first mt-0! text-foreground! ${LARGE}`,
    },
  })
}
