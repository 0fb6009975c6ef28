/*
 * Draws the queue of unsent items and turns presses on its rows into repairs and discards. Rows
 * come from a query that the caller owns. Every action goes through `work`, which locks the
 * buttons, runs the action, has the caller read the list again and then unlocks. Items that need a
 * manager take a detour: the pressed item is put into state, which opens a PIN dialog, and the
 * action starts once that dialog hands over the manager. `Items` decides between error, loading,
 * empty and a list that grows page by page.
 */
import type { UseQueryResult } from '@tanstack/react-query'
import { RefreshCw } from 'lucide-react'
import { useState } from 'react'
import { useOnline } from '@/core/connectivity/useOnline'
import { ManagerOverrideDialog } from '@/device/staff/ManagerOverrideDialog'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Alert } from '@/ui/page/Alert'
import { Skeleton } from '@/ui/page/Skeleton'
import type { PendingItemView } from '../queue/queueRepair'
import { DiscardDialog } from './DiscardDialog'
import { discardItem, repairAll, repairItem } from './repairQueue'
import { WaitingRow } from './WaitingRow'

/** Drawing a whole evening's sales anew every few seconds would hold up the till. */
const ROWS_AT_ONCE = 50

interface WaitingListProps {
  items: UseQueryResult<PendingItemView[]>
  /**
   * Awaited before the buttons unlock, so it should settle only when the new rows are there.
   */
  reload: () => Promise<void>
}

/** What waits on this device, why, and what can be done about it. */
export function WaitingList({ items, reload }: WaitingListProps) {
  const isOnline = useOnline()
  // Holds the id of the item being worked on, or 'all'. Whatever it holds disables the buttons of
  // the whole list, while the id alone decides which row spins.
  const [busy, setBusy] = useState<string | 'all' | null>(null)
  // These three hold the item itself and not its id, so an open dialog keeps its text when a
  // reload drops or changes the row behind it.
  const [discarding, setDiscarding] = useState<PendingItemView | null>(null)
  const [voiding, setVoiding] = useState<PendingItemView | null>(null)
  const [allowing, setAllowing] = useState<PendingItemView | null>(null)

  async function work(who: string, action: () => Promise<void>) {
    setBusy(who)
    try {
      await action()
      // Skipped when the action throws. `repairAll` reports its own failures and returns normally,
      // so the list is read again after those too.
      await reload()
    } finally {
      // In `finally`, because a failed action would otherwise leave all the buttons disabled.
      setBusy(null)
    }
  }

  return (
    <section aria-label="Waiting items" className="grid grid-cols-1 gap-1">
      <div className="flex flex-wrap items-center justify-between gap-3">
        <p className="flex-1 basis-80 text-muted-foreground text-sm">
          Items the badge counts. "Repair" re-checks, re-queues, or uploads the local row. "Discard" deletes
          only the local record, and voids a sale.
        </p>
        <Button variant="outline" size="sm" disabled={busy !== null} onClick={() => work('all', repairAll)}>
          <RefreshCw className={cn(busy === 'all' && 'animate-spin')} />
          Repair all
        </Button>
      </div>
      <Items items={items}>
        {(item) => (
          <WaitingRow
            key={item.id}
            item={item}
            isOnline={isOnline}
            busy={busy === item.id}
            disabled={busy !== null}
            onRepair={() =>
              item.waitsForManager ? setAllowing(item) : work(item.id, () => repairItem(item))
            }
            onDiscard={mayBeDiscarded(item) ? () => setDiscarding(item) : undefined}
          />
        )}
      </Items>
      <DiscardDialog
        item={discarding}
        onCancel={() => setDiscarding(null)}
        onDiscard={(item) => {
          // Closes this dialog before the next step, so that it doesn't stand behind the PIN
          // dialog. A sale is only handed on here and is discarded once a manager is known; other
          // kinds are discarded at once.
          setDiscarding(null)
          if (item.kind === 'sale') setVoiding(item)
          else void work(item.id, () => discardItem(item))
        }}
      />
      <ManagerOverrideDialog
        open={voiding !== null}
        onOpenChange={(open) => !open && setVoiding(null)}
        permission="void_transactions"
        title="Void this sale"
        description={`${voiding?.summary ?? 'The sale'} was paid and has not been sent yet. Enter the PIN of somebody who may void sales.`}
        onAuthorized={(manager) => voiding && void work(voiding.id, () => discardItem(voiding, manager))}
      />
      <ManagerOverrideDialog
        open={allowing !== null}
        onOpenChange={(open) => !open && setAllowing(null)}
        permission="close_day"
        title="Allow this day-end"
        description={`${allowing?.summary ?? 'The day-end'} waits on this terminal with its counts. Enter a manager's PIN to close the day with them.`}
        onAuthorized={(manager) => allowing && void work(allowing.id, () => repairItem(allowing, manager))}
      />
    </section>
  )
}

/**
 * Who bought on account has the goods: only the office can let him off. A voucher that hasn't been refused must still pay,
 * or it could be spent again.
 */
const mayBeDiscarded = ({ kind, status, isDiscarded }: PendingItemView) =>
  kind === 'voucher' ? status === 'failed' : kind !== 'account_charge' && !isDiscarded

function Items({
  items: { data, error },
  children,
}: {
  items: UseQueryResult<PendingItemView[]>
  children: (item: PendingItemView) => React.ReactNode
}) {
  // Grows by a page with each press and isn't reset by a reload. With 120 items the button offers
  // 70 more, then 20 more, and is gone once `shown` is 150.
  const [shown, setShown] = useState(ROWS_AT_ONCE)
  // Comes before the look at `data`: a query whose refetch fails can still hold the rows of an
  // earlier read, and those would pass for the present state.
  if (error) {
    return (
      <Alert variant="destructive" title="This terminal can't read what waits on it.">
        Nothing was removed. Restart the terminal, and call support if it stays like this.
      </Alert>
    )
  }
  if (!data) return <Skeleton className="h-24" />
  // An empty list is an answer, unlike missing data, which means that the first read is still
  // under way.
  if (data.length === 0) {
    return <p className="py-6 text-center text-muted-foreground">Nothing in the local pending queue.</p>
  }
  return (
    <>
      <ul className="divide-y">{data.slice(0, shown).map(children)}</ul>
      {data.length > shown && (
        <Button variant="ghost" instantTouch={false} onClick={() => setShown(shown + ROWS_AT_ONCE)}>
          {data.length - shown} more that came later
        </Button>
      )}
    </>
  )
}
