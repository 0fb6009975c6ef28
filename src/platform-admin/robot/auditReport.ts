/*
 * Downloads the report of a run as a text file, with the local date and minute in its name.
 */
import { format } from 'date-fns'
import { downloadFile } from '@/shared/files'
import { robotReport } from '@/shared/robotReport'
import type { RobotRun, RunRows } from './runs'

export function downloadAuditReport(run: RobotRun, { results, defects }: RunRows): void {
  const name = `audit-report-${format(new Date(), 'yyyy-MM-dd-HHmm')}.txt`
  downloadFile(name, robotReport(run, results, defects))
}
