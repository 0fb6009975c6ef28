import { isLineHanging } from '@/core/connectivity/patience'
import type { PartialPlace } from '@/core/place'
import { callServerFunction, type FunctionReply, ServerFunctionError } from '@/core/serverFunctions'
import { getDeviceTrust } from '@/core/shell/deviceTrust'
import { waitText } from '@/shared/waitText'
import { getTerminalAuth } from '../terminalAuth'
import { readTerminalSession } from '../terminalSession'
import { type ApprovablePermission, type ManagerLevel, managerLevel } from './managerRights'
import { cacheOfflineWaiter, findOfflineWaiterByCode } from './offlineRoster'
import {
  forgetWrongManagerPins,
  lockManagerPins,
  managerPinLockMs,
  noteWrongManagerPin,
  pinWaitMs,
} from './pinLock'

/** A customer stands at the till. A backend that takes longer than this is judged as if it weren't there. */
const ANSWER_LIMIT_MS = 5_000

const NOT_BOUND = 'Terminal is not bound to a branch. Please re-authorize this device.'
const NO_MANAGER = 'This PIN does not belong to an authorized manager'
const TRY_AGAIN = 'Check the PIN and enter it again.'
const OUTDATED =
  'Manager permissions are out of date for offline use. Please reconnect once so the manager roster can sync, then try again.'

export const NOT_OFFLINE = {
  error: 'No connection. This can only be authorized online.',
  advice: 'Try again when the line is back.',
}

/** What isn't given of the place is the terminal's own. */
export interface OverrideRequest extends PartialPlace {
  /** The right that guards the action: whoever holds it may allow it, and every manager. */
  permission: ApprovablePermission
  /** The backend guards the action itself, so the list on this device can't allow it. */
  onlineOnly?: boolean
}

export interface Approver {
  userId: string | null
  fullName: string | null
  level: string | null
  /** His word, which goes with the action to the backend. Only an answer from there brings it. */
  approvalId?: string
}

export type PinDecision =
  | { ok: true; offline: boolean; approver: Approver }
  | {
      ok: false
      error: string
      /** What to do now, where the error doesn't say it. */
      advice?: string
      /** Until then no PIN is looked at. */
      lockedUntil?: number
    }

export function resolveTerminalContext({ branchId, tenantId }: PartialPlace = {}) {
  const trust = getDeviceTrust()
  const session = readTerminalSession()
  return {
    branchId: branchId || trust?.branchId || session?.branch_id || null,
    tenantId: tenantId || trust?.tenantId || session?.customer_id || null,
    terminalId: trust?.terminalId || session?.terminal_id || null,
    deviceId: trust?.deviceId ?? null,
  }
}

type ManagerOverrideReply = FunctionReply<'verify-manager-override'>

export type OverrideReply =
  | ManagerOverrideReply
  | {
      ok: false
      error: string
      code: 'MISSING_CONTEXT' | 'NETWORK' | 'REFUSED' | (string & {})
      /** For how long no PIN is looked at. */
      waitMs?: number
    }

/**
 * Asks the backend whose PIN it is. "NETWORK" means that nobody could answer. Every other refusal stands: a device
 * must not overrule the backend with the older list that it keeps for itself.
 */
export async function verifyManagerOverride({
  pin,
  permission,
  ...place
}: Omit<OverrideRequest, 'onlineOnly'> & { pin: string }): Promise<OverrideReply> {
  const { branchId, tenantId } = resolveTerminalContext(place)
  if (!branchId || !tenantId) return { ok: false, code: 'MISSING_CONTEXT', error: NOT_BOUND }
  const terminalAuth = getTerminalAuth({ branchId, evenIfRefused: true })
  try {
    return await callServerFunction(
      'verify-manager-override',
      { pin: pin.trim(), permission, branchId, customerId: tenantId, terminalAuth },
      { timeoutMs: ANSWER_LIMIT_MS, fallback: NO_MANAGER, mustConfirm: true },
    )
  } catch (error) {
    if (!(error instanceof ServerFunctionError)) {
      return { ok: false, code: 'NETWORK', error: (error as Error | null)?.message || 'Verification failed' }
    }
    const code = error.kind === 'connection' ? 'NETWORK' : String(error.reply.code ?? 'REFUSED')
    return { ok: false, code, error: error.message, waitMs: pinWaitMs(error) }
  }
}

const triesText = (left: number, lockedMs: number) => {
  if (left === 0) return `Manager PINs are now locked on this till for ${waitText(lockedMs)}.`
  return left === 1 ? '1 try is left.' : `${left} tries are left.`
}

/** Judges a manager's PIN by the branch's roster on this device. Wrong ones are counted here as they are online. */
export async function verifyOfflineManagerPin(
  branchId: string,
  pin: string,
  permission: ApprovablePermission,
): Promise<
  | { ok: true; userId: string; fullName: string; level: ManagerLevel }
  | { ok: false; error: string; advice?: string; lockedUntil?: number }
> {
  const lockedFor = managerPinLockMs(branchId)
  if (lockedFor > 0) {
    const error = `Too many wrong PINs. Manager PINs are locked on this till for ${waitText(lockedFor)}.`
    return { ok: false, error, lockedUntil: Date.now() + lockedFor }
  }
  // Counted before it is checked, so that closing the page in between doesn't save a guess.
  const triesLeft = noteWrongManagerPin(branchId)
  const lockedMs = managerPinLockMs(branchId)
  const person = await findOfflineWaiterByCode(branchId, pin)
  const level = person && managerLevel(person, permission)
  if (!level) {
    const isOutdated = person && person.roles.length === 0 && person.manager_permissions.length === 0
    if (isOutdated) return { ok: false, error: OUTDATED }
    return {
      ok: false,
      error: `${NO_MANAGER} (offline)`,
      advice: `${TRY_AGAIN} ${triesText(triesLeft, lockedMs)}`,
    }
  }
  forgetWrongManagerPins(branchId)
  return { ok: true, userId: person.id, fullName: person.full_name, level }
}

/** Decides on a manager's PIN: the backend where it can be asked, else the device's own roster. */
export async function decideOnPin({
  onlineOnly,
  ...request
}: OverrideRequest & { pin: string }): Promise<PinDecision> {
  const { branchId } = resolveTerminalContext(request)
  if (!branchId) return { ok: false, error: NOT_BOUND }
  if (navigator.onLine && (onlineOnly || !isLineHanging())) {
    const reply = await verifyManagerOverride(request)
    if (reply.ok) {
      forgetWrongManagerPins(branchId)
      rememberManager(branchId, request.pin.trim(), reply)
      const { userId, fullName, level, approvalId } = reply
      return { ok: true, offline: false, approver: { userId, fullName, level, approvalId } }
    }
    if (reply.code === '1003') noteWrongManagerPin(branchId)
    if (reply.code === '1004') {
      lockManagerPins(branchId, reply.waitMs)
      return { ok: false, error: reply.error, lockedUntil: Date.now() + managerPinLockMs(branchId) }
    }
    if (reply.code === '1003') return { ok: false, error: reply.error, advice: TRY_AGAIN }
    if (reply.code !== 'NETWORK') return { ok: false, error: reply.error }
  }
  if (onlineOnly) return { ok: false, ...NOT_OFFLINE }
  const judged = await verifyOfflineManagerPin(branchId, request.pin, request.permission)
  if (!judged.ok) return judged
  const { userId, fullName, level } = judged
  return { ok: true, offline: true, approver: { userId, fullName, level } }
}

/** The same PIN then passes when the line is gone. The approval doesn't wait for it. */
function rememberManager(branchId: string, pin: string, manager: ManagerOverrideReply): void {
  cacheOfflineWaiter(branchId, {
    id: manager.userId,
    full_name: manager.fullName || 'Manager',
    waiter_code: manager.waiterCode || pin,
    roles: manager.roles,
    manager_permissions: manager.managerPermissions,
  }).catch((error) => console.warn('[offlineWaiters] manager not remembered', error))
}
