/*
 * Draws a button that issues a draft once the user has agreed to it. The confirmation comes first,
 * then the save, which also refreshes the lists that the new stock figures appear in.
 */
import type { ComponentProps } from 'react'
import { Button } from '@/ui/Button'
import { confirm } from '@/ui/layers/confirm'
import { useSave } from '@/ui/record/useSave'
import { issueStock } from './stockIssues'

type IssueStockProps = ComponentProps<typeof Button> & { issue: { id: string; issue_number: string | null } }

export function IssueStock({ issue, ...look }: IssueStockProps) {
  const { mutate, isPending } = useSave(issueStock, {
    success: 'Stock issued — inventory updated',
    refresh: ['stock_issues', 'branch_stock', 'stock_list'],
  })
  async function ask() {
    const agreed = await confirm({
      title: `Issue ${issue.issue_number}?`,
      consequence: 'Its items are taken out of the branch’s stock. This can’t be undone.',
      action: 'Issue Stock',
    })
    // Declining ends here, and nothing has been written by then.
    if (agreed) mutate(issue.id)
  }
  return (
    <Button disabled={isPending} onClick={ask} {...look}>
      Issue Stock
    </Button>
  )
}
