import { callServerFunction } from '@/core/serverFunctions'
import { dateTime } from '@/shared/officeText'
import { confirm } from '@/ui/layers/confirm'
import type { EftLayout } from './eftExport'
import type { PayRun } from './payRuns'

export const EFT_LAYOUTS: { value: EftLayout; label: string }[] = [
  { value: 'generic', label: 'Another bank (all columns)' },
  { value: 'absa', label: 'ABSA' },
  { value: 'fnb', label: 'First National Bank' },
  { value: 'nedbank', label: 'Nedbank' },
  { value: 'standard_bank', label: 'Standard Bank' },
]

interface Taken {
  payments: number
  /** Who is paid by bank and has no account on record. */
  missing: readonly string[]
}

const takePayments = (run: PayRun, again: boolean) =>
  callServerFunction('payroll-bank-file', { pay_run_id: run.id, again })

/** Saves the payments that the bank has not been given yet. Null where the user thought better of it. */
export async function exportPayRunEft(run: PayRun, layout: EftLayout): Promise<Taken | null> {
  // Loaded first: once they are handed out, the payments must reach the file.
  const { downloadEftCsv } = await import('./eftExport')
  let { rows, missing, taken_at, taken_by } = await takePayments(run, false)
  if (rows.length === 0 && taken_at) {
    const isSure = await confirm({
      title: `Download the payments of ${run.run_number} again?`,
      consequence: `${taken_by ?? 'Somebody'} took them on ${dateTime(taken_at)}. If that file has reached the bank, it would pay everybody twice.`,
      action: 'Download Again',
      destructive: true,
    })
    if (!isSure) return null
    ;({ rows, missing } = await takePayments(run, true))
  }
  if (rows.length > 0) downloadEftCsv(rows, layout, `EFT_${run.run_number}.csv`)
  else if (missing.length === 0) throw new Error('Nobody in this run is paid by EFT')
  return { payments: rows.length, missing }
}
