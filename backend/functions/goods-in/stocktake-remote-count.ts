/*
 * Lets a helper count stock through a link, with a PIN where the link has one. Each call, whether
 * it reads or saves, first passes `openLink`, which finds the link by the digest of its token and
 * gives the stocktake that later queries are bound to. Reading lists the products and tells just
 * whether each is counted. Saving stores the new total on the line and an event beside it, and
 * that event is also how a repeated save is recognised.
 */
import { z } from 'zod'
import type { Sql } from '../../db/database'
import { digestOf } from '../codes/secrets'
import { type FunctionCall, Refusal, serverFunction } from '../runtime/define'

/** Of 9,000 PINs. Whoever has mistyped his so often gets a new link from the store. */
const MOST_WRONG_PINS = 10

const input = z.object({
  token: z.string(),
  pin: z.string().default(''),
  action: z.enum(['info', 'save']),
  item_id: z.uuid().optional(),
  counted_qty: z.number().optional(),
  expression: z.string().nullish(),
  /** The same for each try to save this count: an answer may get lost. */
  save_id: z.uuid().optional(),
  /** Since it was counted, where the line was down for a while. */
  seconds_ago: z.number().min(0).default(0),
  /** Of a product that has been counted already: was it the same place, or is there more of it elsewhere? */
  place: z.enum(['same', 'another']).optional(),
  /** Of another place: what has left the shelves since the first count was taken from the first place. */
  moved_elsewhere: z.boolean().default(false),
})
type Count = z.output<typeof input>

interface Link {
  id: string
  pin: string | null
  wrongPins: number
  isRevoked: boolean
  isExpired: boolean
  expiresAt: string
  recipient: string
  stocktakeId: string
  number: string
  branch: string
  status: string
}

interface CountLine {
  id: string
  line_no: number
  product_name: string
  sku: string | null
  unit: string | null
  counted: boolean
}

/** For somebody without an account, who has the link: what to count, and never how much there should be. */
export default serverFunction({
  access: 'anyone',
  input,
  async run(call) {
    const link = await openLink(call)
    if (call.input.action === 'save') return saveCount(call.sql, link, call.input)
    return {
      ok: true,
      stocktake: { number: link.number, branch: link.branch },
      recipient_name: link.recipient,
      expires_at: link.expiresAt,
      items: await readLines(call.sql, link.stocktakeId),
    }
  },
})

/**
 * Checks in a fixed order: link, expiry, PIN, then the state of the count, so nobody learns that
 * state without the PIN. An unknown token and a revoked link get the same answer. The row stays
 * locked until the transaction ends, so parallel guesses can't all see the same tally.
 */
async function openLink({ sql, keep, input: { token, pin } }: FunctionCall<Count>): Promise<Link> {
  const { rows } = await sql.query<Link>(
    `select link.id, link.pin, wrong_pins as "wrongPins", revoked_at is not null as "isRevoked",
       expires_at <= now() as "isExpired", to_json(expires_at) #>> '{}' as "expiresAt", recipient_name as recipient,
       count.id as "stocktakeId", stocktake_number as number, branches.name as branch, count.status
     from stocktake_count_links as link
     join stocktakes as count on count.id = stocktake_id
     join branches on branches.id = count.branch_id
     where token_hash = $1
     -- Guesses are counted one after the other.
     for no key update of link`,
    [await digestOf(token)],
  )
  const link = rows[0]
  if (!link || link.isRevoked)
    throw new Refusal('This count link is not valid. Ask the store for a new one.', {}, 404)
  if (link.isExpired) throw new Refusal('This count link has expired. Ask the store for a new one.', {}, 410)
  if (link.pin !== null) {
    // Comes before the comparison: after ten wrong tries even the right PIN is refused. A right
    // one doesn't set the tally back.
    if (link.wrongPins >= MOST_WRONG_PINS) {
      throw new Refusal('Too many wrong PINs. Ask the store for a new link.', {}, 429)
    }
    if (pin === '') throw new Refusal('Enter the PIN that the store has given you.', {}, 401)
    if (pin !== link.pin) {
      await sql.query('update stocktake_count_links set wrong_pins = wrong_pins + 1 where id = $1', [link.id])
      // The raised tally has to outlast the refusal that follows, or the limit would never be
      // reached.
      await keep()
      throw new Refusal('This PIN is not right.', {}, 401)
    }
  }
  if (!['in_progress', 'draft', 'counting'].includes(link.status)) {
    throw new Refusal('This count is closed. Thank you for your help.', {}, 409)
  }
  await sql.query('update stocktake_count_links set last_used_at = now() where id = $1', [link.id])
  return link
}

async function readLines(sql: Sql, stocktakeId: string): Promise<CountLine[]> {
  // The id settles the order of products with equal names. The numbers are worked out anew at each
  // reading, so they are for showing, while a save names its line by id.
  const { rows } = await sql.query<CountLine>(
    `select line.id, row_number() over (order by lower(name), line.id)::int as line_no, name as product_name, sku,
       sold_unit as unit, counted_qty is not null as counted
     from stocktake_items as line join products on products.id = product_id
     where stocktake_id = $1
     order by line_no`,
    [stocktakeId],
  )
  return rows
}

interface StoredLine {
  counted: number | null
  product: string
  name: string
  unit: string | null
  /** By how much the stock has changed since the first count. */
  moved: number | null
}

/**
 * Stores one count. The order matters: the line is locked, then a repeat is recognised, and only
 * then is a second count questioned.
 */
async function saveCount(sql: Sql, link: Link, count: Count): Promise<{ ok: true }> {
  const { item_id, counted_qty, save_id, place } = count
  if (!item_id || counted_qty === undefined) throw new Refusal('No count was sent.', {}, 400)
  // The stocktake in the condition keeps a link from reaching lines of another count. The lock
  // makes two saves of one line wait for each other, as a total may build on the earlier one.
  const { rows } = await sql.query<StoredLine>(
    `select counted_qty::float as counted, product_id as product, name, sold_unit as unit,
       (internal.on_hand_at(branch_id, product_id, now())
         - internal.on_hand_at(branch_id, product_id, counted_at))::float as moved
     from stocktake_items as line join products on products.id = product_id
     where line.id = $1 and stocktake_id = $2
     for no key update of line`,
    [item_id, link.stocktakeId],
  )
  const line = rows[0]
  if (!line) throw new Refusal('This product is no longer part of the count.', {}, 404)
  // A repeat after a lost answer is told that all is well and changes nothing. Were this looked up
  // later, the repeat would be refused as counted already, or added twice with `another`. Without
  // a `save_id` the comparison is with null and finds nothing.
  const saved = await sql.query(
    `select from stocktake_events where item_id = $1 and details ->> 'save_id' = $2`,
    [item_id, save_id ?? null],
  )
  if (saved.rows.length > 0) return { ok: true }
  // Nothing is saved until the caller says which place was meant. `has_moved` tells him whether
  // the question about moved stock matters too.
  if (line.counted !== null && !place) {
    throw new Refusal(
      'This product has been counted already.',
      { is_counted: true, has_moved: Boolean(line.moved) },
      409,
    )
  }
  // Say 10 were counted first, 3 have been sold since, so `moved` is -3, and now 5 are found in
  // another place. If the 3 left the first place, the total is 5 + 10 - 3 = 12, else 5 + 10 = 15.
  // With `same`, the 5 replaces the 10.
  const elsewhere = (line.counted ?? 0) + (count.moved_elsewhere ? (line.moved ?? 0) : 0)
  const total = counted_qty + (place === 'another' ? elsewhere : 0)
  // The time of the count is set back by `seconds_ago`, but not to before the stocktake began.
  // Later calls measure the stock's movement from it. Nobody is named in `counted_by`, since the
  // helper has no account; the event names the recipient of the link instead.
  await sql.query(
    `update stocktake_items as line set
       counted_qty = round($2::numeric, 6), counted_by = null,
       counted_at = greatest(started_at, clock_timestamp() - make_interval(secs => $3))
     from stocktakes as count
     where line.id = $1 and count.id = stocktake_id`,
    [item_id, total, count.seconds_ago],
  )
  await sql.query(
    `insert into stocktake_events (tenant_id, branch_id, stocktake_id, item_id, event_type, details)
     select tenant_id, branch_id, stocktake_id, id, $2, $3 from stocktake_items where id = $1`,
    [
      item_id,
      line.counted === null ? 'item_counted' : 'item_recounted',
      {
        product_id: line.product,
        product_name: line.name,
        prior_qty: line.counted,
        new_qty: total,
        expression: count.expression ?? null,
        base_unit: line.unit,
        link_id: link.id,
        recipient_name: link.recipient,
        save_id,
      },
    ],
  )
  return { ok: true }
}
