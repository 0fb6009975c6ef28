/*
 * Reads the handwritten counts from a photographed stock sheet and assigns them to the lines of a
 * stocktake that the caller sends along. `ask` checks the access to the company, then uses the
 * model, or matches a built-in sample by SKU where there is none. `run` notes the AI call, unless
 * the sample was used, and hands the sheet on. No count is saved here, and the expressions are
 * given back as text, not worked out.
 */
import { z } from 'zod'
import { askModel, noModel, readableType, readList, readNumber, readText } from '../assistant/askModel'
import { modelOf } from '../assistant/model'
import { isSample, SAMPLE_NOTE } from '../assistant/samplePhoto'
import { noteAiCall } from '../runtime/aiCalls'
import { Refusal, serverFunction } from '../runtime/define'

interface ReadCount {
  line_no: number
  /** As it was written, such as "3+4". */
  counted_value_expression: string
  confidence: 'high' | 'medium' | 'low'
}

interface ReadSheet {
  rows: ReadCount[]
  /** What the reader has to know about it. */
  note?: string
}

/** `backend/seed/pictures/count-sheet.jpg` */
const SAMPLE_DIGEST = 'b49fd4c58330ad7240c67214d9c6c39f0f2aa662a59e294ed8edd1e8a2fe2142'
const SAMPLE: [sku: string, written: string, confidence: ReadCount['confidence']][] = [
  ['POW-006', '13', 'high'],
  ['CLE-004', '30', 'high'],
  ['BAB-002', '21', 'high'],
  ['TOI-003', '31', 'medium'],
  ['CLE-003', '12+11', 'high'],
  ['OUT-004', '26', 'high'],
  ['OUT-003', '1', 'low'],
]

/**
 * A confidence outside the three words becomes low, so one odd value doesn't spoil the whole
 * sheet.
 */
const READ_SHEET = z.object({
  rows: readList(
    z.object({
      line_no: readNumber,
      counted_value_expression: readText,
      confidence: z.enum(['high', 'medium', 'low']).catch('low'),
    }),
  ),
})

/** The sheet has numbers of its own, which begin anew with each category. */
const INSTRUCTIONS = `You read a printed stock count sheet that somebody has filled in by hand. You get the lines of the stocktake, each \
with its line_no, product, SKU and unit. Find each filled-in row of the photo among them by SKU and name, never by the number that is \
printed on the sheet. The object has the list rows: { line_no, counted_value_expression, confidence }. counted_value_expression is what was \
written, such as 12, 3+4 or 2x6, without the unit; confidence is high, medium or low. Leave out rows without a handwritten count and \
rows that you don't find.`

export default serverFunction({
  access: 'signed-in',
  input: z.object({
    imageBase64: z.string().min(1, 'The file is empty'),
    mimeType: z.string(),
    tenant_id: z.uuid(),
    items: z.array(
      z.object({
        line_no: z.number(),
        product_name: z.string(),
        sku: z.string().nullish(),
        unit: z.string().nullish(),
      }),
    ),
  }),
  async ask({ input, read, setting }): Promise<ReadSheet> {
    const { tenant_id: tenantId, imageBase64: base64, items } = input
    // The select has no columns: one empty row means yes, and no row means no.
    const allowed = await read('select where $1 = any (access.tenants())', [tenantId])
    if (allowed.length === 0) throw new Refusal('You have no right to count here.')
    const model = modelOf(setting)
    if (!model) {
      if (!(await isSample(base64, SAMPLE_DIGEST))) throw noModel('no count sheet can be read')
      // The sample knows SKUs alone, as line numbers differ from one stocktake to the next. Its
      // products that aren't among the items are left out, and if two items share a SKU, the last
      // one gets the count.
      const lineNumbers = new Map(items.map(({ sku, line_no }) => [sku, line_no]))
      const rows = SAMPLE.flatMap(([sku, counted_value_expression, confidence]) => {
        const line_no = lineNumbers.get(sku)
        return line_no === undefined ? [] : [{ line_no, counted_value_expression, confidence }]
      })
      return { rows, note: SAMPLE_NOTE }
    }
    if (!readableType(base64)) throw new Refusal('This is no photo.')
    const sheet = await askModel(model, {
      instructions: INSTRUCTIONS,
      text: `The lines of the stocktake:\n${items.map((item) => JSON.stringify(item)).join('\n')}`,
      file: base64,
      answer: READ_SHEET,
    })
    const open = new Set(items.map(({ line_no }) => line_no))
    const rows = sheet.rows.flatMap(({ line_no, counted_value_expression, confidence }) =>
      // Each line once: a second reading of it would be another row's.
      counted_value_expression && open.delete(line_no!)
        ? [{ line_no: line_no!, counted_value_expression, confidence }]
        : [],
    )
    return { rows }
  },
  async run(call): Promise<ReadSheet> {
    const sheet = call.answer as ReadSheet
    // The note marks the sample, for which no model was called.
    if (!sheet.note) await noteAiCall(call, 'stocktake-ocr-count', call.input.tenant_id)
    return sheet
  },
})
