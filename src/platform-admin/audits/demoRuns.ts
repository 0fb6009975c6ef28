import { backendClient } from '@/core/backendClient'
import { readRow } from '@/core/writes'
import type { RowSource } from '@/ui/dataTable/backendRows'

export interface DemoRun {
  id: string
  created_at: string
  status: string
  mode: string | null
  phase: string | null
  duration_ms: number | null
  error_message: string | null
  /** Null when it was deleted since. */
  company: string | null
  company_text: string
}

export const demoRuns = (() =>
  backendClient
    .from('demo_runs')
    .select(
      'id, created_at, status, mode, phase, duration_ms, error_message, company, company_text',
    )) as unknown as RowSource<DemoRun>

interface Figures {
  attempts: number
  successful: number
  failed: number
  skipped: number
}

export const demoRunFigures = {
  queryKey: ['demo_runs', 'figures'],
  async queryFn() {
    const { data } = await backendClient.rpc('demo_run_figures').throwOnError()
    return data as unknown as Figures
  },
}

/** Stack, checks and log may be long, and are read with the attempt that somebody opens. */
export const demoRun = (id: string) => ({
  queryKey: ['demo_runs', 'one', id],
  queryFn: () => readRow('demo_seed_audit', id),
})

export const DEMO_STATES = [
  { value: 'success', label: 'Success' },
  { value: 'success_with_warnings', label: 'Success (warnings)', needs: 'soon' },
  { value: 'failed', label: 'Failed', needs: 'now' },
  { value: 'skipped_locked', label: 'Skipped (locked)', needs: 'soon' },
  { value: 'started', label: 'In progress' },
] as const

export const seconds = (ms: number | null, digits: number): string =>
  ms === null ? '—' : `${(ms / 1000).toFixed(digits)} s`
