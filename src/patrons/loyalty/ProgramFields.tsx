import { Plus } from 'lucide-react'
import type { ReactNode } from 'react'
import { Controller, type FieldPathByValue } from 'react-hook-form'
import { ONLY_ON_RECORD } from '@/catalogue/governance/onlyOnRecord'
import { newId } from '@/shared/ids'
import { Button } from '@/ui/Button'
import { FormField } from '@/ui/fields/Form'
import { NumberField, type NumberFieldProps } from '@/ui/fields/NumberField'
import { Select } from '@/ui/fields/Select'
import { FormSection } from '@/ui/page/Section'
import type { FormValues } from '@/ui/record/formValues'
import { type LineColumn, Lines } from '@/ui/record/Lines'
import type { useRecordForm } from '@/ui/record/useRecordForm'
import { nextTier, REWARDS, type settingsSchema } from './loyalty'

type Values = FormValues<typeof settingsSchema>
type SettingsControl = ReturnType<typeof useRecordForm<typeof settingsSchema>>['control']

interface AmountProps extends Pick<NumberFieldProps, 'placeholder' | 'max'> {
  control: SettingsControl
  name: FieldPathByValue<Values, number | null>
  label: ReactNode
  hint?: string
  min?: number
  decimals?: number
}

export function Amount({ control, name, label, hint, min = 0, decimals = 0, ...props }: AmountProps) {
  return (
    <FormField control={control} name={name} label={label} hint={hint} className="sm:col-span-3">
      {(field) => (
        <NumberField
          {...field}
          {...props}
          min={min}
          decimals={decimals}
          value={field.value as number | null}
        />
      )}
    </FormField>
  )
}

interface ProgramFieldsProps {
  control: SettingsControl
  program: string
  /** Of a full stamp card. */
  reward: string
}

/** What the chosen programme goes by. The others keep what was typed for them. */
export function ProgramFields({ control, program, reward }: ProgramFieldsProps) {
  if (program === 'stamp_card') {
    return (
      <FormSection
        title="Stamp Card Settings"
        note="Customers collect stamps on qualifying purchases. After reaching the target, they earn a reward."
      >
        <Amount
          control={control}
          name="stamp_target_count"
          label="Stamps Required for Reward"
          hint="e.g. Buy 10, get 1 free"
          min={2}
          max={50}
        />
        <FormField
          control={control}
          name="stamp_reward_type"
          label="Reward Type"
          hint={ONLY_ON_RECORD}
          className="sm:col-span-3"
        >
          {(field) => <Select {...field} options={REWARDS} />}
        </FormField>
        {reward !== 'free_item' && (
          <Amount
            control={control}
            name="stamp_reward_value"
            label={reward === 'discount_percent' ? 'Discount %' : 'Discount Amount (R)'}
            decimals={reward === 'discount_percent' ? 0 : 2}
          />
        )}
      </FormSection>
    )
  }
  if (program === 'item_points') {
    return (
      <FormSection
        title="Item Points Settings"
        note="Customers earn points for each qualifying item purchased. After collecting enough, they can redeem for a free item."
      >
        <Amount
          control={control}
          name="item_points_earn"
          label="Points Earned Per Item"
          hint="e.g. 1 point per coffee purchased"
          min={1}
        />
        <Amount
          control={control}
          name="item_points_redeem"
          label="Points Needed to Redeem"
          hint={`e.g. 10 points = 1 free item. ${ONLY_ON_RECORD}`}
          min={1}
        />
      </FormSection>
    )
  }
  if (program === 'bucket_spend') {
    return (
      <FormSection
        title="Spend Tier Thresholds"
        note={`When a patron’s cumulative spend reaches a threshold, they automatically get a discount on their next purchase. ${ONLY_ON_RECORD}`}
      >
        <Controller
          control={control}
          name="bucket_tiers"
          render={({ field }) => <SpendTiers tiers={field.value} onChange={field.onChange} />}
        />
      </FormSection>
    )
  }
  return (
    <>
      <FormSection title="Points Configuration">
        <Amount
          control={control}
          name="points_per_dollar"
          label="Points Per R1 Spent"
          // Tills have always taken it so.
          hint="How many points per R1 spent. At 0 tills give 1."
          decimals={2}
        />
      </FormSection>
      <FormSection title="Redeeming Points" note={ONLY_ON_RECORD}>
        <Amount
          control={control}
          name="redemption_rate"
          label="Redemption Rate (R per point)"
          hint="Value per point when redeemed (e.g. 0.10 = R0.10)"
          decimals={2}
        />
        <Amount control={control} name="min_points_to_redeem" label="Minimum Points to Redeem" />
        <Amount
          control={control}
          name="points_expiry_days"
          label="Points Expiry (Days)"
          placeholder="Never expire (leave empty)"
        />
      </FormSection>
    </>
  )
}

type Tier = Values['bucket_tiers'][number]

const TIER_COLUMNS: LineColumn<Tier>[] = [
  {
    name: 'spend',
    label: 'Spend Threshold (R)',
    field: (field) => <NumberField {...field} min={0} />,
  },
  {
    name: 'discount_pct',
    label: 'Discount %',
    width: 130,
    field: (field) => <NumberField {...field} min={0} max={100} trimZeros />,
  },
]

function SpendTiers({ tiers, onChange }: { tiers: readonly Tier[]; onChange: (tiers: Tier[]) => void }) {
  return (
    <div className="grid gap-3 sm:col-span-6">
      <Lines lines={tiers} onChange={onChange} columns={TIER_COLUMNS} />
      <Button
        variant="outline"
        size="sm"
        className="justify-self-start"
        onClick={() => onChange([...tiers, { ...nextTier(tiers), id: newId() }])}
      >
        <Plus />
        Add Tier
      </Button>
    </div>
  )
}
