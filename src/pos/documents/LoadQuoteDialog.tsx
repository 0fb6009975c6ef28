/*
 * Lists the open quotes of the branch and loads a chosen one onto the till. The quotes are fetched
 * once as a whole by openQuotes; the search text and the client switch then narrow them here,
 * without asking again. A tap on a row runs loadQuote, and the dialog closes when that reports
 * success.
 */
import { useQuery } from '@tanstack/react-query'
import { FileText } from 'lucide-react'
import { useState } from 'react'
import type { SelectedPatron } from '@/sale/saleSnapshot'
import { dateTime, day, money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { Badge } from '@/ui/figures/Badge'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { EmptyState } from '@/ui/page/EmptyState'
import { Skeleton } from '@/ui/page/Skeleton'
import { SearchBox } from '../grid/SearchRow'
import { TAKES_NO_SCANS } from '../grid/useScannerKeys'
import { useTill, useTillDialog, useTillState } from '../till/useTill'
import { loadQuote, type OpenQuote, openQuotes } from './quotes'
import { Unread } from './Unread'

/** Quotes from the back office whose customers have come for their goods. */
export function LoadQuoteDialog() {
  // Takes neither input nor answer from the till: whoever opened the dialog learns of a loaded
  // quote through the till itself, and closing is all that is left to do here.
  const { open, onOpenChange } = useTillDialog('recallQuote')
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent {...TAKES_NO_SCANS} className="h-176 max-w-3xl">
        <DialogHeader>
          <DialogTitle>Recall Quote</DialogTitle>
          <DialogDescription>Load an open quote onto this terminal to conclude the sale.</DialogDescription>
        </DialogHeader>
        <Quotes onDone={() => onOpenChange(false)} />
      </DialogContent>
    </Dialog>
  )
}

function Quotes({ onDone }: { onDone: () => void }) {
  const till = useTill()
  const branchId = useTillState(({ place }) => place.session?.branch_id) ?? ''
  // The patron chosen on the present sale, if there is one. The switch between all clients and
  // this one is drawn only when the patron has a fin_customer_id.
  const client = useTillState(({ sale }) => sale.selectedPatron)
  // After a failed refetch the query still holds the quotes it had, so the error is drawn only
  // when there are none to show. Neither quotes nor error means the first answer is still awaited,
  // and skeletons stand in.
  const { data: quotes, error, refetch } = useQuery(openQuotes(branchId))
  const [text, setText] = useState('')
  // Counts only together with a selected client. If the client is taken off the sale while this is
  // true, the filter below lets all quotes through again.
  const [isClientOnly, setClientOnly] = useState(false)
  // The id of the quote on its way, or null when none is. It marks that one row as loading and
  // holds back the others.
  const [loadingId, setLoadingId] = useState<string | null>(null)
  // Stays undefined until quotes have arrived, which keeps "not loaded yet" apart from an empty
  // array, the case that shows "No open quotes found."
  const shown = quotes?.filter(
    (quote) => contains(quote, text) && (!client || !isClientOnly || isFor(quote, client)),
  )

  /** One at a time: a second tap must not bring a second quote. */
  async function load(quote: OpenQuote) {
    // A row disables just its own button while it loads, so this check is what stops a tap on a
    // different row.
    if (loadingId) return
    setLoadingId(quote.id)
    // The finally clears the id after a failure too; otherwise the check above would refuse each
    // later tap. When the quote wasn't loaded, the list stays open.
    const isLoaded = await loadQuote(till, quote).finally(() => setLoadingId(null))
    if (isLoaded) onDone()
  }

  return (
    <>
      <div className="flex gap-2 px-4 pb-3 sm:px-6">
        <SearchBox
          aria-label="Search quotes"
          placeholder="Search by quote # or client name"
          keyboardTitle="Search Quotes"
          value={text}
          onChange={setText}
        />
        {client?.fin_customer_id && (
          <Button
            variant="outline"
            aria-pressed={isClientOnly}
            title={client.name ?? undefined}
            className="max-w-64"
            onClick={() => setClientOnly(!isClientOnly)}
          >
            <span className="truncate">
              {isClientOnly ? `Only ${client.name || 'linked client'}` : 'All clients'}
            </span>
          </Button>
        )}
      </div>
      <DialogBody>
        {error && !quotes && (
          <Unread what="Quotes" title="Could not load quotes" error={error} onRetry={refetch} />
        )}
        {!quotes && !error && [0, 1, 2].map((at) => <Skeleton key={at} className="mb-2 h-18" />)}
        {shown?.length === 0 && <EmptyState icon={FileText} title="No open quotes found." />}
        <ul aria-label="Quotes">
          {shown?.map((quote) => (
            <QuoteRow
              key={quote.id}
              quote={quote}
              isLoading={loadingId === quote.id}
              onLoad={() => void load(quote)}
            />
          ))}
        </ul>
      </DialogBody>
    </>
  )
}

/**
 * Finds the text anywhere in the number or the name, without regard to case or outer spaces: "
 * q-10 " finds "Q-1042". An empty search is part of any string, so it keeps each quote that has a
 * number or a name. A null value simply doesn't match.
 */
function contains({ quote_number, customer_name }: OpenQuote, text: string): boolean {
  const wanted = text.trim().toLowerCase()
  return [quote_number, customer_name].some((value) => value?.toLowerCase().includes(wanted))
}

/**
 * Evens out case and outer spaces before names are compared: " Corner Cafe" and "corner cafe" come
 * out the same.
 */
const plain = (name: string | null) => name?.trim().toLowerCase()

/**
 * The client's id is enough by itself; the name serves quotes that carry no matching id. Names
 * must agree as a whole here, unlike in the search: "Corner Cafe" is not taken for "Corner Cafe
 * North".
 */
const isFor = ({ client_id, customer_name }: OpenQuote, client: SelectedPatron) =>
  client_id === client.fin_customer_id || plain(customer_name) === plain(client.name)

function QuoteRow({
  quote,
  isLoading,
  onLoad,
}: {
  quote: OpenQuote
  isLoading: boolean
  onLoad: () => void
}) {
  // A quote without a valid_until leaves out that part of its line, and a null or empty
  // customer_name reads "Unnamed client".
  const { quote_number, status, customer_name, created_at, valid_until, total_amount } = quote
  return (
    <li className="flex items-center gap-3 border-hairline border-b py-2 last:border-b-0">
      <div className="min-w-0 flex-1">
        <h3 className="flex items-center gap-2 font-semibold text-lg leading-6">
          {quote_number}
          <Badge variant="secondary">{status}</Badge>
        </h3>
        <p className="truncate">{customer_name || 'Unnamed client'}</p>
        <p className="text-muted-foreground text-sm tabular-nums">
          {dateTime(created_at)}
          {valid_until && ` · valid until ${day(valid_until)}`}
        </p>
      </div>
      <span className="font-semibold text-lg tabular-nums">{money(total_amount)}</span>
      <Button
        variant="outline"
        className="h-14 w-24"
        instantTouch={false}
        disabled={isLoading}
        aria-label={`Load ${quote_number}`}
        onClick={onLoad}
      >
        {isLoading ? 'Loading…' : 'Load'}
      </Button>
    </li>
  )
}
