import { Bot, LoaderCircle } from 'lucide-react'
import { useState } from 'react'
import { reportError } from '@/core/errors/errorReporter'
import { callServerFunction } from '@/core/serverFunctions'
import { counted } from '@/shared/counted'
import { Button } from '@/ui/Button'
import { Field } from '@/ui/fields/Field'
import { Select } from '@/ui/fields/Select'
import { notify } from '@/ui/layers/toast'
import { Alert } from '@/ui/page/Alert'
import { Section } from '@/ui/page/Section'
import { useSave } from '@/ui/record/useSave'
import { refusalOf, SCOPES, type TestScope, type TestType, TYPES } from './aiTests'
import { TestProgress } from './TestProgress'
import { TestReportView } from './TestReportView'
import { TestStatus } from './TestStatus'
import { testAreas } from './testAreas'

/** A model reads for minutes. */
const PATIENCE_MS = 600_000

const optionsOf = <Value extends string>(names: Record<Value, { choice: string }>) =>
  (Object.keys(names) as Value[]).map((value) => ({ value, label: names[value].choice }))

/** Kept above the tabs: a report, and a refusal, last as long as the page is open. */
export function useTestRun() {
  const [testScope, chooseScope] = useState<TestScope>('global')
  const [testType, chooseType] = useState<TestType>('all')
  const running = useSave(
    () => callServerFunction('ai-tester', { testScope, testType, manual: true }, { timeoutMs: PATIENCE_MS }),
    {
      failure: 'Test Failed',
      refresh: ['ai_test_results'],
      onSaved({ results }) {
        const tell = results.status === 'fail' ? notify.error : notify.success
        tell('Test Complete', { description: `Found ${counted(results.issues.length, 'issue')}` })
      },
      onFailed(error) {
        // It stands on the page, and there is no fault to look for.
        if (refusalOf(error)) return true
        void reportError(error, 'AI_TESTER_ERROR', { testScope, testType, component: 'AITester' }, 'high')
        return false
      },
    },
  )
  return { testScope, chooseScope, testType, chooseType, running }
}

export function RunTest({
  testScope,
  chooseScope,
  testType,
  chooseType,
  running,
}: ReturnType<typeof useTestRun>) {
  const refusal = refusalOf(running.error)
  const report = running.data?.results
  return (
    <div className="grid gap-4">
      <Section
        title="AI Automated Tester"
        icon={Bot}
        note="Run automated tests to identify bugs, security issues, and performance problems"
      >
        <div className="flex flex-wrap items-end gap-3">
          <Field label="Test Scope" className="w-60 max-sm:w-full">
            {(aria) => (
              <Select
                {...aria}
                disabled={running.isPending}
                options={optionsOf(SCOPES)}
                value={testScope}
                onValueChange={chooseScope}
              />
            )}
          </Field>
          <Field label="Test Type" className="w-60 max-sm:w-full">
            {(aria) => (
              <Select
                {...aria}
                disabled={running.isPending}
                options={optionsOf(TYPES)}
                value={testType}
                onValueChange={chooseType}
              />
            )}
          </Field>
          <Button
            className="max-sm:w-full"
            disabled={running.isPending || refusal?.isFinal}
            onClick={() => running.mutate()}
          >
            {running.isPending && <LoaderCircle className="animate-spin" />}
            {running.isPending ? 'Running Test...' : 'Run Test'}
          </Button>
        </div>
      </Section>
      {refusal && (
        <Alert variant={refusal.isFinal ? 'destructive' : 'warning'} title={refusal.title}>
          {refusal.text}
        </Alert>
      )}
      {running.isPending && <TestProgress areas={testAreas(testScope, testType)} />}
      {report && (
        <Section title="Test Results" action={<TestStatus {...report} />}>
          <TestReportView report={report} none="No issues found! All tests passed successfully." />
        </Section>
      )}
    </div>
  )
}
