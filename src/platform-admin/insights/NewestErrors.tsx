import { formatDistanceToNow } from 'date-fns'
import { ErrorSeverity } from '../errors/ErrorSeverity'
import type { NewestError } from './platformActivity'

export function NewestErrors({ errors }: { errors: readonly NewestError[] }) {
  if (errors.length === 0) return <p className="text-muted-foreground">No recent errors. 🎉</p>
  return (
    <ul className="divide-y border-y">
      {errors.map((error) => (
        <li key={error.id} className="flex min-w-0 items-baseline gap-3 py-1.5">
          <div className="min-w-0 grow">
            <p className="truncate" title={error.error_message ?? undefined}>
              <span className="font-medium">{error.error_type}</span>{' '}
              <span className="text-muted-foreground">{error.error_message}</span>
            </p>
            <p className="truncate text-muted-foreground text-xs">
              {error.user_email || 'system'} · {formatDistanceToNow(error.timestamp, { addSuffix: true })}
            </p>
          </div>
          <ErrorSeverity {...error} />
        </li>
      ))}
    </ul>
  )
}
