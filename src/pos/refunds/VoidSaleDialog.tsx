/*
 * Asks for a reason and then has voidSale take back the order that the dialog was opened with. The
 * reason is either one of the quick ones or typed text, and nothing is submitted while it is
 * empty. A successful void clears the form and answers the dialog with true; otherwise it stays
 * open with what was entered. Whether the staff member holds the right changes just the wording of
 * the button, not whether it can be pressed.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { Input } from '@/ui/fields/Input'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { TAKES_NO_SCANS } from '../grid/useScannerKeys'
import { staffHolds } from '../till/tillRights'
import { useTill, useTillDialog, useTillState } from '../till/useTill'
import { OTHER_REASON, VOID_REASONS, voidSale } from './voidSale'

/** Takes back a whole order that nobody has paid, and leaves a record of it. */
export default function VoidSaleDialog() {
  const { open, onOpenChange, input, answer } = useTillDialog('voidSale')
  const till = useTill()
  const [chosen, choose] = useState('')
  const [typed, setTyped] = useState('')
  const [isBusy, setBusy] = useState(false)
  // Called before the early return below, since React needs the same hooks in the same order on
  // each render, with or without input.
  const mayVoid = useMayVoid(open)
  if (!input) return null
  // Typed text counts only under OTHER_REASON: ' Wrong table ' becomes 'Wrong table', and blanks
  // alone become '', which blocks submitting. Text left in the hidden input is ignored once a
  // quick reason is chosen.
  const reason = chosen === OTHER_REASON ? typed.trim() : chosen

  async function submit() {
    // Enter in the input gets here without passing the disabled button, so the same conditions are
    // checked again.
    if (!input || !reason || isBusy) return
    setBusy(true)
    // The busy flag is cleared even when voidSale throws, or the dialog could no longer be closed.
    const isVoided = await voidSale(till, input, reason).finally(() => setBusy(false))
    if (!isVoided) return
    choose('')
    setTyped('')
    answer(true)
  }

  // A request to close is dropped while the void is running, so its result still finds the dialog
  // open.
  return (
    <Dialog open={open} onOpenChange={(next) => !isBusy && onOpenChange(next)}>
      <DialogContent {...TAKES_NO_SCANS} aria-describedby={undefined}>
        <DialogHeader>
          <DialogTitle>Void Sale</DialogTitle>
        </DialogHeader>
        <DialogBody className="grid content-start gap-4">
          <div className="flex items-baseline justify-between gap-4">
            <p>
              <span className="block font-semibold text-lg">Order: {input.orderNumber}</span>
              This will void the entire transaction.
            </p>
            <p className="font-semibold text-3xl tabular-nums tracking-tight">{money(input.totalAmount)}</p>
          </div>
          <section aria-label="Reason" className="grid gap-2">
            <h3 className="font-medium">Reason</h3>
            <div className="grid grid-cols-2 gap-1">
              {VOID_REASONS.map((quick) => (
                <Button
                  key={quick}
                  variant="outline"
                  className="h-14"
                  aria-pressed={quick === chosen}
                  onClick={() => choose(quick)}
                >
                  {quick}
                </Button>
              ))}
            </div>
            <Input
              aria-label="Other reason"
              placeholder="Enter reason..."
              autoComplete="off"
              // Its place stays free, so that the buttons below never move.
              className={chosen === OTHER_REASON ? '' : 'invisible'}
              value={typed}
              onValueChange={setTyped}
              onEnter={() => void submit()}
            />
          </section>
        </DialogBody>
        <DialogFooter>
          <Button variant="outline" size="lg" disabled={isBusy} onClick={() => onOpenChange(false)}>
            Cancel
          </Button>
          <Button
            variant="destructive"
            size="lg"
            className="min-w-64"
            disabled={isBusy || !reason}
            onClick={() => void submit()}
          >
            {isBusy ? 'Processing...' : mayVoid ? 'Void Sale' : 'Void (Override Required)'}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}

/** What the button says. `voidSale` asks again. */
function useMayVoid(isShown: boolean): boolean {
  const till = useTill()
  const staffId = useTillState(({ staff }) => staff.activeWaiter?.id)
  // The staff id is part of the key, so another waiter gets an answer of his own and not the one
  // cached for the last. The query is enabled only with an id, which is what the assertion in
  // queryFn relies on.
  const { data } = useQuery({
    queryKey: ['till-rights', staffId, 'void_transactions'],
    queryFn: () => staffHolds(till, staffId!, 'void_transactions'),
    enabled: isShown && staffId !== undefined,
    gcTime: 0,
  })
  // Until the answer is there, or when it fails, the right counts as missing and the button speaks
  // of an override.
  return data ?? false
}
