import { type ReactNode, useState } from 'react'
import { Button } from '@/ui/Button'
import { Alert } from '@/ui/page/Alert'

interface DidYouKnowTipProps {
  storageId: string
  title?: string
  tone?: 'info' | 'warn'
  children: ReactNode
}

const tipKey = (storageId: string) => `tillora.dyk.${storageId}`

function isDismissed(storageId: string): boolean {
  try {
    return localStorage.getItem(tipKey(storageId)) === '1'
  } catch {
    return false
  }
}

/** Explains a screen until somebody has read it. It then stays away from this device. */
export function DidYouKnowTip({
  storageId,
  title = 'Did you know?',
  tone = 'info',
  children,
}: DidYouKnowTipProps) {
  const [isHidden, setHidden] = useState(() => isDismissed(storageId))
  if (isHidden) return null
  function dismiss() {
    setHidden(true)
    try {
      localStorage.setItem(tipKey(storageId), '1')
    } catch {
      // It comes back with the next start.
    }
  }
  return (
    <Alert
      variant={tone === 'warn' ? 'warning' : 'info'}
      actions={
        <Button variant="outline" size="sm" aria-label="Dismiss tip" onClick={dismiss}>
          Got it
        </Button>
      }
    >
      <p>
        <span className="mr-2 font-medium">{title}</span>
        {children}
      </p>
    </Alert>
  )
}
