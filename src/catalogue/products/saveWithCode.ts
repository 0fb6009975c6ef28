import { backendClient } from '@/core/backendClient'
import { type Insert, type Row, readRow, saveRow } from '@/core/writes'
import { normalizeBarcode } from '@/shared/barcodes'
import { RefusedValueError } from './RefusedValueError'

type Coded = 'product_units' | 'product_variants'

const TAKEN =
  'This product, or another of its units and variants, has this barcode. Tills would sell that one.'

/**
 * Saves a unit or a variant. The backend keeps a code from leading to two products; that it leads to one thing within a
 * product is seen to here: a six-pack with the code of the single tin would be sold as one tin.
 */
export const saveWithCode =
  <Table extends Coded>(table: Table, fixed: Partial<Insert<Table>> & { product_id: string }) =>
  async (
    change: Parameters<ReturnType<typeof saveRow<Table>>>[0] & { changes: { barcode?: string } },
  ): Promise<Row<Table>> => {
    const barcode = normalizeBarcode(change.changes.barcode)
    if (barcode) {
      const { data: taken } = await backendClient
        .from('product_codes')
        .select('product_id')
        .eq('product_id', fixed.product_id)
        .eq('barcode', barcode)
        .limit(1)
        .throwOnError()
      // An attempt without an answer may have written it.
      if (taken.length > 0 && (await readRow(table, change.id))?.barcode !== barcode) {
        throw new RefusedValueError('barcode', TAKEN)
      }
    }
    return saveRow(table, fixed)(change)
  }
