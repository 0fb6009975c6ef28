/*
 * Lays out the warning strip that the browser banners share; it holds no state, so whoever renders
 * it decides when it goes.
 */
import { TriangleAlert, X } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button } from '@/ui/Button'

interface BrowserBannerProps {
  children: ReactNode
  action?: ReactNode
  /**
   * Must take the banner away itself: the button here does nothing but call it.
   */
  onDismiss: () => void
}

/** A strip over the top of every page, about the browser itself. */
export function BrowserBanner({ children, action, onDismiss }: BrowserBannerProps) {
  return (
    <div
      role="alert"
      className="fixed inset-x-0 top-0 z-50 flex items-center gap-3 border-warning/40 border-b bg-card px-4 py-2 text-sm shadow-sm"
    >
      <TriangleAlert aria-hidden className="size-4 shrink-0 text-warning" />
      <p className="min-w-0 flex-1">{children}</p>
      {action}
      <Button variant="ghost" size="icon" aria-label="Dismiss" onClick={onDismiss}>
        <X />
      </Button>
    </div>
  )
}
