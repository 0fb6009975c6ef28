import { activityText, type TerminalActivityEntry } from '@/core/activityLog/activityLog'
import { backendClient } from '@/core/backendClient'
import type { Row } from '@/core/writes'
import { downloadFile } from '@/shared/files'

/** Without what the till has noted: 200 full logs are 22 MB. */
export type ActivityReport = Omit<Row<'terminal_activity_reports'>, 'payload'> & {
  customers: { name: string } | null
  branches: { name: string } | null
}

const LISTED =
  'id, tenant_id, branch_id, terminal_id, terminal_name, uploaded_by, uploaded_by_name, entry_count, error_count, first_entry_at, last_entry_at, note, created_at, customers(name), branches(name)'

export const activityReports = () => backendClient.from('terminal_activity_reports').select(LISTED)

export async function readEntries({ id }: Pick<ActivityReport, 'id'>): Promise<TerminalActivityEntry[]> {
  const { data, error } = await backendClient
    .from('terminal_activity_reports')
    .select('payload')
    .eq('id', id)
    .single()
  if (error) throw error
  return Array.isArray(data.payload) ? (data.payload as unknown as TerminalActivityEntry[]) : []
}

export const terminalOf = ({ terminal_name, terminal_id }: ActivityReport) => terminal_name || terminal_id

export function reportFile(report: ActivityReport, entries: readonly TerminalActivityEntry[]) {
  const { created_at, uploaded_by_name, uploaded_by, entry_count, error_count, note } = report
  const header = [
    '# Terminal Activity Report',
    `Terminal: ${terminalOf(report) ?? 'unknown'}`,
    `Uploaded: ${new Date(created_at).toLocaleString()} by ${uploaded_by_name ?? uploaded_by ?? 'unknown'}`,
    `Events: ${entry_count ?? 0} (errors: ${error_count ?? 0})`,
    ...(note ? [`Note: ${note}`] : []),
  ]
  return {
    name: `activity-${terminalOf(report) ?? 'terminal'}-${created_at.slice(0, 19).replace(/[:T]/g, '-')}.txt`,
    text: `${header.join('\n')}\n${activityText(entries)}`,
  }
}

export async function downloadActivityReport(report: ActivityReport): Promise<void> {
  const { name, text } = reportFile(report, await readEntries(report))
  downloadFile(name, text)
}

export async function copyActivityReport(report: ActivityReport): Promise<void> {
  await navigator.clipboard.writeText(activityText(await readEntries(report)))
}
