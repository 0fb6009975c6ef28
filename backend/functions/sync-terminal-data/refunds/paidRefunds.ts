import { z } from 'zod'
import type { Row } from '../../../../src/core/writes'
import { terminalAction } from '../action'
import { jsonRows } from '../rows'

/** Far more than one customer brings back. */
const MOST_ASKED = 50

/** Those that somebody has paid out already: a till asks before it pays the ones in its cart. */
export default terminalAction({
  fields: z.object({ refundIds: z.array(z.uuid()).max(MOST_ASKED) }),
  async run({ sql, fields, place }) {
    return {
      refunds: await jsonRows<Pick<Row<'refunds'>, 'id' | 'refund_number'>>(
        sql,
        `select id, refund_number from refunds
         where id = any ($1) and branch_id = $2 and paid_sale_id is not null order by created_at`,
        [fields.refundIds, place.branchId],
      ),
    }
  },
})
