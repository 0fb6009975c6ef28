import { expect, it } from 'vitest'
import { addonSummary, monthlyBill } from './monthlyBill'

const PLAN = { name: 'Build', monthly_price: 1499, max_terminals_per_store: 2 }
const subscription = {
  terminal_count: 5,
  kds_count: 2,
  price_override_monthly: null,
  discount_percent: 0,
  discount_amount: 0,
  plan: PLAN,
}
const activation = { addon_id: 'a', quantity: 1, addon: { name: 'Orders', monthly_price: 50 } }

it('adds up line by line', () => {
  const { lines, ...sums } = monthlyBill(subscription, [activation, activation])
  expect(lines.map(({ label, how, amount }) => [label, how, amount])).toEqual([
    ['Base: Build', undefined, 1499],
    ['3 extra terminals', '3 × R199', 597],
    ['2 KDS screens', '2 × R149', 298],
    ['Add-ons', '2 branch activations', 100],
  ])
  expect(sums).toEqual({ total: 2494, vat: 374.1, totalWithVat: 2868.1 })
  expect(addonSummary([activation, activation])).toMatchObject([
    { name: 'Orders', where: '2 branches', cost: 100 },
  ])
})

it.each<[string, object, number[]]>([
  ['no line for what costs nothing', { terminal_count: 1, kds_count: 0 }, [1499]],
  [
    'one terminal where the plan names none',
    { plan: { ...PLAN, max_terminals_per_store: null } },
    [1499, 796, 298],
  ],
  ['nothing for a plan without a price', { plan: null, terminal_count: 1, kds_count: null }, [0]],
  // R1 000.01 with VAT.
  [
    'the agreed price in place of the plan’s',
    { price_override_monthly: 1000.01, kds_count: 0 },
    [869.57, 597],
  ],
  ['a discount', { discount_percent: 10, discount_amount: 50, terminal_count: 2 }, [1499, 298, -229.7]],
  ['no more discount than there is to pay', { discount_amount: 9999, terminal_count: 2 }, [1499, 298, -1797]],
])('bills %s', (_case, more, amounts) => {
  const bill = monthlyBill({ ...subscription, ...more }, [])
  expect(bill.lines.map(({ amount }) => amount)).toEqual(amounts)
  expect(bill.total).toBeCloseTo(
    amounts.reduce((sum, amount) => sum + amount, 0),
    5,
  )
})
