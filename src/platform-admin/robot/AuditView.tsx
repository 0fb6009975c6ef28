import { Download, ShieldCheck } from 'lucide-react'
import { titled } from '@/shared/capitals'
import { dateTime } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from '@/ui/dataTable/Table'
import { notify } from '@/ui/layers/toast'
import { EmptyState } from '@/ui/page/EmptyState'
import { FactRow } from '@/ui/page/Facts'
import { Section } from '@/ui/page/Section'
import { downloadAuditReport } from './auditReport'
import { Field } from './DefectList'
import { ResultSign, SeverityBadge } from './RunSigns'
import { countOf, findingsOf, isClean, type RobotDefect, type RobotRun, type RunRows } from './runs'

const TINTS: Partial<Record<string, string>> = { pass: 'bg-success/8', fail: 'bg-destructive/8' }

/** What was mended, what was tried again after it, and what is left for people. */
export function AuditView({ run, rows }: { run: RobotRun; rows: RunRows }) {
  const { fixed, retests, open } = findingsOf(rows)
  return (
    <div className="grid gap-4">
      <Section
        title="Audit Report"
        note={`${dateTime(run.started_at)} · Score: ${run.stability_score ?? 0}/100`}
        action={
          <Button
            size="sm"
            variant="outline"
            onClick={() => {
              downloadAuditReport(run, rows)
              notify.success('Audit report downloaded')
            }}
          >
            <Download />
            Download
          </Button>
        }
      >
        <FactRow
          facts={[
            { label: 'Total Tests', value: rows.results.length },
            { label: 'Passed', value: run.pass_count },
            { label: 'Auto-Fixed', value: fixed.length },
            { label: 'Warnings', value: run.warning_count },
            { label: 'Open Issues', value: open.length },
          ]}
        />
      </Section>
      {fixed.length > 0 && (
        <Section title="Auto-Fixed Issues" note={`${fixed.length} fixed`}>
          <ol className="border-t">
            {fixed.map((defect, at) => (
              <li key={defect.id} className="grid gap-2 border-b py-3">
                <Heading defect={defect} number={at + 1} />
                <dl className="grid gap-4 sm:grid-cols-2">
                  <Field label="Root Cause">{defect.root_cause || 'Auto-detected'}</Field>
                  <Field label="Fix Applied">{defect.proposed_fix || 'Auto-fix'}</Field>
                </dl>
              </li>
            ))}
          </ol>
        </Section>
      )}
      {retests.length > 0 && (
        <Section
          title="Cascading Re-Test Results"
          note={`${retests.length} tests, ${countOf(retests, 'pass')} passed`}
        >
          <Table>
            <TableHeader>
              <TableRow>
                <TableHead className="w-10">
                  <span className="sr-only">Status</span>
                </TableHead>
                <TableHead>Re-Test</TableHead>
                <TableHead>Expected</TableHead>
                <TableHead>Actual</TableHead>
              </TableRow>
            </TableHeader>
            <TableBody>
              {retests.map(({ id, status, test_name, expected_result, actual_result }) => (
                <TableRow key={id} className={TINTS[status ?? '']}>
                  <TableCell>
                    <ResultSign status={status} />
                  </TableCell>
                  <TableCell>{test_name}</TableCell>
                  <TableCell className="text-muted-foreground">{expected_result}</TableCell>
                  <TableCell>{actual_result}</TableCell>
                </TableRow>
              ))}
            </TableBody>
          </Table>
        </Section>
      )}
      {open.length > 0 && (
        <Section title="Open Issues (Require Manual Attention)" note={`${open.length} open`}>
          <ul className="border-t">
            {open.map((defect) => (
              <li key={defect.id} className="grid gap-1 border-b py-3">
                <Heading defect={defect} />
                {defect.proposed_fix && (
                  <p className="text-muted-foreground">💡 Suggested: {defect.proposed_fix}</p>
                )}
              </li>
            ))}
          </ul>
        </Section>
      )}
      {fixed.length + retests.length + open.length === 0 && (
        <EmptyState
          icon={ShieldCheck}
          title={isClean(run) ? 'All clear!' : 'Nothing was fixed'}
          description={
            isClean(run)
              ? 'No fixes were needed — all tests passed.'
              : 'No defect was noted for the tests that didn’t pass. See the test results.'
          }
        />
      )}
    </div>
  )
}

function Heading({ defect, number }: { defect: RobotDefect; number?: number }) {
  const { severity, module, issue, auto_fixed } = defect
  return (
    <p className="flex flex-wrap items-center gap-x-3 gap-y-1">
      {number && <span className="text-muted-foreground tabular-nums">{number}.</span>}
      <SeverityBadge severity={severity} />
      <span className="font-medium">{titled(module)}</span>
      <span className="min-w-0">{issue}</span>
      {auto_fixed && <ResultSign status="pass" className="ml-auto" />}
    </p>
  )
}
