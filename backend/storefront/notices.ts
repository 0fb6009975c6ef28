import { z } from 'zod'
import type { Database, Sql } from '../db/database'
import { readShopOrder } from './readOrder'

/*
 * What web shops tell by themselves. A shop sends each notice once and none any more after five failures, so a notice is
 * written down and answered whatever is wrong with it, and taken in afterwards as often as it needs.
 */

export interface Notice {
  id: string
  storeId: string
  topic: string | null
  payload: unknown
}

/**
 * What a shop says of an order that is gone. The topic isn't signed: whoever has caught a notice could send it again under
 * another one, and cancel a paid order.
 */
const gone = z.strictObject({ id: z.number().int() })

/** Takes in what a notice says, and forgets its payload: it names a customer. */
async function takeNotice(sql: Sql, { id, storeId, topic, payload }: Notice): Promise<void> {
  if (topic?.startsWith('order.')) {
    const { data } = gone.safeParse(payload)
    const order = data ? { wc_order_id: data.id, wc_status: 'trash' } : readShopOrder(payload)
    await sql.query('select internal.take_web_order($1, $2, true)', [storeId, JSON.stringify(order)])
  }
  await sql.query(
    `update woocommerce_webhook_events set state = 'done', payload = '{}', last_error = null where id = $1`,
    [id],
  )
}

/** So that a shop's mistake is seen the same day, and a mend of ours still finds the order. */
const MOST_ATTEMPTS = 12

/** The same without an error: what fails is written beside it and tried again later. */
export async function tryNotice(sql: Sql, notice: Notice): Promise<void> {
  await sql.query('savepoint notice')
  try {
    await takeNotice(sql, notice)
    await sql.query('release savepoint notice')
  } catch (error) {
    console.error(`[web shops] notice ${notice.id}:`, error)
    await sql.query('rollback to savepoint notice')
    await sql.query(
      `update woocommerce_webhook_events set attempts = attempts + 1, last_error = $2,
         next_run_at = now() + least(power(2, attempts), 240) * interval '15 seconds',
         state = case when attempts + 1 >= $3 then 'dead' else state end
       where id = $1`,
      [notice.id, (error as Error).message.slice(0, 500), MOST_ATTEMPTS],
    )
  }
}

export async function takeWaitingNotices(db: Database): Promise<void> {
  for (;;) {
    const found = await db.transaction(async (sql) => {
      const { rows } = await sql.query<Notice>(
        `select id, store_id as "storeId", topic, payload from woocommerce_webhook_events
         where state = 'waiting' and next_run_at <= now() order by next_run_at limit 1 for update skip locked`,
      )
      if (rows[0]) await tryNotice(sql, rows[0])
      return rows.length > 0
    })
    if (!found) return
  }
}
