import { useState } from 'react'
import type { RowSource } from '@/ui/dataTable/backendRows'
import type { TableRow } from '@/ui/dataTable/columns'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import type { DataFilter } from '@/ui/dataTable/filters'
import { type AuditedRecord, AuditTrailDialog } from './AuditTrailDialog'

interface OperationsHistoryProps<Row> {
  /** "GRV", "Stock Transfer". */
  entity: string
  /** Completed records alone. The backend searches and sorts them, so none is too old to be found. */
  source: RowSource<Row>
  columns: readonly DataColumn<Row>[]
  filters?: readonly DataFilter<Row>[]
  /** What the audit trail says of a record beside its steps. */
  describe: (row: Row) => Omit<AuditedRecord, 'entity'>
  onOpen?: (row: Row) => void
  /** "Open Report". */
  openLabel?: string
  /** `false` where the records hold names and numbers of customers. */
  file?: false
}

/** The "History" of a page whose work is done in documents: what is completed, and who did what with it. */
export function OperationsHistory<Row extends TableRow & { created_at: string }>(
  props: OperationsHistoryProps<Row>,
) {
  const { entity, source, columns, filters, describe, onOpen, openLabel = 'Open', file } = props
  const [shown, show] = useState<AuditedRecord | null>(null)
  return (
    <>
      <DataTable<Row>
        label={`${entity} history`}
        source={source}
        columns={columns}
        filters={filters}
        file={file}
        defaultSort={{ key: 'created_at', direction: 'desc' }}
        searchPlaceholder={`Search ${entity.toLowerCase()} history...`}
        onRowClick={onOpen}
        rowMenu={(row) => [
          ...(onOpen ? [{ label: openLabel, onSelect: () => onOpen(row) }] : []),
          { label: 'View audit trail', onSelect: () => show({ ...describe(row), entity }) },
        ]}
        empty={{ title: `No completed ${entity.toLowerCase()}s found` }}
      />
      <AuditTrailDialog record={shown} onClose={() => show(null)} />
    </>
  )
}
