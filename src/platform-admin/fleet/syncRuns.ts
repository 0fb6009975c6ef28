import { backendClient } from '@/core/backendClient'
import { callServerFunction, type FunctionInput } from '@/core/serverFunctions'
import { counted } from '@/shared/counted'
import { toCsv } from '@/shared/csv'
import type { RowSource } from '@/ui/dataTable/backendRows'

export interface SyncRun {
  id: string
  started_at: string
  direction: string | null
  entity: string | null
  row_count: number
  status: string | null
  error: string | null
  terminal_id: string | null
  branch_id: string | null
  terminal_code: string | null
  branch_name: string | null
}

export const syncRuns = (() => backendClient.from('sync_runs').select()) as unknown as RowSource<SyncRun>

const FILE_COLUMNS = [
  'started_at',
  'terminal_id',
  'branch_id',
  'direction',
  'entity',
  'row_count',
  'status',
  'error',
] as const

/** Other programs read it: its form stays. */
export const syncRunFile = (runs: readonly SyncRun[]) => ({
  name: `sync-events-${Date.now()}.csv`,
  csv: [
    FILE_COLUMNS.join(),
    ...runs.map((run) =>
      toCsv([FILE_COLUMNS.map((column) => run[column])], {
        byteOrderMark: false,
        quotes: FILE_COLUMNS.map((column) => column === 'error'),
      }),
    ),
  ].join('\n'),
})

type SyncBundle = FunctionInput<'ingest-sync-bundle'>

/** What was chosen is no bundle, and nothing was sent. */
export class InvalidBundle extends Error {
  override readonly message = 'Invalid sync bundle'
}

/** Takes in the file in which somebody has carried the events of terminals without a line. Gives what to say of it. */
export async function importBundle(file: File): Promise<string> {
  const bundle: Partial<SyncBundle> | null = JSON.parse(await file.text())
  if (!bundle?.customer_id || !Array.isArray(bundle.events)) throw new InvalidBundle()
  const { added } = await callServerFunction('ingest-sync-bundle', bundle as SyncBundle)
  const known = bundle.events.length - added
  const imported = `Imported ${counted(added, 'event')} from bundle`
  return known > 0 ? `${imported}. Known already: ${known}` : imported
}
