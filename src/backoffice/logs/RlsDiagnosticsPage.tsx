import { CircleAlert, CircleCheck, CircleX, Play, TriangleAlert } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useAuth } from '@/core/session/AuthProvider'
import { isOperatorRole } from '@/core/session/operatorRole'
import { failureText } from '@/shared/failures/failures'
import { count } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from '@/ui/dataTable/Table'
import { Badge } from '@/ui/figures/Badge'
import { notify } from '@/ui/layers/toast'
import { EmptyState } from '@/ui/page/EmptyState'
import { PageHeader } from '@/ui/page/PageHeader'
import { Section } from '@/ui/page/Section'
import { TabbedSections } from '@/ui/page/TabbedSections'
import {
  probeTable,
  probeWrites,
  type ReadProbe,
  RLS_DIAGNOSTIC_TABLES,
  type WriteProbe,
} from './rlsDiagnostics'

const STATUSES = {
  ok: { label: 'OK', badge: 'success', Icon: CircleCheck },
  pass: { label: 'OK', badge: 'success', Icon: CircleCheck },
  denied: { label: 'Denied', badge: 'secondary', Icon: CircleAlert },
  fail: { label: 'Fail', badge: 'destructive', Icon: CircleX },
  error: { label: 'Error', badge: 'destructive', Icon: CircleX },
} as const

function StatusBadge({ status }: { status: keyof typeof STATUSES }) {
  const { label, badge, Icon } = STATUSES[status]
  return (
    <Badge variant={badge}>
      <Icon aria-hidden /> {label}
    </Badge>
  )
}

function RulesIcon({ isOn }: { isOn?: boolean }) {
  return isOn ? (
    <CircleCheck role="img" aria-label="On" className="size-4 text-success" />
  ) : (
    <TriangleAlert role="img" aria-label="Off or unknown" className="size-4 text-warning" />
  )
}

interface ProbesProps<Probe> {
  columns: readonly {
    header: string
    numeric?: boolean
    hideOnPhone?: true
    cell: (probe: Probe) => ReactNode
  }[]
  probes: readonly Probe[]
  nameOf: (probe: Probe) => string
  before: string
}

function Probes<Probe extends ReadProbe | WriteProbe>({
  columns,
  probes,
  nameOf,
  before,
}: ProbesProps<Probe>) {
  if (probes.length === 0) return <EmptyState title={before} />
  const seen = (hideOnPhone?: boolean) => cn(hideOnPhone && 'max-sm:hidden')
  return (
    <Table>
      <TableHeader>
        <TableRow>
          {columns.map(({ header, numeric, hideOnPhone }) => (
            <TableHead key={header} numeric={numeric} className={seen(hideOnPhone)}>
              {header}
            </TableHead>
          ))}
          <TableHead>Status</TableHead>
          <TableHead className="max-sm:hidden">Detail</TableHead>
        </TableRow>
      </TableHeader>
      <TableBody>
        {probes.map((probe) => (
          <TableRow key={nameOf(probe)}>
            {columns.map(({ header, numeric, hideOnPhone, cell }, place) => (
              <TableCell key={header} numeric={numeric} className={seen(hideOnPhone)}>
                {cell(probe)}
                {place === 0 && probe.detail && (
                  <p className="wrap-anywhere text-muted-foreground text-xs sm:hidden">{probe.detail}</p>
                )}
              </TableCell>
            ))}
            <TableCell>
              <StatusBadge status={probe.status} />
            </TableCell>
            <TableCell className="wrap-anywhere text-pretty max-sm:hidden">{probe.detail || '—'}</TableCell>
          </TableRow>
        ))}
      </TableBody>
    </Table>
  )
}

const READ_COLUMNS: ProbesProps<ReadProbe>['columns'] = [
  { header: 'Table', cell: ({ table }) => table },
  {
    header: 'Expected scope',
    hideOnPhone: true,
    cell: ({ scope }) => <Badge variant="outline">{scope}</Badge>,
  },
  { header: 'RLS', hideOnPhone: true, cell: ({ rlsEnabled }) => <RulesIcon isOn={rlsEnabled} /> },
  {
    header: 'Visible rows',
    numeric: true,
    hideOnPhone: true,
    cell: ({ visibleRows }) => count(visibleRows),
  },
]

const WRITE_COLUMNS: ProbesProps<WriteProbe>['columns'] = [
  { header: 'Test', cell: ({ test }) => test },
  {
    header: 'Expected',
    hideOnPhone: true,
    cell: ({ expected }) => <Badge variant="outline">{expected}</Badge>,
  },
  {
    header: 'Outcome',
    hideOnPhone: true,
    cell: ({ outcome }) => <Badge variant="outline">{outcome}</Badge>,
  },
]

/** Tries with the rights of who is signed in whether companies and branches are kept apart. */
export default function RlsDiagnosticsPage() {
  const { tenantId, branchId } = usePortalContext().context
  const { user, userRole } = useAuth()
  const [isRunning, setRunning] = useState(false)
  const [reads, setReads] = useState<ReadProbe[]>([])
  const [writes, setWrites] = useState<WriteProbe[]>([])

  async function run() {
    setRunning(true)
    setReads([])
    setWrites([])
    try {
      let faults = 0
      for (const probed of RLS_DIAGNOSTIC_TABLES) {
        const probe = await probeTable(probed)
        faults += Number(probe.status === 'fail' || probe.status === 'error')
        setReads((before) => [...before, probe])
      }
      const found = await probeWrites({
        tenantId,
        branchId,
        userId: user?.id,
        isOperator: isOperatorRole(userRole),
      })
      setWrites(found)
      faults += found.filter(({ status }) => status === 'fail').length
      if (faults) notify.warning(`Diagnostics complete: ${faults} ${faults === 1 ? 'fault' : 'faults'} found`)
      else notify.success('Diagnostics complete')
    } catch (error) {
      notify.error(`Diagnostics failed: ${failureText(error)}`)
    } finally {
      setRunning(false)
    }
  }

  return (
    <>
      <PageHeader
        title="RLS Diagnostics"
        subtitle="Run live read/write probes against tenant- and branch-scoped tables using your current session."
        actions={
          <Button disabled={isRunning} onClick={run}>
            <Play /> {isRunning ? 'Running...' : 'Run Diagnostics'}
          </Button>
        }
      />
      <Section title="Current scope">
        <dl className="grid grid-cols-[auto_1fr] gap-x-4 gap-y-1">
          <dt className="text-muted-foreground">Tenant:</dt>
          <dd className="wrap-anywhere select-text">{tenantId ?? '—'}</dd>
          <dt className="text-muted-foreground">Branch:</dt>
          <dd className="wrap-anywhere select-text">{branchId ?? '—'}</dd>
        </dl>
      </Section>
      <TabbedSections
        tabs={[
          {
            value: 'read',
            label: 'Read probes',
            badge: reads.length,
            content: (
              <Probes
                columns={READ_COLUMNS}
                probes={reads}
                nameOf={({ table }) => table}
                before="Click Run Diagnostics to begin."
              />
            ),
          },
          {
            value: 'write',
            label: 'Write probes',
            badge: writes.length,
            content: (
              <Probes
                columns={WRITE_COLUMNS}
                probes={writes}
                nameOf={({ test }) => test}
                before="No write probes run yet."
              />
            ),
          },
        ]}
      />
    </>
  )
}
