/*
 * Asks for confirmation before a stocktake is posted, with its figures and whatever might make
 * them misleading. Uncounted items need a decision first; until then the button stays disabled.
 * Confirming saves the open counts and posts only if that worked. The alerts on tills, goods on
 * the way and stock movements inform but don't hold the posting back.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { counted } from '@/shared/counted'
import { count, dateTime, money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { RadioGroup, RadioItem } from '@/ui/fields/RadioGroup'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { Alert } from '@/ui/page/Alert'
import { useSave } from '@/ui/record/useSave'
import { Difference } from './CountTable'
import type { CountFigures } from './countLines'
import { GoodsOnTheWay } from './GoodsOnTheWay'
import {
  driftQuery,
  postStocktake,
  type Stocktake,
  silentTillsQuery,
  type UncountedDecision,
} from './stocktakes'

/** It has been said by then what wasn't saved, and why. */
class UnsavedCountsError extends Error {}

interface PostStocktakeProps {
  stocktake: Stocktake
  figures: CountFigures
  /** Whoever still counts isn't told how much there should be. */
  isBlind: boolean
  /** Whoever counted may not post. */
  isBarred: boolean
  /** What isn't saved can't be posted. */
  saveAll: () => Promise<boolean>
  /**
   * Serves Cancel, any other way of closing the dialog, and the end of a successful post. The
   * dialog is always drawn open, so the parent closes it by no longer rendering it.
   */
  onClose: () => void
}

export function PostStocktake({
  stocktake,
  figures,
  isBlind,
  isBarred,
  saveAll,
  onClose,
}: PostStocktakeProps) {
  // Starts at a value that neither of the two choices has, so none is preselected and the user has
  // to pick one knowingly.
  const [decision, setDecision] = useState<UncountedDecision>('block')
  const { mutate, isPending } = useSave(
    async () => {
      // The order matters: posting works on the server by the stocktake's id and gets no counts
      // from here, so they must be saved beforehand. Throwing ends the mutation before anything is
      // posted.
      if (!(await saveAll())) throw new UnsavedCountsError()
      return postStocktake(stocktake.id, decision)
    },
    {
      // The server may answer that it was posted already. That counts as a success with a title of
      // its own, and figures missing from the reply are shown as zero.
      success: ({ already_posted, adjustments = 0, total_variance = 0 }) => ({
        title: already_posted ? 'Already posted' : 'Posted!',
        description: `${count(adjustments)} stock adjustments created. Total variance: ${money(total_variance)}`,
      }),
      failure: 'Error',
      // True only for the error thrown above, about which the user has already been told. It sets
      // that case apart from a failure of the posting itself.
      onFailed: (error) => error instanceof UnsavedCountsError,
      refresh: ['stocktakes', 'stocktake_items', 'branch_stock', 'stock_list'],
      onSaved: onClose,
    },
  )
  // The value of the uncounted items is shown with its sign turned, as counting them as zero takes
  // them off the stock: a value of 500 appears as an extra impact of -500. In a blind count
  // neither this nor the variances are shown, since they would give away the expected stock.
  const { total, uncounted, variance, varianceValue, uncountedValue } = figures
  // Only matters while something is uncounted. With 12 items uncounted the button waits for a
  // choice; with none the choice isn't even shown, and 'block' is sent along unchanged.
  const isUndecided = uncounted > 0 && decision === 'block'
  return (
    <Dialog open onOpenChange={(open) => open || onClose()}>
      <DialogContent className="sm:max-w-xl" aria-describedby={undefined}>
        <DialogHeader>
          <DialogTitle>Post Stocktake to Inventory?</DialogTitle>
        </DialogHeader>
        <DialogBody className="grid gap-4">
          <ul className="list-disc pl-5">
            <li>{`${count(figures.counted)} of ${count(total)} items counted`}</li>
            <li>{`${count(uncounted)} items uncounted`}</li>
            {isBlind ? (
              <li>Blind count: its variances are shown once it is completed</li>
            ) : (
              <>
                <li>{`${count(variance)} counted items with variance`}</li>
                <li>
                  {'Counted variance value: '}
                  <Difference value={varianceValue} format={money} />
                </li>
              </>
            )}
          </ul>
          {uncounted > 0 && (
            <fieldset className="grid gap-2.5 rounded-md border p-3">
              <legend className="px-1 font-medium">Uncounted items — required decision</legend>
              <RadioGroup
                value={decision}
                onValueChange={(next) => setDecision(next as UncountedDecision)}
                aria-label="What becomes of uncounted items"
              >
                <RadioItem value="exclude" hint="System qty stays as-is. No adjustment. Impact: R 0.00">
                  Leave uncounted out of this stocktake
                </RadioItem>
                <RadioItem
                  value="zero"
                  hint={
                    <>
                      {`Adjusts ${counted(uncounted, 'item')}.`}
                      {!isBlind && (
                        <>
                          {' Extra impact: '}
                          <Difference value={-uncountedValue} format={money} />
                        </>
                      )}
                    </>
                  }
                >
                  Count uncounted as zero (treat as missing)
                </RadioItem>
              </RadioGroup>
            </fieldset>
          )}
          <SilentTills stocktake={stocktake} />
          <GoodsOnTheWay branchId={stocktake.branch_id} />
          {uncounted > 0 && <Drift stocktakeId={stocktake.id} />}
          {isBarred && (
            <Alert variant="warning" title="Approval required">
              A second authorised user must post this stocktake. You cannot approve your own count.
            </Alert>
          )}
          <p className="text-muted-foreground text-xs">
            Posting is atomic — all adjustments post or none do. Repeat clicks are safe (no double-post).
          </p>
        </DialogBody>
        <DialogFooter>
          <Button variant="outline" onClick={onClose}>
            Cancel
          </Button>
          <Button disabled={isPending || isUndecided || isBarred} onClick={() => mutate()}>
            {isPending ? 'Posting...' : 'Confirm & Post'}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}

/** They sell on without a line. It is right in the end, but until they are back the stock shows more than there is. */
function SilentTills({ stocktake }: { stocktake: Stocktake }) {
  // Tills are measured against the start of this count. Until an answer is there the list counts
  // as empty, so the alert appears only once there is a till to name.
  const { data: tills = [] } = useQuery(silentTillsQuery(stocktake.branch_id, stocktake.started_at))
  if (tills.length === 0) return null
  return (
    <Alert variant="warning" title="Not heard of since the count began">
      <ul>
        {tills.map(({ id, terminal_code, last_activity }) => (
          <li key={id}>{`${terminal_code} — last on ${dateTime(last_activity)}`}</li>
        ))}
      </ul>
      <p>
        If they have sold since, it is taken off the stock when they are back. What they sold before the count
        is not taken off twice.
      </p>
    </Alert>
  )
}

/**
 * Limits the movements listed, not the products: of 26 movements 20 are listed, followed by "…and
 * 6 more".
 */
const MOST_SHOWN = 20

/**
 * Lists stock movements of uncounted products since the count began. The dialog draws it only
 * while something is uncounted, so without uncounted items its query isn't run either.
 */
function Drift({ stocktakeId }: { stocktakeId: string }) {
  const { data: moved = [] } = useQuery(driftQuery(stocktakeId))
  if (moved.length === 0) return null
  // Movements are counted by distinct product, so three movements of one product make one product
  // in the title but three rows in the list.
  const products = new Set(moved.map(({ product_id }) => product_id)).size
  return (
    <Alert
      variant="warning"
      title={`Snapshot drift: stock moved for ${counted(products, 'uncounted product')} since counting started.`}
    >
      <ul className="text-xs">
        {moved.slice(0, MOST_SHOWN).map((row, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the list is never reordered, and movements have no id here
          <li key={index}>
            {`${dateTime(row.created_at)} — ${row.product_name} • ${row.movement_type} ${row.quantity > 0 ? '+' : ''}${row.quantity}`}
          </li>
        ))}
      </ul>
      {moved.length > MOST_SHOWN && <p>{`…and ${count(moved.length - MOST_SHOWN)} more`}</p>}
    </Alert>
  )
}
