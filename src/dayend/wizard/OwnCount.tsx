import { MoneyCounter } from '@/pos/shift/MoneyCounter'
import { FLOAT_DENOMINATIONS } from '@/pos/shift/openShift'
import { money } from '@/shared/officeText'
import { Facts } from '@/ui/Facts'
import { Field } from '@/ui/Field'
import { NumberField } from '@/ui/NumberField'
import type { DayEndDraft } from './dayEndDraft'
import { type DayTotals, difference } from './dayEndFigures'

/** Tills leave out the 5c coins that customers still pay with, and the bank takes them. */
const DENOMINATIONS = [...FLOAT_DENOMINATIONS, { value: 0.05, label: '5c' }]

interface OwnCountProps {
  draft: DayEndDraft
  totals: DayTotals
  onChange: (changes: Partial<DayEndDraft>) => void
}

/** Counts the branch's cash on a day on which no till has counted its own. */
export default function OwnCount({ draft, totals, onChange }: OwnCountProps) {
  return (
    <MoneyCounter
      count={draft.coins}
      onChange={(coins) => onChange({ coins })}
      denominations={DENOMINATIONS}
      disabled={false}
    >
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
    </MoneyCounter>
  )
}
