import { backendClient } from '@/core/backendClient'
import type { Json } from '@/core/database.types'
import { readAllPages } from '@/core/readPages'
import type { Row } from '@/core/writes'
import type { ImportRow, Mapped } from './columns'
import { type ImportEntity, MATCHED_BY } from './importEntities'

export type ImportDecision = 'skip' | 'overwrite' | 'create_new'

/** A record that is there already, and what shall become of it. */
export interface ImportCollision {
  matchKey: string
  matchValue: string
  existing: Record<string, string | number | null>
  /** Why it can't be made a second time. */
  copyFault: string | null
  decision: ImportDecision
}

export interface CheckedRow extends ImportRow {
  collision?: ImportCollision
  /** Imported before: there is nothing to decide. */
  isKnown?: boolean
}

export interface ImportTarget {
  entity: ImportEntity
  tenantId: string
  /** Null for the whole company. */
  branchId: string | null
}

interface Met {
  row: number
  match_key?: string
  match_value?: string
  existing?: ImportCollision['existing'] | null
  copy_fault?: string | null
  fault?: string | null
  is_known?: boolean
}

/** One request for most files, and some 1.5 MB. */
const ROWS_PER_CHECK = 10_000

/** Asks the backend what the valid rows would meet there, so that the preview can tell the result. */
export async function checkImportCollisions(
  { entity, tenantId, branchId }: ImportTarget,
  rows: readonly ImportRow[],
  defaultDecision: ImportDecision,
): Promise<CheckedRow[]> {
  const matchedBy = MATCHED_BY[entity]
  if (!matchedBy) return [...rows]
  const asked = rows
    .filter(({ errors }) => errors.length === 0)
    .map(({ rowNumber, mapped }) => ({ ...matchedBy(mapped), row: rowNumber }))
  const met = new Map<number, Met>()
  for (let start = 0; start < asked.length; start += ROWS_PER_CHECK) {
    const { data } = await backendClient
      .rpc('check_import', {
        _entity_type: entity,
        _customer_id: tenantId,
        _branch_id: branchId,
        _rows: asked.slice(start, start + ROWS_PER_CHECK) as Json,
      })
      .throwOnError()
    for (const each of data as unknown as Met[]) met.set(each.row, each)
  }
  // A member in the file is the same person as here; a product may be another one with the same SKU.
  const decision = entity === 'patrons' ? 'overwrite' : defaultDecision
  return rows.map((row) => {
    const found = met.get(row.rowNumber)
    if (!found) return row
    if (found.fault) return { ...row, errors: [found.fault] }
    if (!found.existing) return { ...row, isKnown: found.is_known }
    const {
      match_key: matchKey = '',
      match_value: matchValue = '',
      existing,
      copy_fault: copyFault = null,
    } = found
    return { ...row, collision: { matchKey, matchValue, existing, copyFault, decision } }
  })
}

/** Why a row isn't imported, as far as that is known before. */
export function faultsOf({ errors, collision }: CheckedRow): readonly string[] {
  return collision?.copyFault && collision.decision === 'create_new' ? [collision.copyFault] : errors
}

export interface ImportFigures {
  create: number
  update: number
  skip: number
  invalid: number
}

function outcomeOf(row: CheckedRow): keyof ImportFigures {
  if (faultsOf(row).length > 0) return 'invalid'
  if (row.isKnown || row.collision?.decision === 'skip') return 'skip'
  return row.collision?.decision === 'overwrite' ? 'update' : 'create'
}

export function importFigures(rows: readonly CheckedRow[]): ImportFigures {
  const figures = { create: 0, update: 0, skip: 0, invalid: 0 }
  for (const row of rows) figures[outcomeOf(row)] += 1
  return figures
}

export type ImportBatch = Row<'csv_import_batches'>

export interface ImportPlan extends ImportTarget {
  /** Made before the first try: a second one goes on with the same import. */
  id: string
  userId: string
  fileName: string
  rows: readonly CheckedRow[]
  /** What is written, where it isn't the row as it was read. */
  payload?: (mapped: Mapped) => Mapped
}

export interface ImportProgress {
  /** "Uploading" is before anything is written. */
  step: 'Uploading' | 'Importing'
  done: number
  total: number
}

type OnProgress = (progress: ImportProgress) => void

/** What one request carries; the backend writes as many at a time. */
const ROWS_PER_REQUEST = 500

/** Imports a file. After a cut line the same plan goes on where it stopped, and what has landed counts once. */
export async function commitImportBatch(plan: ImportPlan, onProgress: OnProgress): Promise<ImportBatch> {
  const invalid = importFigures(plan.rows).invalid
  const total = plan.rows.length
  await backendClient
    .from('csv_import_batches')
    .upsert(
      {
        id: plan.id,
        customer_id: plan.tenantId,
        branch_id: plan.branchId,
        entity_type: plan.entity,
        legacy_source: 'csv',
        file_name: plan.fileName,
        status: 'validated',
        total_rows: total,
        valid_rows: total - invalid,
        invalid_rows: invalid,
        collision_policy: 'ask',
        patron_dedup_key: 'phone_or_email',
        created_by: plan.userId,
      },
      { ignoreDuplicates: true },
    )
    .throwOnError()
  const { count } = await backendClient
    .from('csv_import_staging')
    .select('id', { count: 'exact', head: true })
    .eq('batch_id', plan.id)
    .throwOnError()
  for (let done = count ?? 0; done < total; done += ROWS_PER_REQUEST) {
    onProgress({ step: 'Uploading', done, total })
    await backendClient
      .from('csv_import_staging')
      .upsert(
        plan.rows.slice(done, done + ROWS_PER_REQUEST).map((row) => stagedRow(plan, row)),
        {
          onConflict: 'batch_id,row_number',
          ignoreDuplicates: true,
        },
      )
      .throwOnError()
  }
  return continueImport(plan.id, onProgress)
}

function stagedRow({ id, payload }: ImportPlan, row: CheckedRow) {
  const faults = faultsOf(row)
  return {
    batch_id: id,
    row_number: row.rowNumber,
    raw_payload: row.raw,
    mapped_payload: payload ? payload(row.mapped) : row.mapped,
    validation_status: faults.length > 0 ? 'invalid' : 'pending',
    validation_errors: faults.length > 0 ? [...faults] : null,
    decision: row.collision?.decision ?? null,
  }
}

/** Writes what is left of an import, also one that stopped on another device. */
export async function continueImport(batchId: string, onProgress?: OnProgress): Promise<ImportBatch> {
  for (;;) {
    const { data: batch } = await backendClient.rpc('continue_import', { _batch_id: batchId }).throwOnError()
    if (batch.status !== 'validated') return batch
    const { committed_rows, skipped_rows, failed_rows, valid_rows } = batch
    const done = (committed_rows ?? 0) + (skipped_rows ?? 0) + (failed_rows ?? 0)
    onProgress?.({ step: 'Importing', done, total: valid_rows ?? 0 })
  }
}

export interface ImportFault {
  rowNumber: number
  name: string
  errors: string[]
}

async function readRows(batchId: string, status: string): Promise<ImportFault[]> {
  const rows = await readAllPages((from, to) =>
    backendClient
      .from('csv_import_staging')
      .select('row_number, mapped_payload, validation_errors')
      .eq('batch_id', batchId)
      .eq('validation_status', status)
      .order('row_number')
      .range(from, to),
  )
  return rows.map(({ row_number, mapped_payload, validation_errors }) => ({
    rowNumber: row_number,
    name: String((mapped_payload as Mapped | null)?.name ?? ''),
    errors: (validation_errors as string[] | null) ?? [],
  }))
}

/** The rows that were not imported, those that somebody else was faster with included. */
export async function readImportFaults(batchId: string): Promise<ImportFault[]> {
  const rows = await Promise.all([readRows(batchId, 'invalid'), readRows(batchId, 'skipped')])
  return rows
    .flat()
    .filter(({ errors }) => errors.length > 0)
    .sort((one, other) => one.rowNumber - other.rowNumber)
}

/** Takes an import back. Gives the names of what was sold or changed since: it stays, and is switched off. */
export async function rollBackImport({ id }: Pick<ImportBatch, 'id'>): Promise<string[]> {
  let status: string | null
  do {
    const { data: batch } = await backendClient.rpc('roll_back_import', { _batch_id: id }).throwOnError()
    status = batch.status
  } while (status === 'rolling_back')
  return (await readRows(id, 'kept')).map(({ name, rowNumber }) => name || `row ${rowNumber}`)
}

/** The newest say what was done lately; older ones are records. */
const RECENT_BATCHES = 25

export async function loadRecentImportBatches(tenantId: string): Promise<ImportBatch[]> {
  const { data } = await backendClient
    .from('csv_import_batches')
    .select()
    .eq('customer_id', tenantId)
    .order('created_at', { ascending: false })
    .limit(RECENT_BATCHES)
    .throwOnError()
  return data
}
