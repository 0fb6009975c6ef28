/*
 * Catches what its children throw while rendering and shows a fallback or a crash panel in their
 * place. React first derives the failed state from the error, then `componentDidCatch` hands the
 * error to the reporter without waiting for it. The way back to the children is `handleReset`, run
 * by the panel's retry button or by a changed `resetKey`; children that throw again bring the
 * panel back.
 */
import { TriangleAlert } from 'lucide-react'
import { Component, type ErrorInfo, type ReactNode } from 'react'
import { Button } from '@/ui/Button'
import { PageHeading } from '@/ui/page/PageHeading'
import { reloadPage } from '../serviceWorker/offlineCopy'
import { isDomPatchCrash } from './domGuard'
import { logError } from './errorReporter'

interface ErrorBoundaryProps {
  children: ReactNode
  fallback?: ReactNode
  /** Another value, such as the address of another page, takes a failed screen away. */
  resetKey?: unknown
}

interface ErrorBoundaryState {
  /**
   * Kept apart from `error` because `throw null` is legal: the value alone could not tell a
   * failure from none.
   */
  hasError: boolean
  error: unknown
}

const WORKING: ErrorBoundaryState = { hasError: false, error: null }

export class ErrorBoundary extends Component<ErrorBoundaryProps, ErrorBoundaryState> {
  override state = WORKING

  static getDerivedStateFromError(error: unknown): ErrorBoundaryState {
    return { hasError: true, error }
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo): void {
    // A crash set off by an injected script is rated below critical, so the reporter logs it
    // without sending an alert.
    const isOutsideScript = isDomPatchCrash(error)
    void logError({
      errorType: isOutsideScript ? 'THIRD_PARTY_DOM_PATCH_CRASH' : 'REACT_CRASH',
      errorMessage: messageOf(error),
      stackTrace: error instanceof Error ? error.stack : undefined,
      context: {
        componentStack,
        type: 'react_error_boundary',
        source: isOutsideScript ? 'browser_extension_or_injected_script' : 'app',
      },
      severity: isOutsideScript ? 'high' : 'critical',
    })
  }

  override componentDidUpdate(previous: ErrorBoundaryProps): void {
    // While the children work, a new key changes nothing and they keep their state. The update
    // caused by the reset sees equal keys, so it does not reset again.
    if (this.state.hasError && previous.resetKey !== this.props.resetKey) this.handleReset()
  }

  /**
   * An arrow function, since the panel calls it without the boundary as `this`.
   */
  handleReset = (): void => this.setState(WORKING)

  override render(): ReactNode {
    const { children, fallback } = this.props
    if (!this.state.hasError) return children
    // A `fallback` of null counts as none and gives the panel.
    return fallback ?? <CrashPanel message={messageOf(this.state.error)} onRetry={this.handleReset} />
  }
}

const messageOf = (error: unknown): string => (error instanceof Error ? error.message : String(error))

function CrashPanel({ message, onRetry }: { message: string; onRetry: () => void }) {
  return (
    <main
      role="alert"
      className="grid min-h-dvh place-content-center justify-items-center gap-4 p-6 text-center"
    >
      <TriangleAlert aria-hidden className="size-16 text-destructive" strokeWidth={1.5} />
      <PageHeading className="font-heading font-semibold text-2xl">Something went wrong</PageHeading>
      <p className="max-w-md text-balance text-muted-foreground">
        An unexpected error occurred. The error has been automatically logged and our team will investigate.
      </p>
      {message && (
        <code className="max-h-40 w-full max-w-md select-text overflow-auto break-words rounded-md border bg-muted px-3 py-2 text-left text-xs">
          {message}
        </code>
      )}
      <div className="flex flex-wrap justify-center gap-2">
        <Button onClick={onRetry}>Try Again</Button>
        <Button variant="outline" onClick={reloadPage}>
          Reload Page
        </Button>
      </div>
    </main>
  )
}
