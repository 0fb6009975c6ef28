/*
 * What people type when they count: a shelf and then the back room ("3+4"), or packs and what is loose ("19x2.5kg+698g").
 * The comma is a decimal point, for some phones offer no other.
 */

type Kind = 'mass' | 'volume' | 'count'

/** The factor leads to kilograms, litres or single items. */
const COUNT_UNITS: Record<string, { kind: Kind; factor: number }> = {
  kg: { kind: 'mass', factor: 1 },
  g: { kind: 'mass', factor: 0.001 },
  l: { kind: 'volume', factor: 1 },
  litre: { kind: 'volume', factor: 1 },
  ml: { kind: 'volume', factor: 0.001 },
  ea: { kind: 'count', factor: 1 },
  each: { kind: 'count', factor: 1 },
  unit: { kind: 'count', factor: 1 },
  units: { kind: 'count', factor: 1 },
}

type Unit = string | null | undefined

export type CountQuantityResult =
  | {
      ok: true
      /** In the product's own unit. */
      value: number
      /** The text as it was read. */
      normalized: string
      hasPacks?: boolean
    }
  /** To be shown under the field. */
  | { ok: false; error: string }

const unitOf = (unit: Unit) => {
  const name = unit?.trim().toLowerCase() ?? ''
  return Object.hasOwn(COUNT_UNITS, name) ? { name, ...COUNT_UNITS[name]! } : null
}

/** Whether a product is weighed or poured, and not counted by the piece. */
export function isMeasuredUnit(unit: Unit): boolean {
  const known = unitOf(unit)
  return known !== null && known.kind !== 'count'
}

const failed = (error: string): CountQuantityResult => ({ ok: false, error })

/** 0.1 + 0.2 is 0.3. */
const rounded = (value: number) => Math.round(value * 1e6) / 1e6

const plain = (text: string) => text.replace(/\s+/g, '').replaceAll(',', '.').toLowerCase()

const termsOf = (text: string) => text.match(/[+-]?[^+-]+/g) ?? []

const NUMBER = String.raw`\d+(?:\.\d+)?`

/** Whether a text is more than one number, so that it is worth keeping beside its result. */
export const isCountExpression = (text: string): boolean => /[+\-a-z]/i.test(text.trim().slice(1))

/** Reads what somebody has counted of a product that is kept in this unit. */
export function parseCountQuantity(text: string | null | undefined, unit?: Unit): CountQuantityResult {
  const typed = plain(text ?? '')
  if (typed === '') return failed('empty')
  return /[a-z]/.test(typed) ? parseMeasured(typed, unit) : parseSum(typed)
}

function parseSum(typed: string): CountQuantityResult {
  if (/[^\d+\-.]/.test(typed)) return failed('Only digits, + and − are allowed')
  const terms = termsOf(typed)
  if (terms.length === 0) return failed('no numbers')
  const wrong = terms.find((term) => !new RegExp(`^[+-]?${NUMBER}$`).test(term))
  if (wrong) return failed(`bad number: ${wrong}`)
  return { ok: true, value: rounded(terms.reduce((sum, term) => sum + Number(term), 0)), normalized: typed }
}

const TERM = new RegExp(`^(?:(${NUMBER})x)?(${NUMBER})([a-z]*)$`)

function parseMeasured(typed: string, unit: Unit): CountQuantityResult {
  const own = unitOf(unit)
  if (!own || own.kind === 'count') return failed('This product is counted in units — remove kg/g/l/ml.')
  let total = 0
  let hasPacks = false
  for (const term of termsOf(typed)) {
    const bare = term.replace(/^[+-]/, '')
    const [, packs, size, name = ''] = TERM.exec(bare) ?? []
    if (!size) return failed(`can't read "${bare}"`)
    const used = unitOf(name || own.name)
    if (!used) return failed(`unknown unit "${name}"`)
    if (used.kind !== own.kind) {
      return failed(`"${name}" is not compatible with this product's unit (${own.name})`)
    }
    hasPacks ||= packs !== undefined
    total += (term.startsWith('-') ? -1 : 1) * Number(packs ?? 1) * Number(size) * used.factor
  }
  return { ok: true, value: rounded(total / own.factor), normalized: typed, hasPacks }
}
