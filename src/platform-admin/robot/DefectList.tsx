import { CircleCheck, Wrench } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { titled } from '@/shared/capitals'
import { cn } from '@/ui/cn'
import { SegmentedToggle } from '@/ui/fields/SegmentedToggle'
import { Badge } from '@/ui/figures/Badge'
import { EmptyState } from '@/ui/page/EmptyState'
import { Section } from '@/ui/page/Section'
import { Chevron } from './ModuleResultGroup'
import { SeverityBadge } from './RunSigns'
import { isClean, type RobotDefect, type RobotRun, severityRank } from './runs'

export type DefectOrder = 'severity' | 'module' | 'status'

const ORDERS = (['severity', 'module', 'status'] as const).map((value) => ({ value, label: value }))

export const sorted = (defects: readonly RobotDefect[], by: DefectOrder): RobotDefect[] =>
  defects.toSorted((one, other) =>
    by === 'severity'
      ? severityRank(one.severity) - severityRank(other.severity)
      : (one[by] ?? '').localeCompare(other[by] ?? ''),
  )

interface DefectListProps {
  run: RobotRun
  defects: readonly RobotDefect[]
  order: DefectOrder
  onOrder: (order: DefectOrder) => void
}

export function DefectList({ run, defects, order, onOrder }: DefectListProps) {
  const [openId, setOpenId] = useState<string>()
  if (defects.length === 0) {
    return (
      <EmptyState
        icon={CircleCheck}
        title="No defects found!"
        description={
          isClean(run) ? 'All tests passed without issues.' : 'See the test results for what didn’t pass.'
        }
      />
    )
  }
  const fixed = defects.filter(({ auto_fixed }) => auto_fixed).length
  return (
    <Section
      title="Defects"
      note={`${defects.length} found${fixed > 0 ? `, ${fixed} auto-fixed` : ''}`}
      action={<SegmentedToggle label="Sort" options={ORDERS} value={order} onChange={onOrder} />}
    >
      <ul className="border-t">
        {sorted(defects, order).map((defect) => (
          <Defect
            key={defect.id}
            defect={defect}
            isOpen={defect.id === openId}
            onToggle={() => setOpenId(defect.id === openId ? undefined : defect.id)}
          />
        ))}
      </ul>
    </Section>
  )
}

function Defect({
  defect,
  isOpen,
  onToggle,
}: {
  defect: RobotDefect
  isOpen: boolean
  onToggle: () => void
}) {
  const { severity, module, issue, auto_fixed, status, root_cause, proposed_fix, route } = defect
  return (
    <li className={cn('border-b', auto_fixed && 'bg-info/8')}>
      <button
        type="button"
        aria-expanded={isOpen}
        onClick={onToggle}
        className="focus-ring flex min-h-row w-full items-center gap-3 rounded-sm px-2 py-1 text-left hover:bg-muted/60 max-sm:flex-wrap"
      >
        <Chevron isOpen={isOpen} />
        <SeverityBadge severity={severity} />
        <span className="shrink-0 font-medium">{titled(module)}</span>
        <span className="min-w-0 grow truncate max-sm:basis-full">{issue}</span>
        {auto_fixed && (
          <Badge variant="info">
            <Wrench /> Fixed
          </Badge>
        )}
        <Badge variant="outline">{status}</Badge>
      </button>
      {isOpen && (
        <dl className="grid gap-4 px-9 pb-4 sm:grid-cols-3">
          <Field label="Root Cause">{root_cause || 'Not identified'}</Field>
          <Field label={auto_fixed ? 'Fix Applied' : 'Proposed Fix'}>
            {proposed_fix || 'No fix suggested'}
          </Field>
          <Field label="Route">{route ? <code className="text-xs">{route}</code> : '—'}</Field>
          {auto_fixed && (
            <p className="text-info sm:col-span-3">Auto-fixed & verified via cascading re-test</p>
          )}
        </dl>
      )}
    </li>
  )
}

export const Field = ({ label, children }: { label: string; children: ReactNode }) => (
  <div className="min-w-0">
    <dt className="text-muted-foreground text-xs">{label}</dt>
    <dd className="wrap-anywhere whitespace-pre-line">{children}</dd>
  </div>
)
