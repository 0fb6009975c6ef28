import { callServerFunction } from '@/core/serverFunctions'

/** The server lets a run take two and a half minutes; its answer needs a moment, too. */
const LONGEST_RUN_MS = 170_000

/** Sends the robot through a whole day. The run is stored by then. */
export const runSuite = () =>
  callServerFunction('run-robot-test', { scopes: ['all'], mode: 'full_test' }, { timeoutMs: LONGEST_RUN_MS })

export const auditDatabase = () => callServerFunction('run-qa-suite', {}, { timeoutMs: LONGEST_RUN_MS })

export const writeAuditReport = (run_id: string, email_to_admin = true) =>
  callServerFunction('generate-audit-report', { run_id, email_to_admin })

export type SuiteReply = Awaited<ReturnType<typeof runSuite>>
export type SuiteResult = SuiteReply['results'][number]
