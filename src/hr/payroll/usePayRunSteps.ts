import { confirm } from '@/ui/layers/confirm'
import { useSave } from '@/ui/record/useSave'
import { cancelPayRun, type PayRun, postPayRun, processedText, processPayRun, stepsOf } from './payRuns'

const REFRESHED = ['hr_pay_runs', 'hr_payslips']

const askToPost = ({ run_number }: PayRun) =>
  confirm({
    title: `Post ${run_number} to the General Ledger?`,
    consequence: 'It can’t be worked out anew from then on.',
    action: 'Post',
  })

const askToCancel = (run: PayRun) =>
  confirm(
    stepsOf(run).isNew
      ? {
          title: `Cancel ${run.run_number}?`,
          consequence: 'Nobody has been paid by it, and another run can pay these days.',
          action: 'Cancel Run',
          cancel: 'Keep It',
          destructive: true,
        }
      : {
          title: `Has the bank paid ${run.run_number}?`,
          consequence:
            'Then keep the run, and correct it by an item in the next one. If no money has left, and none will, its payslips can be taken back with their entry in the ledger, and another run pays these days.',
          action: 'Not paid: Cancel Run',
          cancel: 'Keep It',
          destructive: true,
        },
  )

/** What becomes of a run: it is worked out, posted, or taken back. The same from the list and from the run itself. */
export function usePayRunSteps() {
  const processing = useSave(processPayRun, {
    success: processedText,
    failure: 'Failed to process pay run',
    refresh: REFRESHED,
  })
  const posting = useSave(postPayRun, {
    success: (journalId) => `Posted to GL (journal ${journalId.slice(0, 8)}…)`,
    failure: 'GL posting failed',
    refresh: [...REFRESHED, 'journal_entries', 'accounts'],
  })
  const cancelling = useSave(cancelPayRun, {
    success: (_, { run_number }) => `${run_number} is cancelled`,
    refresh: [...REFRESHED, 'journal_entries', 'accounts'],
  })
  return {
    process: processing.mutate,
    post: async (run: PayRun) => (await askToPost(run)) && posting.mutate(run),
    cancel: async (run: PayRun) => (await askToCancel(run)) && cancelling.mutate(run),
    isProcessing: ({ id }: PayRun) => processing.isPending && processing.variables.id === id,
    /** Something is under way with it. */
    isBusy: ({ id }: PayRun) =>
      [processing, posting, cancelling].some(({ isPending, variables }) => isPending && variables?.id === id),
  }
}

export type PayRunSteps = ReturnType<typeof usePayRunSteps>
