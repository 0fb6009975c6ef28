import { useQuery } from '@tanstack/react-query'
import { Clock, Gift, type LucideIcon, Percent, Plus, Tag } from 'lucide-react'
import { useState } from 'react'
import { ONLY_ON_RECORD } from '@/catalogue/governance/onlyOnRecord'
import { useHqEditGuard } from '@/catalogue/governance/useHqEditGuard'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useAuth } from '@/core/session/AuthProvider'
import { day, figure, money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { Select } from '@/ui/fields/Select'
import { Switch } from '@/ui/fields/Switch'
import { Textarea } from '@/ui/fields/Textarea'
import { State } from '@/ui/figures/State'
import { PageHeader } from '@/ui/page/PageHeader'
import { FormDialog } from '@/ui/record/FormDialog'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { useSave } from '@/ui/record/useSave'
import {
  createPromotion,
  PROMOTION_REACHES,
  PROMOTION_TYPES,
  type Promotion,
  promotionSchema,
  promotionStatus,
  promotionsQuery,
  switchPromotion,
} from './promotions'

const TYPE_ICONS: Record<string, LucideIcon | undefined> = {
  percentage: Percent,
  fixed: Tag,
  buy_x_get_y: Gift,
  happy_hour: Clock,
}

const COLUMNS: DataColumn<Promotion>[] = [
  {
    key: 'name',
    header: 'Name',
    searchable: true,
  },
  {
    key: 'description',
    header: 'Description',
    sortable: false,
    hideOnPhone: true,
  },
  {
    key: 'promotion_type',
    header: 'Type',
    width: 130,
    hideOnPhone: 'entirely',
    value: ({ promotion_type: type }) => PROMOTION_TYPES.find(({ value }) => value === type)?.short ?? type,
    cell: ({ promotion_type: type }) => {
      const Icon = TYPE_ICONS[type ?? ''] ?? Tag
      return (
        <span className="flex items-center gap-2">
          <Icon aria-hidden className="size-4 shrink-0 text-muted-foreground" />
          {PROMOTION_TYPES.find(({ value }) => value === type)?.short ?? type}
        </span>
      )
    },
  },
  {
    key: 'value',
    header: 'Value',
    numeric: true,
    width: 100,
    hideOnPhone: true,
    cell: ({ promotion_type, value }) =>
      promotion_type === 'percentage' ? `${figure(value ?? 0)}%` : money(value ?? 0),
  },
  {
    key: 'start_date',
    header: 'Period',
    width: 220,
    hideOnPhone: true,
    cell: ({ start_date, end_date }) => `${day(start_date)} — ${day(end_date)}`,
  },
  {
    key: 'status',
    header: 'Status',
    width: 110,
    hideOnPhone: true,
    value: (promotion) => promotionStatus(promotion),
    cell: (promotion) => <State>{promotionStatus(promotion)}</State>,
  },
]

const REFRESHED = ['promotions']

export default function PromotionsPage() {
  const { tenantId } = usePortalContext().context
  return tenantId ? <Promotions tenantId={tenantId} /> : null
}

function Promotions({ tenantId }: { tenantId: string }) {
  const { canEdit, guard, banner } = useHqEditGuard('Promotions')
  const { data, error, refetch } = useQuery(promotionsQuery(tenantId))
  const [isAdding, setAdding] = useState(false)
  const switching = useSave(switchPromotion, { refresh: REFRESHED })
  const add = () => guard('New promotion', () => setAdding(true))
  return (
    <>
      <PageHeader
        title="Specials & Promotions"
        subtitle={`Manage time-based pricing and specials. ${ONLY_ON_RECORD}`}
        actions={
          <Button disabled={!canEdit} onClick={add}>
            <Plus /> New Promotion
          </Button>
        }
      />
      {banner}
      <DataTable
        label="Promotions"
        fill
        columns={[
          ...COLUMNS,
          {
            key: 'is_active',
            header: 'Active',
            width: 80,
            sortable: false,
            csv: false,
            cell: (promotion) => (
              <Switch
                aria-label={`${promotion.name} is active`}
                checked={promotion.is_active}
                disabled={!canEdit || switching.isPending}
                onCheckedChange={() =>
                  guard(`Switch "${promotion.name}" ${promotion.is_active ? 'off' : 'on'}`, () =>
                    switching.mutate(promotion),
                  )
                }
              />
            ),
          },
        ]}
        rows={data}
        error={error}
        onRetry={refetch}
        empty={{
          title: 'No promotions yet',
          action: canEdit ? { label: 'New Promotion', onClick: add } : undefined,
        }}
      />
      <FormDialog open={isAdding} onClose={() => setAdding(false)} refresh={REFRESHED}>
        <PromotionForm tenantId={tenantId} />
      </FormDialog>
    </>
  )
}

const NEW_PROMOTION = { promotion_type: 'percentage', value: 0, applies_to: 'all' }

function PromotionForm({ tenantId }: { tenantId: string }) {
  const { user } = useAuth()
  const form = useRecordForm({
    schema: promotionSchema,
    record: NEW_PROMOTION,
    save: createPromotion(tenantId, user?.id),
    success: 'Promotion created',
  })
  const { control } = form
  return (
    <RecordForm form={form} title="New Promotion" saveLabel="Create Promotion">
      <FormField control={control} name="name" label="Name" required>
        {(field) => <Input {...field} autoComplete="off" placeholder="e.g. Happy Hour 50% Off" />}
      </FormField>
      <FormField control={control} name="description" label="Description">
        {(field) => <Textarea {...field} rows={2} />}
      </FormField>
      <FormField control={control} name="promotion_type" label="Type">
        {(field) => <Select {...field} options={PROMOTION_TYPES} />}
      </FormField>
      <FormField control={control} name="value" label="Value">
        {(field) => <NumberField {...field} min={0} className="w-32" />}
      </FormField>
      <FormField control={control} name="start_date" label="Start Date" required>
        {(field) => <Input {...field} type="datetime-local" className="w-56" />}
      </FormField>
      <FormField control={control} name="end_date" label="End Date" required>
        {(field) => <Input {...field} type="datetime-local" className="w-56" />}
      </FormField>
      <FormField control={control} name="applies_to" label="Applies To">
        {(field) => <Select {...field} options={PROMOTION_REACHES} />}
      </FormField>
    </RecordForm>
  )
}
