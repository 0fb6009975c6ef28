import { expect, it } from 'vitest'
import { daysOfMonth } from './BalanceCalendar'
import { type SaleWithoutLines, saleIntegrityCsv } from './saleLines'

it('begins a month under its weekday, also on a Sunday', () => {
  const gaps = (month: string) => daysOfMonth(month).findIndex((day) => day !== null)
  expect(['2026-06', '2026-11', '2027-02'].map(gaps)).toEqual([0, 6, 0])
  expect(daysOfMonth('2028-02').at(-1)).toBe('2028-02-29')
})

it('writes captured sales first, with every value in quotes', () => {
  const sale = (order_number: string, is_historical_capture: boolean) =>
    ({ id: 'a1', order_number, is_historical_capture, total_amount: 12.5, payment_method: null }) as unknown
  const sales = [sale('A "1"', false), sale('B', true)] as SaleWithoutLines[]
  expect(saleIntegrityCsv(sales)).toBe(
    [
      'category,order_number,total_amount,payment_method,created_at,client_sale_id,terminal_id,sale_id',
      '"HDC","B","12.5","","","","","a1"',
      '"OFFLINE_ORPHAN","A ""1""","12.5","","","","","a1"',
    ].join('\n'),
  )
})
