import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import type { Row } from '@/core/writes'
import { z } from '@/shared/zod'

export type PosTable = Row<'pos_tables'>

/** All tables of a branch, also those that stand on no floor. */
export const tablesQuery = (branchId: string) => ({
  queryKey: ['pos_tables', branchId],
  queryFn: async () => inOrder(await readTables(branchId)),
})

const readTables = (branchId: string) =>
  readAllPages((from, to) =>
    backendClient.from('pos_tables').select('*').eq('branch_id', branchId).order('id').range(from, to),
  )

/** "2" comes before "10". */
export const inOrder = (tables: readonly PosTable[]): PosTable[] =>
  tables.toSorted((one, other) => one.table_number.localeCompare(other.table_number, 'en', { numeric: true }))

/** Of a table whose seats nobody has entered. */
export const USUAL_CAPACITY = 4

const unique = (tables: readonly PosTable[], message: string, own?: string) =>
  z.refine<string>(
    (number) => !tables.some(({ id, table_number }) => table_number === number && id !== own),
    message,
  )

/** What every form asks of a table. Two tables of one number would share their orders. */
export const tableFields = (
  tables: readonly PosTable[],
  { taken, own }: { taken: string; own?: string },
) => ({
  table_number: z.string().check(z.minLength(1, 'Table number is required'), unique(tables, taken, own)),
  capacity: z.int(),
})
