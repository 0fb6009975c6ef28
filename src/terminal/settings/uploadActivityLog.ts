import { getTerminalActivityLog, type TerminalActivityEntry } from '@/core/activityLog/activityLog'
import { getDesktopDiagnostics, readDesktopUpdateLog } from '@/core/shell/desktopBridge'
import { isDesktop } from '@/core/shell/platform'
import { askAtTill } from '@/device/terminalProxy'
import { newId } from '@/shared/ids'

const UPDATE_LOG_LINES = 160
/** 500 entries over a poor line. */
const UPLOAD_LIMIT_MS = 30_000

export interface LogUpload {
  branchId: string
  /** Who stands at the till. */
  staffId: string | null
  note: string
}

/** An upload that nobody confirmed may have arrived, and goes out again under the same id. */
let unconfirmed: string | null = null

/** Gives support what this terminal has written down of itself, and says how many entries that were. */
export async function uploadActivityLog({ branchId, staffId, note }: LogUpload) {
  const log = getTerminalActivityLog()
  const entries = isDesktop() ? [await desktopSnapshot(), ...log] : log
  unconfirmed ??= newId()
  const { entryCount } = await askAtTill(
    'upload_activity_log',
    branchId,
    { id: unconfirmed, entries, note: note.trim() || null, staffId },
    { timeoutMs: UPLOAD_LIMIT_MS, fallback: 'Failed to sync activity log' },
  )
  unconfirmed = null
  return { entries: entryCount, errorCount: entries.filter(({ level }) => level === 'error').length }
}

async function desktopSnapshot(): Promise<TerminalActivityEntry> {
  const [desktopDiagnostics, updateLogTail] = await Promise.all([
    getDesktopDiagnostics(),
    readDesktopUpdateLog(UPDATE_LOG_LINES),
  ])
  return {
    ts: new Date().toISOString(),
    category: 'system',
    level: desktopDiagnostics?.online ? 'success' : 'warn',
    message: 'Desktop diagnostics snapshot',
    data: { desktopDiagnostics, updateLogTail },
  }
}
