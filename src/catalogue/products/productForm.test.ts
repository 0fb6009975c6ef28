import { expect, it } from 'vitest'
import { newProductSchema, PRODUCT_FIELDS, stockCardSchema } from './productForm'

// A field without a place in its form would be saved as nothing and never be seen.
it.each([
  ['the dialog for a new product', newProductSchema, 'add'],
  ['the stock card', stockCardSchema, 'card'],
] as const)('%s has a place for each of its fields', (_, schema, form) => {
  const placed = PRODUCT_FIELDS.filter((field) => field[form]).map(({ name }) => name)
  expect(placed.toSorted()).toEqual(Object.keys(schema.shape).toSorted())
})
