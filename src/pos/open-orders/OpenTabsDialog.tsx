/*
 * Lists a branch's unpaid orders that stand at no table and lets the cashier pay, view, void or
 * delete one. The inner component reads the tabs, holds the chosen tab, the search text and the
 * busy flag, and builds one set of actions that rows and detail view share. Recalling and deleting
 * pass through one gate, which moves on when the caller answers true; voiding closes this dialog
 * and hands the tab over. While the read has failed or the connection is gone, a retry notice
 * takes the place of the rows.
 */
import { Receipt, Trash2 } from 'lucide-react'
import { type ComponentProps, useState } from 'react'
import { useOnline } from '@/core/connectivity/useOnline'
import { counted } from '@/shared/counted'
import { roundCents } from '@/shared/money'
import { money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Badge } from '@/ui/figures/Badge'
import { confirm } from '@/ui/layers/confirm'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { EmptyState } from '@/ui/page/EmptyState'
import { Skeleton } from '@/ui/page/Skeleton'
import { Unread } from '../documents/Unread'
import { SearchBox } from '../grid/SearchRow'
import { TAKES_NO_SCANS } from '../grid/useScannerKeys'
import { type OpenTab, useOpenTabs } from './openTabs'
import { type TabActions, TabDetails, TabNote } from './TabDetails'

interface OpenTabsProps {
  branchId: string
  /** Each true when it was done. */
  onSelectTab: (tab: OpenTab) => Promise<boolean>
  onDeleteTab: (tab: OpenTab) => Promise<boolean>
  /** Its dialog takes the place of this one. */
  onVoidTab: (tab: OpenTab) => void
}

interface OpenTabsDialogProps extends OpenTabsProps {
  open: boolean
  onOpenChange: (open: boolean) => void
}

/** Orders that wait for their payment and belong to no table. */
export function OpenTabsDialog({ open, onOpenChange, ...props }: OpenTabsDialogProps) {
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent {...TAKES_NO_SCANS} className="h-176 max-w-3xl" aria-describedby={undefined}>
        <OpenTabs {...props} onDone={() => onOpenChange(false)} />
      </DialogContent>
    </Dialog>
  )
}

function OpenTabs({
  branchId,
  onSelectTab,
  onDeleteTab,
  onVoidTab,
  onDone,
}: OpenTabsProps & { onDone: () => void }) {
  const { data, error, refetch } = useOpenTabs(branchId)
  const hasLine = useOnline()
  const isUnread = error !== null || !hasLine
  // Tabs read earlier leave the screen as soon as a read fails or the line goes, even if the query
  // still holds them. Undefined therefore means unread or still loading, and isUnread tells the
  // two apart below.
  const tabs = isUnread ? undefined : data
  // The tab as it was when chosen: later reads of the list do not change what the details show.
  const [shown, show] = useState<OpenTab | null>(null)
  const [isBusy, setBusy] = useState(false)

  /** One at a time: a second tap must not bring a second order. */
  async function run(action: () => Promise<boolean>, next: () => void) {
    if (isBusy) return
    setBusy(true)
    // The flag falls whether the action succeeds, answers false or throws, so the buttons come
    // back. Only true leads on to next; otherwise the view stays where it was.
    if (await action().finally(() => setBusy(false))) next()
  }
  const actions: TabActions = {
    isBusy,
    onRecall: (tab) => void run(() => onSelectTab(tab), onDone),
    // Nothing is awaited here, so it does not go through run. This dialog is told to close before
    // the other one is asked for.
    onVoid: (tab) => {
      onDone()
      onVoidTab(tab)
    },
    // The question is part of the action, so the buttons stay disabled while it is open. A no
    // gives false without calling onDeleteTab. After a deletion the details of the removed tab
    // give way to the list.
    onDelete: (tab) =>
      void run(
        async () => (await agreesToDelete(tab)) && onDeleteTab(tab),
        () => show(null),
      ),
  }
  const [text, setText] = useState('')
  // Narrows the rows alone: with 8 tabs and 2 matches, badge and footer still count 8. It stays
  // undefined until a list has been read, which keeps the empty message from showing during
  // loading.
  const found = tabs?.filter((tab) => contains(tab, text))
  // Stands after the hooks, which React needs in the same order at each render. The search text is
  // kept in this component, so it is still set on the way back.
  if (shown) return <TabDetails {...{ branchId, tab: shown, ...actions }} onBack={() => show(null)} />
  return (
    <>
      <DialogHeader>
        <DialogTitle className="flex items-center gap-2">
          Open Tabs
          {tabs && tabs.length > 0 && (
            <Badge variant="secondary" className="text-sm tabular-nums">
              {tabs.length}
            </Badge>
          )}
        </DialogTitle>
      </DialogHeader>
      {tabs && tabs.length > SEARCHED_FROM && (
        <div className="flex px-4 pb-3 sm:px-6">
          <SearchBox
            aria-label="Search tabs"
            placeholder="Search by name or order number"
            keyboardTitle="Search Tabs"
            value={text}
            onChange={setText}
          />
        </div>
      )}
      <DialogBody>
        {isUnread ? (
          <Unread what="Open tabs" error={error} onRetry={refetch} />
        ) : (
          <ul>
            {!tabs && [0, 1, 2].map((at) => <Skeleton key={at} className="mb-2 h-18" />)}
            {found?.map((tab) => (
              <TabRow key={tab.id} {...{ tab, ...actions }} onView={() => show(tab)} />
            ))}
          </ul>
        )}
        {found?.length === 0 && (
          <EmptyState icon={Receipt} title={tabs?.length === 0 ? 'No open tabs' : 'No tab has this name'} />
        )}
      </DialogBody>
      {tabs && tabs.length > 0 && (
        <DialogFooter className="tabular-nums sm:justify-start">
          Total: {money(roundCents(tabs.reduce((sum, { total_amount }) => sum + total_amount, 0)))} across{' '}
          {counted(tabs.length, 'tab')}
        </DialogFooter>
      )}
    </>
  )
}

/** More than can be seen at once. */
const SEARCHED_FROM = 6

function contains({ customer_name, order_number }: OpenTab, text: string): boolean {
  const wanted = text.trim().toLowerCase()
  // An empty text is part of any string, so it lets each tab through; a missing name or number
  // counts as empty. Typing " 12 " looks for "12" and finds order number "A-0125".
  return [customer_name, order_number].some((value) => (value ?? '').toLowerCase().includes(wanted))
}

const agreesToDelete = ({ order_number, total_amount }: OpenTab) =>
  confirm({
    title: 'Delete Tab?',
    consequence: (
      <>
        This will permanently delete tab <strong>{order_number}</strong> ({money(total_amount)}). This action
        cannot be undone. Use <strong>Void</strong> instead if you need an audit trail.
      </>
    ),
    action: 'Delete Permanently',
    destructive: true,
  })

function TabRow({
  tab,
  isBusy,
  onRecall,
  onVoid,
  onDelete,
  onView,
}: TabActions & { tab: OpenTab; onView: () => void }) {
  // Orders from outside can be viewed and recalled here, but not voided or deleted. An invisible
  // button keeps its width and takes no taps.
  const removable = tab.isExternal ? 'invisible' : ''
  return (
    <li className="flex flex-wrap items-center justify-end gap-2 border-hairline border-b py-2 last:border-b-0">
      <div className="min-w-48 flex-1">
        <h3 className="break-words font-semibold text-lg leading-6">
          {tab.customer_name || tab.order_number || 'Bar Tab'}
        </h3>
        {/* Two people may have one name. */}
        {tab.customer_name && <p className="text-sm tabular-nums">{tab.order_number}</p>}
        <TabNote tab={tab} />
      </div>
      <span className="font-semibold text-lg tabular-nums">{money(tab.total_amount)}</span>
      <TabKey disabled={isBusy} onClick={() => onRecall(tab)}>
        Recall & Pay
      </TabKey>
      <TabKey onClick={onView}>View</TabKey>
      {/* Their places stay free: the buttons of all rows stand below each other. */}
      <TabKey className={removable} disabled={isBusy} onClick={() => onVoid(tab)}>
        Void
      </TabKey>
      <Button
        variant="outline"
        aria-label={`Delete tab ${tab.order_number ?? ''}`}
        className={`size-14 text-destructive ${removable}`}
        instantTouch={false}
        disabled={isBusy}
        onClick={() => onDelete(tab)}
      >
        <Trash2 className="size-5!" />
      </Button>
    </li>
  )
}

const TabKey = ({ className, ...props }: ComponentProps<typeof Button>) => (
  // A list is scrolled by the finger that would press them.
  <Button variant="outline" className={cn('h-14', className)} instantTouch={false} {...props} />
)
