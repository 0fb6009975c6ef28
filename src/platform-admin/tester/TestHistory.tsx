import { useState } from 'react'
import { deleteRow } from '@/core/writes'
import { counted } from '@/shared/counted'
import { count, dateTime } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { confirm } from '@/ui/layers/confirm'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { useSave } from '@/ui/record/useSave'
import { ago } from '../support/ago'
import { deleteRunsUntil, reportOf, runName, type TestRun, testRuns } from './aiTests'
import { TestReportView } from './TestReportView'
import { TestStatus } from './TestStatus'

/** The grave ones by their number, or else how many there are at all. */
function issuesText(run: TestRun): string {
  const { issues = [] } = reportOf(run)
  const grave = ['critical', 'high'].flatMap((grade) => {
    const met = issues.filter(({ severity }) => severity === grade).length
    return met > 0 ? `${met} ${grade}` : []
  })
  return grave.join(', ') || (issues.length > 0 ? counted(issues.length, 'issue') : 'Clean')
}

const COLUMNS: DataColumn<TestRun>[] = [
  { key: 'test_scope', header: 'Test', sortable: false, cell: runName },
  {
    key: 'status',
    header: 'Result',
    width: 110,
    sortable: false,
    hideOnPhone: true,
    cell: (run) => <TestStatus {...run} />,
  },
  { key: 'results', header: 'Issues', width: 170, sortable: false, hideOnPhone: true, cell: issuesText },
  {
    key: 'created_at',
    header: 'Date',
    width: 290,
    hideOnPhone: true,
    cell: ({ created_at }) => `${dateTime(created_at)} (${ago(created_at)})`,
  },
]

interface TestHistoryProps {
  runs: number
  newest: string | null
  onCleared: () => void
}

export function TestHistory({ runs, newest, onCleared }: TestHistoryProps) {
  const [opened, open] = useState<TestRun | null>(null)
  const refresh = ['ai_test_results']
  const deleting = useSave((id: string) => deleteRow('ai_test_results', id), {
    success: 'Test run deleted',
    failure: 'Failed to delete run',
    refresh,
  })
  const clearing = useSave(deleteRunsUntil, {
    success: 'All test history deleted',
    failure: 'Failed to delete history',
    refresh,
    onSaved: onCleared,
  })
  async function askToDelete(run: TestRun) {
    const agreed = await confirm({
      title: `Delete this test of ${dateTime(run.created_at)}?`,
      consequence: 'Its report goes for everybody, and with it the issues that no other test has found.',
      action: 'Delete',
      destructive: true,
    })
    if (agreed) deleting.mutate(run.id)
  }
  async function askToClear(until: string) {
    const agreed = await confirm({
      title: runs === 1 ? 'Delete the only test run?' : `Delete all ${count(runs)} test runs?`,
      consequence:
        'Their reports and issues go for everybody. Issues that were dismissed in this browser show again once a test finds them.',
      action: 'Delete All',
      destructive: true,
    })
    if (agreed) clearing.mutate(until)
  }
  return (
    <>
      <DataTable
        label="Test History"
        name="runs"
        source={testRuns}
        columns={COLUMNS}
        defaultSort={{ key: 'created_at', direction: 'desc' }}
        actions={
          newest && (
            <Button
              size="sm"
              variant="outline"
              disabled={clearing.isPending}
              onClick={() => askToClear(newest)}
            >
              Delete All History
            </Button>
          )
        }
        empty={{ title: 'No Test History', description: 'Run your first test to start building history.' }}
        onRowClick={open}
        rowMenu={(run) => [{ label: 'Delete', destructive: true, onSelect: () => askToDelete(run) }]}
      />
      {opened && (
        <Dialog open onOpenChange={() => open(null)}>
          <DialogContent className="sm:max-w-3xl">
            <DialogHeader>
              <DialogTitle>{runName(opened)}</DialogTitle>
              <DialogDescription>
                {dateTime(opened.created_at)} · <TestStatus {...opened} />
              </DialogDescription>
            </DialogHeader>
            <DialogBody>
              <TestReportView report={reportOf(opened)} none="All tests passed — no issues found." />
            </DialogBody>
          </DialogContent>
        </Dialog>
      )}
    </>
  )
}
