import { useState } from 'react'
import { callServerFunction } from '@/core/serverFunctions'
import { Button } from '@/ui/Button'
import { Checkbox } from '@/ui/fields/Checkbox'
import { Field } from '@/ui/fields/Field'
import { Input } from '@/ui/fields/Input'
import {
  AlertDialog,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
} from '@/ui/layers/AlertDialog'
import { Alert } from '@/ui/page/Alert'
import { useSave } from '@/ui/record/useSave'
import type { Store, StorePlace } from './webStore'

interface DisconnectStoreProps {
  place: StorePlace
  store: Store
  onDisconnected: () => void
}

const WORD = 'DISCONNECT'

export function DisconnectStore({ place, store, onDisconnected }: DisconnectStoreProps) {
  const [isOpen, setOpen] = useState(false)
  return (
    <>
      <Alert
        variant="destructive"
        role="region"
        title="Danger zone — disconnect this store"
        actions={
          <Button variant="destructive" onClick={() => setOpen(true)}>
            Disconnect from this branch
          </Button>
        }
      >
        <p>
          Wrong store linked to this branch? Disconnect it here. This removes the connection, all
          product/category links, sync jobs, stock reservations and pending webhook events for{' '}
          <b>this branch only</b>. The WooCommerce store itself is untouched — products already on Woo stay
          there. Ingested order history is preserved for audit unless you tick the wipe option.
        </p>
        <p>Connected to: {store.store_url}</p>
      </Alert>
      {isOpen && (
        <DisconnectDialog
          place={place}
          store={store}
          onClose={() => setOpen(false)}
          onDisconnected={onDisconnected}
        />
      )}
    </>
  )
}

function DisconnectDialog({
  place,
  store,
  onClose,
  onDisconnected,
}: DisconnectStoreProps & { onClose: () => void }) {
  const [typed, setTyped] = useState('')
  const [wipeOrders, setWipe] = useState(false)
  const disconnect = useSave(
    () =>
      callServerFunction(
        'woocommerce-disconnect-store',
        { branchId: place.branchId, wipeOrders },
        { fallback: 'Disconnect failed' },
      ),
    {
      success: 'WooCommerce store disconnected from this branch',
      refresh: ['woocommerce_stores'],
      onSaved() {
        onDisconnected()
        onClose()
      },
    },
  )
  return (
    <AlertDialog open onOpenChange={() => disconnect.isPending || onClose()}>
      <AlertDialogContent>
        <AlertDialogHeader>
          <AlertDialogTitle>Disconnect WooCommerce store?</AlertDialogTitle>
          <AlertDialogDescription>
            This will disconnect {store.store_url} from this branch and remove all product links, category
            links, sync jobs, stock reservations and pending webhook events.
          </AlertDialogDescription>
        </AlertDialogHeader>
        <Alert variant="warning">
          Nothing is deleted on the WooCommerce store itself. New online orders will stop reaching the POS
          until you connect a store again.
        </Alert>
        <Field
          inline
          label={
            <>
              Also delete ingested order history for this branch (<b>irreversible</b>). Leave off to keep past
              online orders visible in reports.
            </>
          }
          hint="Orders that are still to be handed out stay."
        >
          {(aria) => (
            <Checkbox {...aria} checked={wipeOrders} onCheckedChange={(next) => setWipe(next === true)} />
          )}
        </Field>
        <Field label={`Type ${WORD} to confirm`}>
          {(aria) => (
            <Input {...aria} autoComplete="off" placeholder={WORD} value={typed} onValueChange={setTyped} />
          )}
        </Field>
        <AlertDialogFooter>
          <AlertDialogCancel disabled={disconnect.isPending}>Cancel</AlertDialogCancel>
          <Button
            variant="destructive"
            disabled={disconnect.isPending || typed.trim().toUpperCase() !== WORD}
            onClick={() => disconnect.mutate()}
          >
            {disconnect.isPending ? 'Disconnecting…' : 'Disconnect'}
          </Button>
        </AlertDialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  )
}
