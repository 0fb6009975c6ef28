import { expect, it } from 'vitest'
import type { Account } from '../ledger/accounts'
import { chartTree, parentsFor } from './chart'

const account = (id: string, parent_id: string | null, more: Partial<Account> = {}) =>
  ({ id, parent_id, account_type: 'asset', sub_type: null, balance: 0, ...more }) as Account
const heading = (id: string, parent_id: string | null = null, more: Partial<Account> = {}) =>
  account(id, parent_id, { sub_type: 'header', ...more })

const ACCOUNTS = [
  heading('assets', null, { balance: 999 }),
  heading('cash', 'assets'),
  account('till', 'cash', { balance: 100 }),
  account('shortage', 'cash', { balance: -30.1 }),
  account('overdraft', 'assets', { account_type: 'liability', balance: 20 }),
  heading('empty'),
]

it('shows at a heading what stands below it, each on its own side', () => {
  const [assets, empty] = chartTree(ACCOUNTS)
  expect(assets).toMatchObject({ balance: 49.9, rows: [{ balance: 69.9 }, { balance: 20 }] })
  expect(empty).toMatchObject({ balance: 0, rows: [] })
})

it('offers no heading that an account would then stand below itself by', () => {
  const offered = (id?: string) => parentsFor(ACCOUNTS, id).map((each) => each.id)
  expect(offered()).toEqual(['assets', 'cash', 'empty'])
  expect(offered('assets')).toEqual(['empty'])
  expect(offered('till')).toEqual(['assets', 'cash', 'empty'])
})
