import {
  type DesktopDiagnostics,
  type DesktopUpdateState,
  getShellBridge,
  type JournalEntry,
  type JournalInfo,
  type ShellBridge,
  type ShellToast,
} from './bridge'
import { isDesktop } from './platform'

/**
 * Asks the shell for something that a terminal can do without. A shell that lacks the member, or fails, gives the
 * neutral answer: no screen may break because an old shell is installed.
 */
async function ask<Answer, Neutral>(
  question: (bridge: ShellBridge) => Promise<Answer> | undefined,
  neutral: Neutral,
): Promise<NonNullable<Answer> | Neutral> {
  try {
    return (await question(getShellBridge() ?? {})) ?? neutral
  } catch {
    return neutral
  }
}

const inDesktop = (): ShellBridge => (isDesktop() ? getShellBridge()! : {})

/** Writes to the shell's journal on disk, which survives a power cut that the browser's own storage may not. */
export async function journalAppend(entry: JournalEntry): Promise<void> {
  try {
    await inDesktop().journal?.append?.(entry)
  } catch (error) {
    console.error('[desktopJournal] append failed', error)
  }
}

export const journalInfo = (): Promise<JournalInfo | null> => ask(() => inDesktop().journal?.info?.(), null)

export async function setPendingSyncBadge(count: number): Promise<void> {
  await ask(() => inDesktop().setPendingSync?.(count), null)
}

export const getDesktopOnlineStatus = (): Promise<boolean | null> =>
  ask(() => inDesktop().getNetOnline?.(), null)

export const getDesktopDiagnostics = (): Promise<DesktopDiagnostics | null> =>
  ask(() => inDesktop().getDesktopDiagnostics?.(), null)

export const getDesktopUpdateState = (): Promise<Partial<DesktopUpdateState> | null> =>
  ask(() => inDesktop().getUpdateState?.(), null)

export const readDesktopUpdateLog = (lines = 200): Promise<string> =>
  ask(() => inDesktop().readUpdateLog?.(lines), '')

export async function openDesktopUpdateLogs(): Promise<void> {
  await ask(() => inDesktop().openUpdateLogs?.(), null)
}

export const readDesktopSyncLog = (lines = 400): Promise<string> =>
  ask((bridge) => bridge.syncLog?.read?.(lines), '')

export async function openDesktopSyncLog(): Promise<void> {
  await ask((bridge) => bridge.syncLog?.open?.(), null)
}

export async function openDesktopImageCache(): Promise<void> {
  await ask((bridge) => bridge.openImageCache?.(), null)
}

export async function openDesktopDevTools(): Promise<void> {
  await ask((bridge) => bridge.openDevTools?.(), null)
}

export async function minimizeDesktopWindow(): Promise<void> {
  await ask((bridge) => bridge.minimizeCurrentWindow?.(), null)
}

export async function exitDesktopApp(): Promise<void> {
  await ask((bridge) => bridge.exitApp?.(), null)
}

/**
 * The shell offers no way to take a listener back, so it gets one for each notification, for the life of the page,
 * which tells those of the screens: the till and the prompt for updates both follow the line.
 */
function notification<Payload>() {
  const listeners = new Set<(payload: Payload) => void>()
  return {
    forward(payload: Payload): void {
      for (const listener of listeners) listener(payload)
    },
    listen(listener: (payload: Payload) => void): () => void {
      if (!isDesktop()) return () => {}
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
  }
}

const onlineChange = notification<boolean>()
const showToast = notification<ShellToast>()
const updateAvailable = notification<Partial<DesktopUpdateState>>()
const updateProgress = notification<Partial<DesktopUpdateState>>()
const updateState = notification<Partial<DesktopUpdateState>>()

const bridge = getShellBridge()
bridge?.onOnlineChange?.(({ online }) => onlineChange.forward(online))
bridge?.onShowToast?.(showToast.forward)
bridge?.onUpdateAvailable?.(updateAvailable.forward)
bridge?.onUpdateProgress?.(updateProgress.forward)
bridge?.onUpdateState?.(updateState.forward)

export const onDesktopOnlineChange = onlineChange.listen
export const onDesktopShowToast = showToast.listen
export const onDesktopUpdateAvailable = updateAvailable.listen
export const onDesktopUpdateProgress = updateProgress.listen
export const onDesktopUpdateState = updateState.listen
