import type { DataColumn } from '@/ui/dataTable/DataTable'
import type { FleetTerminal } from './fleet'

/** Which terminal it is, and whose. */
export const placeColumns = (client: string): DataColumn<FleetTerminal>[] => [
  { key: 'terminal_code', header: 'Terminal', width: 124, searchable: true },
  { key: 'branch_name', header: 'Branch', searchable: true, hideOnPhone: true },
  { key: 'customer_name', header: client, searchable: true, hideOnPhone: true },
]
