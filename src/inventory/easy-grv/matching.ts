/*
 * Finds the product that a line of a delivery note means. Suppliers have names of their own for what they sell.
 */

/** From here on a name is alike enough to be offered. */
const LIKE = 0.34
/** A shorter number stands in too many texts. */
const SHORTEST_SKU = 3

export interface GoodsMatch<Goods> {
  goods: Goods
  score: number
  reason: 'sku' | 'name'
}

export type Confidence = 'high' | 'medium' | 'low'

export function confidenceOf(match: Pick<GoodsMatch<unknown>, 'score' | 'reason'> | null): Confidence {
  if (!match) return 'low'
  if (match.reason === 'sku' || match.score >= 0.7) return 'high'
  return match.score >= 0.5 ? 'medium' : 'low'
}

/** "330 ml" and "330ml" are one word: without it, the next size would be as alike. */
const SIZE = /(\d) +(ml|cl|l|g|kg|s|pack)\b/g

const wordsOf = (text: string) =>
  new Set(
    text
      .toLowerCase()
      .replace(/[^a-z0-9\s]/g, ' ')
      .replace(SIZE, '$1$2')
      .split(/\s+/)
      .filter((word) => word.length > 1),
  )

const cleaned = (text: string | null) => (text ?? '').trim().toLowerCase()

/** The products' words are taken apart once, for a note has many lines. The first of equals wins. */
export function matchGoods<Goods extends { name: string; sku: string | null }>(products: readonly Goods[]) {
  const known = products.map((goods) => ({ goods, sku: cleaned(goods.sku), words: wordsOf(goods.name) }))

  return (text: string): GoodsMatch<Goods> | null => {
    const wanted = cleaned(text)
    if (!wanted) return null
    const exact = known.find(({ sku }) => sku === wanted)
    if (exact) return { goods: exact.goods, score: 1, reason: 'sku' }
    const within = known.find(({ sku }) => sku.length >= SHORTEST_SKU && wanted.includes(sku))
    if (within) return { goods: within.goods, score: 0.95, reason: 'sku' }

    const words = wordsOf(wanted)
    let best: GoodsMatch<Goods> | null = null
    for (const { goods, words: own } of known) {
      const shared = [...own].filter((word) => words.has(word)).length
      const score = shared / (words.size + own.size - shared)
      if (shared > 0 && score >= LIKE && score > (best?.score ?? 0)) best = { goods, score, reason: 'name' }
    }
    return best
  }
}
