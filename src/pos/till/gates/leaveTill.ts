import { TERMINAL_SIGN_IN } from '@/core/routes/routes'
import { endTerminalSession } from '@/device/terminalSession'
import { exitTillFullscreen } from '../fullscreen'
import type { Till } from '../till'

/** Ends the terminal's session and leads away. What is still on the screen must stand somewhere by then. */
export async function leaveTill(till: Till, to = TERMINAL_SIGN_IN): Promise<void> {
  till.change('screen', { leavingTill: true })
  await exitTillFullscreen(till)
  await endTerminalSession()
  till.goTo(to)
}
