/*
 * Answers the photo of a delivery note with its heading, lines and totals. The right to receive
 * goods is settled first, by terminal or branch if one is given and otherwise by company. Then the
 * digest of the image is compared with the known one, and an image that doesn't match is refused.
 * The AI call is noted last, so refused images don't reach that step.
 */
import { z } from 'zod'
import { bytesFromBase64 } from '../../src/shared/base64'
import { noteAiCall } from './runtime/aiCalls'
import { Refusal, serverFunction } from './runtime/define'
import { placeOf, terminalAuth } from './runtime/terminals'
import { receiverOf } from './sync-terminal-data/goodsIn'

/** Some 10 MB, in base64. */
const LONGEST_IMAGE = 14_000_000

/**
 * Only the list of lines is sure to be there; whoever uses a note must cope with a missing heading
 * or total.
 */
export interface DeliveryNote {
  document_number?: string
  document_date?: string
  supplier_name?: string
  line_items: DeliveredItem[]
  subtotal?: number
  vat_total?: number
  grand_total?: number
}

export interface DeliveredItem {
  product_name?: string
  description?: string
  quantity?: number
  unit?: string
  unit_cost?: number
  line_total?: number
  /** The reader was not sure of this line. */
  uncertain?: boolean
}

/**
 * Reads the photo of a delivery note, for tills too. A local start has no reader: it knows one photo by heart,
 * `goods-in/delivery-note.png`, and can read no other.
 */
export default serverFunction({
  access: 'anyone',
  input: z.object({
    imageBase64: z.string().min(1, 'The file is empty').max(LONGEST_IMAGE, 'Image must be smaller than 10MB'),
    mimeType: z.string(),
    tenant_id: z.uuid().nullish(),
    branchId: z.uuid().nullish(),
    terminalAuth: terminalAuth.nullish(),
    staffId: z.uuid().nullish(),
  }),
  async run(call): Promise<DeliveryNote> {
    const { input, sql, caller } = call
    let tenantId = input.tenant_id
    // Here the company is taken from the place, and it replaces any tenant_id that was sent along.
    if (input.terminalAuth || input.branchId) {
      const place = await placeOf(call, input, { openToStaff: true })
      await receiverOf({ sql, caller, place }, input.staffId)
      tenantId = place.tenantId
    } else {
      // The select has no columns: one row means yes, none means no. A missing tenant_id becomes
      // null, which equals nothing, so it is refused as well.
      const { rows } = await sql.query(
        `select where $1::uuid = any (access.tenants('manager', '{edit_goods_received}'))`,
        [input.tenant_id ?? null],
      )
      if (!rows[0]) throw new Refusal('You have no right to receive goods in this company.')
    }
    if ((await digestOf(input.imageBase64)) !== KNOWN_PHOTO) {
      throw new Refusal(
        'No delivery note could be read in this image. Take a sharp photo, or type the lines.',
      )
    }
    await noteAiCall(call, 'ocr-grv', tenantId)
    return DELIVERY_NOTE
  },
})

/**
 * Gives the SHA-256 of the decoded bytes as 64 lower-case hex digits, the form in which
 * KNOWN_PHOTO is written. Text that can't be decoded ends in a refusal, not in a server error.
 */
async function digestOf(base64: string): Promise<string> {
  let bytes: Uint8Array<ArrayBuffer>
  try {
    bytes = bytesFromBase64(base64)
  } catch {
    throw new Refusal('The image could not be read.')
  }
  const digest = new Uint8Array(await crypto.subtle.digest('SHA-256', bytes))
  // The padding keeps two digits for each byte: 10 becomes "0a". Without it the digest could come
  // out shorter and match nothing.
  return [...digest].map((byte) => byte.toString(16).padStart(2, '0')).join('')
}

const KNOWN_PHOTO = '9fa63b9b4646df7582348739833d8eb13d15e41aeef30156b607a3d577af1186'

/**
 * Rounds to cents, since products of decimals can carry a tiny error: 24 × 7.2 gives 172.8.
 */
const item = (product_name: string, quantity: number, unit_cost: number, uncertain = false) => ({
  product_name,
  quantity,
  unit: 'each',
  unit_cost,
  line_total: Math.round(quantity * unit_cost * 100) / 100,
  uncertain,
})

/**
 * The totals are typed, not computed, so a changed line needs them changed too: 172.8 + 118.8 +
 * 146.4 + 40 = 478, and 478 + 71.7 = 549.7.
 */
const DELIVERY_NOTE: DeliveryNote = {
  document_number: 'DN-20417',
  document_date: '2026-12-30',
  supplier_name: 'Karoo Cold Drinks',
  line_items: [
    item('COLA 330ML', 24, 7.2),
    item('GINGER BEER 330ML', 12, 9.9),
    item('TONIC WATER 200ML', 24, 6.1),
    item('CRATE DEPOSIT', 2, 20, true),
  ],
  subtotal: 478,
  vat_total: 71.7,
  grand_total: 549.7,
}
