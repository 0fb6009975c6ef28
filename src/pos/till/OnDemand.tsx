import { type ReactNode, Suspense, useEffect, useState } from 'react'
import { ErrorBoundary } from '@/core/errors/ErrorBoundary'
import { opensAgain } from '@/core/serviceWorker/offlineCopy'
import {
  AlertDialog,
  AlertDialogAction,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
} from '@/ui/layers/AlertDialog'
import type { DialogName } from './till'
import { useTill, useTillState } from './useTill'

interface OnDemandProps {
  /** Which dialogs are in it. */
  names: readonly DialogName[]
  /** Components from `onDemand`. */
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
    <ErrorBoundary
      resetKey={isOpen}
      fallback={<NotOpened open={isOpen} onClose={close} title="This could not be opened" />}
    >
      <Suspense fallback={isOpen && <OnItsWay onClose={close} />}>{children}</Suspense>
    </ErrorBoundary>
  )
}

/** Its files come within moments, or not before the line is back. */
const PATIENCE_MS = 2000

function OnItsWay({ onClose }: { onClose: () => void }) {
  const [isLate, setLate] = useState(false)
  useEffect(() => {
    const timer = setTimeout(setLate, PATIENCE_MS, true)
    return () => clearTimeout(timer)
  }, [])
  return (
    <NotOpened
      open={isLate}
      onClose={onClose}
      title="This has not arrived yet"
      advice="It opens by itself as soon as the connection is back."
    />
  )
}

interface NotOpenedProps {
  open: boolean
  onClose: () => void
  title: string
  advice?: string
}

function NotOpened({ open, onClose, title, advice }: NotOpenedProps) {
  const [mayReload, setMayReload] = useState(false)
  useEffect(() => {
    if (open) void opensAgain().then(setMayReload)
  }, [open])
  return (
    <AlertDialog open={open} onOpenChange={onClose}>
      <AlertDialogContent>
        <AlertDialogHeader>
          <AlertDialogTitle>{title}</AlertDialogTitle>
          <AlertDialogDescription>
            {['The order on the screen is safe.', advice].filter(Boolean).join(' ')}
          </AlertDialogDescription>
        </AlertDialogHeader>
        <AlertDialogFooter>
          <AlertDialogCancel>Back to the till</AlertDialogCancel>
          {mayReload && (
            <AlertDialogAction onClick={() => window.location.reload()}>Reload</AlertDialogAction>
          )}
        </AlertDialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  )
}
