/*
 * Collects the serial numbers for the lines of a cart, product by product, and hands them over
 * together on Confirm. The outer component owns the dialog and keeps the focus in the search
 * field; `Picking` holds what is still needed, which product is shown and the typed text, and
 * reads the units of that product. `SerialUnits` lists them and reports a tap or a scan back to
 * `toggle`. Until Confirm the picks exist only in the state of `Picking`.
 */
import { useQuery } from '@tanstack/react-query'
import { ScanBarcode } from 'lucide-react'
import { useRef, useState } from 'react'
import { clearProblem, showProblem } from '@/auth/problem'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Dialog, DialogContent, DialogFooter, DialogHeader, DialogTitle } from '@/ui/layers/Dialog'
import { SerialUnits } from './SerialUnits'
import {
  isComplete,
  labelOf,
  type PosSerialPickerLine,
  pickMapOf,
  readStockUnits,
  type StockUnit,
  serialNeeds,
} from './serials'
import type { SerialPickMap } from './trackedLines'

interface PosSerialPickerProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  lines: PosSerialPickerLine[]
  branchId?: string | null
  /** `applyPicks` shares the picks out over the lines of the cart. */
  onConfirm: (picks: SerialPickMap) => void
}

/** Names the very units that leave the shop, by scanner or by tap. It reserves nothing. */
export function PosSerialPicker({ open, onOpenChange, ...picker }: PosSerialPickerProps) {
  // Created up here because the focus rules sit on the dialog, while the field itself is drawn two
  // components below.
  const search = useRef<HTMLInputElement>(null)
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent
        aria-describedby={undefined}
        className="h-160 max-w-4xl"
        onOpenAutoFocus={(event) => {
          // Replaces the dialog's own choice of first focus, so that a code scanned right after
          // opening lands in the search field.
          event.preventDefault()
          search.current?.focus()
        }}
        // What is tapped takes no focus: the next unit may be scanned again.
        onMouseDown={(event) => {
          // Stopping the mousedown keeps the browser from moving the focus, yet the click still
          // arrives. The field itself is left out, so that the caret can be placed in it.
          if (event.target !== search.current) event.preventDefault()
        }}
      >
        <DialogHeader>
          <DialogTitle className="flex items-center gap-2">
            <ScanBarcode aria-hidden className="size-5 shrink-0 text-muted-foreground" />
            Select serial / unit numbers
          </DialogTitle>
        </DialogHeader>
        <Picking
          // A cart that changes under the dialog is another question.
          key={JSON.stringify(picker.lines)}
          {...picker}
          search={search}
          onClose={() => onOpenChange(false)}
        />
      </DialogContent>
    </Dialog>
  )
}

interface PickingProps extends Omit<PosSerialPickerProps, 'open' | 'onOpenChange'> {
  search: React.RefObject<HTMLInputElement | null>
  onClose: () => void
}

function Picking({ lines, branchId, search, onConfirm, onClose }: PickingProps) {
  // Worked out once, on mount. Changed lines get here only because the key on `Picking` changes
  // with them, which mounts it anew and drops the picks made so far.
  const [needs, setNeeds] = useState(() => serialNeeds(lines))
  const [at, setAt] = useState(0)
  const [text, setText] = useState('')
  // Undefined when no line needs a serial. The query then stays idle and `SerialUnits` has nothing
  // to show.
  const need = needs[at]
  // Keyed by product and branch, so after a tap on another product `data` is undefined until its
  // own units are read, and the units of the product before can't be picked for it.
  const units = useQuery({
    queryKey: ['pos-serial-picker', need?.productId, branchId],
    // The `!` holds because `enabled` stops the query without a need, and the retry button isn't
    // drawn then either.
    queryFn: () => readStockUnits(need!.productId, branchId),
    enabled: need !== undefined,
    // What was listed before the last sale may hold the units of that sale.
    gcTime: 0,
    staleTime: 0,
  })
  // An empty list counts as ready, so Confirm goes through where nothing has to be picked.
  const isReady = needs.every(isComplete)

  // Takes a picked unit back or adds a new one. If leaving the unit out makes the list shorter, it
  // was picked.
  function toggle(unit: StockUnit) {
    if (!need) return
    const others = need.picked.filter(({ id }) => id !== unit.id)
    const isPicked = others.length < need.picked.length
    // The limit holds for adding only. With 2 of 2 picked, a third unit is refused, but a tap on
    // one of the two still takes it back and makes room.
    if (!isPicked && need.picked.length >= need.quantity) {
      showProblem(`Only ${need.quantity} needed for ${need.name}`)
      return
    }
    clearProblem()
    const picked = isPicked ? others : [...others, { id: unit.id, label: labelOf(unit) }]
    // `with` copies the array and replaces the entry at `at` alone, so the picks of the other
    // products survive going back and forth between them.
    setNeeds(needs.with(at, { ...need, picked }))
  }

  function confirm() {
    // The button is only `aria-disabled`, so a press on it still gets here and is answered with a
    // reason.
    if (!isReady) {
      showProblem('Pick a serial for every unit before continuing')
      return
    }
    clearProblem()
    onConfirm(pickMapOf(needs))
    onClose()
  }

  return (
    <>
      <div className="flex min-h-0 flex-1 gap-4 px-6 pb-4">
        {needs.length > 0 && (
          <ul className="grid w-64 shrink-0 content-start gap-2 overflow-y-auto p-0.5">
            {needs.map((other, index) => (
              <li key={other.productId}>
                <button
                  type="button"
                  aria-current={index === at}
                  className={cn(
                    'pressable focus-ring flex min-h-14 w-full items-center gap-2 rounded-md px-3 py-2 text-left',
                    index === at ? 'bg-foreground text-background' : 'bg-key hover:bg-key-hover',
                  )}
                  onClick={() => setAt(index)}
                >
                  <span className="min-w-0 flex-1">
                    <span className="block break-words font-medium leading-5">{other.name}</span>
                    <span className="text-sm opacity-75">
                      Qty {other.quantity} · {other.trackingMode}
                    </span>
                  </span>
                  <span className="shrink-0 font-semibold tabular-nums">
                    {other.picked.length}/{other.quantity}
                  </span>
                </button>
              </li>
            ))}
          </ul>
        )}
        <SerialUnits
          need={need}
          units={units.data}
          isFailed={units.isError}
          onRetry={units.refetch}
          search={search}
          text={text}
          onTextChange={setText}
          onToggle={toggle}
        />
      </div>
      <DialogFooter className="flex-row">
        <Button variant="outline" size="lg" onClick={onClose}>
          Cancel
        </Button>
        <Button
          size="lg"
          aria-disabled={!isReady}
          className={isReady ? '' : 'bg-key text-muted-foreground'}
          onClick={confirm}
        >
          Confirm serials & continue
        </Button>
      </DialogFooter>
    </>
  )
}
