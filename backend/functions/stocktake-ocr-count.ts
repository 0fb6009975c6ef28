/*
 * Answers a photographed count sheet with the quantities written on it, keyed to the caller's own
 * line numbers. The caller must first have access to the tenant; then the image's SHA-256 digest
 * must equal the one known sheet's, and any other image is refused. The fixed sample rows are then
 * matched by SKU to the items sent along.
 */
import { z } from 'zod'
import { bytesFromBase64 } from '../../src/shared/base64'
import { hex } from './codes/secrets'
import { noteAiCall } from './runtime/aiCalls'
import { Refusal, serverFunction } from './runtime/define'

interface ReadCount {
  line_no: number
  /** As it was written, such as "3+4". */
  counted_value_expression: string
  confidence: 'high' | 'medium' | 'low'
}

/** A local start has no reader: it knows one count sheet, `backend/seed/pictures/count-sheet.jpg`. */
const SAMPLE_DIGEST = 'b49fd4c58330ad7240c67214d9c6c39f0f2aa662a59e294ed8edd1e8a2fe2142'
/**
 * Rows carry SKUs instead of line numbers, since the numbering comes with each request.
 */
const SAMPLE: [sku: string, written: string, confidence: ReadCount['confidence']][] = [
  ['POW-006', '13', 'high'],
  ['CLE-004', '30', 'high'],
  ['BAB-002', '21', 'high'],
  ['TOI-003', '31', 'medium'],
  ['CLE-003', '12+11', 'high'],
  ['OUT-004', '26', 'high'],
  ['OUT-003', '1', 'low'],
]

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
  async run(call): Promise<{ rows: ReadCount[] }> {
    const { sql, input } = call
    // The select names no columns: a row coming back at all is the permission.
    const { rows } = await sql.query('select where $1 = any (access.tenants())', [input.tenant_id])
    if (rows.length === 0) throw new Refusal('You have no right to count here.')
    const digest = hex(await crypto.subtle.digest('SHA-256', bytesOf(input.imageBase64)))
    if (digest !== SAMPLE_DIGEST)
      throw new Refusal('No reading service is set up: VISION_API_KEY is missing.')
    // Stands after the digest check, so a refused picture is not noted as a call.
    await noteAiCall(call, 'stocktake-ocr-count', input.tenant_id)
    // If a SKU occurs twice, the later line wins.
    const lineNumbers = new Map(input.items.map(({ sku, line_no }) => [sku, line_no]))
    return {
      rows: SAMPLE.flatMap(([sku, counted_value_expression, confidence]) => {
        const line_no = lineNumbers.get(sku)
        return line_no === undefined ? [] : [{ line_no, counted_value_expression, confidence }]
      }),
    }
  },
})

function bytesOf(base64: string): Uint8Array<ArrayBuffer> {
  try {
    return bytesFromBase64(base64)
  } catch {
    throw new Refusal('This is no photo.')
  }
}
