import { useState } from 'react'
import { count, day } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { confirm } from '@/ui/confirm'
import { useSave } from '@/ui/record/useSave'
import { notify } from '@/ui/toast'
import { BALANCES, type DailyBalance, postedText, postMissing } from './balances'

/** Posts what the ledger lacks of all the days that are shown. */
export function PostDays({ branchId, rows }: { branchId: string; rows: readonly DailyBalance[] }) {
  const [done, setDone] = useState(0)
  const days = rows.filter((row) => !row.closure_vs_ledger_ok).map(({ trading_date }) => trading_date)
  const post = useSave(() => postMissing(branchId, days, setDone), {
    failure: 'Not all was posted',
    refresh: [BALANCES],
    onSaved: (result) => notify[result.failed ? 'warning' : 'success'](postedText(result)),
  })
  if (days.length < 2 && !post.isPending) return null
  return (
    <Button
      variant="outline"
      className="sm:ml-auto"
      disabled={post.isPending}
      onClick={async () => {
        const agreed = await confirm({
          title: `Post ${count(days.length)} days to the ledger?`,
          consequence: `Each sale and deposit from ${day(days[0])} to ${day(days.at(-1))} that the ledger lacks is posted once, and what it holds otherwise is reversed and posted anew. Sales, payments and stock stay as they are.`,
          action: 'Post',
        })
        if (agreed) post.mutate()
      }}
    >
      {post.isPending
        ? `Posting day ${done + 1} of ${days.length}…`
        : `Post ${count(days.length)} days to ledger`}
    </Button>
  )
}
