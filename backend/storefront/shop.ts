import type { BackendContext } from '../context'
import type { Sql } from '../db/database'
import { unseal } from './sealed'

/*
 * How a branch's web shop is asked. Never inside a transaction: the shop may take seconds, and the embedded database serves no
 * till meanwhile.
 */

export interface ShopKeys {
  consumerKey: string
  consumerSecret: string
}

export interface Shop extends ShopKeys {
  storeUrl: string
  /** It may stand in this network: a stand-in. */
  mayBeLocal: boolean
}

/** What a call came to, for the log and for the shop's health. */
export interface ShopCall {
  operation: string
  statusCode: number | null
  latencyMs: number
  error: string | null
}

/** The shop has said no, or nothing. `code` is the shop's own word. */
export class ShopError extends Error {
  constructor(
    message: string,
    readonly code: string,
    readonly status: number | null,
  ) {
    super(message)
  }
}

const TIME_LIMIT_MS = 20_000

const PRIVATE_HOST =
  /^(localhost|.*\.(localhost|local|internal|lan|home)|\[.*\]|0\..*|10\..*|127\..*|169\.254\..*|192\.168\..*|172\.(1[6-9]|2\d|3[01])\..*|100\.(6[4-9]|[7-9]\d|1[01]\d|12[0-7])\..*)$/i

const PRIVATE_IPV6 = /^(::1?$|::ffff:|f[cd]|fe[89ab])/i

const mayBeLocal = (setting: BackendContext['setting']) => setting('WEB_SHOPS_ANYWHERE') === 'true'

/** A public name may lead into this network all the same. Not every runtime can tell. */
async function leadsInside(hostname: string): Promise<boolean> {
  try {
    const { lookup } = await import('node:dns/promises')
    const found = await lookup(hostname, { all: true })
    return found.some(({ address, family }) => (family === 6 ? PRIVATE_IPV6 : PRIVATE_HOST).test(address))
  } catch {
    // A name that leads nowhere is found out by the call itself.
    return false
  }
}

/**
 * The address under which a shop is called, written in one way. Keys go there, so it must be encrypted and public; a
 * deployment may allow local ones (`WEB_SHOPS_ANYWHERE`), for a stand-in.
 */
export function shopAddress(typed: string, setting: BackendContext['setting']): string {
  const url = URL.canParse(typed.trim()) ? new URL(typed.trim()) : null
  if (!url || !/^https?:$/.test(url.protocol) || url.username || url.password) {
    throw new ShopError('The store URL is not a web address.', 'bad_address', null)
  }
  if (!mayBeLocal(setting) && (url.protocol !== 'https:' || PRIVATE_HOST.test(url.hostname))) {
    throw new ShopError(
      'The store URL must begin with https:// and be reachable from everywhere.',
      'bad_address',
      null,
    )
  }
  return `${url.origin}${url.pathname}`.replace(/\/+$/, '')
}

export const hostOf = (storeUrl: string): string => new URL(storeUrl).host

/** The stored keys open for the host that they were typed for, and for no other. */
export async function openShop(
  { storeUrl, sealed }: { storeUrl: string; sealed: string },
  setting: BackendContext['setting'],
): Promise<Shop> {
  const keys = await unseal<ShopKeys>(sealed, hostOf(storeUrl), setting('SEALING_KEY')).catch((error) => {
    console.error(`[web shops] the keys of ${storeUrl}:`, error)
    throw new ShopError('The stored keys cannot be read any more. Enter them again.', 'no_keys', null)
  })
  return shopWith(storeUrl, keys, setting)
}

export const shopWith = (storeUrl: string, keys: ShopKeys, setting: BackendContext['setting']): Shop => ({
  storeUrl,
  ...keys,
  mayBeLocal: mayBeLocal(setting),
})

/** Asks the shop's programming interface. `calls` gets what happened, whatever that is. */
export async function askShop<Reply>(
  shop: Shop,
  calls: ShopCall[],
  operation: string,
  path: string,
  { method = 'GET', body }: { method?: string; body?: unknown } = {},
): Promise<{ reply: Reply; headers: Headers }> {
  const begun = Date.now()
  const note = (statusCode: number | null, error: string | null) =>
    void calls.push({ operation, statusCode, latencyMs: Date.now() - begun, error })
  if (!shop.mayBeLocal && (await leadsInside(new URL(shop.storeUrl).hostname))) {
    const reason = 'The store URL leads to a private address.'
    note(null, reason)
    throw new ShopError(reason, 'bad_address', null)
  }
  let response: Response
  let text: string
  try {
    response = await fetch(`${shop.storeUrl}/wp-json/wc/v3/${path}`, {
      method,
      headers: {
        authorization: `Basic ${btoa(`${shop.consumerKey}:${shop.consumerSecret}`)}`,
        ...(body !== undefined && { 'content-type': 'application/json' }),
      },
      ...(body !== undefined && { body: JSON.stringify(body) }),
      // The keys would go along to wherever it leads.
      redirect: 'manual',
      signal: AbortSignal.timeout(TIME_LIMIT_MS),
    })
    text = await readText(response)
  } catch (error) {
    const reason =
      (error as Error).name === 'TimeoutError'
        ? 'The store did not answer in time.'
        : 'The store could not be reached.'
    note(null, reason)
    throw new ShopError(reason, 'unreachable', null)
  }
  const reply = parsed(text)
  if (response.ok && reply !== undefined) {
    note(response.status, null)
    return { reply: reply as Reply, headers: response.headers }
  }
  const said = (reply ?? {}) as { message?: unknown; code?: unknown }
  const reason =
    typeof said.message === 'string'
      ? said.message
      : response.status >= 300 && response.status < 400
        ? 'The store leads to another address. Enter that one.'
        : `The store answered with status ${response.status}.`
  note(response.status, reason)
  throw new ShopError(
    reason,
    typeof said.code === 'string' ? said.code : `http_${response.status}`,
    response.status,
  )
}

/** A hundred products with long descriptions come to a tenth of it. */
const MOST_BYTES = 20_000_000

/** Anybody may enter the address of a "shop" that never stops talking. */
async function readText(response: Response): Promise<string> {
  let size = 0
  let text = ''
  const decoder = new TextDecoder()
  for await (const part of response.body ?? []) {
    size += part.byteLength
    if (size > MOST_BYTES) throw new Error('Its answer has no end')
    text += decoder.decode(part, { stream: true })
  }
  return text + decoder.decode()
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

/** Writes the calls into the branch's log, and what the last one says of the shop's health. */
export async function noteShopCalls(
  sql: Sql,
  { branchId, storeId }: { branchId: string; storeId: string | null },
  calls: readonly ShopCall[],
): Promise<void> {
  const last = calls.at(-1)
  if (!last) return
  await sql.query(
    `insert into woocommerce_audit_log (branch_id, operation, status_code, latency_ms, error)
     select $1, operation, "statusCode", "latencyMs", error
     from jsonb_to_recordset($2) as call(operation text, "statusCode" integer, "latencyMs" numeric, error text)`,
    [branchId, JSON.stringify(calls)],
  )
  await sql.query(
    last.error === null
      ? `update woocommerce_stores set status = 'ok', last_ok_at = now() where id = $1 and $2::text is null`
      : // One that has not answered for an hour is down; before that it may only be busy.
        `update woocommerce_stores set last_error = $2, last_error_at = now(),
           status = case when last_ok_at > now() - interval '1 hour' then 'degraded' else 'down' end
         where id = $1`,
    [storeId, last.error],
  )
}
