import type { Sql } from '../db/database'
import { type AskCall, type FunctionCall, Refusal } from '../functions/runtime/define'
import { noteShopCalls, openShop, type Shop, type ShopCall, ShopError } from './shop'

/*
 * For server functions in which somebody waits for his branch's web shop: the shop is asked before their transaction begins,
 * and what came of it is written in it.
 */

export interface LinkedShop {
  id: string
  branchId: string
  storeUrl: string
  webhookSecret: string
}

interface Asked<Answer> {
  linked: LinkedShop | undefined
  calls: ShopCall[]
  answer?: Answer
  error?: ShopError
}

/** The shop of the branch, or the one with this id, where the caller manages it. */
export async function askLinkedShop<Answer>(
  { read, setting }: Pick<AskCall<unknown>, 'read' | 'setting'>,
  where: { branchId?: string | null; storeId?: string | null },
  ask: (shop: Shop, calls: ShopCall[], linked: LinkedShop) => Promise<Answer>,
): Promise<Asked<Answer>> {
  const [linked] = await read<LinkedShop & { sealed: string | null }>(
    `select store.id, branch_id as "branchId", store_url as "storeUrl", webhook_secret as "webhookSecret", sealed
     from woocommerce_stores as store left join internal.web_shop_keys on store_id = store.id
     where (branch_id = $1 or store.id = $2) and branch_id = any (access.branches('manager'))`,
    [where.branchId ?? null, where.storeId ?? null],
  )
  if (!linked) return { linked, calls: [] }
  return {
    linked,
    ...(await tried(async (calls) => ask(await openShop(opened(linked), setting), calls, linked))),
  }
}

const opened = ({ storeUrl, sealed }: LinkedShop & { sealed: string | null }) => ({
  storeUrl,
  sealed: sealed ?? '',
})

/** What a shop refuses is an answer too, and its calls are logged all the same. */
export async function tried<Answer>(
  ask: (calls: ShopCall[]) => Promise<Answer>,
): Promise<Pick<Asked<Answer>, 'calls' | 'answer' | 'error'>> {
  const calls: ShopCall[] = []
  try {
    return { calls, answer: await ask(calls) }
  } catch (error) {
    if (error instanceof ShopError) return { calls, error }
    throw error
  }
}

/** Says to whoever asks for a store that he doesn't keep what it is that he lacks. */
export async function refuseStore(sql: Sql): Promise<never> {
  const { rows } = await sql.query(`select where access.branches('manager') <> '{}'`)
  const text = rows.length
    ? 'This online store is not linked to a branch of yours.'
    : 'You have no right to set up online stores.'
  throw new Refusal(text, {}, 403)
}

/** Writes down what the shop was asked, and gives its answer. Refuses in its words where it has refused. */
export async function answerOf<Answer>({
  sql,
  keep,
  answer: given,
}: Pick<FunctionCall<unknown>, 'sql' | 'keep' | 'answer'>): Promise<{ linked: LinkedShop; answer: Answer }> {
  const { linked, calls, answer, error } = given as Asked<Answer>
  if (!linked) return refuseStore(sql)
  await noteShopCalls(sql, { branchId: linked.branchId, storeId: linked.id }, calls)
  await keep()
  if (error) throw new Refusal(error.message, { code: error.code })
  return { linked, answer: answer as Answer }
}

/** Where shops send their notices. They reach this backend by the name by which the page did, and never without encryption. */
export function receiverOf(request: Request, setting: AskCall<unknown>['setting']): string {
  const url = new URL('/functions/v1/woocommerce-webhook-receiver', request.url)
  if (setting('WEB_SHOPS_ANYWHERE') !== 'true') url.protocol = 'https:'
  return url.href
}
