import type { Database } from '../db/database'
import { offerGoods, tellGoods } from './goods'
import { askShop, type Shop, type ShopCall, ShopError } from './shop'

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
  storeId: string,
) => Promise<Map<string, string>>

interface BatchReply {
  update?: { id: number; error?: { message?: string } }[]
}

/** Sends one change for each job to a list of the shop, such as its orders. */
async function updateBatch(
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

/** A customer who has his money back is not told that his food is ready, and his order is none again. */
const OVER = /^(cancelled|refunded|trash)$/

/** By the kind of the job. */
const TELL: Record<string, Tell> = {
  /** Where an order stands here, for the mails that the shop sends its customer. */
  async order_status(shop, calls, jobs) {
    const query = `orders?include=${jobs.map(({ subject }) => subject)}&status=any&per_page=${BATCH}`
    const { reply } = await askShop<{ id: number; status: string }[]>(shop, calls, 'orders.list', query)
    const over = reply.filter(({ status }) => OVER.test(status)).map(({ id }) => id)
    const changes = jobs.flatMap(({ id: jobId, subject, payload }) =>
      over.includes(Number(subject)) ? [] : [{ jobId, id: Number(subject), change: payload }],
    )
    return changes.length > 0 ? updateBatch(shop, calls, 'orders', changes) : new Map()
  },
  product: tellGoods,
  new_product: offerGoods,
}

/** Half a day of attempts, each twice as long after the last one. */
const MOST_ATTEMPTS = 10

/** The shop itself is in trouble, or its keys are: no job is to blame, and all wait until it is back. */
const isInTrouble = (error: unknown) =>
  error instanceof ShopError &&
  (error.status === null || error.status >= 500 || [401, 403, 429].includes(error.status))

/** Thousands of new prices take minutes. Other shops get their turn meanwhile. */
const TURN_MS = 30_000

/** Works through what is due for one shop. Customers are told before anything else: they wait for their order. */
export async function tellShop(db: Database, storeId: string, shop: Shop, calls: ShopCall[]): Promise<void> {
  const end = Date.now() + TURN_MS
  while (Date.now() < end) {
    const { rows: claimed } = await db.query<ShopJob & { kind: string }>(
      `update woocommerce_sync_jobs set state = 'running', attempts = attempts + 1
       where id in (
         select id from woocommerce_sync_jobs
         where store_id = $1 and state in ('queued', 'failed') and next_run_at <= now() and kind = (
           select kind from woocommerce_sync_jobs
           where store_id = $1 and state in ('queued', 'failed') and next_run_at <= now()
           order by kind <> 'order_status', next_run_at limit 1)
         order by next_run_at limit $2 for update skip locked)
       returning id, kind, subject, payload, attempts`,
      [storeId, BATCH],
    )
    if (claimed.length === 0) return
    const tell = TELL[claimed[0]!.kind]
    let errors: Map<string, string>
    let cannotGoOn = false
    let waitsForShop = false
    try {
      if (!tell) throw new Error(`Nobody knows how to tell "${claimed[0]!.kind}".`)
      errors = await tell(shop, calls, claimed, db, storeId)
    } catch (error) {
      errors = new Map(claimed.map(({ id }) => [id, (error as Error).message]))
      cannotGoOn = true
      waitsForShop = isInTrouble(error)
    }
    await db.query(
      `update woocommerce_sync_jobs as job set
         last_error = errors ->> job.id::text,
         next_run_at = now() + case when $4 then interval '2 minutes' else power(2, attempts) * interval '30 seconds' end,
         attempts = attempts - $4::integer,
         state = case
           when errors ->> job.id::text is null then 'done'
           when exists (
             select from woocommerce_sync_jobs as newer
             where newer.store_id = job.store_id and newer.kind = job.kind and newer.subject = job.subject
               and newer.id <> job.id and newer.state in ('queued', 'failed')) then 'done'
           when attempts >= $3 and not $4 then 'dead'
           else 'failed'
         end
       from (select $2::jsonb as errors) as told
       where job.id = any ($1)`,
      [claimed.map(({ id }) => id), JSON.stringify(Object.fromEntries(errors)), MOST_ATTEMPTS, waitsForShop],
    )
    if (cannotGoOn) return
    await db.query(
      `update woocommerce_sync_jobs as given_up set state = 'done'
       from woocommerce_sync_jobs as job
       where job.id = any ($1) and job.state in ('done', 'dead') and given_up.state = 'dead' and given_up.id <> job.id
         and given_up.store_id = job.store_id and given_up.kind = job.kind and given_up.subject = job.subject`,
      [claimed.map(({ id }) => id)],
    )
  }
}
