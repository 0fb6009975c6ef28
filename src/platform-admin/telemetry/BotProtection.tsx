import { useQuery } from '@tanstack/react-query'
import { RefreshCw, ShieldCheck } from 'lucide-react'
import { ReportChart } from '@/frame/output/ReportChart'
import { capitalised } from '@/shared/capitals'
import { failureText } from '@/shared/failures/failures'
import { count, day } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { StatCard, StatRow } from '@/ui/figures/StatCard'
import { State } from '@/ui/figures/State'
import { Alert } from '@/ui/page/Alert'
import { EmptyState } from '@/ui/page/EmptyState'
import { Section } from '@/ui/page/Section'
import { Skeleton } from '@/ui/page/Skeleton'
import { type BotChecks, botChecks, solveRate } from './edge'

const CHART_HEIGHT = 220

/** How people, and what isn't people, fare with the check on the sign-in and sign-up pages. */
export function BotProtection() {
  const { data, error, isFetching, refetch } = useQuery(botChecks)
  return (
    <Section
      title="Turnstile Bot Protection"
      note="As the server checks those who sign in or sign up"
      action={
        <div className="flex items-center gap-3">
          <State>Managed Mode</State>
          <Button size="sm" variant="outline" disabled={isFetching} onClick={() => refetch()}>
            <RefreshCw className={cn(isFetching && 'animate-spin')} /> Refresh
          </Button>
        </div>
      }
    >
      {error ? (
        <Alert variant="warning" title={failureText(error)}>
          Ensure your Cloudflare API token has Turnstile permissions (Account → Turnstile → Read)
        </Alert>
      ) : data ? (
        <Checks checks={data} />
      ) : (
        <Skeleton className="h-64" />
      )}
    </Section>
  )
}

function Checks({ checks }: { checks: BotChecks }) {
  const { stats_24h, stats_7d, daily_breakdown, widget_count, widgets } = checks
  const days = daily_breakdown.map(({ date, passed, failed }) => ({
    day: day(date).replace(/ \d+$/, ''),
    passed,
    failed,
  }))
  return (
    <div className="flex flex-col gap-4">
      <StatRow>
        <StatCard
          label="Challenges (24h)"
          value={count(stats_24h.total)}
          sub={stats_24h.total > 0 ? 'All companies' : 'Nobody was challenged'}
        />
        <StatCard
          label="Solve Rate (24h)"
          value={solveRate(stats_24h)}
          sub={stats_7d.total > 0 ? `${solveRate(stats_7d)} in 7 days` : 'No challenges in 7 days'}
        />
        <StatCard
          label="Failures (24h)"
          value={count(stats_24h.failed)}
          sub="Stopped before they could sign in"
        />
        <StatCard label="Active Widgets" value={count(widget_count)} sub="Registered with Cloudflare" />
      </StatRow>
      {stats_24h.total === 0 && (
        <EmptyState
          icon={ShieldCheck}
          className="py-6"
          title="No Turnstile challenges recorded yet."
          description="Challenges will appear here after users log in or sign up."
        />
      )}
      {stats_7d.total > 0 && (
        <Section
          title="Authentication Attempts (7 Days)"
          action={<State>{`${solveRate(stats_7d)} solve rate`}</State>}
        >
          <ReportChart
            type="bar"
            data={days}
            xKey="day"
            series={[
              { key: 'passed', label: 'Passed' },
              { key: 'failed', label: 'Failed' },
            ]}
            height={CHART_HEIGHT}
          />
        </Section>
      )}
      {widgets.length > 0 && (
        <Section title="Registered Turnstile Widgets">
          <ul className="divide-y">
            {widgets.map(({ name, sitekey, domains, mode, bot_fight_mode }) => (
              <li key={sitekey} className="flex flex-wrap items-baseline gap-x-4 gap-y-1 py-2">
                <b>{name || 'Unnamed Widget'}</b>
                <span className="wrap-anywhere font-mono text-xs">{sitekey}</span>
                <span className="text-muted-foreground">{domains.join(', ')}</span>
                <span className="ml-auto text-muted-foreground">
                  {capitalised(mode)}
                  {bot_fight_mode && ' · Bot Fight ON'}
                </span>
              </li>
            ))}
          </ul>
        </Section>
      )}
    </div>
  )
}
