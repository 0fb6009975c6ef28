/*
 * Lists the branch's active printers by name, whatever their status, if wanted only those of
 * certain types.
 */
import { z } from 'zod'
import type { Row } from '../../../../src/core/writes'
import { terminalAction } from '../action'
import { jsonRows } from '../rows'

export default terminalAction({
  openToStaff: true,
  fields: z.object({ printerTypes: z.array(z.string()).nullish() }),
  async run({ sql, fields, place }) {
    // Null or missing types lift the filter; an empty list matches no printer.
    const printers = await jsonRows<Row<'branch_printers'>>(
      sql,
      `select * from branch_printers
       where branch_id = $1 and is_active and ($2::text[] is null or printer_type = any ($2))
       order by name`,
      [place.branchId, fields.printerTypes ?? null],
    )
    return { printers }
  },
})
