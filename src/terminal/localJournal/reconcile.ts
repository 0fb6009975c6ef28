import { type CsvCell, toCsv } from '@/shared/csv'
import { downloadCsv } from '@/shared/files'
import { roundCents } from '@/shared/money'
import { fetchCloudJournalRows } from './cloudRows'
import { type JournalEntity, type JournalFilter, type JournalRow, journalRowClientId } from './journal'
import { loadLocalJournalRows } from './localRows'

interface Match {
  key: string
  local: JournalRow
  cloud: JournalRow
  /** The columns in which the two sides don't agree. */
  differences: string[]
}

export interface ReconcileSummary {
  /** Rows on this device. */
  local: number
  cloud: number
  matched: number
  localOnly: number
  cloudOnly: number
  /** Of those that match by their id: the ones that say something else. */
  different: number
}

export interface ReconcileResult {
  matched: Match[]
  localOnly: JournalRow[]
  cloudOnly: JournalRow[]
  summary: ReconcileSummary
}

/** Compares what the device holds of a day with the backend. */
export async function reconcileLocalJournal(filter: JournalFilter): Promise<ReconcileResult> {
  const [local, cloud] = await Promise.all([loadLocalJournalRows(filter), fetchCloudJournalRows(filter)])
  return compareJournals(filter.entity, local, cloud)
}

export function compareJournals(
  entity: JournalEntity,
  local: readonly JournalRow[],
  cloud: readonly JournalRow[],
): ReconcileResult {
  const here = byKey(entity, entity === 'payments' ? nameWholePayments(local, cloud) : local)
  const there = byKey(entity, cloud)
  const matched = [...here].flatMap(([key, row]): Match[] => {
    const other = there.get(key)
    return other ? [{ key, local: row, cloud: other, differences: differencesOf(entity, row, other) }] : []
  })
  const only = (rows: Map<string, JournalRow>, others: Map<string, JournalRow>) =>
    [...rows].flatMap(([key, row]) => (others.has(key) ? [] : [{ ...row, key }]))
  const localOnly = only(here, there)
  const cloudOnly = only(there, here)
  return {
    matched,
    localOnly,
    cloudOnly,
    summary: {
      local: local.length,
      cloud: cloud.length,
      matched: matched.length,
      localOnly: localOnly.length,
      cloudOnly: cloudOnly.length,
      different: matched.filter(({ differences }) => differences.length > 0).length,
    },
  }
}

function byKey(entity: JournalEntity, rows: readonly JournalRow[]): Map<string, JournalRow> {
  const keyed = rows.map((row) => [journalRowClientId(entity, row), row] as const)
  return new Map(keyed.filter((entry): entry is [string, JournalRow] => entry[0] !== null))
}

/** The device knows a payment of a whole sale by the sale alone. */
function nameWholePayments(local: readonly JournalRow[], cloud: readonly JournalRow[]): JournalRow[] {
  const idsBySale = new Map(cloud.map((payment) => [payment.sale_id, payment.id]))
  return local.map((payment) =>
    payment.id ? payment : { ...payment, id: idsBySale.get(payment.sale_id) ?? payment.sale_id },
  )
}

/** What a difference in money looks like on each kind of record. */
const COMPARED: Record<JournalEntity, string[]> = {
  sales: ['total_amount', 'payment_status'],
  payments: ['amount'],
  drawer_payouts: ['amount'],
  shift_closures: ['cash_counted', 'total_revenue'],
  day_end_closures: ['cash_counted', 'variance'],
}

function differencesOf(entity: JournalEntity, local: JournalRow, cloud: JournalRow): string[] {
  // What waits here isn't the backend's row yet, and its copy is brought up to date with the next pull.
  if (local.sync_status !== 'synced') return []
  return COMPARED[entity].filter((column) => comparable(local[column]) !== comparable(cloud[column]))
}

/** Amounts come as numbers from one side and as text from the other. */
function comparable(value: unknown): unknown {
  const amount = Number(value ?? 0)
  return Number.isNaN(amount) ? value : roundCents(amount)
}

/** The columns are those of all rows together. */
export function rowsToCsv(rows: readonly JournalRow[]): string {
  if (rows.length === 0) return ''
  const columns = [...new Set(rows.flatMap((row) => Object.keys(row)))]
  const cell = (value: unknown) =>
    (value !== null && typeof value === 'object' ? JSON.stringify(value) : value) as CsvCell
  const lines = rows.map((row) => columns.map((column) => cell(row[column])))
  return `${toCsv([columns, ...lines], { byteOrderMark: false, lineEnd: '\n' })}\n`
}

export async function exportLocalJournalCsv(filter: JournalFilter) {
  const rows = await loadLocalJournalRows(filter)
  const filename = `tillora_local_${filter.entity}_${filter.tradingDate}.csv`
  downloadCsv(filename, rowsToCsv(rows))
  return { filename, rows: rows.length }
}

export async function exportReconcileReport(filter: JournalFilter) {
  const { matched, localOnly, cloudOnly, summary } = await reconcileLocalJournal(filter)
  const filename = `tillora_reconcile_${filter.entity}_${filter.tradingDate}.csv`
  downloadCsv(
    filename,
    rowsToCsv([
      ...matched.map(({ key, local, cloud, differences }) => ({
        status: differences.length > 0 ? 'different' : 'matched',
        match_key: key,
        ...local,
        ...Object.fromEntries(differences.map((column) => [`cloud_${column}`, cloud[column]])),
      })),
      ...localOnly.map((row) => ({ status: 'local_only', match_key: row.key, ...row })),
      ...cloudOnly.map((row) => ({ status: 'cloud_only', match_key: row.key, ...row })),
    ]),
  )
  return { filename, summary }
}
