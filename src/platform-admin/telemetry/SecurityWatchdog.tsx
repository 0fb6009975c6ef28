import { useIsFetching, useQuery, useQueryClient } from '@tanstack/react-query'
import { Ban, LogIn, RefreshCw, ShieldAlert, Siren } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { useLocation } from 'react-router'
import { percent } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Switch } from '@/ui/fields/Switch'
import { CountCard } from '@/ui/figures/CountCard'
import { StatRow } from '@/ui/figures/StatCard'
import { TabbedSections } from '@/ui/page/TabbedSections'
import { useAddress } from '@/ui/useAddress'
import { listPath } from '../console/listPath'
import { BotProtection } from './BotProtection'
import { EdgeProtection } from './EdgeProtection'
import { AttemptList, BlockList, IncidentList, TABLE } from './SecurityLists'
import { securityFigures } from './security'
import { useSecurityAlerts } from './useSecurityAlerts'

const TABLES = ['login_attempts', 'blocked_ips', 'security_incidents']

/** Who tries to sign in, and whom the backend has stopped. */
export function SecurityWatchdog({ aside }: { aside?: ReactNode }) {
  const [params, change] = useAddress()
  const { pathname } = useLocation()
  const [isLive, setLive] = useState(true)
  const [hasSound, setSound] = useState(true)
  useSecurityAlerts(isLive, hasSound)
  const { data: figures, isError: failed } = useQuery(securityFigures)
  const listAt = (list: string, filters?: Record<string, string>) =>
    listPath({ pathname, params }, TABLE, list, filters)
  const toolbar = <RefreshButton />
  return (
    <div className="flex min-h-0 grow flex-col gap-4">
      <div className="flex flex-wrap items-center gap-x-6 gap-y-2">
        {aside}
        <div className="ml-auto flex items-center gap-x-6">
          {isLive && (
            <span className="inline-flex items-center gap-1.5 font-semibold text-success text-xs">
              <span aria-hidden className="size-2 animate-pulse rounded-full bg-success" /> LIVE
            </span>
          )}
          <Setting label="Sound" isOn={hasSound} onChange={setSound} />
          <Setting label="Live Alerts" isOn={isLive} onChange={setLive} />
        </div>
      </div>
      <StatRow>
        <CountCard
          failed={failed}
          label="Login Attempts (24h)"
          icon={LogIn}
          count={figures?.attempts}
          sub="All companies"
          to={listAt('attempts')}
        />
        <CountCard
          failed={failed}
          label="Failed Attempts (24h)"
          icon={ShieldAlert}
          color="destructive"
          count={figures?.failed}
          sub={
            figures &&
            (figures.attempts > 0
              ? `${percent((figures.failed / figures.attempts) * 100)} of all`
              : 'Nobody has signed in')
          }
          to={listAt('attempts', { success: 'false' })}
        />
        <CountCard
          failed={failed}
          label="Active IP Blocks"
          icon={Ban}
          color="warning"
          count={figures?.blocked}
          sub="Automatic ones end after 15 minutes"
          to={listAt('blocks', { is_active: 'true' })}
        />
        <CountCard
          failed={failed}
          label="Open Incidents"
          icon={Siren}
          color="warning"
          count={figures?.open_incidents}
          sub="To resolve or dismiss"
          to={listAt('incidents', { status: 'open' })}
        />
      </StatRow>
      <EdgeProtection />
      <TabbedSections
        value={params.get(TABLE) ?? 'incidents'}
        onValueChange={(list) => change((now) => now.set(TABLE, list))}
        tabs={[
          {
            value: 'incidents',
            label: 'Incidents',
            badge: figures?.open_incidents || undefined,
            content: <IncidentList toolbar={toolbar} />,
          },
          { value: 'blocks', label: 'Blocked IPs', content: <BlockList toolbar={toolbar} /> },
          { value: 'attempts', label: 'Login Log', content: <AttemptList toolbar={toolbar} /> },
          { value: 'turnstile', label: 'Turnstile', content: <BotProtection /> },
        ]}
      />
    </div>
  )
}

interface SettingProps {
  label: string
  isOn: boolean
  onChange: (isOn: boolean) => void
}

const Setting = ({ label, isOn, onChange }: SettingProps) => (
  // biome-ignore lint/a11y/noLabelWithoutControl: the switch is one
  <label className="flex items-center gap-2">
    {label} <Switch checked={isOn} onCheckedChange={onChange} />
  </label>
)

function RefreshButton() {
  const client = useQueryClient()
  const isReading = useIsFetching({ predicate: ({ queryKey }) => TABLES.includes(String(queryKey[0])) }) > 0
  return (
    <Button
      size="sm"
      variant="outline"
      disabled={isReading}
      onClick={() => TABLES.map((table) => client.invalidateQueries({ queryKey: [table] }))}
    >
      <RefreshCw className={cn(isReading && 'animate-spin')} /> {isReading ? 'Refreshing...' : 'Refresh Data'}
    </Button>
  )
}
