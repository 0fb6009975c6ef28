/*
 * Leads through receiving a delivery in one dialog: a PIN names the receiver, EasyGrv creates the
 * draft, and ReceiveDraft brings it into stock. Which step is shown follows from two pieces of
 * state, the receiver and the draft's id, each set by the step before. A shared guard lets the
 * step on screen hold the dialog open.
 */
import { useRef, useState } from 'react'
import { EasyGrv } from '@/inventory/easy-grv/EasyGrv'
import { Dialog, DialogContent, DialogDescription, DialogHeader, DialogTitle } from '@/ui/layers/Dialog'
import { Alert } from '@/ui/page/Alert'
import { type CloseGuard, mayClose } from '@/ui/record/useLeaveGuard'
import { useTillDialog, useTillState } from '../till/useTill'
import { ReceiveDraft } from './ReceiveDraft'
import { ReceiverPin } from './ReceiverPin'
import type { Receiver } from './receiver'

/** A small shop receives its deliveries at the counter: whose PIN may, captures them and brings them into the stock. */
export default function TillGrvReceiveScreen() {
  // What was typed before the dialog opened; it ends up in ReceiverPin, which tries it before
  // asking.
  const { open, input: typed = '', onOpenChange } = useTillDialog('receiveGoods')
  // One ref for both later steps, which are not mounted at the same time.
  const guard: CloseGuard = useRef(null)
  // Opening passes at once, closing has to get past mayClose. The onClose given to Receiving skips
  // that question, so a step that may hold unsaved input has to ask before calling it, as
  // ReceiveDraft does.
  return (
    <Dialog
      open={open}
      onOpenChange={async (next) => (next || (await mayClose(guard))) && onOpenChange(next)}
    >
      <DialogContent
        className="flex h-[calc(100dvh-1rem)] flex-col sm:max-w-[calc(100vw-1rem)]"
        onInteractOutside={(event) => event.preventDefault()}
      >
        <Receiving typed={typed} guard={guard} onClose={() => onOpenChange(false)} />
      </DialogContent>
    </Dialog>
  )
}

interface ReceivingProps {
  typed: string
  guard: CloseGuard
  onClose: () => void
}

function Receiving({ typed, guard, onClose }: ReceivingProps) {
  const branchId = useTillState(({ place }) => place.session?.branch_id)
  const branchName = useTillState(({ place }) => place.displayName)
  const isOnline = useTillState(({ place }) => place.isOnline)
  const [receiver, setReceiver] = useState<Receiver | null>(null)
  const [grvId, setGrvId] = useState<string | null>(null)
  // Null until both the branch and a receiver are known, and the steps hang on it: no desk shows
  // the PIN, a desk without grvId the capture, both together the draft.
  const desk = branchId && receiver ? { branchId, staffId: receiver.id } : null
  return (
    <>
      <DialogHeader>
        <DialogTitle>{desk ? 'Receive Stock (GRV)' : 'Receive Stock — PIN required'}</DialogTitle>
        <DialogDescription>
          {[branchName, receiver?.name, grvId ? null : 'Capture the delivery'].filter(Boolean).join(' · ')}
        </DialogDescription>
      </DialogHeader>
      {!isOnline && (
        <Alert title="No connection">Receiving needs a connection — stock and ledger post online only.</Alert>
      )}
      {branchId && !desk && (
        <ReceiverPin branchId={branchId} typed={typed} onReceiver={setReceiver} onCancel={onClose} />
      )}
      {desk && !grvId && <EasyGrv desk={desk} guard={guard} onCancel={onClose} onCreated={setGrvId} />}
      {desk && grvId && <ReceiveDraft desk={desk} grvId={grvId} guard={guard} onClose={onClose} />}
    </>
  )
}
