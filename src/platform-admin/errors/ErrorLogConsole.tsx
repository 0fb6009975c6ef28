import { useQuery, useQueryClient } from '@tanstack/react-query'
import { Building2, CircleAlert, FlaskConical, RefreshCw, Siren } from 'lucide-react'
import { useLocation } from 'react-router'
import { count } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { CountCard } from '@/ui/figures/CountCard'
import { StatRow } from '@/ui/figures/StatCard'
import { TabbedSections } from '@/ui/page/TabbedSections'
import { useSave } from '@/ui/record/useSave'
import { useAddress } from '@/ui/useAddress'
import { listPath } from '../console/listPath'
import { DemoRequests } from './DemoRequests'
import { ErrorList, TABLE } from './ErrorList'
import { errorFigures, sendTestError } from './errorLog'

const OPEN = { is_resolved: 'false' }

/** What went wrong on screens, tills and the server, for all companies. */
export function ErrorLogConsole() {
  const [params, change] = useAddress()
  const { pathname } = useLocation()
  const { data: figures, isError } = useQuery(errorFigures)
  const client = useQueryClient()
  const readAgain = () =>
    [['error_logs'], ['customers', 'demo-requests']].map((queryKey) => client.invalidateQueries({ queryKey }))
  /** Where what a figure counts is listed. */
  const listAt = (list: string, filters?: Record<string, string>) =>
    listPath({ pathname, params }, TABLE, list, filters)
  const refreshButton = (
    <Button size="sm" variant="outline" aria-label="Refresh" title="Refresh" onClick={readAgain}>
      <RefreshCw />
    </Button>
  )
  const figure = { failed: isError }
  return (
    <div className="flex min-h-0 grow flex-col gap-4">
      <StatRow>
        <CountCard
          {...figure}
          label="Total Unresolved"
          icon={CircleAlert}
          color="warning"
          count={figures?.open}
          sub={figures && `Reports: ${count(figures.reports)}`}
          to={listAt('all', OPEN)}
        />
        <CountCard
          {...figure}
          label="Demo Requests"
          icon={Building2}
          color="info"
          count={figures?.demo_requests}
          sub="See Demo Requests tab"
          to={listAt('demo-requests')}
        />
        <CountCard
          {...figure}
          label="Demo Failures"
          icon={FlaskConical}
          color="warning"
          count={figures?.demo}
          sub="Unresolved"
          to={listAt('demo-errors', OPEN)}
        />
        <CountCard
          {...figure}
          label="Critical Errors"
          icon={Siren}
          color="destructive"
          count={figures?.critical}
          sub="Unresolved"
          to={listAt('all', { ...OPEN, severity: 'critical' })}
        />
      </StatRow>
      <TabbedSections
        value={params.get(TABLE) ?? 'all'}
        onValueChange={(list) => change((now) => now.set(TABLE, list))}
        tabs={[
          {
            value: 'all',
            label: 'All Errors',
            badge: figures?.open,
            content: (
              <ErrorList
                list="all"
                label="All Error Logs"
                toolbar={
                  <>
                    {refreshButton}
                    <TestButtons />
                  </>
                }
              />
            ),
          },
          {
            value: 'demo-requests',
            label: 'Demo Requests',
            content: <DemoRequests refreshButton={refreshButton} />,
          },
          {
            value: 'demo-errors',
            label: 'Demo Errors',
            badge: figures?.demo,
            content: <ErrorList list="demo" label="Demo Seeding Errors" toolbar={refreshButton} />,
          },
          {
            value: 'user-errors',
            label: 'User Errors',
            badge: figures?.user,
            content: <ErrorList list="user" label="User-Triggered Errors" toolbar={refreshButton} />,
          },
          {
            value: 'system-errors',
            label: 'System Errors',
            badge: figures?.system,
            content: <ErrorList list="system" label="System / Backend Errors" toolbar={refreshButton} />,
          },
        ]}
      />
    </div>
  )
}

function TestButtons() {
  const sending = useSave(sendTestError, {
    success: 'Test error logged',
    failure: 'Failed',
    refresh: ['error_logs'],
  })
  return (
    <>
      <Button size="sm" variant="outline" disabled={sending.isPending} onClick={() => sending.mutate('low')}>
        Test Low
      </Button>
      <Button
        size="sm"
        variant="outline"
        disabled={sending.isPending}
        onClick={() => sending.mutate('critical')}
      >
        Test Critical
      </Button>
    </>
  )
}
