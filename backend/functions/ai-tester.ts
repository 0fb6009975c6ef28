import { z } from 'zod'
import { Refusal, serverFunction } from './runtime/define'

export interface AiTestIssue {
  /** Tells issues apart: the same words in two runs are one issue. */
  title: string
  severity: 'critical' | 'high' | 'medium' | 'low'
  category: 'security' | 'data' | 'ui' | 'performance' | 'logic'
  location: string
  description: string
  recommendation: string
}

export interface AiTestReport {
  status: 'pass' | 'warning' | 'fail'
  summary: string
  issues: AiTestIssue[]
  coverage: { tested: string[]; skipped: string[] }
}

/** No model comes with Tillora, and nothing else can say that a part of it is sound. */
export default serverFunction({
  access: { roles: ['super_admin', 'global_admin'] },
  input: z.object({
    testScope: z.enum(['global', 'customer', 'branch', 'all']),
    testType: z.enum(['all', 'security', 'performance', 'ui', 'hardware']),
    manual: z.boolean(),
  }),
  async run(): Promise<{ results: AiTestReport }> {
    throw new Refusal('No AI model is connected to this platform, so nothing was reviewed.')
  },
})
