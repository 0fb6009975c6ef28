import { useQuery } from '@tanstack/react-query'
import { Check, Printer } from 'lucide-react'
import { Button } from '@/ui/Button'
import { EmptyState } from '@/ui/page/EmptyState'
import { Facts } from '@/ui/page/Facts'
import { LoadError } from '@/ui/page/LoadError'
import { Section } from '@/ui/page/Section'
import { Skeleton } from '@/ui/page/Skeleton'
import { useSave } from '@/ui/record/useSave'
import { ChangeUnitStatus } from './ChangeUnitStatus'
import { serialUnit, unitName } from './serialUnits'
import { UnitStatus } from './UnitStatus'
import { UnitTimeline } from './UnitTimeline'
import { printUnitTraceabilityReport } from './unitReport'

interface SerialUnitSheetProps {
  unitId: string
  onStatusChanged?: () => void
}

/** One serial-numbered unit: what it is called, where it is, how to correct that, and all that has happened to it. */
export function SerialUnitSheet({ unitId, onStatusChanged }: SerialUnitSheetProps) {
  const { data: unit, error, refetch } = useQuery(serialUnit(unitId))
  const { mutate: print, isPending: isPrinting } = useSave(() => printUnitTraceabilityReport({ unitId }), {
    failure: 'Failed to print traceability report',
  })
  if (error && !unit) return <LoadError what="The unit" error={error} onRetry={refetch} />
  if (unit === null) return <EmptyState title="This unit is not here" />
  if (!unit) return <Skeleton className="h-40" />
  return (
    <div className="@container">
      <div className="grid items-start gap-x-12 gap-y-8 @3xl:grid-cols-2">
        <div className="grid gap-6">
          <div className="flex flex-wrap items-start justify-between gap-3">
            <div className="min-w-0">
              <h2 className="font-semibold text-lg tabular-nums wrap-anywhere">{unitName(unit)}</h2>
              <p className="text-muted-foreground">
                {unit.product?.name} · <UnitStatus status={unit.status} />
              </p>
            </div>
            <Button size="sm" variant="outline" disabled={isPrinting} onClick={() => print()}>
              <Printer />
              Print traceability
            </Button>
          </div>
          <Section title="Identifiers">
            {unit.identifiers.length === 0 ? (
              <p className="text-muted-foreground">No identifiers.</p>
            ) : (
              <Facts
                facts={unit.identifiers.map(({ identifier_type, identifier_value, is_primary }) => ({
                  label: identifier_type ?? '—',
                  value: (
                    <span className="inline-flex items-center gap-2">
                      {is_primary && <Check aria-label="Primary" className="size-4" />}
                      {identifier_value}
                    </span>
                  ),
                }))}
              />
            )}
          </Section>
          <ChangeUnitStatus key={unit.id} unit={unit} onStatusChanged={onStatusChanged} />
        </div>
        <UnitTimeline unitId={unit.id} />
      </div>
    </div>
  )
}
