/*
 * Checks that numbersLike puts the typed text first, adds the other spellings without repeating
 * one, and leaves a name alone.
 */
import { expect, it } from 'vitest'
import { numbersLike } from './phone'

it('finds a number in whatever form it was typed', () => {
  expect(numbersLike('082 123 4567')).toEqual(['082 123 4567', '+27821234567', '27821234567', '821234567'])
  expect(numbersLike('+27821234567')).toEqual(['+27821234567', '0821234567', '821234567'])
  expect(numbersLike('Lerato')).toEqual(['Lerato'])
})
