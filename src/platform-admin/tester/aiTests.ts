import { backendClient } from '@/core/backendClient'
import { type FunctionInput, type FunctionReply, ServerFunctionError } from '@/core/serverFunctions'
import { type Row, reachedRow } from '@/core/writes'

export type TestScope = FunctionInput<'ai-tester'>['testScope']
export type TestType = FunctionInput<'ai-tester'>['testType']
export type TestReport = FunctionReply<'ai-tester'>['results']
export type TestIssue = TestReport['issues'][number]

/** What is chosen, and what a run is called afterwards. */
export const SCOPES: Record<TestScope, { choice: string; label: string }> = {
  global: { choice: 'Global Admin Portal', label: 'Global Admin' },
  customer: { choice: 'Customer Admin Portal', label: 'Customer Admin' },
  branch: { choice: 'Branch Portal', label: 'Branch' },
  all: { choice: 'Full System', label: 'Full System' },
}

export const TYPES: Record<TestType, { choice: string; label: string }> = {
  all: { choice: 'Comprehensive Test', label: 'Comprehensive' },
  security: { choice: 'Security Only', label: 'Security' },
  performance: { choice: 'Performance Only', label: 'Performance' },
  ui: { choice: 'UI/UX Only', label: 'UI/UX' },
  hardware: { choice: 'Hardware Integration', label: 'Hardware' },
}

export const scopeLabel = (scope: string | null) => SCOPES[scope as TestScope]?.label ?? scope ?? '—'
const typeLabel = (type: string | null) => TYPES[type as TestType]?.label ?? type ?? '—'

export type TestRun = Row<'ai_test_results'>

export const testRuns = () => backendClient.from('ai_test_results').select('*')

/** A service wrote it: parts may be missing. */
export const reportOf = ({ results }: TestRun) => (results ?? {}) as Partial<TestReport>

export const runName = ({ test_scope, test_type }: TestRun) =>
  `${scopeLabel(test_scope)} — ${typeLabel(test_type)}`

export type OpenIssue = TestIssue & { scope: string | null; first_met: string }

interface TestFigures {
  runs: number
  failed: number
  warnings: number
  newest: string | null
  /** Critical and high ones, of all runs. */
  issues: OpenIssue[]
}

/** Under the table's name, so that they are read again with its list. */
export const testFigures = {
  queryKey: ['ai_test_results', 'figures'],
  async queryFn() {
    const { data } = await backendClient.rpc('ai_test_figures').throwOnError()
    return data as unknown as TestFigures
  },
}

/** Runs that came since the newest one was counted stay. */
export async function deleteRunsUntil(newest: string): Promise<void> {
  const { data } = await backendClient
    .from('ai_test_results')
    .delete()
    .lte('created_at', newest)
    .select('id')
    .throwOnError()
  reachedRow(data)
}

/** Why no review was made; nothing where that is a fault, and no refusal. */
export function refusalOf(
  error: Error | null,
): { title: string; text: string; isFinal: boolean } | undefined {
  const { errorType, error: text } = replyIn(error)
  if (errorType === 'PAYMENT_REQUIRED') {
    return { title: 'Credits Required', text: text ?? 'Not enough AI credits.', isFinal: true }
  }
  if (errorType === 'RATE_LIMIT') {
    return {
      title: 'Rate Limit Exceeded',
      text: text ?? 'Please try again in a few moments.',
      isFinal: false,
    }
  }
  const isRefused = error instanceof ServerFunctionError && error.kind === 'refused'
  return isRefused ? { title: 'Nothing was reviewed', text: error.message, isFinal: false } : undefined
}

/** A service between may have put the reply behind words of its own. */
function replyIn(error: Error | null): { errorType?: string; error?: string } {
  if (!error) return {}
  if (error instanceof ServerFunctionError && error.reply.errorType) return error.reply
  try {
    return JSON.parse(error.message.slice(error.message.indexOf('{')))
  } catch {
    return {}
  }
}
