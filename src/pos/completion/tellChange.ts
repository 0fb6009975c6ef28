import { formatMoney } from '@/shared/money'
import { notify } from '@/ui/toast'

/** Notes and coins are counted out by it, from a drawer that has only now sprung open. */
const CHANGE_SHOWN_MS = 15_000
/** Read at arm's length, with the hands in the drawer. */
const LARGE = 'whitespace-nowrap font-bold! text-2xl leading-7!'

/** The message may take the place of one about a payment that failed, and would keep what it doesn't name itself. */
const AFRESH = { description: undefined, duration: undefined, closeButton: undefined }

let latestSale: string | null = null

/** What the customer gets back, as soon as the sale is taken. The change of the one before him is counted by then. */
export function tellChange(clientSaleId: string, change: number): void {
  if (latestSale) notify.dismiss(latestSale)
  latestSale = clientSaleId
  if (change <= 0) return void notify.dismiss(clientSaleId)
  notify.success(`Change ${formatMoney(change)}`, {
    ...AFRESH,
    id: clientSaleId,
    duration: CHANGE_SHOWN_MS,
    classNames: { toast: 'keeps-middle', title: LARGE },
  })
}

/** Takes the place of the message before it. The change stays where it was: it may still be being counted. */
export function tellSaleDone(clientSaleId: string, text: string, change: number): void {
  const isCounted = latestSale !== null && latestSale !== clientSaleId
  if (change <= 0 || isCounted) return void notify.success(text, { ...AFRESH, id: clientSaleId })
  notify.success(text, {
    ...AFRESH,
    id: clientSaleId,
    duration: CHANGE_SHOWN_MS,
    description: `Change ${formatMoney(change)}`,
    classNames: {
      toast: 'keeps-middle',
      content: 'flex flex-wrap items-center justify-between gap-x-3',
      description: `order-first mt-0! text-foreground! ${LARGE}`,
    },
  })
}
