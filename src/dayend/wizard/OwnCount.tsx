import { Suspense } from 'react'
import { money } from '@/shared/officeText'
import { onDemand } from '@/shared/onDemand'
import { Facts } from '@/ui/Facts'
import { Field } from '@/ui/Field'
import { NumberField } from '@/ui/NumberField'
import { Skeleton } from '@/ui/Skeleton'
import type { DayEndDraft } from './dayEndDraft'
import { type DayTotals, difference } from './dayEndFigures'

/** Tills count their drawers themselves, so few day ends need it. */
const BranchCounter = onDemand(() => import('@/pos/shift/BranchCounter'))

interface OwnCountProps {
  draft: DayEndDraft
  totals: DayTotals
  onChange: (changes: Partial<DayEndDraft>) => void
}

/** Counts the branch's cash on a day on which no till has counted its own. */
export function OwnCount({ draft, totals, onChange }: OwnCountProps) {
  return (
    <Suspense fallback={<Skeleton className="h-80" />}>
      <BranchCounter count={draft.coins} onChange={(coins) => onChange({ coins })} disabled={false}>
        <Field label="Opening Float" hint="No till has counted. Enter what was in the drawer at the start.">
          {(aria) => (
            <NumberField
              {...aria}
              min={0}
              prefix="R"
              value={draft.float}
              onValueChange={(float) => onChange({ float })}
            />
          )}
        </Field>
        <Facts
          facts={[
            { label: 'Counted', value: money(totals.counted) },
            { label: 'Expected', value: money(totals.expected) },
            { label: 'Variance', value: <strong>{difference(totals.variance)}</strong> },
          ]}
        />
      </BranchCounter>
    </Suspense>
  )
}
