import { expect, it } from 'vitest'
import { periodText, type VatReturn, vatReturnFile } from './vatReturns'

it('writes a return as other programs read it', () => {
  const figures = { field_1: 1000, field_1a: 150, field_2: 0, field_3: 0, field_4: 0, field_5: 1000 }
  const { name, csv } = vatReturnFile({
    ...figures,
    ...{ field_6: 150, field_13: 30.5, field_14: 0, field_15: 30.5, field_20: 119.5 },
    ...{ period_start: '2026-03-01', period_end: '2026-04-30' },
  } as VatReturn)
  expect(name).toBe('VAT201_2026-03-01_2026-04-30.csv')
  expect(csv.split('\n')).toEqual(
    expect.arrayContaining([
      'VAT201 Return: 2026-03-01 to 2026-04-30',
      'Field,Amount',
      'Standard-rated supplies,R1000.00',
      'Net VAT payable / (refundable),R119.50',
    ]),
  )
})

it('names the year once, unless a period spans two', () => {
  const text = (period_start: string, period_end: string) => periodText({ period_start, period_end })
  expect(text('2026-03-01', '2026-04-30')).toBe('1 Mar – 30 Apr 2026')
  expect(text('2026-12-01', '2027-01-31')).toBe('1 Dec 2026 – 31 Jan 2027')
})
