import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { saveRow } from '@/core/writes'
import { FormField, FormSwitch } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@/ui/page/Tabs'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { LevelPrices } from './LevelPrices'
import { defaultBefore, type PriceLevel, priceLevelSchema, priceLevelsQuery } from './priceLevels'

interface PriceLevelFormProps {
  tenantId: string
  level: PriceLevel | null
  readOnly: boolean
}

const NEW_LEVEL = { is_active: true, default_discount_percent: 0 }

export function PriceLevelForm({ tenantId, level, readOnly }: PriceLevelFormProps) {
  const [tab, setTab] = useState('level')
  const form = useRecordForm({
    schema: priceLevelSchema,
    record: level ?? NEW_LEVEL,
    save: saveRow('price_levels', { tenant_id: tenantId }),
  })
  const { control } = form
  const { data: levels = [] } = useQuery(priceLevelsQuery(tenantId))
  const older = form.watch('is_default') && defaultBefore(level, levels)
  return (
    <Tabs value={tab} onValueChange={setTab} className="contents">
      <RecordForm
        form={form}
        title={level ? (readOnly ? level.name : 'Edit Price Level') : 'New Price Level'}
        readOnly={readOnly}
        tabs={
          level && (
            <TabsList>
              <TabsTrigger value="level">Level</TabsTrigger>
              <TabsTrigger value="prices">Own prices</TabsTrigger>
            </TabsList>
          )
        }
        instead={
          level &&
          tab === 'prices' && (
            <TabsContent value="prices">
              <LevelPrices level={level} readOnly={readOnly} />
            </TabsContent>
          )
        }
      >
        <FormField control={control} name="name" label="Name" required>
          {(field) => <Input {...field} autoComplete="off" placeholder="e.g. Wholesale" />}
        </FormField>
        <FormField control={control} name="description" label="Description">
          {(field) => <Input {...field} autoComplete="off" />}
        </FormField>
        <FormField
          control={control}
          name="default_discount_percent"
          label="Default discount % (applied if no per-product price)"
        >
          {(field) => <NumberField {...field} min={0} max={100} className="w-32" />}
        </FormField>
        <FormSwitch
          control={control}
          name="is_default"
          label="Default level for new customers"
          hint={
            older && `New customers get ${older.name}: of several the oldest counts. Switch it off there.`
          }
        />
        <FormSwitch control={control} name="is_active" label="Active" />
      </RecordForm>
    </Tabs>
  )
}
