import { formatMoney } from '@/shared/money'
import { notify } from '@/ui/toast'

/** Notes and coins are counted out by it, from a drawer that has only now sprung open. */
const CHANGE_SHOWN_MS = 15_000
/** Read at arm's length, with the hands in the drawer. */
const LARGE = 'whitespace-nowrap font-bold! text-2xl leading-8!'

/** What the customer gets back, as soon as the sale is taken. */
export function tellChange(clientSaleId: string, change: number): void {
  if (change <= 0) return
  notify.success(`Change ${formatMoney(change)}`, {
    id: clientSaleId,
    duration: CHANGE_SHOWN_MS,
    classNames: { title: LARGE },
  })
}

/** Takes the place of the message before it. The change stays where it was: it may still be being counted. */
export function tellSaleDone(clientSaleId: string, text: string, change: number): void {
  if (change <= 0) return void notify.success(text, { id: clientSaleId })
  notify.success(text, {
    id: clientSaleId,
    description: `Change ${formatMoney(change)}`,
    classNames: {
      content: 'flex flex-wrap items-center justify-between gap-x-3',
      description: `order-first mt-0! text-foreground! ${LARGE}`,
    },
  })
}
