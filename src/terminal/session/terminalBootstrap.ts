import { callServerFunction, type FunctionReply, ServerFunctionError } from '@/core/serverFunctions'
import { keepSessionPart } from '@/device/posSessionCache'
import { getTerminalAuth, type TerminalAuth } from '@/device/terminalAuth'
import { readTerminalSession, type TerminalSession } from '@/device/terminalSession'
import { confirmTerminal, SignInRefusal } from '../signin/terminalSignIn'

/** A backend of an earlier release may lack parts. */
export type Bootstrap = Partial<FunctionReply<'terminal-bootstrap-data'>>

/**
 * By what the backend knows the terminal. Null under an administrator who took the terminal over: the device is
 * registered for another one, or for none, and his own rights count.
 */
export function bootstrapIdentity(session: TerminalSession | null): TerminalAuth | null {
  if (!session?.branch_id || !session.customer_id || session.admin_takeover) return null
  return getTerminalAuth({ branchId: session.branch_id, evenIfRefused: true })
}

/** Null when nobody answered: the till then works with what it has kept. Throws when it may not work at all. */
export async function fetchBootstrap(identity: TerminalAuth): Promise<Bootstrap | null> {
  try {
    return await request(identity)
  } catch (error) {
    const isStranger = error instanceof ServerFunctionError && error.kind === 'identity'
    if (!isStranger) return softFailure(error)
  }
  try {
    // The device may only have been forgotten, or the terminal moved to another branch.
    if (!(await confirmTerminal())) return null
    const renewed = bootstrapIdentity(readTerminalSession())
    // What is on the screen is the old branch's. The sign-in leads straight back, to the new one.
    if (renewed?.branchId !== identity.branchId) {
      throw new SignInRefusal('This terminal belongs to another branch now.', undefined, true)
    }
    return await request(renewed)
  } catch (error) {
    if (error instanceof SignInRefusal && error.shutOut) throw error
    return softFailure(error)
  }
}

function softFailure(error: unknown): null {
  console.warn('[terminal-bootstrap] soft failure:', error instanceof Error ? error.message : error)
  return null
}

async function request(identity: TerminalAuth): Promise<Bootstrap> {
  const reply = await callServerFunction('terminal-bootstrap-data', { ...identity }, { mustConfirm: true })
  const { branchId, customerId: tenantId } = identity
  keepSessionPart('terminal', identity.terminalId, reply.terminal)
  keepSessionPart('branch', branchId, reply.branch)
  keepSessionPart('branding', tenantId, reply.customerBranding)
  keepSessionPart('receiptTemplate', tenantId, reply.receiptTemplate)
  keepSessionPart('loyaltySettings', tenantId, reply.loyaltySettings)
  keepSessionPart('receiptPrinters', branchId, reply.receiptPrinters ?? [])
  return reply
}
