import type { Database } from '../db/database'
import { askShop, type Shop, type ShopCall } from './shop'

/*
 * What a web shop still has to be told. Whoever changes something here writes the job in the same transaction
 * (`internal.tell_web_shop`), and it is told afterwards, by the hundred.
 */

export interface ShopJob {
  id: string
  subject: string
  payload: Record<string, unknown>
  attempts: number
}

/** As many changes as a shop takes at a time. */
const BATCH = 100

/** What is wrong with each job, by its id. Throws when the shop can't be asked at all: all of them are then tried again. */
type Tell = (
  shop: Shop,
  calls: ShopCall[],
  jobs: readonly ShopJob[],
  db: Database,
) => Promise<Map<string, string>>

interface BatchReply {
  update?: { id: number; error?: { message?: string } }[]
}

/** Sends one change for each job to a list of the shop, such as its orders. */
export async function updateBatch(
  shop: Shop,
  calls: ShopCall[],
  list: string,
  changes: readonly { jobId: string; id: number; change: object }[],
): Promise<Map<string, string>> {
  const { reply } = await askShop<BatchReply>(shop, calls, `${list}.batch`, `${list}/batch`, {
    method: 'POST',
    body: { update: changes.map(({ id, change }) => ({ id, ...change })) },
  })
  const refused = new Map(
    (reply.update ?? []).flatMap(({ id, error }) =>
      error ? [[id, error.message ?? 'The store refused it.'] as const] : [],
    ),
  )
  return new Map(
    changes.flatMap(({ jobId, id }) => (refused.has(id) ? [[jobId, refused.get(id)!] as const] : [])),
  )
}

/** By the kind of the job. */
export const TELL: Record<string, Tell> = {
  /** Where an order stands here, for the mails that the shop sends its customer. */
  order_status: (shop, calls, jobs) =>
    updateBatch(
      shop,
      calls,
      'orders',
      jobs.map(({ id, subject, payload }) => ({ jobId: id, id: Number(subject), change: payload })),
    ),
}

/** Half a day of attempts, each twice as long after the last one. */
const MOST_ATTEMPTS = 10

/** Works through what is due for one shop. */
export async function tellShop(db: Database, storeId: string, shop: Shop, calls: ShopCall[]): Promise<void> {
  for (;;) {
    const { rows: claimed } = await db.query<ShopJob & { kind: string }>(
      `update woocommerce_sync_jobs set state = 'running', attempts = attempts + 1
       where id in (
         select id from woocommerce_sync_jobs
         where store_id = $1 and state in ('queued', 'failed') and next_run_at <= now() and kind = (
           select kind from woocommerce_sync_jobs
           where store_id = $1 and state in ('queued', 'failed') and next_run_at <= now() order by next_run_at limit 1)
         order by next_run_at limit $2 for update skip locked)
       returning id, kind, subject, payload, attempts`,
      [storeId, BATCH],
    )
    if (claimed.length === 0) return
    const tell = TELL[claimed[0]!.kind]
    let errors: Map<string, string>
    let isUnreachable = false
    try {
      if (!tell) throw new Error(`Nobody knows how to tell "${claimed[0]!.kind}".`)
      errors = await tell(shop, calls, claimed, db)
    } catch (error) {
      errors = new Map(claimed.map(({ id }) => [id, (error as Error).message]))
      isUnreachable = true
    }
    await db.query(
      `update woocommerce_sync_jobs as job set
         last_error = errors ->> job.id::text,
         next_run_at = now() + power(2, attempts) * interval '30 seconds',
         state = case
           when errors ->> job.id::text is null then 'done'
           when exists (
             select from woocommerce_sync_jobs as newer
             where newer.store_id = job.store_id and newer.kind = job.kind and newer.subject = job.subject
               and newer.id <> job.id and newer.state in ('queued', 'failed')) then 'done'
           when attempts >= $3 then 'dead'
           else 'failed'
         end
       from (select $2::jsonb as errors) as told
       where job.id = any ($1)`,
      [claimed.map(({ id }) => id), JSON.stringify(Object.fromEntries(errors)), MOST_ATTEMPTS],
    )
    if (isUnreachable) return
  }
}
