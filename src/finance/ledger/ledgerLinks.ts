import { useSearchParams } from 'react-router'
import { tabPath } from '@/frame/tabs/officePage'

export interface AccountPeriod {
  from?: string
  to?: string
  branchId?: string | null
}

/** One account with its lines: where each figure of the books leads. */
export function accountPath(bookId: string, accountId: string, { from, to, branchId }: AccountPeriod = {}) {
  const given = Object.entries({ book: bookId, account: accountId, from, to, store: branchId })
  const query = new URLSearchParams(given.filter((pair): pair is [string, string] => Boolean(pair[1])))
  return `${tabPath('finance')}&${query}`
}

export const financePath = (bookId: string, sub: string) => `${tabPath('finance')}&book=${bookId}&sub=${sub}`

/** Opens a journal entry over what is on the screen; Back closes it. */
export function useOpenEntry() {
  const [, setParams] = useSearchParams()
  return (entryId: string) =>
    setParams(
      (now) => {
        now.set('entry', entryId)
        return now
      },
      { preventScrollReset: true },
    )
}
