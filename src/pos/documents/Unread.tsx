import { WifiOff } from 'lucide-react'
import { isWithoutLine } from '@/device/queue/uploadErrors'
import { EmptyState } from '@/ui/page/EmptyState'
import { LoadError } from '@/ui/page/LoadError'

interface UnreadProps {
  /** "The quotes", as the beginning of a sentence. */
  what: string
  /** In place of what is said of it by itself. */
  title?: string
  /** Why it can't do without a line. */
  why?: string
  error: unknown
  onRetry: () => unknown
}

/** Stands for a list that only the backend has. */
export function Unread({ what, title, why, error, onRetry }: UnreadProps) {
  if (!isWithoutLine(error)) return <LoadError {...{ what, title, error, onRetry }} />
  return (
    <EmptyState
      icon={WifiOff}
      title={title ?? `${what} need a connection`}
      description={
        why ??
        `${title ? `${what} need a connection. ` : ''}They are safe, and show again when the line is back.`
      }
      action={{ label: 'Try again', onClick: onRetry }}
    />
  )
}
