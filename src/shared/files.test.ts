/*
 * Checks that extensionOf strips what follows the last dot, or the whole name without one, and
 * falls back when nothing is left.
 */
import { expect, it } from 'vitest'
import { extensionOf } from './files'

it.each([
  ['slip.final.PNG', 'PNG'],
  ['Skärmbild 1 (kopia)', 'Skrmbild1kopia'],
  ['Ярлык', 'file'],
  ['notes.', 'file'],
])('ends a stored file as the storage lets it: %s', (name, ending) => {
  expect(extensionOf(name, 'file')).toBe(ending)
})
