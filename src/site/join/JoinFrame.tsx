import { CircleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button } from '@/ui/Button'

/** One column for a phone. Its height is that of the page without a keyboard, so that nothing moves when one opens. */
export function JoinFrame({ children }: { children: ReactNode }) {
  return (
    <main className="grid min-h-svh bg-card px-4 py-8 text-card-foreground sm:place-items-center">
      <div className="mx-auto grid w-full max-w-sm content-start gap-6">{children}</div>
    </main>
  )
}

export function JoinProblem({ text, onRetry }: { text: string; onRetry?: () => void }) {
  return (
    <div role="alert" className="grid justify-items-center gap-3 py-16 text-center text-base">
      <CircleAlert aria-hidden className="size-8 text-muted-foreground" />
      <p className="text-balance">{text}</p>
      {onRetry && (
        <Button variant="outline" size="lg" onClick={onRetry}>
          Try again
        </Button>
      )}
    </div>
  )
}
