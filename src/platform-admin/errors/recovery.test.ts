import { expect, it } from 'vitest'
import { recoveriesFor } from './recovery'

it.each([
  ['SERVER_ERROR', 'HTTP 402: invalid request', null, ['Add AI Credits', 'Data Validation Failed']],
  ['REACT_CRASH', 'Order CPT-T1-04023 is gone', null, ['General Error Recovery']],
  ['PAYMENT_LOST', 'Sale paid twice', null, ['General Error Recovery']],
  ['SYNC', 'Network down', null, ['General Error Recovery']],
  ['EDGE_FUNCTION_ERROR', null, {}, ['General Error Recovery']],
  ['EDGE_FUNCTION_ERROR', null, { component: 'ocr' }, ['Backend Function Error']],
])('%s "%s" %j is helped by %j', (type, message, context, expected) => {
  expect(recoveriesFor(type, message, context).map(({ title }) => title)).toEqual(expected)
})
