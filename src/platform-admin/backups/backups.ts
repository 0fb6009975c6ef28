import { backendClient } from '@/core/backendClient'
import { IDS_PER_REQUEST } from '@/core/readPages'
import { callServerFunction, type FunctionReply, ServerFunctionError } from '@/core/serverFunctions'
import { reachedRow } from '@/core/writes'
import { groupBy } from '@/shared/groupBy'
import { newId } from '@/shared/ids'
import { downloadAddress } from '@/shared/openAddress'
import type { RowSource } from '@/ui/dataTable/backendRows'
import { SCOPES } from './scopes'

export interface RestorePoint {
  id: string
  created_at: string
  backup_name: string | null
  backup_scope: string | null
  status: string | null
  notes: string | null
  /** What it covers: a terminal, a store, a company or all. */
  place: string
  company: string | null
  table_count: number
  records: number
  size_bytes: number | null
  compressed_bytes: number | null
  storage_bucket: string | null
  storage_path: string | null
}

/** Row rules see to it that everybody finds only those of what he administers. */
export const restorePoints = (() =>
  backendClient
    .from('system_backups')
    .select(
      'id, created_at, backup_name, backup_scope, status, notes, place, company, table_count, records, size_bytes, compressed_bytes, storage_bucket, storage_path',
    )) as unknown as RowSource<RestorePoint>

export type ScopeCounts = Record<string, number>

/** Under the table's name, so that they are read again with its list. */
export const scopeCounts = {
  queryKey: ['system_backups', 'counts'],
  async queryFn(): Promise<ScopeCounts> {
    const counted = async (scope: string) => {
      const all = backendClient.from('system_backups').select('id', { count: 'exact', head: true })
      const { count } = await (scope === 'all' ? all : all.eq('backup_scope', scope)).throwOnError()
      return [scope, count ?? 0] as const
    }
    return Object.fromEntries(await Promise.all(['all', ...Object.keys(SCOPES)].map(counted)))
  },
}

export const createBackups = (label: string) =>
  callServerFunction('create-system-backup', { backupName: label || undefined })

const BUCKET = 'system-backups'
const LINK_LIVES_S = 300
const filesOf = ({ storage_bucket }: Pick<RestorePoint, 'storage_bucket'>) =>
  backendClient.storage.from(storage_bucket || BUCKET)

/** All backups of one day share their label. */
export const fileNameOf = ({ place, backup_name }: Pick<RestorePoint, 'place' | 'backup_name'>) =>
  `${[place, backup_name]
    .filter(Boolean)
    .join(' ')
    .replace(/[^\w.-]+/g, '_')}.json.gz`

export async function downloadBackup(point: RestorePoint): Promise<void> {
  const { data, error } = await filesOf(point).createSignedUrl(point.storage_path!, LINK_LIVES_S, {
    download: fileNameOf(point),
  })
  if (error) throw error
  downloadAddress(data.signedUrl)
}

/** A file goes only with its row: whoever is refused the row must not lose the copy. */
export async function deleteBackups(points: readonly RestorePoint[]): Promise<number> {
  const gone = new Set<string>()
  for (let start = 0; start < points.length; start += IDS_PER_REQUEST) {
    const chunk = points.slice(start, start + IDS_PER_REQUEST)
    const { data } = await backendClient
      .from('system_backups')
      .delete()
      .in(
        'id',
        chunk.map(({ id }) => id),
      )
      .select('id')
      .throwOnError()
    for (const { id } of data) gone.add(id)
    await removeFiles(chunk.filter(({ id, storage_path }) => storage_path && gone.has(id)))
  }
  reachedRow([...gone], 'No backup was deleted. You may not delete it, or it is gone already.')
  return gone.size
}

async function removeFiles(points: readonly RestorePoint[]): Promise<void> {
  for (const inBucket of groupBy(points, ({ storage_bucket }) => storage_bucket).values()) {
    const { error } = await filesOf(inBucket[0]!).remove(inBucket.map(({ storage_path }) => storage_path!))
    if (error) throw new Error(`The backup is deleted, but its file is still stored: ${error.message}`)
  }
}

type Reply = FunctionReply<'restore-system-backup'>
export type RestoreReport = Extract<Reply, { done: true }>
export type RestoreProgress = Extract<Reply, { done: false }>

/** All has been compared. What is written from now on is also written without anybody who asks. */
export const isWriting = ({ rowsRead, rowsInAll }: RestoreProgress) => rowsRead >= rowsInAll

const LOST_ANSWERS = 5
const PAUSE_MS = 2_000

interface RestoreOptions {
  dryRun: boolean
  onProgress: (progress: RestoreProgress) => void
  /** Stops it, unless it is writing by then. */
  signal: AbortSignal
}

/** Asks until all of the file has been read, then gives what was written, or would be in a dry run. */
export async function runRestore(
  backupId: string,
  { dryRun, onProgress, signal }: RestoreOptions,
): Promise<RestoreReport> {
  const restoreId = newId()
  let lost = 0
  for (;;) {
    let reply: Reply
    try {
      reply = await callServerFunction('restore-system-backup', { backupId, dryRun, restoreId })
    } catch (error) {
      // It may have been the last answer: whether anything was written is only known from the next.
      const isLost = error instanceof ServerFunctionError && error.kind === 'connection'
      if (!isLost || ++lost > LOST_ANSWERS) throw error
      await new Promise((resolve) => setTimeout(resolve, PAUSE_MS))
      continue
    }
    if (reply.done) return reply
    if (dryRun || !isWriting(reply)) signal.throwIfAborted()
    lost = 0
    onProgress(reply)
  }
}

const UNITS = ['B', 'KB', 'MB', 'GB']

export function sizeText(bytes: number | null): string {
  if (!bytes) return '0 B'
  const step = Math.min(Math.floor(Math.log2(bytes) / 10), UNITS.length - 1)
  return `${Number((bytes / 1024 ** step).toFixed(1))} ${UNITS[step]}`
}
