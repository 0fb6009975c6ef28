/*
 * Lists a branch's invoices and credit notes for a chosen range, with totals, a search and tabs by
 * type. useDocuments brings together up to three sources: the backend's answer, what the device
 * holds, and older sales found by search. Documents passes the result through listDocuments with
 * the search text, then filters it by tab and draws a RecallDocumentRow for each. Amounts in the
 * totals wait for mayReadTakings.
 */
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { FileText } from 'lucide-react'
import { useState } from 'react'
import { isWithoutLine } from '@/device/queue/uploadErrors'
import { failureText } from '@/shared/failures/failures'
import { money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { Dialog, DialogBody, DialogContent, DialogHeader, DialogTitle } from '@/ui/layers/Dialog'
import { Alert } from '@/ui/page/Alert'
import { EmptyState } from '@/ui/page/EmptyState'
import { Skeleton } from '@/ui/page/Skeleton'
import { Tabs, TabsList, TabsTrigger } from '@/ui/page/Tabs'
import { SearchBox } from '../grid/SearchRow'
import { TAKES_NO_SCANS } from '../grid/useScannerKeys'
import { mayReadTakings } from '../reports/openReports'
import { useTill, useTillDialog, useTillState } from '../till/useTill'
import { isCutOff } from './deviceSales'
import { RecallDocumentRow } from './RecallDocumentRow'
import {
  documentsOnDevice,
  findDocuments,
  isCut,
  listDocuments,
  RANGES,
  type Range,
  type RecalledDocuments,
  readDocuments,
} from './recallDocuments'

/** What the branch has sold and credited, to look into, print again or correct. */
export function RecallDocumentsDialog() {
  // The queries below are all keyed or read by branch, so without a session nothing is drawn.
  const branchId = useTillState(({ place }) => place.session?.branch_id)
  const { open, onOpenChange } = useTillDialog('recallDocuments')
  if (!branchId) return null
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent {...TAKES_NO_SCANS} className="h-184 max-w-4xl" aria-describedby={undefined}>
        <DialogHeader>
          <DialogTitle>Recall Documents</DialogTitle>
        </DialogHeader>
        <Documents branchId={branchId} />
      </DialogContent>
    </Dialog>
  )
}

/**
 * The keys 'invoice' and 'credit' are the very values of a document's type, as the tab filter
 * compares them directly; 'all' skips that comparison. The order here is the order of the tabs.
 */
const TABS = { all: 'All', invoice: 'Invoices', credit: 'Credit Notes' }

function Documents({ branchId }: { branchId: string }) {
  const [range, setRange] = useState<Range>('today')
  const [text, setText] = useState('')
  const [tab, setTab] = useState<keyof typeof TABS>('all')
  // The error may come along with data, in which case the warning stands above the list. isSettled
  // holds back "No documents found" while a source is still being asked.
  const { data, error, isSettled } = useDocuments(branchId, range, text)
  const till = useTill()
  // Everybody finds a receipt again, but what they come to is the branch's takings.
  const { data: seesTakings } = useQuery({
    queryKey: ['sees-takings', branchId, useTillState(({ staff }) => staff.activeWaiter?.id)],
    // The active waiter's id is in the key, so a change of waiter asks again instead of reusing
    // the answer given for another. Until there is an answer, the value is undefined and the
    // amounts stay hidden.
    queryFn: () => mayReadTakings(till),
  })
  // Undefined while there is no data from any source, which shows skeletons; an empty array means
  // that nothing matched.
  const shown = data && listDocuments(data, text).filter(({ type }) => tab === 'all' || tab === type)
  return (
    <>
      <div className="grid gap-3 px-4 pb-2 sm:px-6">
        <Summary totals={data?.totals} withAmounts={seesTakings} />
        <div className="flex flex-wrap gap-2">
          <SearchBox
            aria-label="Search documents"
            placeholder="Search order #, payment, patron..."
            keyboardTitle="Search Documents"
            value={text}
            onChange={setText}
          />
          <div className="flex gap-1">
            {(Object.keys(RANGES) as Range[]).map((each) => (
              <Button
                key={each}
                variant="outline"
                aria-pressed={each === range}
                onClick={() => setRange(each)}
              >
                {RANGES[each]}
              </Button>
            ))}
          </div>
        </div>
        <Tabs value={tab} onValueChange={(value) => setTab(value as keyof typeof TABS)}>
          <TabsList>
            {Object.entries(TABS).map(([value, label]) => (
              <TabsTrigger key={value} value={value}>
                {label}
                {value === 'all' && shown && ` (${shown.length})`}
              </TabsTrigger>
            ))}
          </TabsList>
        </Tabs>
      </div>
      <DialogBody>
        {error && (
          <Alert variant="warning" title="Failed to load documents" className="mb-2">
            {isWithoutLine(error) ? 'There is no connection.' : failureText(error)} These are the ones that
            this till knows.
          </Alert>
        )}
        {!shown && [0, 1, 2, 3].map((at) => <Skeleton key={at} className="mb-2 h-15" />)}
        {shown?.length === 0 && isSettled && <EmptyState icon={FileText} title="No documents found" />}
        <ul aria-label="Documents">
          {shown?.map((document) => (
            <RecallDocumentRow key={document.id} branchId={branchId} document={document} />
          ))}
        </ul>
      </DialogBody>
    </>
  )
}

interface SummaryProps {
  totals: RecalledDocuments['totals'] | undefined
  /**
   * Undefined counts as no: a dash stands for each amount. The counts of documents are shown
   * either way.
   */
  withAmounts: boolean | undefined
}

/**
 * Credits come as a positive total and are turned negative just for display. Invoices of 1000 and
 * credits of 150 show as 1000, -150 and a net total of 850. Without totals, the zeros worked out
 * here are not shown: a dash takes their place.
 */
function Summary({ totals, withAmounts }: SummaryProps) {
  const { invoices, credits } = totals ?? {}
  const figures = [
    ['Invoices', invoices?.count, money(invoices?.total ?? 0)],
    ['Credit Notes', credits?.count, money(-(credits?.total ?? 0))],
    ['Net Total', undefined, money((invoices?.total ?? 0) - (credits?.total ?? 0))],
  ] as const
  return (
    <dl className="grid grid-cols-3 gap-2 tabular-nums">
      {figures.map(([label, count, amount]) => (
        <div key={label}>
          <dt className="text-muted-foreground text-sm">
            {label} {totals && count}
          </dt>
          <dd className="font-semibold text-2xl">{totals && withAmounts ? amount : '—'}</dd>
        </div>
      ))}
    </dl>
  )
}

/** Those on the device at once, and in their place what the backend says. */
function useDocuments(branchId: string, range: Range, text: string) {
  // The start of all three query keys, so invalidating by this prefix reaches the backend's list,
  // the device's list and the searches together.
  const key = ['sales', 'documents', branchId, range]
  const live = useQuery({
    queryKey: key,
    // A stale time of zero asks anew on each mount, even when an earlier answer is still cached.
    queryFn: () => readDocuments(branchId, range),
    staleTime: 0,
    retry: false,
  })
  const kept = useQuery({
    queryKey: [...key, 'kept'],
    // Today is read from the device straight away. A longer range is read there only once the
    // backend has failed or isCutOff() says so.
    queryFn: () => documentsOnDevice(branchId, range),
    // To look through a month keeps a slow till busy.
    enabled: range === 'today' || live.isError || isCutOff(),
    staleTime: 0,
    retry: false,
  })
  // Until the backend has answered since mounting, or when it has failed, the device's documents
  // go first and an earlier cached answer fills in if there are none. After a successful answer
  // the device's are set aside, even though they are still held.
  const data = (live.isFetchedAfterMount && !live.error ? undefined : kept.data) ?? live.data
  const wanted = text.trim()
  const older = useQuery({
    queryKey: [...key, 'find', wanted],
    // Asked only when the trimmed text has at least three characters and the backend's list was
    // cut: "ab" doesn't ask, "abc" does. While a longer text is being looked up, keepPreviousData
    // leaves the last finds in place, so the list doesn't flicker.
    queryFn: () => findDocuments(branchId, range, wanted),
    enabled: wanted.length > 2 && live.data !== undefined && isCut(live.data),
    placeholderData: keepPreviousData,
    retry: false,
  })
  // A sale that is already listed must not come in twice, as rows are keyed by their document's
  // id.
  const known = new Set(data?.sales.map(({ id }) => id))
  // Testing the text first drops the finds as soon as the search is emptied, though
  // keepPreviousData may still hold them.
  const found = (wanted && older.data?.filter(({ id }) => !known.has(id))) || []
  // Finds are added to the sales but not to the totals, which keep describing the range and not
  // the search. The copy leaves the cached query data untouched. The error handed on is the
  // backend's alone.
  return {
    error: live.error,
    data: data && { ...data, sales: [...data.sales, ...found] },
    isSettled: !live.isFetching && !kept.isFetching && !older.isFetching,
  }
}
