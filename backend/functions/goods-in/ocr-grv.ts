/*
 * Turns the photo of a supplier's paper into typed fields for goods receiving. The `ask` step
 * finds the company and checks the right to receive, then has the model read the picture, or gives
 * a built-in sample where no model is set up. Its result reaches `run` as `call.answer`, and there
 * the AI call is noted for the same company. Nothing is written to the stock here: the caller gets
 * the lines to go on with.
 */
import { z } from 'zod'
import {
  askModel,
  noModel,
  readableType,
  readFlag,
  readList,
  readNumber,
  readText,
} from '../assistant/askModel'
import { modelOf } from '../assistant/model'
import { isSample, SAMPLE_NOTE } from '../assistant/samplePhoto'
import { noteAiCall } from '../runtime/aiCalls'
import { type FunctionCall, Refusal, serverFunction } from '../runtime/define'
import { placeOf, terminalAuth } from '../runtime/terminals'
import { receiverOf } from '../sync-terminal-data/goods-in/goodsIn'

/** Some 10 MB, in base64. */
const LONGEST_IMAGE = 14_000_000

export interface DeliveryNote {
  document_number?: string
  document_date?: string
  supplier_name?: string
  line_items: DeliveredItem[]
  subtotal?: number
  vat_total?: number
  grand_total?: number
  /** What the reader has to know about it. */
  note?: string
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
 * What the model may answer. It has no field `note`, which `run` relies on to tell a real reading
 * from the sample.
 */
const READ_NOTE = z.object({
  document_number: readText,
  document_date: readText,
  supplier_name: readText,
  line_items: readList(
    z.object({
      product_name: readText,
      quantity: readNumber,
      unit: readText,
      unit_cost: readNumber,
      line_total: readNumber,
      uncertain: readFlag,
    }),
  ),
  subtotal: readNumber,
  vat_total: readNumber,
  grand_total: readNumber,
})

const INSTRUCTIONS = `You read a supplier's delivery note or invoice from South Africa. Take only what stands on it, and never guess. \
The object has document_number, document_date (YYYY-MM-DD), supplier_name, line_items, subtotal, vat_total and grand_total. Each of \
line_items is { product_name, quantity, unit, unit_cost, line_total, uncertain }: product_name in the paper's own words, unit_cost \
without VAT, amounts as numbers in rand, uncertain true where you can't read the line for sure. Leave out what the paper doesn't say. \
If it is no such paper, line_items is empty.`

const NOTHING_READ = 'No delivery note could be read in this image. Take a sharp photo, or type the lines.'

/** `goods-in/delivery-note.png` */
const SAMPLE_DIGEST = '9fa63b9b4646df7582348739833d8eb13d15e41aeef30156b607a3d577af1186'

/** Reads the photo of a delivery note, for tills too. */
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
  async ask({ input, setting, inTransaction }): Promise<{ tenantId: string; note: DeliveryNote }> {
    // The right is checked before the picture is looked at, so a caller without it can't cause a
    // paid model call. The transaction covers this check alone and isn't held while the model
    // reads.
    const tenantId = await inTransaction((call) => companyThatReceives(call, input))
    const { imageBase64: base64 } = input
    const model = modelOf(setting)
    if (!model) {
      // Without a model, just the one picture with this digest gets an answer. Any other is
      // refused, so that nobody takes the sample's lines for his own delivery.
      if (await isSample(base64, SAMPLE_DIGEST)) return { tenantId, note: { ...SAMPLE, note: SAMPLE_NOTE } }
      throw noModel('no delivery note can be read. Type the lines')
    }
    // Refused before the model is asked, so that a file it can't read costs no call.
    if (!readableType(base64)) throw new Refusal(NOTHING_READ)
    const note = await askModel(model, {
      instructions: INSTRUCTIONS,
      text: 'Read this paper.',
      file: base64,
      answer: READ_NOTE,
    })
    // The instructions ask for an empty list where the image is no such paper, and here that
    // becomes a refusal.
    if (note.line_items.length === 0) throw new Refusal(NOTHING_READ)
    return { tenantId, note }
  },
  async run(call): Promise<DeliveryNote> {
    const { tenantId, note } = call.answer as { tenantId: string; note: DeliveryNote }
    // Just the sample carries a note, and no model was called for it.
    if (!note.note) await noteAiCall(call, 'ocr-grv', tenantId)
    return note
  },
})

/** Of a till or branch, or the one that is named, where the caller may receive goods. */
async function companyThatReceives(
  { sql, caller }: Pick<FunctionCall<unknown>, 'sql' | 'caller'>,
  input: Parameters<typeof placeOf>[1] & { tenant_id?: string | null; staffId?: string | null },
): Promise<string> {
  // A till or a branch goes before `tenant_id`: the company is then the one that the place belongs
  // to, whatever the input names. `receiverOf` is asked about the staff member before that company
  // is given back.
  if (input.terminalAuth || input.branchId) {
    const place = await placeOf({ sql, caller }, input, { openToStaff: true })
    await receiverOf({ sql, caller, place }, input.staffId)
    return place.tenantId
  }
  // A select without columns still gives a row, an empty one, where its condition holds, so the
  // row itself is the answer. A missing company is sent as null, which matches nothing and ends in
  // the refusal. That is why `tenant_id` can be taken as present below.
  const { rows } = await sql.query(
    `select where $1::uuid = any (access.tenants('manager', '{edit_goods_received}'))`,
    [input.tenant_id ?? null],
  )
  if (!rows[0]) throw new Refusal('You have no right to receive goods in this company.')
  return input.tenant_id!
}

/**
 * Builds a line of the sample. The total is rounded to cents, as a product of binary fractions may
 * be off by a hair.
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
 * The sums fit the lines and have to be changed with them: 172.80 + 118.80 + 146.40 + 40 = 478,
 * VAT of 15% on it is 71.70, and together they are 549.70.
 */
const SAMPLE: DeliveryNote = {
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
