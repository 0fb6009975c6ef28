import { expect, it } from 'vitest'
import { confidenceOf, matchGoods } from './matching'

const goods = (name: string, sku: string | null = null) => ({ name, sku })

it.each([
  ['Coca Cola 2L x6', [goods('Coca-Cola 2L')], 'Coca-Cola 2L', 0.75, 'high'],
  ['Milk 1L', [goods('Fresh Milk 1L')], 'Fresh Milk 1L', 2 / 3, 'medium'],
  ['Bread', [goods('White Bread 700g')], null, 0, 'low'],
  ['COLA 330ML', [goods('Cola 2 l'), goods('Cola 330 ml')], 'Cola 330 ml', 1, 'high'],
  ['SUGAR 2KG REF ABC123', [goods('Flour', 'abc123')], 'Flour', 0.95, 'high'],
  ['crate of x1', [goods('Crate', 'x1')], null, 0, 'low'],
  ['apple juice', [goods('Apple'), goods('Juice')], 'Apple', 0.5, 'medium'],
] as const)('takes "%s" for the product that is most alike', (text, products, name, score, confidence) => {
  const match = matchGoods(products)(text)
  expect(match?.goods.name ?? null).toBe(name)
  expect(match?.score ?? 0).toBeCloseTo(score)
  expect(confidenceOf(match)).toBe(confidence)
})
