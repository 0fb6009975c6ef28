import { backendClient } from '@/core/backendClient'
import type { Json } from '@/core/database.types'
import { callServerFunction, type FunctionReply } from '@/core/serverFunctions'
import { isCountExpression, parseCountQuantity } from '@/shared/countQuantity'
import type { CountLine } from './countLines'
import type { Stocktake } from './stocktakes'
import type { SheetCount } from './useCounting'

type ReadSheet = FunctionReply<'stocktake-ocr-count'>
export type ReadCount = ReadSheet['rows'][number]

export const LARGEST_PHOTO = 8 * 1024 * 1024
/** Some megabytes go up a phone's line first. */
const PATIENCE_MS = 120_000

export function readPhoto(file: File): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(String(reader.result))
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(file)
  })
}

export async function readCounts(
  photo: string,
  tenantId: string,
  lines: readonly CountLine[],
): Promise<Partial<ReadSheet>> {
  const [head = '', imageBase64 = ''] = photo.split(',', 2)
  return callServerFunction(
    'stocktake-ocr-count',
    {
      imageBase64,
      mimeType: head.slice('data:'.length).split(';', 1)[0]!,
      tenant_id: tenantId,
      items: lines.map(({ line_no, name, sku, unit }) => ({ line_no, product_name: name, sku, unit })),
    },
    { timeoutMs: PATIENCE_MS },
  )
}

/** What the user has ticked, as far as it is a count. */
export const acceptedCounts = (
  lines: readonly CountLine[],
  ticked: ReadonlySet<number>,
  textOf: (lineNumber: number) => string,
): SheetCount[] =>
  lines.flatMap(({ id, line_no, unit }) => {
    const text = ticked.has(line_no) ? textOf(line_no).trim() : ''
    const result = parseCountQuantity(text, unit)
    if (!result.ok) return []
    return [{ id, text, quantity: result.value, expression: isCountExpression(text) ? text : null }]
  })

/** That there was a photo, and not the photo itself. Nobody needs it for his work. */
export async function notePhoto({ id }: Stocktake, photo: string, userId: string): Promise<void> {
  const { data } = await backendClient
    .from('stocktakes')
    .select('capture_photos')
    .eq('id', id)
    .single()
    .throwOnError()
  const note = {
    at: new Date().toISOString(),
    by: userId,
    size_kb: Math.round(photo.length / 1024),
    thumb: photo.slice(0, 128),
  }
  const notes = Array.isArray(data.capture_photos) ? data.capture_photos : []
  await backendClient
    .from('stocktakes')
    .update({ capture_photos: [...notes, note] as Json })
    .eq('id', id)
    .select('id')
    .throwOnError()
}
