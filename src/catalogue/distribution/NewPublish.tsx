import { useQuery } from '@tanstack/react-query'
import { counted } from '@/shared/counted'
import { z } from '@/shared/zod'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { SearchSelect } from '@/ui/fields/SearchSelect'
import { Select } from '@/ui/fields/Select'
import { Textarea } from '@/ui/fields/Textarea'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { createPublishJob, storesOf, targetsQuery } from './publishJobs'

const schema = z.object({
  menu_name: z.string().check(z.trim(), z.minLength(1, 'Please enter a menu name')),
  description: z.string().check(z.trim()),
  publish_scope: z.string(),
  region_id: z.string(),
  store_id: z.string(),
  scheduled_at: z.string(),
})

const EMPTY = {
  menu_name: '',
  description: '',
  publish_scope: 'all',
  region_id: '',
  store_id: '',
  scheduled_at: '',
}

const SCOPES = [
  { value: 'all', label: 'All Stores' },
  { value: 'region', label: 'By Region' },
  { value: 'store', label: 'Single Store' },
]

const inBrackets = (code: string | null) => (code ? ` (${code})` : '')

export function NewPublish({ tenantId }: { tenantId: string }) {
  const { data: targets = { stores: [], regions: [] } } = useQuery(targetsQuery(tenantId))
  const form = useRecordForm({
    schema,
    record: EMPTY,
    async save({ id, values }) {
      const stores = storesOf(targets, values)
      if (values.publish_scope === 'region' && !values.region_id) throw new Error('Please select a region')
      if (values.publish_scope === 'store' && !values.store_id) throw new Error('Please select a store')
      if (stores.length === 0) throw new Error('No stores found for the selected scope')
      await createPublishJob(
        tenantId,
        {
          id,
          menu_name: values.menu_name,
          description: values.description || null,
          publish_scope: values.publish_scope,
          scheduled_at: values.scheduled_at || null,
        },
        stores.map((store) => store.id),
      )
      return stores.length
    },
    success: (stores) => `Menu publish job created for ${stores} store(s)`,
  })
  const { control } = form
  const scope = form.watch('publish_scope')
  const inRegion = (region_id: string) =>
    storesOf(targets, { publish_scope: 'region', region_id, store_id: '' }).length
  const regionId = form.watch('region_id')

  return (
    <RecordForm form={form} title="Create Menu Publish" saveLabel="Create" savingLabel="Creating...">
      <FormField control={control} name="menu_name" label="Menu Name" required>
        {(field) => <Input {...field} placeholder="e.g. Summer Menu 2026" />}
      </FormField>
      <FormField control={control} name="description" label="Description">
        {(field) => <Textarea {...field} rows={2} placeholder="Optional description" />}
      </FormField>
      <FormField control={control} name="publish_scope" label="Publish Scope">
        {(field) => (
          <Select
            {...field}
            options={SCOPES}
            onValueChange={(chosen) => {
              field.onValueChange(chosen)
              form.setValue('region_id', '')
              form.setValue('store_id', '')
            }}
          />
        )}
      </FormField>
      {scope === 'region' &&
        (targets.regions.length === 0 ? (
          <p className="text-muted-foreground">
            No regions are set up for this company. Ask support for them.
          </p>
        ) : (
          <FormField
            control={control}
            name="region_id"
            label="Region"
            hint={regionId && `${inRegion(regionId)} store(s) in this region`}
          >
            {(field) => (
              <Select
                {...field}
                placeholder="Select a region"
                options={targets.regions.map(({ id, name, code }) => ({
                  value: id,
                  label: `${name}${inBrackets(code)} — ${counted(inRegion(id), 'store')}`,
                }))}
              />
            )}
          </FormField>
        ))}
      {scope === 'store' && (
        <FormField control={control} name="store_id" label="Store">
          {(field) => (
            <SearchSelect
              {...field}
              placeholder="Select a store"
              options={targets.stores.map(({ id, name, code }) => ({
                value: id,
                label: `${name}${inBrackets(code)}`,
              }))}
            />
          )}
        </FormField>
      )}
      <FormField control={control} name="scheduled_at" label="Schedule (Optional)">
        {(field) => <Input {...field} type="datetime-local" />}
      </FormField>
    </RecordForm>
  )
}
