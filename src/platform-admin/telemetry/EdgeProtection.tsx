import { useQuery } from '@tanstack/react-query'
import { RefreshCw, ShieldBan } from 'lucide-react'
import { failureText } from '@/shared/failures/failures'
import { count } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { CountCard } from '@/ui/figures/CountCard'
import { StatCard, StatRow } from '@/ui/figures/StatCard'
import { State } from '@/ui/figures/State'
import { Alert } from '@/ui/page/Alert'
import { Section } from '@/ui/page/Section'
import { useSave } from '@/ui/record/useSave'
import { bandwidth, closeBlocked, edgeTraffic, edgeZone, syncedText } from './edge'

/** The firewall in front of the platform, and what comes through it. */
export function EdgeProtection() {
  const zone = useQuery(edgeZone)
  const isConnected = zone.isSuccess && !zone.isFetching
  return (
    <Section
      title="Cloudflare Edge Protection"
      note={zone.data && `Zone: ${zone.data}`}
      action={
        <State needs={zone.isError && !zone.isFetching ? 'now' : undefined}>
          {zone.isFetching ? 'Checking...' : zone.isError ? 'Disconnected' : 'Connected'}
        </State>
      }
    >
      {zone.isError && (
        <div className="flex flex-col items-start gap-3">
          <Alert variant="warning" title="Unable to connect to Cloudflare. Check API token and Zone ID.">
            {failureText(zone.error)}
          </Alert>
          <Button size="sm" variant="outline" disabled={zone.isFetching} onClick={() => zone.refetch()}>
            Retry Connection
          </Button>
        </div>
      )}
      {isConnected && <Traffic />}
    </Section>
  )
}

function Traffic() {
  const { data, isError, isFetching, refetch } = useQuery(edgeTraffic)
  const syncing = useSave(closeBlocked, {
    success: syncedText,
    failure: 'Failed to sync IPs to Cloudflare',
    refresh: ['edge'],
  })
  return (
    <div className="flex flex-col gap-4">
      <StatRow>
        <CountCard
          failed={isError}
          label="Requests (24h)"
          count={data?.total_requests}
          sub="To all companies’ pages"
        />
        <CountCard
          failed={isError}
          label="Cached"
          count={data?.cached_requests}
          sub="Answered without the backend"
        />
        <CountCard
          failed={isError}
          label="Threats Blocked"
          count={data?.threats_blocked}
          sub={data && `${count(data.waf_rules_count)} active WAF block rules on Cloudflare`}
        />
        <StatCard
          label="Bandwidth"
          value={data ? bandwidth(data.bandwidth_total) : '—'}
          sub={isError ? 'Could not be loaded' : 'Last 24 hours'}
        />
      </StatRow>
      <div className="flex flex-wrap gap-3">
        <Button size="sm" disabled={syncing.isPending} onClick={() => syncing.mutate()}>
          <ShieldBan /> {syncing.isPending ? 'Syncing...' : 'Sync Blocked IPs to WAF'}
        </Button>
        <Button size="sm" variant="outline" disabled={isFetching} onClick={() => refetch()}>
          <RefreshCw className={cn(isFetching && 'animate-spin')} /> Refresh
        </Button>
      </div>
      <p className="text-pretty text-muted-foreground text-xs">
        An address that a terminal or a signed-in person used within 30 days is never closed at the firewall.
        A block that has ended is lifted there within a minute or so.
      </p>
    </div>
  )
}
