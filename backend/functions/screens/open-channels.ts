import { z } from 'zod'
import { fingerprintOf } from '../../../src/shared/kitchenMove'
import { resolveRetailPrice } from '../../../src/shared/prices'
import type { Sql } from '../../db/database'
import { requireStation } from '../kitchen/stationLink'
import { type FunctionCall, serverFunction } from '../runtime/define'
import { ownTerminal, pairedTerminal, screenIdentity } from './screen'

/** A screen asks again before it ends. Whoever has copied a token hears no more after that. */
const TOKEN_S = 3600
/** A display that can't ask again goes on showing its pictures for a trading day. */
const PICTURES_S = 8 * 3600
/** At six seconds each they last for an hour and a half. */
const MOST_PRODUCTS = 1000

const channelRequest = z.object({
  ...screenIdentity.shape,
  /** The screen can be seen from afar, and says so to support. */
  forSupport: z.boolean().nullish(),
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
  /** By which screens tell support that they are there. */
  support?: string
  /** Where support asks to see the screen. */
  screenRequests?: string
  /** Where support asks for a copy of the page. */
  mirrorRequests?: string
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
    terminal: Awaited<ReturnType<typeof pairedTerminal>>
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
      const terminal = await pairedTerminal(call, pairingCode)
      const code = pairingCode.trim().toUpperCase()
      const { shown, present } = await channelsOf(terminal.id, code)
      const display = {
        terminal,
        pictures: await picturesFor(call, terminal),
        products: await productsOf(call.sql, terminal.branch_id),
      }
      const rights = { hears: { shown, present }, sends: { present } }
      return { ...(await open(call, rights, `display:${code}`)), display }
    }
    if (station) {
      await requireStation({ ...call, input: station })
      const { branchId, stationId } = station
      const rights = { hears: { kitchen: `kitchen:${branchId}` }, sends: {} }
      return { ...(await open(call, rights, `kds:${branchId}:${stationId}`)), display: null }
    }
    const { id, code, isKiosk } = await ownTerminal(call)
    const { shown, present, commands } = await channelsOf(id, code)
    const rights = isKiosk
      ? { hears: { commands }, sends: {} }
      : { hears: { shown, present, commands }, sends: { shown } }
    return { ...(await open(call, rights, `${isKiosk ? 'kiosk' : 'pos'}:${id}`)), display: null }
  },
})

type Call = FunctionCall<z.output<typeof channelRequest>>

interface Rights {
  hears: ChannelNames
  sends: ChannelNames
}

async function open({ signToken, input }: Call, { hears, sends }: Rights, deviceKey: string) {
  // A device is asked on channels of its own, and tells nobody but support that it is there (`schema/remote-support`).
  const asked: ChannelNames = input.forSupport
    ? {
        screenRequests: `support-screen-req:${deviceKey}`,
        mirrorRequests: `support-mirror-req:${deviceKey}`,
      }
    : {}
  const claims = {
    role: 'anon',
    hears: Object.values({ ...hears, ...asked }),
    sends: Object.values({ ...sends, ...asked }),
    ...(input.forSupport && { device: deviceKey }),
  }
  return {
    ok: true as const,
    token: await signToken(claims, TOKEN_S),
    secondsToLive: TOKEN_S,
    channels: { ...hears, ...asked, ...(input.forSupport && { support: 'support-screen-presence' }) },
  }
}

/** With another pairing code a till speaks on another channel, and old displays hear nothing more. */
async function channelsOf(terminalId: string, code: string) {
  const mark = (await fingerprintOf(code)).slice(0, 16)
  return {
    shown: `cdisplay:${terminalId}:${mark}`,
    present: `cdisplay-present:${terminalId}:${mark}`,
    commands: `pos-cmd:${terminalId}`,
  }
}

async function picturesFor(
  { sql, signFile }: Call,
  { customer_id, branch_id }: Awaited<ReturnType<typeof pairedTerminal>>,
) {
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
