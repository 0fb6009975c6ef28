/*
 * Reads the desktop shell's records of a terminal and writes them out as one text.
 * readTerminalRecords gathers diagnostics, two log tails and the journal's state; terminalReport
 * takes that result together with the print log, which the caller supplies. The version and print
 * line helpers are exported so that other views can word these the same way.
 */
import type { DesktopDiagnostics, JournalInfo } from '@/core/shell/bridge'
import {
  getDesktopDiagnostics,
  journalInfo,
  readDesktopSyncLog,
  readDesktopUpdateLog,
} from '@/core/shell/desktopBridge'
import type { PrintLogEntry } from '@/printing/printDebugLog'

const UPDATE_LOG_LINES = 220
const SYNC_LOG_LINES = 400

export interface TerminalRecords {
  readAt: Date
  diagnostics: DesktopDiagnostics | null
  updateLog: string
  syncLog: string
  journal: JournalInfo | null
}

/** What the Windows shell records about the terminal; outside of it, little more than nothing. */
export async function readTerminalRecords(): Promise<TerminalRecords> {
  // The four reads run side by side, and the names must keep the order of the calls.
  const [diagnostics, updateLog, syncLog, journal] = await Promise.all([
    getDesktopDiagnostics(),
    readDesktopUpdateLog(UPDATE_LOG_LINES),
    readDesktopSyncLog(SYNC_LOG_LINES),
    journalInfo(),
  ])
  // The time is taken after the last answer, not when the reading began.
  return { readAt: new Date(), diagnostics, updateLog, syncLog, journal }
}

/**
 * Undefined when neither field is there; callers choose their own words for that, such as 'n/a' in
 * the report below.
 */
export const shellVersionOf = (diagnostics: DesktopDiagnostics | null): string | undefined =>
  diagnostics?.shellVersion ?? diagnostics?.appVersion

export const printLogLine = ({ ts, level, stage, message }: PrintLogEntry) =>
  `${ts} [${level}] ${stage} ${message}`

/**
 * Undefined counts as no, so a fact that the shell left out reads like one it denied.
 */
const yesOrNo = (fact: boolean | undefined) => (fact ? 'yes' : 'no')

/** Markdown, for support staff who can't stand before the terminal. */
export function terminalReport(
  { readAt, diagnostics, updateLog, syncLog }: TerminalRecords,
  printLog: readonly PrintLogEntry[],
): string {
  // An empty object lets each line fall back by itself: with null diagnostics the packaged line
  // reads "no (? )" and the folders read "n/a".
  const known = diagnostics ?? {}
  return [
    '# Tillora Terminal Diagnostics',
    `Captured: ${readAt.toISOString()}`,
    `Shell version: ${shellVersionOf(diagnostics) ?? 'n/a'}`,
    `Electron package version: ${known.electronAppVersion ?? 'n/a'}`,
    `Packaged: ${yesOrNo(known.packaged)} (${known.platform ?? '?'} ${known.arch ?? ''})`,
    `Online: ${yesOrNo(known.online)}`,
    `QZ Tray: ${known.qzTrayInstalled ? 'installed' : 'not detected'}`,
    `Pending sync: ${known.pendingSyncCount ?? 0}`,
    `Install dir: ${known.installDir ?? 'n/a'}`,
    `User data: ${known.userData ?? 'n/a'}`,
    `Journal dir: ${known.journalDir ?? 'n/a'}`,
    `Update log file: ${known.update?.logFile ?? 'n/a'}`,
    '',
    '## Update log tail',
    updateLog || '(empty)',
    '',
    '## Sync log tail',
    syncLog || '(empty)',
    '',
    '## Print debug log',
    printLog.map(printLogLine).join('\n') || '(empty)',
  ].join('\n')
}
