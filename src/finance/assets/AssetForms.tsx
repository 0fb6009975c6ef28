import { useState } from 'react'
import { roundCents } from '@/shared/money'
import { money } from '@/shared/officeText'
import { sastDateString } from '@/shared/tradingDay'
import { DateField } from '@/ui/fields/DateField'
import { Field } from '@/ui/fields/Field'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { Select } from '@/ui/fields/Select'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import {
  assetSchema,
  DEPRECIATION_PRESETS,
  disposalSchema,
  disposeAsset,
  type FixedAsset,
  netValue,
  registerAsset,
  USUAL_LIFE_MONTHS,
} from './fixedAssets'

const PRESETS = DEPRECIATION_PRESETS.map(({ label, months }) => ({
  value: label,
  label: `${label} (${months / 12}yr)`,
}))

export function AssetForm({ bookId }: { bookId: string }) {
  const [preset, setPreset] = useState<string | null>(null)
  const form = useRecordForm({
    schema: assetSchema,
    record: {
      purchase_date: sastDateString(),
      residual_value: 0,
      useful_life_months: USUAL_LIFE_MONTHS,
    },
    save: registerAsset(bookId),
    success: 'Asset registered',
    refresh: ['fixed_assets'],
  })
  const { control, watch, setValue } = form

  function apply(label: string) {
    setPreset(label)
    const { months, residualPercent } = DEPRECIATION_PRESETS.find((each) => each.label === label)!
    const residual = roundCents(((watch('purchase_cost') ?? 0) * residualPercent) / 100)
    setValue('useful_life_months', months, { shouldDirty: true })
    setValue('residual_value', residual, { shouldDirty: true })
  }

  return (
    <RecordForm form={form} title="Register Fixed Asset" saveLabel="Register Asset">
      <p className="text-muted-foreground">
        Its cost isn't posted again: the payment has brought it into the books, on account 1180.
      </p>
      <div className="grid gap-4 sm:grid-cols-2">
        <FormField control={control} name="name" label="Name" required>
          {(field) => <Input {...field} autoComplete="off" />}
        </FormField>
        <FormField control={control} name="asset_code" label="Asset Code">
          {(field) => <Input {...field} autoComplete="off" placeholder="FA-001" />}
        </FormField>
        <FormField control={control} name="purchase_date" label="Purchase Date" required>
          {(field) => <DateField {...field} />}
        </FormField>
        <FormField
          control={control}
          name="purchase_cost"
          label="Purchase Cost (R)"
          hint="Without VAT"
          required
        >
          {(field) => <NumberField {...field} min={0} prefix="R" />}
        </FormField>
      </div>
      <Field label="SARS Preset">
        {(field) => (
          <Select
            {...field}
            placeholder="Apply SARS preset..."
            options={PRESETS}
            value={preset}
            onValueChange={apply}
          />
        )}
      </Field>
      <div className="grid gap-4 sm:grid-cols-2">
        <FormField control={control} name="useful_life_months" label="Useful Life (months)">
          {(field) => (
            <NumberField
              {...field}
              min={1}
              decimals={0}
              onBlur={() => {
                field.onBlur()
                if (!field.value) field.onValueChange(USUAL_LIFE_MONTHS)
              }}
            />
          )}
        </FormField>
        <FormField control={control} name="residual_value" label="Residual Value (R)">
          {(field) => <NumberField {...field} min={0} prefix="R" />}
        </FormField>
      </div>
      <FormField control={control} name="description" label="Description">
        {(field) => <Input {...field} autoComplete="off" />}
      </FormField>
    </RecordForm>
  )
}

export function DisposalForm({ asset }: { asset: FixedAsset }) {
  const form = useRecordForm({
    schema: disposalSchema,
    record: { disposed_date: sastDateString() },
    save: disposeAsset(asset),
    success: 'Asset disposed',
    refresh: ['fixed_assets', 'journal_entries', 'accounts'],
  })
  const { control, watch } = form
  const amount = watch('disposed_amount')
  const gain = roundCents((amount ?? 0) - netValue(asset))
  return (
    <RecordForm form={form} title={`Dispose of ${asset.name}`} saveLabel="Dispose">
      <p>
        It stands in the books at {money(netValue(asset))}. It can't be taken back, and later runs leave the
        asset out.
      </p>
      <div className="grid gap-4 sm:grid-cols-2">
        <FormField
          control={control}
          name="disposed_amount"
          label="Disposal amount"
          required
          hint={
            amount !== null && gain !== 0 && `A ${gain > 0 ? 'gain' : 'loss'} of ${money(Math.abs(gain))}`
          }
        >
          {(field) => <NumberField {...field} min={0} prefix="R" />}
        </FormField>
        <FormField control={control} name="disposed_date" label="Date" required>
          {(field) => <DateField {...field} min={asset.purchase_date ?? undefined} />}
        </FormField>
      </div>
    </RecordForm>
  )
}
