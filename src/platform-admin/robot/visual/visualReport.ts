/*
 * Writes a finished run as Markdown, from the figures the page already holds, and offers it as a
 * file. Building the text is kept apart from the download, so it depends on nothing but what is
 * passed in.
 */
import { downloadFile } from '@/shared/files'
import type { VisualOutcome, VisualResult } from './visualRun'

interface Shown extends Pick<VisualOutcome, 'summary' | 'defects'> {
  results: readonly VisualResult[]
  /** In seconds. */
  elapsed: number
}

/** The report for who has none from the server. */
export function visualReport({ summary, defects, results, elapsed }: Shown, now = new Date()): string {
  // A coverage of 0 leaves its line out, and without defects their heading goes too. An `elapsed`
  // of 187 reads "3m 7s".
  const { score, pass, fail, warn, coverage } = summary
  return [
    '# TILLORA FULL VISUAL SIMULATION AUDIT REPORT',
    `Generated: ${now.toISOString()}`,
    `Duration: ${Math.floor(elapsed / 60)}m ${elapsed % 60}s`,
    '',
    '## EXECUTIVE SUMMARY',
    `- Score: ${score}/100`,
    `- Total: ${results.length} | Pass: ${pass} | Fail: ${fail} | Warn: ${warn}`,
    ...(coverage ? [`- Coverage: ${coverage}%`] : []),
    '',
    '## RESULTS',
    ...results.map(
      ({ status, action, actual }, at) => `${at + 1}. [${status.toUpperCase()}] ${action}: ${actual}`,
    ),
    ...(defects.length > 0 ? ['', '## DEFECTS'] : []),
    ...defects.map(
      ({ severity, module, issue, auto_fixed }) =>
        `- [${severity.toUpperCase()}] ${module}: ${issue}${auto_fixed ? ' [AUTO-FIXED]' : ''}`,
    ),
  ].join('\n')
}

export function downloadVisualReport(shown: Shown): void {
  // One moment for both the file name and the text, so they can't fall on different days around
  // midnight. The day is in UTC, as `toISOString` gives it.
  const now = new Date()
  downloadFile(
    `audit-report-${now.toISOString().slice(0, 10)}.md`,
    visualReport(shown, now),
    'text/markdown;charset=utf-8',
  )
}
