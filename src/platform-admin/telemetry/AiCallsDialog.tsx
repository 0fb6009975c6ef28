import { useMemo } from 'react'
import { count } from '@/shared/officeText'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { type AiCall, callsOf, type Drill, featureLabel, NO_TENANT, tenantName } from './aiUsage'

const COLUMNS: DataColumn<AiCall>[] = [
  {
    key: 'occurred_at',
    header: 'Time (UTC)',
    width: 180,
    cell: ({ occurred_at }) => new Date(occurred_at).toISOString().slice(0, 19).replace('T', ' '),
  },
  {
    key: 'tenant_name',
    header: 'Tenant',
    sortable: false,
    hideOnPhone: true,
    cell: ({ tenant_id, tenant_name }) => (
      <span className="truncate">{tenantName({ id: tenant_id ?? NO_TENANT, name: tenant_name })}</span>
    ),
  },
  {
    key: 'feature_key',
    header: 'Feature',
    sortable: false,
    hideOnPhone: true,
    cell: ({ feature_key }) => <span className="truncate">{featureLabel(feature_key)}</span>,
  },
  {
    key: 'units',
    header: 'Units',
    numeric: true,
    width: 80,
    sortable: false,
    cell: ({ units }) => count(units ?? 1),
  },
]

interface AiCallsDialogProps {
  drill: Drill
  hours: number
  onClose: () => void
}

/** The single calls behind a figure. */
export function AiCallsDialog({ drill, hours, onClose }: AiCallsDialogProps) {
  const { title, calls, units } = drill
  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent className="sm:max-w-3xl">
        <DialogHeader>
          <DialogTitle>AI calls — {title}</DialogTitle>
          <DialogDescription>
            {count(calls)} {calls === 1 ? 'call' : 'calls'} · {count(units)} units
          </DialogDescription>
        </DialogHeader>
        <DialogBody className="flex flex-col">
          <DataTable
            bare
            inAddress={false}
            label="AI calls"
            source={useMemo(() => callsOf(drill, hours), [drill, hours])}
            columns={COLUMNS}
            defaultSort={{ key: 'occurred_at', direction: 'desc' }}
            className="max-h-[60dvh]"
          />
        </DialogBody>
      </DialogContent>
    </Dialog>
  )
}
