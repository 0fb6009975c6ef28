import { backendClient } from '@/core/backendClient'
import {
  type ColumnMapping,
  type ImportField,
  type ImportRow,
  type Mapped,
  validateImportRows,
} from './columns'
import type { CsvFile } from './csvFile'
import { type CheckedRow, checkImportCollisions, type ImportPlan, type ImportTarget } from './importBatches'
import type { ImportOutcome } from './useImportRun'

/** All four that are marked belong in the file; without a price or a category a product is imported all the same. */
export const BULK_FIELDS: readonly (ImportField & { marked?: boolean })[] = [
  { key: 'name', type: 'string', marked: true },
  { key: 'sku', type: 'string', marked: true, unique: true },
  { key: 'category', type: 'string', marked: true },
  {
    key: 'base_price',
    label: 'base price',
    type: 'number',
    marked: true,
    positive: true,
    description: 'Without VAT: tills add it',
  },
  { key: 'cost_price', label: 'cost price', type: 'number', positive: true, description: 'Without VAT' },
  { key: 'unit', type: 'string' },
]

const withDefaults = ({ name = null, sku = null, ...others }: Mapped): Mapped => ({
  name,
  sku,
  category: others.category ?? 'General',
  base_price: others.base_price ?? 0,
  cost_price: others.cost_price ?? 0,
  unit: others.unit ?? 'each',
})

/** The rows as they will be imported. This import adds products only: a known SKU is a fault. */
export async function previewBulkImport(
  target: ImportTarget,
  file: CsvFile,
  mapping: ColumnMapping,
): Promise<CheckedRow[]> {
  const rows = (await validateImportRows(file, mapping, BULK_FIELDS)).map((row): ImportRow => {
    const { name, sku } = row.mapped
    const errors = name && sku ? row.errors : ['Missing name or SKU', ...row.errors]
    return { ...row, errors, mapped: withDefaults(row.mapped) }
  })
  return (await checkImportCollisions(target, rows, 'skip')).map(({ collision, ...row }) =>
    collision
      ? { ...row, errors: [`SKU "${collision.matchValue}" is already used by "${collision.existing.name}"`] }
      : row,
  )
}

/** What is written of a row. The column without VAT holds the price, and the one with VAT follows it. */
export const bulkPayload = ({ cost_price = null, ...others }: Mapped): Mapped => ({
  ...others,
  cost_excl_vat: cost_price,
  product_type: 'sellable',
  is_active: true,
})

/** Writes down the run, with what the backend has refused although it looked right before. */
export async function logBulkImport(
  { tenantId, branchId, userId, fileName, rows }: ImportPlan,
  { batch, faults }: ImportOutcome,
): Promise<void> {
  const wasValid = new Set(rows.filter(({ errors }) => errors.length === 0).map(({ rowNumber }) => rowNumber))
  const refused = faults.filter(({ rowNumber }) => wasValid.has(rowNumber))
  await backendClient
    .from('stock_import_logs')
    .insert({
      tenant_id: tenantId,
      branch_id: branchId,
      file_name: fileName || 'import.csv',
      total_rows: rows.length,
      success_count: batch.committed_rows,
      error_count: refused.length,
      errors:
        refused.length > 0
          ? refused.map(({ name, errors }) => ({ row: name, error: errors.join('; ') }))
          : null,
      imported_by: userId,
    })
    .throwOnError()
}
