import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { ONLY_ON_RECORD } from '@/catalogue/governance/onlyOnRecord'
import { useHqEditGuard } from '@/catalogue/governance/useHqEditGuard'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { WEEKDAY_OPTIONS } from '@/dayend/tradingSchedule'
import { Badge } from '@/ui/Badge'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/DataTable'
import { PageHeader } from '@/ui/PageHeader'
import { FormDialog } from '@/ui/record/FormDialog'
import { AvailabilityTemplateForm } from './AvailabilityTemplateForm'
import { type AvailabilityTemplate, slotsText, templatesQuery } from './availability'

const dayNames = ({ days_of_week: days }: AvailabilityTemplate) =>
  (days ?? []).map((day) => WEEKDAY_OPTIONS[day]?.short ?? '')

const COLUMNS: DataColumn<AvailabilityTemplate>[] = [
  { key: 'name', header: 'Name' },
  {
    key: 'days',
    header: 'Days',
    hideOnPhone: true,
    width: 380,
    value: (template) => dayNames(template).join(' '),
    cell: (template) => (
      <span className="flex flex-wrap gap-1">
        {dayNames(template).map((name) => (
          <Badge key={name} variant="outline">
            {name}
          </Badge>
        ))}
      </span>
    ),
    sortable: false,
  },
  {
    key: 'slots',
    header: 'Time Slots',
    hideOnPhone: true,
    value: ({ time_slots }) => slotsText(time_slots),
    sortable: false,
  },
  {
    key: 'is_active',
    header: 'Status',
    width: 100,
    value: ({ is_active }) => (is_active ? 'Active' : 'Inactive'),
  },
]

export default function AvailabilityTemplatesPage() {
  const { tenantId } = usePortalContext().context
  return tenantId ? <TemplatesOf tenantId={tenantId} /> : null
}

function TemplatesOf({ tenantId }: { tenantId: string }) {
  const { canEdit, guard, banner } = useHqEditGuard('Availability')
  const { data, error, refetch } = useQuery(templatesQuery(tenantId))
  const [isAdding, setAdding] = useState(false)
  const add = () => guard('New availability template', () => setAdding(true))
  return (
    <>
      <PageHeader
        title="Availability Templates"
        subtitle={ONLY_ON_RECORD}
        actions={
          <Button disabled={!canEdit} onClick={add}>
            <Plus /> New Template
          </Button>
        }
      />
      {banner}
      <DataTable
        label="Availability templates"
        columns={COLUMNS}
        rows={data}
        error={error}
        onRetry={refetch}
        empty={{
          title: 'No availability templates.',
          description: 'Create one to note when products are available.',
          action: canEdit ? { label: 'New Template', onClick: add } : undefined,
        }}
      />
      <FormDialog open={isAdding} onClose={() => setAdding(false)}>
        <AvailabilityTemplateForm tenantId={tenantId} />
      </FormDialog>
    </>
  )
}
