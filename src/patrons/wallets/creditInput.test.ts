/*
 * Checks how the text of a manual credit is read or turned down, and when a load keeps its
 * idempotency key.
 */
import { expect, it } from 'vitest'
import { createCreditKeys, validateAdminCreditInput } from './creditInput'

/**
 * Valid as it stands, so each case below changes only what it is about.
 */
const request = { customerId: 'c', profileId: 'p', amount: '12.5', reason: 'EFT received', reference: '' }

// A number is the amount read, a text the error told. An empty amount counts as 0 and not as
// invalid, and the last case has two faults, of which the reason comes first.
it.each([
  [{ amount: '10000' }, 10000],
  [{ amount: '19.99' }, 19.99],
  [{ amount: '10000.01' }, 'Amount may not exceed R10 000 per operation.'],
  [{ amount: '' }, 'Amount must be greater than zero.'],
  [{ amount: 'ten' }, 'Enter a valid amount.'],
  [{ amount: '12.345' }, 'Amount supports at most 2 decimals.'],
  [{ reason: ' ab ', amount: 'ten' }, 'A reason of at least 3 characters is required.'],
])('reads %j as %j', (more, expected) => {
  const checked = validateAdminCreditInput({ ...request, ...more })
  // Any white space, such as the one that groups thousands, is made a plain space before
  // comparing.
  const said = checked.ok ? checked.amount : checked.error.replace(/\s/g, ' ')
  expect(said).toBe(expected)
})

it('keeps the key of a load until it has gone through or is another one', () => {
  const keys = createCreditKeys()
  const first = keys.keyFor(request)
  // Neither a trailing zero nor a space at the end makes it another load.
  expect(keys.keyFor({ ...request, amount: '12.50', reason: 'EFT received ' })).toBe(first)
  const changed = keys.keyFor({ ...request, reference: 'EFT 7' })
  expect(changed).not.toBe(first)
  keys.forget()
  // The same content gets a new key once the old one is forgotten.
  expect(keys.keyFor({ ...request, reference: 'EFT 7' })).not.toBe(changed)
})
