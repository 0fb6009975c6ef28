import { RefreshCw, TriangleAlert } from 'lucide-react'
import { useCallback, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'

const RETRY_AFTER_SECONDS = 15

interface CatalogLoadErrorProps {
  /** None: the backend answered, with no product. */
  error: Error | null
  isRetrying: boolean
  onRetry: () => void
}

/** A till without goods says why, and keeps asking for them. */
export function CatalogLoadError({ error, isRetrying, onRetry }: CatalogLoadErrorProps) {
  const { secondsLeft, retry } = useCountdown(onRetry)
  return (
    <section
      role="alert"
      className={cn(
        'flex flex-wrap items-start gap-x-4 gap-y-3 rounded-lg border p-4',
        error ? 'border-destructive/40 bg-destructive/8' : 'border-warning/50 bg-warning/10',
      )}
    >
      <TriangleAlert
        aria-hidden
        className={cn('size-6 shrink-0', error ? 'text-destructive' : 'text-warning')}
      />
      <div className="grid min-w-60 flex-1 gap-1">
        <h2 className="font-semibold">
          {error ? 'Catalog could not load' : 'No products visible for this terminal'}
        </h2>
        {error ? (
          <>
            <p>Could not load products from the server.</p>
            <p className="break-all font-mono text-sm">{error.message || 'Network or permission error'}</p>
            <p>Check the terminal's internet connection.</p>
          </>
        ) : (
          <>
            <p>
              The server returned <strong>0 products</strong> for this branch.
            </p>
            <p>
              Likely causes: this user is not assigned to the correct branch, the branch has no products
              linked, or a permission rule blocked the read. Sign out and back in, or contact support.
            </p>
          </>
        )}
        <p className="text-muted-foreground text-sm tabular-nums">
          Retrying automatically in <strong>{secondsLeft}</strong>s…
        </p>
      </div>
      <Button variant={error ? 'destructive' : 'default'} disabled={isRetrying} onClick={retry}>
        <RefreshCw className={cn(isRetrying && 'animate-spin')} />
        {isRetrying ? 'Retrying…' : 'Retry now'}
      </Button>
    </section>
  )
}

function useCountdown(onRetry: () => void) {
  const [secondsLeft, setSecondsLeft] = useState(RETRY_AFTER_SECONDS)
  // The till may hand over a new function with every sale: counting anew each time, it would never ask.
  const latest = useRef(onRetry)
  useLayoutEffect(() => {
    latest.current = onRetry
  })
  const retry = useCallback(() => {
    setSecondsLeft(RETRY_AFTER_SECONDS)
    latest.current()
  }, [])
  useEffect(() => {
    const timer = setTimeout(() => (secondsLeft > 1 ? setSecondsLeft(secondsLeft - 1) : retry()), 1000)
    return () => clearTimeout(timer)
  }, [secondsLeft, retry])
  return { secondsLeft, retry }
}
