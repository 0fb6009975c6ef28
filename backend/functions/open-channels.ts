import { z } from 'zod'
import { fingerprintOf } from '../../src/shared/kitchenMove'
import { resolveRetailPrice } from '../../src/shared/prices'
import { countFailure, type Guarded, secondsToWait } from '../auth/throttle'
import type { Sql } from '../db/database'
import { requireStation, stationLink } from './kitchen/stationLink'
import { type FunctionCall, Refusal, serverFunction } from './runtime/define'
import { placeOf, terminalAuth } from './runtime/terminals'

/** A screen asks again before it ends. Whoever has copied a token hears no more after that. */
const TOKEN_S = 3600
/** A display that can't ask again goes on showing its pictures for a trading day. */
const PICTURES_S = 8 * 3600
/** At six seconds each they last for an hour and a half. */
const MOST_PRODUCTS = 1000

const channelRequest = z.object({
  /** Of a customer display. */
  pairingCode: z.string().max(100).nullish(),
  /** Of a terminal. Who runs one on a device that isn't registered names it, and his own rights count. */
  terminalAuth: terminalAuth.nullish(),
  branchId: z.uuid().nullish(),
  terminalId: z.uuid().nullish(),
  /** Of a kitchen's screen. */
  station: stationLink.nullish(),
})

/** The names of the private channels that a token opens, by what they are for. */
export interface ChannelNames {
  /** What a till shows its customer. */
  shown?: string
  /** By which displays say that they are there. */
  present?: string
  /** What the office asks a terminal for. */
  commands?: string
  /** That a kitchen's orders have changed. */
  kitchen?: string
}

interface ShownTerminal {
  id: string
  terminal_code: string
  branch_id: string
  customer_id: string
}

interface ShownProduct {
  name: string
  price: number
  image_url: string
}

interface OpenedChannels {
  ok: true
  token: string
  secondsToLive: number
  channels: ChannelNames
  /** What a customer display shows beside. */
  display: {
    terminal: ShownTerminal
    /** Addresses on this server. */
    pictures: string[]
    products: ShownProduct[]
  } | null
}

/**
 * Lets a screen without a user into its own live channels. A customer display only hears what its till shows, and says on
 * another channel that it is there: else anybody with its code could write on the customer's screen.
 */
export default serverFunction({
  access: 'anyone',
  input: channelRequest,
  async run(call): Promise<OpenedChannels> {
    const { pairingCode, station } = call.input
    if (pairingCode) {
      const { mark, ...terminal } = await pairedTerminal(call, pairingCode)
      const { shown, present } = channelsOf(terminal.id, mark)
      const display = {
        terminal,
        pictures: await picturesFor(call, terminal),
        products: await productsOf(call.sql, terminal.branch_id),
      }
      return { ...(await open(call, { hears: { shown, present }, sends: { present } })), display }
    }
    if (station) {
      await requireStation({ ...call, input: station })
      return {
        ...(await open(call, { hears: { kitchen: `kitchen:${station.branchId}` }, sends: {} })),
        display: null,
      }
    }
    const { id, mark, isKiosk } = await ownTerminal(call)
    const { shown, present, commands } = channelsOf(id, mark)
    const rights = isKiosk
      ? { hears: { commands }, sends: {} }
      : { hears: { shown, present, commands }, sends: { shown } }
    return { ...(await open(call, rights)), display: null }
  },
})

type Call = FunctionCall<z.output<typeof channelRequest>>

async function open({ signToken }: Call, { hears, sends }: { hears: ChannelNames; sends: ChannelNames }) {
  const claims = { role: 'anon', hears: Object.values(hears), sends: Object.values(sends) }
  return {
    ok: true as const,
    token: await signToken(claims, TOKEN_S),
    secondsToLive: TOKEN_S,
    channels: hears,
  }
}

/** With another pairing code a till speaks on another channel, and old displays hear nothing more. */
const channelsOf = (terminalId: string, mark: string) => ({
  shown: `cdisplay:${terminalId}:${mark}`,
  present: `cdisplay-present:${terminalId}:${mark}`,
  commands: `pos-cmd:${terminalId}`,
})

const markOf = async (code: string) => (await fingerprintOf(code)).slice(0, 16)

async function pairedTerminal({ sql, address, keep }: Call, typed: string) {
  // A code has 40 bits, and each one that is found shows a shop's sales.
  const guesses: Guarded[] = [{ key: `customer display from ${address}`, freeFailures: 30 }]
  const seconds = await secondsToWait(sql, guesses)
  if (seconds > 0) {
    const error = `Too many wrong pairing codes. Please try again in ${seconds} seconds.`
    throw new Refusal(error, { code: 'TOO_MANY_ATTEMPTS' })
  }
  const code = typed.trim().toUpperCase()
  const { rows } = await sql.query<ShownTerminal>(
    `select t.id, t.terminal_code, t.branch_id, b.customer_id
     from terminals t join branches b on b.id = t.branch_id
     where t.customer_display_code = $1 and t.is_active`,
    [code],
  )
  if (rows[0]) return { ...rows[0], mark: await markOf(code) }
  // A display whose code was renewed goes on asking with the old one, and must not shut out the others of its shop.
  const { rows: isNewGuess } = await sql.query(
    `insert into internal.failed_attempts (key, failures, last_at) values ($1, 1, now())
     on conflict do nothing returning key`,
    [`customer display from ${address} as ${code}`],
  )
  if (isNewGuess.length > 0) await countFailure(sql, guesses)
  await keep()
  throw new Refusal(`Pairing code "${code}" not found.`, { code: 'NOT_PAIRED' })
}

async function ownTerminal(call: Call) {
  const place = await placeOf(call, call.input, { openToKiosks: true })
  const { rows } = await call.sql.query<{ id: string; code: string }>(
    'select id, customer_display_code as code from terminals where id = $1 and branch_id = $2',
    [place.terminalId ?? call.input.terminalId ?? null, place.branchId],
  )
  if (!rows[0]) throw new Refusal('This terminal belongs to another branch.', { code: 'OTHER_BRANCH' })
  return { id: rows[0].id, mark: await markOf(rows[0].code), isKiosk: place.isKiosk }
}

async function picturesFor({ sql, signFile }: Call, { customer_id, branch_id }: ShownTerminal) {
  const { rows } = await sql.query<{ path: string }>(
    `select image_url as path from customer_display_media
     where customer_id = $1 and (branch_id is null or branch_id = $2) and is_active
       -- Who keeps the list could else have any company's file signed.
       and split_part(image_url, '/', 1) = $1::text
     order by sort_order, created_at, id`,
    [customer_id, branch_id],
  )
  return Promise.all(rows.map(({ path }) => signFile('customer-display-media', path, PICTURES_S)))
}

async function productsOf(sql: Sql, branchId: string): Promise<ShownProduct[]> {
  const { rows } = await sql.query<
    Omit<ShownProduct, 'price'> & {
      retail_incl: string | null
      base_price: string | null
      vat_type: string | null
      branch_price: string | null
    }
  >(
    `select name, image_url, retail_incl, base_price, vat_type, listed.price as branch_price
     from branch_products listed join products on products.id = product_id
     where branch_id = $1 and is_available and is_active and image_url <> ''
     order by name, products.id limit ${MOST_PRODUCTS}`,
    [branchId],
  )
  return rows.map(({ name, image_url, branch_price, ...product }) => ({
    name,
    image_url,
    price: resolveRetailPrice(product, branch_price),
  }))
}
