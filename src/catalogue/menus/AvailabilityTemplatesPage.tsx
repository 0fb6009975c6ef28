import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { ONLY_ON_RECORD } from '@/catalogue/governance/onlyOnRecord'
import { useHqEditGuard } from '@/catalogue/governance/useHqEditGuard'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { WEEKDAY_OPTIONS } from '@/dayend/tradingSchedule'
import { Button } from '@/ui/Button'
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from '@/ui/dataTable/Table'
import { Badge } from '@/ui/figures/Badge'
import { State } from '@/ui/figures/State'
import { EmptyState } from '@/ui/page/EmptyState'
import { LoadError } from '@/ui/page/LoadError'
import { PageHeader } from '@/ui/page/PageHeader'
import { FormDialog } from '@/ui/record/FormDialog'
import { AvailabilityTemplateForm } from './AvailabilityTemplateForm'
import { type AvailabilityTemplate, slotsText, templatesQuery } from './availability'
import { ListSkeleton } from './ListSkeleton'

export default function AvailabilityTemplatesPage() {
  const { tenantId } = usePortalContext().context
  return tenantId ? <TemplatesOf tenantId={tenantId} /> : null
}

function TemplatesOf({ tenantId }: { tenantId: string }) {
  const { canEdit, guard, banner } = useHqEditGuard('Availability')
  const { data: templates, error, refetch } = useQuery(templatesQuery(tenantId))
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
      {error && !templates && <LoadError what="The availability templates" error={error} onRetry={refetch} />}
      {!templates && !error && <ListSkeleton />}
      {templates?.length === 0 && (
        <EmptyState
          title="No availability templates."
          description="Create one to note when products are available."
          action={canEdit ? { label: 'New Template', onClick: add } : undefined}
        />
      )}
      {templates && templates.length > 0 && <Templates templates={templates} />}
      <FormDialog open={isAdding} onClose={() => setAdding(false)}>
        <AvailabilityTemplateForm tenantId={tenantId} guard={guard} />
      </FormDialog>
    </>
  )
}

function Templates({ templates }: { templates: readonly AvailabilityTemplate[] }) {
  return (
    <Table aria-label="Availability templates">
      <TableHeader>
        <TableRow>
          <TableHead className="pl-0">Name</TableHead>
          <TableHead className="max-sm:hidden">Days</TableHead>
          <TableHead className="max-sm:hidden">Time Slots</TableHead>
          <TableHead className="pr-0">Status</TableHead>
        </TableRow>
      </TableHeader>
      <TableBody>
        {templates.map((template) => (
          <TableRow key={template.id}>
            <TableCell className="wrap-anywhere pl-0 font-medium">
              {template.name}
              <div className="grid gap-1 py-1 font-normal text-muted-foreground text-xs sm:hidden">
                <Days of={template} />
                {slotsText(template.time_slots)}
              </div>
            </TableCell>
            <TableCell className="max-sm:hidden">
              <Days of={template} />
            </TableCell>
            <TableCell className="max-sm:hidden">{slotsText(template.time_slots)}</TableCell>
            <TableCell className="w-px pr-0">
              <State>{template.is_active ? 'Active' : 'Inactive'}</State>
            </TableCell>
          </TableRow>
        ))}
      </TableBody>
    </Table>
  )
}

const Days = ({ of: { days_of_week: days } }: { of: AvailabilityTemplate }) => (
  <span className="flex flex-wrap gap-1">
    {days?.map((day) => (
      <Badge key={day} variant="outline">
        {WEEKDAY_OPTIONS[day]?.short}
      </Badge>
    ))}
  </span>
)
