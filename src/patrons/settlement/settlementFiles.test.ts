import { expect, it } from 'vitest'
import { type SettlementFile, settlementSheets } from './settlementFiles'

it('names members in files by no more than first name and last digits', () => {
  const fees = { fee_percent_amount: 6.25, fee_fixed_amount: 3, fee_total: 9.25 }
  const paid = { wallet_amount: 150, order_amount: 100, gross: 250, net_payable: 240.75, ...fees }
  const { Redemptions, Settlement } = settlementSheets({
    settlement: { branches: [{ branch_name: 'Melville', ...paid }], settings: { fee_percent: 2.5 } },
    lines: [
      { kind: 'wallet', branch_name: 'Melville', patron_name: 'Thandi Nkosi', patron_phone: '+27821234567' },
      { kind: 'app_order', branch_name: '', patron_name: '', patron_phone: '' },
    ].map((line) => ({ ...line, occurred_at: '2027-01-02T10:00Z', reference: 'A1', amount: 10.5 })),
  } as unknown as SettlementFile)
  expect(Redemptions.slice(1).map(([store, , ...cells]) => [store, ...cells])).toEqual([
    ['Melville', 'App wallet', 'Thandi', '…567', 'A1', '10.50'],
    ['Unassigned', 'App order', '—', '—', 'A1', '10.50'],
  ])
  expect(Settlement).toEqual([
    expect.arrayContaining(['Fee 2.5%']),
    ['Melville', '150.00', '100.00', '250.00', '6.25', '3.00', '9.25', '240.75'],
  ])
})
