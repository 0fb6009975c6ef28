import { TERMINAL_SIGN_IN } from '@/core/routes/routes'
import { mayReloadNow } from '@/core/serviceWorker/offlineCopy'
import { getShellBridge } from '@/core/shell/bridge'
import { notify } from '@/ui/layers/toast'
import { exitTillFullscreen } from '../fullscreen'
import { autosaveCart } from '../selling/autosave'
import { heldOrdersSent, putCartAside } from '../selling/holdCart'
import type { Till } from '../till'
import { leaveTill } from './leaveTill'

const askToLeave = (till: Till) =>
  till.ask('managerOverride', {
    permission: 'exit_pos',
    title: 'Manager Override Required',
    description: 'A manager PIN is required to exit the terminal. Enter a manager or admin PIN to proceed.',
  })

/** What stands on the screen is kept on the device, and held at the next start. False when there is no place for it. */
const keepForNextStart = async (till: Till) => autosaveCart(till) || (await putCartAside(till, 'Logout'))

/** An order on the screen is found in the held ones afterwards: whoever is ringing it up is asked first. */
export function requestRefresh(till: Till): void {
  if (till.cart.readCart().lines.length > 0) void till.ask('refresh')
  else void refreshTill(till)
}

const RELOAD_AFTER_MS = 150

export async function refreshTill(till: Till): Promise<void> {
  till.close('refresh')
  if (!(await mayReloadNow()) || !(await keepForNextStart(till))) return
  notify.success('Refreshing…')
  setTimeout(() => window.location.reload(), RELOAD_AFTER_MS)
}

/** They have a page of their own, from which the way leads back to the launcher. */
export async function openDiagnostics(till: Till): Promise<void> {
  if (!(await keepForNextStart(till))) return
  till.close('terminalSettings')
  till.goTo('/terminal/diagnostics')
}

export async function requestLogout(till: Till): Promise<void> {
  if (!(await askToLeave(till)) || !(await keepForNextStart(till))) return
  await leaveTill(till)
  notify.success('Logged out')
}

export async function requestDashboardExit(till: Till): Promise<void> {
  if (!(await askToLeave(till))) return
  till.change('screen', { leavingTill: true })
  await exitTillFullscreen(till)
  if (till.read().place.userId) void till.ask('exitTerminal')
}

export async function returnToSetup(till: Till): Promise<void> {
  if (!(await keepForNextStart(till))) return
  till.change('screen', { leavingTill: true })
  await exitTillFullscreen(till)
  till.goTo('/onboarding')
}

export async function saveAndExitOffline(till: Till): Promise<void> {
  till.close('offlineExit')
  if (!(await keepForNextStart(till))) return
  await leaveTill(till, TERMINAL_SIGN_IN)
  notify.info('Cart auto-saved. It will be restored on next login.')
}

export async function exitProgram(till: Till): Promise<void> {
  if (!(await putCartAside(till, 'Exit program'))) return
  await heldOrdersSent()
  till.change('screen', { leavingTill: true })
  try {
    const exit = getShellBridge()?.exitApp
    if (exit) {
      await exit()
      return
    }
  } catch (error) {
    console.warn('[POS] The shell did not exit:', error)
  }
  window.close()
  // Browsers close no window that the person opened himself. Nobody is signed in to the office on a till, so it rests at
  // its own sign-in, one press away from the next start.
  await exitTillFullscreen(till)
  till.goTo(till.read().place.userId ? '/dashboard' : `${TERMINAL_SIGN_IN}?force=1`)
}
