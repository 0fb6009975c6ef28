import { ServerFunctionError } from '@/core/serverFunctions'
import { getTerminalAuth } from '@/device/terminalAuth'
import { type ActionReply, askTerminalProxy } from '@/device/terminalProxy'

/** The faces of who is at work, on the launcher. */
export const ON_SHIFT = ['staff-attendance', 'on-shift'] as const

const ANSWER_LIMIT_MS = 15_000

/** Before its sign-in the device is still the terminal that it was registered as. */
const terminalIdentity = () => getTerminalAuth({ madeAt: {} })

export const isRegisteredTerminal = (): boolean => terminalIdentity() !== null

export type Attended = ActionReply<'staff_attendance'>

/** Clocks a member of staff in or out, or only lists the branch's last shifts. Needs a connection. */
export async function attend(clock?: {
  code: string
  direction: 'in' | 'out'
  unlessAtOtherTill?: boolean
}): Promise<Attended> {
  const terminalAuth = terminalIdentity()
  if (!terminalAuth) throw new Error('This device is not registered yet.')
  try {
    return await askTerminalProxy(
      'staff_attendance',
      terminalAuth,
      { clock },
      { timeoutMs: ANSWER_LIMIT_MS, fallback: 'Clock action failed' },
    )
  } catch (error) {
    const isLost = error instanceof ServerFunctionError && error.kind === 'connection'
    throw isLost ? new Error('No connection to the server. Please try again.', { cause: error }) : error
  }
}
