/*
 * Answers a request for a product picture with an SVG that shows the product's name on a coloured
 * ground, and stores it. The right to keep products is checked first, then the names that stand
 * for refusals, and only then is the AI call noted, so a refused request leaves no note. Drawing
 * needs nothing but the name: it is broken into lines, escaped and centred.
 */
import { z } from 'zod'
import { mustKeepProducts } from './catalogue/productKeepers'
import { noteAiCall } from './runtime/aiCalls'
import { Refusal, serverFunction } from './runtime/define'

const text = z.string().max(2000).nullish()

/** Products of these names are refused as the painter's service would refuse any, so that pages can be tried with it. */
const REFUSED: Record<string, Refusal> = {
  '402': new Refusal('AI credits exhausted. Please top up to continue.', { credits_exhausted: true }, 402),
  '422': new Refusal('No picture can be made of this product.'),
  '503': new Refusal('AI provider temporarily unavailable. Please try again.', { upstream_error: true }),
}

const SIDE = 600
const GROUNDS = ['#e8dcc8', '#d5e3d0', '#d3dfe9', '#ecd6cf', '#e2d8e8']
const LETTERS_A_LINE = 16
const LINES = 4

/** A local start has no painter: it makes a plain picture with the product's name. */
export default serverFunction({
  access: 'signed-in',
  input: z.object({
    productName: z.string().trim().min(1, 'Product name is required to generate an image').max(200),
    productDescription: text,
    productId: z.uuid().nullish(),
    categoryName: text,
    departmentName: text,
    brand: text,
    tenant_id: z.uuid().nullish(),
  }),
  async run(call) {
    const { productName, productId, tenant_id: tenantId } = call.input
    await mustKeepProducts(call, tenantId)
    const refusal = REFUSED[productName]
    if (refusal) throw refusal
    await noteAiCall(call, 'generate-product-image', tenantId)
    const picture = new Blob([drawName(productName)], { type: 'image/svg+xml' })
    // The random part gives each picture of one product its own path, so a new one doesn't take
    // the place of the last.
    const path = `${productId ?? Date.now()}-${crypto.randomUUID().slice(0, 8)}.svg`
    return { success: true, imageUrl: await call.storeFile('product-images', path, picture) }
  },
})

function drawName(name: string): string {
  const lines = linesOf(name)
  // The sum of the code points picks the ground, so one name gets the same colour each time.
  const ground = GROUNDS[[...name].reduce((sum, letter) => sum + letter.codePointAt(0)!, 0) % GROUNDS.length]
  // Lines lie 70 apart around the middle: two of them are drawn at 300 - 35 = 265 and at 335.
  const first = SIDE / 2 - (lines.length - 1) * 35
  const texts = lines.map(
    (line, at) => `<text x="${SIDE / 2}" y="${first + at * 70}">${escaped(line)}</text>`,
  )
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${SIDE}" height="${SIDE}" viewBox="0 0 ${SIDE} ${SIDE}">
<rect width="${SIDE}" height="${SIDE}" fill="${ground}"/>
<g fill="#3b3630" font-family="system-ui, sans-serif" font-size="60" font-weight="600" text-anchor="middle" dominant-baseline="central">
${texts.join('\n')}
</g></svg>`
}

function linesOf(name: string): string[] {
  const lines = ['']
  for (const word of name.split(/\s+/)) {
    // "Ginger Beer 330ml" would have 17 characters, so "330ml" begins a new line. A word longer
    // than the limit is not broken up, and what comes after the fourth line is dropped.
    const longer = `${lines.at(-1)} ${word}`.trim()
    if (longer.length <= LETTERS_A_LINE || !lines.at(-1)) lines[lines.length - 1] = longer
    else lines.push(word)
  }
  return lines.slice(0, LINES)
}

const MARKS: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;' }
/**
 * Escaping comes after the split into lines, so an entity such as &amp; neither counts as five
 * letters nor gets cut.
 */
const escaped = (text: string) => text.replace(/[&<>]/g, (mark) => MARKS[mark]!)
