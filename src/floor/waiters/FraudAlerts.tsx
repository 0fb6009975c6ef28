import type { UseQueryResult } from '@tanstack/react-query'
import { TriangleAlert } from 'lucide-react'
import { dateTime } from '@/shared/officeText'
import { cn } from '@/ui/cn'
import { Badge } from '@/ui/figures/Badge'
import { LoadError } from '@/ui/page/LoadError'
import { Section } from '@/ui/page/Section'
import type { FraudAlert } from './waiterPerformance'

export function FraudAlerts({ found }: { found: UseQueryResult<FraudAlert[]> }) {
  const { data: alerts, error, refetch } = found
  return (
    <Section title="Active Fraud Alerts">
      {error ? (
        // An empty list would be good news.
        <LoadError what="The alerts" error={error} onRetry={refetch} />
      ) : !alerts ? (
        <p className="text-muted-foreground">Loading...</p>
      ) : alerts.length === 0 ? (
        <p className="text-muted-foreground">No active alerts — all clear ✓</p>
      ) : (
        <ul className="border-t">
          {alerts.map((alert) => (
            <Alert key={alert.id} alert={alert} />
          ))}
        </ul>
      )}
    </Section>
  )
}

function Alert({ alert }: { alert: FraudAlert }) {
  const { waiter, severity, alert_type, details, created_at } = alert
  const isHigh = severity === 'high'
  return (
    <li className="flex gap-3 border-b py-3">
      <TriangleAlert
        aria-hidden
        className={cn('mt-0.5 size-4 shrink-0', isHigh ? 'text-destructive' : 'text-warning')}
      />
      <div className="min-w-0 grow">
        <div className="flex flex-wrap items-center gap-2">
          <span className="font-medium">{waiter?.full_name || 'Unknown'}</span>
          {severity && <Badge variant={isHigh ? 'destructive' : 'outline'}>{severity}</Badge>}
          <Badge variant="outline">{alert_type.replaceAll('_', ' ')}</Badge>
        </div>
        {details !== null && (
          <p className="wrap-anywhere text-muted-foreground">
            {typeof details === 'string' ? details : JSON.stringify(details)}
          </p>
        )}
      </div>
      <time dateTime={created_at} className="shrink-0 text-muted-foreground text-xs tabular-nums">
        {dateTime(created_at)}
      </time>
    </li>
  )
}
