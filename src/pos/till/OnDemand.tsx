import { type ReactNode, Suspense, useState } from 'react'
import { ErrorBoundary } from '@/core/errors/ErrorBoundary'
import {
  AlertDialog,
  AlertDialogAction,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
} from '@/ui/AlertDialog'
import type { DialogName } from './till'
import { useTill, useTillState } from './useTill'

interface OnDemandProps {
  /** Which dialogs are in it. */
  names: readonly DialogName[]
  /** Components from `lazy`. */
  children: ReactNode
}

/**
 * For dialogs that few shifts need: their files are fetched when the first of them is opened. A new till may lose its line
 * before it has them all; that, or a fault in a dialog, must not take the customer's order off the screen.
 */
export function OnDemand({ names, children }: OnDemandProps) {
  const till = useTill()
  const isOpen = useTillState(({ dialogs }) => names.some((name) => dialogs[name] !== undefined))
  const [isWanted, want] = useState(false)
  if (isOpen && !isWanted) want(true)
  if (!isWanted) return null
  const close = () => {
    for (const name of names) if (till.read().dialogs[name]) till.close(name)
  }
  return (
    <ErrorBoundary resetKey={isOpen} fallback={<NotOpened open={isOpen} onClose={close} />}>
      <Suspense>{children}</Suspense>
    </ErrorBoundary>
  )
}

const NotOpened = ({ open, onClose }: { open: boolean; onClose: () => void }) => (
  <AlertDialog open={open} onOpenChange={onClose}>
    <AlertDialogContent>
      <AlertDialogHeader>
        <AlertDialogTitle>This could not be opened</AlertDialogTitle>
        <AlertDialogDescription>
          The order on the screen is safe. Check the connection and reload the till.
        </AlertDialogDescription>
      </AlertDialogHeader>
      <AlertDialogFooter>
        <AlertDialogCancel>Back to the till</AlertDialogCancel>
        <AlertDialogAction onClick={() => window.location.reload()}>Reload</AlertDialogAction>
      </AlertDialogFooter>
    </AlertDialogContent>
  </AlertDialog>
)
