/*
 * Compares the version of the desktop shell with the bounds in a JSON file that the application's
 * own server publishes. The check fetches the file, judges the version and, below the minimum,
 * waits for the bridge's updater call before it returns. Trouble with the file becomes an `error`
 * result instead of a rejection.
 */
import { compareVersions } from '@/shared/versions'
import { getShellBridge } from '../shell/bridge'
import { getTerminalShellVersion, isDesktop } from '../shell/platform'

export interface TerminalPin {
  minShell?: string
  recommendedShell?: string
}

export interface TerminalPinResult {
  fetchedAt: string
  pin: TerminalPin | null
  shellVersion: string | null
  status: 'ok' | 'below-minimum' | 'below-recommended' | 'no-shell' | 'error'
  error?: string
}

declare global {
  interface Window {
    __tilloraTerminalPin?: TerminalPinResult
  }
}

/** Sends a Windows shell that is too old for this application to its updater. */
export async function checkTerminalVersionPin(): Promise<TerminalPinResult> {
  const fetchedAt = new Date().toISOString()
  const shellVersion = isDesktop() ? getTerminalShellVersion() : null
  // Outside the shell nothing is fetched.
  if (!shellVersion) return { fetchedAt, pin: null, shellVersion: null, status: 'no-shell' }
  try {
    const pin = await fetchPin()
    const status = judge(shellVersion, pin)
    if (status === 'below-minimum') {
      console.warn(
        `[TerminalPin] Shell ${shellVersion} is below minShell ${pin.minShell}. Triggering updater.`,
      )
      await askUpdaterToCheck()
    } else if (status === 'below-recommended') {
      console.info(
        `[TerminalPin] Shell ${shellVersion} below recommended ${pin.recommendedShell} (non-blocking).`,
      )
    }
    const result: TerminalPinResult = { fetchedAt, pin, shellVersion, status }
    // Reached by a judged version alone: `no-shell` and `error` results are returned without being
    // kept here.
    window.__tilloraTerminalPin = result
    return result
  } catch (error) {
    const message = error instanceof Error ? error.message : String(error)
    return { fetchedAt, pin: null, shellVersion, status: 'error', error: message }
  }
}

export async function fetchPin(): Promise<TerminalPin> {
  const response = await fetch(`/terminal-version.json?t=${Date.now()}`, {
    cache: 'no-store',
    credentials: 'omit',
  })
  // `fetch` resolves for a 404 too, so the throw is what turns it into the status `error`.
  if (!response.ok) throw new Error(`HTTP ${response.status}`)
  return response.json()
}

function judge(
  shellVersion: string,
  { minShell, recommendedShell }: TerminalPin,
): TerminalPinResult['status'] {
  // The minimum goes first: with bounds 1.0.146 and 1.0.152, 1.0.145 is below both and must count
  // as `below-minimum`. A bound that is absent is skipped.
  if (minShell && compareVersions(shellVersion, minShell) < 0) return 'below-minimum'
  if (recommendedShell && compareVersions(shellVersion, recommendedShell) < 0) return 'below-recommended'
  return 'ok'
}

async function askUpdaterToCheck(): Promise<void> {
  const bridge = getShellBridge()
  try {
    // A rejection caught here leaves the status at `below-minimum`; let through, it would become
    // `error`.
    await (bridge?.checkForUpdate ? bridge.checkForUpdate() : bridge?.updater?.checkNow?.())
  } catch {
    // The shell looks for updates by itself as well.
  }
}
