import { Receipt } from 'lucide-react'
import { type ComponentType, useEffect, useRef, useState } from 'react'
import { day, money } from '@/shared/officeText'
import { sastDateString, sastTimeString } from '@/shared/tradingDay'
import { buttonVariants } from '@/ui/Button'
import { DateField } from '@/ui/fields/DateField'
import { Input } from '@/ui/fields/Input'
import { State } from '@/ui/figures/State'
import { EmptyState } from '@/ui/page/EmptyState'
import { Skeleton } from '@/ui/page/Skeleton'
import { useSettled } from '@/ui/useSettled'
import { shortNumber } from '../completion/saleReceipt'
import { SearchBox } from '../grid/SearchRow'
import { NumericKeypad, PAD_BESIDE } from '../payment/NumericKeypad'
import { type FoundSale, isCreditNote, type Wanted } from './findSales'
import { PaymentMethod } from './PaymentMethod'
import { Unread } from './Unread'
import { type SaleSearch, useFoundSales } from './useFoundSales'

export interface SaleListActions {
  onChoose: (sale: FoundSale) => void
  /** What choosing one does. */
  action: string
  /** The sale to which that is being done. */
  busyId?: string | null
}

interface SaleFinderProps extends SaleSearch, SaleListActions {
  /** In the search, while it is empty. */
  placeholder: string
  /** When nothing is like what was asked for. */
  noneText: string
  /** Why they can't be looked for without a line, where they can't. */
  offlineText?: string
  /** Leaves out what nobody can choose here. */
  isOffered?: (sale: FoundSale) => boolean
  /** Draws what was found, where a plain list isn't enough. */
  list?: ComponentType<SaleListActions & { sales: readonly FoundSale[] }>
}

const LATEST: Wanted = { text: '', day: '', time: '' }

/**
 * Finds a stored sale by its receipt's code or number, by amount, customer or time. It fills the dialog that it stands
 * in, which must let scans through.
 */
export function SaleFinder({
  branchId,
  filter,
  sources,
  placeholder,
  noneText,
  offlineText,
  isOffered = () => true,
  list: List = SaleList,
  ...actions
}: SaleFinderProps) {
  const [wanted, setWanted] = useState(LATEST)
  const finder = useTypingFindsField()
  const found = useFoundSales({ branchId, filter, sources }, useSettled(wanted))
  const { error, refetch, find } = found
  const sales = found.sales?.filter(isOffered)

  /** A scanner ends with Enter: its receipt leads straight to the sale. */
  async function submit(text: string) {
    if (!text.trim()) return
    const same = (await find({ ...wanted, text }).catch(() => [])).filter(isOffered)
    if (same.length === 1) actions.onChoose(same[0]!)
  }

  return (
    <div
      ref={finder}
      className="grid min-h-0 flex-1 grid-cols-1 gap-x-6 gap-y-3 sm:grid-cols-[18rem_1fr] lg:grid-cols-[20rem_1fr] sm:grid-rows-[minmax(0,1fr)]"
    >
      <div className="flex flex-col gap-2">
        <SearchBox
          aria-label="Search by order number or amount"
          placeholder={placeholder}
          className="flex-none"
          // The pad stands below it.
          inputMode="none"
          autoFocus
          tellsEachKey
          keyboardTitle="Search Sales"
          value={wanted.text}
          onChange={(text) => setWanted((search) => ({ ...search, text }))}
          onSubmit={submit}
        />
        <div className="flex gap-2">
          <DateField
            aria-label="Day of the sale"
            placeholder="Any day"
            className="min-w-0 flex-1"
            max={sastDateString()}
            value={wanted.day}
            onValueChange={(chosen) => setWanted({ ...wanted, day: chosen })}
          />
          <span className="relative">
            <Input
              type="time"
              aria-label="About what time"
              className="peer w-28"
              value={wanted.time}
              onValueChange={(time) => setWanted({ ...wanted, time })}
            />
            {!wanted.time && (
              // Browsers show dashes there, or the present time as if it were chosen.
              <span
                aria-hidden
                className="pointer-events-none absolute inset-px flex items-center rounded-md bg-card px-3 text-control text-muted-foreground peer-focus:hidden"
              >
                Any time
              </span>
            )}
          </span>
        </div>
        <NumericKeypad
          className={`min-h-0 flex-1 max-sm:hidden ${PAD_BESIDE}`}
          hasOwnKeys={false}
          value={wanted.text}
          onChange={(text) => setWanted({ ...wanted, text })}
        />
      </div>
      <div className="min-h-0 overflow-y-auto overscroll-contain">
        {error && !sales && <Unread what="The sales" why={offlineText} error={error} onRetry={refetch} />}
        {!sales && !error && [0, 1, 2, 3, 4].map((at) => <Skeleton key={at} className="mb-2 h-15" />)}
        {sales?.length === 0 && <EmptyState icon={Receipt} title={noneText} />}
        {sales && sales.length > 0 && <List sales={sales} {...actions} />}
      </div>
    </div>
  )
}

export const SaleList = ({ sales, ...actions }: SaleListActions & { sales: readonly FoundSale[] }) => (
  <ul aria-label="Sales">
    {sales.map((sale) => (
      <SaleRow key={sale.id} sale={sale} {...actions} />
    ))}
  </ul>
)

/** The number by which its receipt, or its credit note, is known. */
export const numberOf = (sale: FoundSale) =>
  (isCreditNote(sale) && sale.credit_note) || sale.order_number || sale.invoice_number || shortNumber(sale.id)

function SaleRow({ sale, onChoose, action, busyId }: SaleListActions & { sale: FoundSale }) {
  const { payment_method } = sale
  return (
    <li className="border-hairline border-b last:border-b-0">
      <button
        type="button"
        className="pressable focus-ring flex min-h-16 w-full items-center gap-3 rounded-md px-2 py-2 text-left hover:bg-muted"
        disabled={busyId === sale.id}
        onClick={() => onChoose(sale)}
      >
        <span className="min-w-0 flex-1">
          <span className="block truncate font-semibold">{numberOf(sale)}</span>
          <span className={BELOW}>
            {`${day(sale.created_at)} · ${sastTimeString(sale.created_at)}`}
            {payment_method && <PaymentMethod method={payment_method} />}
            <AboutSale sale={sale} />
          </span>
        </span>
        <span className="font-semibold text-lg tabular-nums">{money(sale.total_amount)}</span>
        <span className={buttonVariants({ variant: 'outline', className: 'min-w-24' })}>
          {busyId === sale.id ? '…' : action}
        </span>
      </button>
    </li>
  )
}

/** What stands under a sale's number. */
export const BELOW = 'flex flex-wrap gap-x-2 text-muted-foreground text-sm tabular-nums'

/** By what else somebody knows it again, and what has become of it. */
export const AboutSale = ({ sale }: { sale: FoundSale }) => (
  <>
    {sale.credited > 0 && <CreditNote sale={sale} />}
    {sale.table_number && <span>Table {sale.table_number}</span>}
    {sale.customer_name && <span className="min-w-0 truncate">{sale.customer_name}</span>}
    {sale.payment_status === 'voided' && <State>Voided</State>}
    {sale.payment_status === 'queued' && <State needs="soon">Not sent yet</State>}
    {sale.is_refund_waiting ? (
      <State needs="soon">Refund not paid out</State>
    ) : (
      sale.refunded > 0 && <State>{money(sale.refunded)} refunded</State>
    )}
  </>
)

/** Named as it stands among the branch's documents, and by the number that is on its slip. */
const CreditNote = ({ sale }: { sale: FoundSale }) => (
  <span>
    {isCreditNote(sale)
      ? `Credit note ${sale.order_number ?? ''}`
      : `With credit note ${sale.credit_note ?? ''}`}
  </span>
)

/** Nobody aims at a field with a receipt in his hand: keys go to the search, wherever the focus is. */
function useTypingFindsField() {
  const finder = useRef<HTMLDivElement>(null)
  useEffect(() => {
    function onKey({ key, target, ctrlKey, altKey, metaKey }: KeyboardEvent) {
      if (key.length !== 1 || key === ' ' || ctrlKey || altKey || metaKey) return
      const isTyping = target instanceof Element && target.closest('input, textarea')
      if (!isTyping) finder.current?.querySelector<HTMLInputElement>('input[type=search]')?.focus()
    }
    window.addEventListener('keydown', onKey, true)
    return () => window.removeEventListener('keydown', onKey, true)
  }, [])
  return finder
}
