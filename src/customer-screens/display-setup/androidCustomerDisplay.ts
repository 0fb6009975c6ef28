import { backendClient } from '@/core/backendClient'
import { callServerFunction } from '@/core/serverFunctions'
import { type CustomerDisplayBridge, type CustomerScreen, getShellBridge } from '@/core/shell/bridge'
import { isAndroidTerminal } from '@/core/shell/platform'
import { readTerminalSession } from '@/device/terminalSession'
import { bootstrapIdentity } from '@/terminal/session/terminalBootstrap'
import { displayAddress } from './displayAddress'

/** The terminal's pairing code, in capitals. */
const PAIR_KEY = 'tillora.androidCustomerDisplay.pair'
/** The second screen that the display was started on. */
const SCREEN_KEY = 'tillora.androidCustomerDisplay.displayId'

export const NO_SCREEN = -1

export const readStoredCode = (): string => localStorage.getItem(PAIR_KEY) ?? ''

export function readStoredScreen(): number {
  const id = Number(localStorage.getItem(SCREEN_KEY))
  return Number.isInteger(id) && id > 0 ? id : NO_SCREEN
}

/** Only the Android app has a second screen to offer; the Windows shell opens windows instead. */
export function getAndroidCustomerDisplayBridge(): CustomerDisplayBridge | undefined {
  return isAndroidTerminal() ? getShellBridge()?.customerDisplay : undefined
}

/** The screen that is chosen already, if it is still there, else the one in use, else the only one. */
export function likelyScreen(screens: readonly CustomerScreen[], chosen: number, inUse?: number): number {
  const known = [chosen, inUse].find((id) => screens.some((screen) => screen.id === id))
  return known ?? (screens.length === 1 ? screens[0]!.id : NO_SCREEN)
}

/**
 * The code as it is now, for the office may have given the till another. Null where nobody can say: then the stored one
 * stands, or somebody types it.
 */
export async function fetchPairingCode(terminalId: string): Promise<string | null> {
  const code = (await readCode(terminalId).catch(() => null))?.trim().toUpperCase()
  if (!code) return null
  localStorage.setItem(PAIR_KEY, code)
  return code
}

async function readCode(terminalId: string): Promise<string | null | undefined> {
  const identity = bootstrapIdentity(readTerminalSession())
  if (identity?.terminalId === terminalId) {
    return (await callServerFunction('terminal-bootstrap-data', identity)).customerDisplayCode
  }
  const { data } = await backendClient
    .from('terminals')
    .select('customer_display_code')
    .eq('id', terminalId)
    .maybeSingle()
    .throwOnError()
  return data?.customer_display_code
}

interface Choice {
  terminalId: string | null
  screenId: number
  code: string
}

export async function enableAndroidCustomerDisplay(
  bridge: CustomerDisplayBridge,
  { terminalId, screenId, code }: Choice,
): Promise<void> {
  const pair = code.trim().toUpperCase()
  if (!terminalId) throw new Error('Sign this terminal in before enabling its customer display.')
  if (screenId === NO_SCREEN) throw new Error('Select a detected second screen.')
  if (!/^[A-Z0-9_-]{4,64}$/.test(pair)) {
    throw new Error('Enter the terminal customer-display pairing code.')
  }
  localStorage.setItem(PAIR_KEY, pair)
  localStorage.setItem(SCREEN_KEY, String(screenId))
  const reply = await bridge.open(displayAddress(pair), screenId, terminalId)
  if (!reply?.ok) throw new Error(reply?.message || 'Customer display failed to start.')
}

export async function disableAndroidCustomerDisplay(bridge: CustomerDisplayBridge): Promise<void> {
  const reply = await bridge.close()
  if (!reply?.ok) throw new Error(reply?.message || 'Could not close customer display.')
}
