import { dateTime } from '@/shared/officeText'
import type { Report } from '../report/report'

/** What somebody did, with which record. */
export interface AuditEntry {
  id: string
  created_at: string
  action_type: string
  table_name: string | null
  record_id: string | null
  person: string | null
}

export const whoDid = ({ person }: AuditEntry) => person || '—'
export const recordOf = ({ record_id }: AuditEntry) => record_id?.slice(0, 8) || '—'

/** For mails. The page reads the entries themselves, some at a time. */
export const AUDIT_TRAIL: Report<AuditEntry> = {
  id: 'audit-trail',
  title: 'User audit trail',
  period: 'last-30',
  fileName: 'audit_trail',
  rowKey: (row) => row.id,
  sort: (a, b) => b.created_at.localeCompare(a.created_at),
  columns: [
    { key: 'date', label: 'When', accessor: (row) => dateTime(row.created_at) },
    { key: 'user', label: 'User', accessor: whoDid },
    { key: 'action', label: 'Action', accessor: (row) => row.action_type },
    { key: 'entity', label: 'Entity', accessor: (row) => row.table_name || '—' },
    { key: 'record', label: 'Record', accessor: recordOf },
  ],
}
