import type { World } from './company'
import { cents } from './money'

interface Account {
  account_code: string | null
  stores: { moved: number }[]
}

/** What the books hold of the robot's year on an account; revenue and what is owed are below zero. */
export async function movedOn({ owner, bookId }: World, code: string): Promise<number> {
  const { accounts } = await owner.rpc<{ accounts: Account[] }>('ledger_balances', { _book_id: bookId })
  const stores = accounts
    .filter(({ account_code }) => account_code === code)
    .flatMap((account) => account.stores)
  return cents(stores.reduce((sum, { moved }) => sum + Number(moved), 0))
}
