/*
 * Holds the clock still and checks one valid number, then numbers that fail at each step: length,
 * date, citizenship and check digit.
 */
import { expect, it, vi } from 'vitest'
import { validateSaIdNumber } from './saIdNumber'

it('reads an identity number, and says what is wrong with one', () => {
  vi.useFakeTimers({ now: new Date('2027-06-15T12:00:00Z') })
  const holder = {
    dob: new Date('1980-01-01T00:00:00Z'),
    gender: 'male',
    citizenship: 'sa_citizen',
  }
  // Digits in odd places add up to 13; the others, read as 011098 and doubled to 22196, to 20.
  // From 33 to the next ten is 7, the last digit.
  expect(validateSaIdNumber('8001015009087')).toEqual({ isValid: true, ...holder })
  expect(validateSaIdNumber('800101 5009 08-7').isValid).toBe(true)
  expect(validateSaIdNumber('8001015009088')).toEqual({
    isValid: false,
    error: 'ID number checksum failed',
    ...holder,
  })
  for (const short of [undefined, '', '800101500908', '80010150090877']) {
    expect(validateSaIdNumber(short)).toEqual({ isValid: false, error: 'ID number must be 13 digits' })
  }
  // No such month, no such day, and no 29 February in 1999.
  for (const date of ['800001', '801301', '800100', '800431', '990229']) {
    expect(validateSaIdNumber(`${date}5009087`).error).toBe('Invalid date of birth in ID')
  }
  // 4999 is the highest sequence that counts as female, and the 2 behind it names no citizenship.
  const born = (year: string) => validateSaIdNumber(`${year}01014999280`)
  expect(born('27')).toMatchObject({ dob: new Date('2027-01-01T00:00:00Z'), gender: 'female' })
  expect(born('28').dob).toEqual(new Date('1928-01-01T00:00:00Z'))
  expect(born('28').error).toBe('Invalid citizenship digit in ID')
  vi.useRealTimers()
})
