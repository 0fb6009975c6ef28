import { expect, it } from 'vitest'
import { z } from '@/shared/zod'
import { toForm, toStored } from './formValues'

it('shows nothing as an empty field and stores it as nothing again, in the lines of a document too', () => {
  const schema = z.object({
    notes: z.string(),
    items: z.array(z.object({ id: z.string(), reason: z.string(), quantity: z.nullable(z.number()) })),
  })
  const stored = { notes: null, items: [{ id: 'i1', reason: null, quantity: null }] }
  const typed = toForm(schema, { ...stored, items: [{ ...stored.items[0], unit: 'kg' }] })
  expect(typed).toEqual({ notes: '', items: [{ id: 'i1', reason: '', quantity: null }] })
  expect([toStored(typed.notes), toStored(typed.items)]).toEqual([stored.notes, stored.items])
})
