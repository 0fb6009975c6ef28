import { useQuery } from '@tanstack/react-query'
import { ArrowRight, CircleAlert, Link2, RefreshCw, Sparkles, TrendingDown } from 'lucide-react'
import { count } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { StatCard, StatRow } from '@/ui/figures/StatCard'
import { Alert } from '@/ui/page/Alert'
import { Facts } from '@/ui/page/Facts'
import { LoadError } from '@/ui/page/LoadError'
import { Section } from '@/ui/page/Section'
import { Skeleton } from '@/ui/page/Skeleton'
import { isAll, linkedAccounts, newestEvents, openFaults, sumUp, TEST_EVENTS } from './integration'
import { useTestEvent } from './useSendNow'

export function EventOverview({ onShowFaults }: { onShowFaults: () => void }) {
  const { data: events, error, refetch } = useQuery(newestEvents)
  const { data: accounts } = useQuery(linkedAccounts)
  const { data: faults } = useQuery(openFaults)
  if (!events) {
    return error ? (
      <LoadError what="The events" error={error} onRetry={refetch} />
    ) : (
      <Skeleton className="h-96" />
    )
  }
  const sums = sumUp(events)
  const stages: [string, number][] = [
    ['Deals Won', sums.dealsWon],
    ['Trials', sums.trials],
    ['Active Subs', sums.activeSubscriptions],
    ['Churn Risk', sums.churnRisk],
  ]
  return (
    <div className="space-y-4">
      <StatRow>
        <StatCard label="Linked Accounts" icon={Link2} value={count(accounts)} sub="Mapped tenants" />
        <StatCard
          label="Trials"
          icon={Sparkles}
          color="info"
          value={count(sums.trials)}
          sub="From TQ Online"
        />
        <StatCard
          label="Sync Rate"
          icon={RefreshCw}
          color="success"
          value={`${sums.syncRate}%`}
          sub={`${count(sums.delivered)}/${count(events.length)}`}
        />
        <StatCard
          label="Churn Risk"
          icon={TrendingDown}
          color="warning"
          value={count(sums.churnRisk)}
          sub="Signals sent"
        />
        <StatCard
          label="Open Faults"
          icon={CircleAlert}
          color={faults ? 'warning' : 'success'}
          value={count(faults)}
          sub="Need attention"
        />
      </StatRow>
      <Section
        title="Integration Funnel"
        note={isAll(events) ? undefined : `Of the last ${count(events.length)} events`}
      >
        <ol className="flex flex-wrap items-center gap-x-4 gap-y-2">
          {stages.map(([label, number], place) => (
            <li key={label} className="flex items-center gap-4">
              {place > 0 && <ArrowRight aria-hidden className="size-4 text-muted-foreground" />}
              <span>
                <span className="font-semibold tabular-nums">{count(number)}</span>{' '}
                <span className="text-muted-foreground">{label}</span>
              </span>
            </li>
          ))}
        </ol>
      </Section>
      <div className="grid gap-4 lg:grid-cols-2">
        <Going
          title="Inbound (TQ Online → Tillora)"
          note="Events received from TQ Online"
          {...sums.inbound}
        />
        <Going title="Outbound (Tillora → TQ Online)" note="Events sent to TQ Online" {...sums.outbound} />
      </div>
      <TestEvents />
      {Boolean(faults) && (
        <Alert
          variant="warning"
          title={`${count(faults)} open integration failure${faults === 1 ? '' : 's'}`}
          actions={
            <Button variant="outline" size="sm" onClick={onShowFaults}>
              View Faults
            </Button>
          }
        >
          Review and retry failed sync events to maintain data consistency.
        </Alert>
      )}
    </div>
  )
}

type GoingProps = { title: string; note: string } & ReturnType<typeof sumUp>['inbound']

function Going({ title, note, count: all, types }: GoingProps) {
  return (
    <Section title={title} note={note} action={<strong className="tabular-nums">{count(all)}</strong>}>
      <Facts
        facts={types.map(({ type, count: number }) => ({
          label: type.replaceAll('_', ' '),
          value: count(number),
        }))}
      />
    </Section>
  )
}

function TestEvents() {
  const sending = useTestEvent()
  return (
    <Section title="Send Test Events">
      <div className="flex flex-wrap gap-2">
        {TEST_EVENTS.map((type) => (
          <Button
            key={type}
            variant="outline"
            size="sm"
            disabled={sending.isPending}
            onClick={() =>
              sending.mutate({
                action: 'send_event',
                event_type: type,
                entity_type: 'test',
                entity_id: null,
                payload: { test: true, event_type: type, timestamp: new Date().toISOString() },
              })
            }
          >
            {type}
          </Button>
        ))}
      </div>
    </Section>
  )
}
