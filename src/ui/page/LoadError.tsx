import { ErrorState } from '@/ui/page/ErrorState'

type LoadErrorProps = {
  /** "The terminals", as the beginning of a sentence. */
  what: string
  /** In place of "… could not be loaded". */
  title?: string
  error: unknown
  onRetry?: () => unknown
}

/** Stands where something could not be read: an empty place would say that there is nothing. */
export function LoadError({ what, title = `${what} could not be loaded`, error, onRetry }: LoadErrorProps) {
  return (
    <ErrorState
      title={title}
      safe="Nothing was changed."
      advice="Check the connection, then try again."
      onRetry={onRetry}
      detail={error instanceof Error ? error.message : undefined}
    />
  )
}
