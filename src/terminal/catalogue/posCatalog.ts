import { REGISTRATION_REQUIRED } from '@/device/proxyAnswers'
import { getTerminalAuth } from '@/device/terminalAuth'
import { type ActionReply, askTerminalProxy } from '@/device/terminalProxy'
import { heardCount } from './catalogueNews'

/** What a branch sells, as the backend gives it to the branch's own terminals: the whole, or what has changed of it. */
export type PosCatalog = Omit<ActionReply<'fetch_pos_catalog'>, 'ok'>

/** The grid, its departments and its dialogs all ask when a till opens; it takes megabytes. */
const SHARED_MS = 8000

const requests = new Map<string, { startedAt: number; reply: Promise<PosCatalog> }>()

/** Throws for a terminal that isn't trusted at the branch, and when the backend can't be asked. */
export async function fetchPOSCatalogViaProxy(
  branchId: string,
  tenantId?: string | null,
  knownVersion?: string,
): Promise<PosCatalog> {
  const terminalAuth = getTerminalAuth({ branchId })
  if (!terminalAuth) throw new Error(REGISTRATION_REQUIRED)
  // A reply from before a change is of no use to who has heard of it.
  const key = [branchId, tenantId || terminalAuth.customerId, knownVersion, heardCount(branchId)].join(':')
  const shared = requests.get(key)
  if (shared && Date.now() - shared.startedAt < SHARED_MS) return shared.reply
  const reply = askTerminalProxy(
    'fetch_pos_catalog',
    terminalAuth,
    { knownVersion, onlyChanges: true },
    { fallback: 'proxy catalog fetch failed' },
  )
  const request = { startedAt: Date.now(), reply }
  requests.set(key, request)
  // Kept for the callers of these seconds only: it is as large as the catalogue itself.
  const forget = () => requests.get(key) === request && requests.delete(key)
  reply.then(() => setTimeout(forget, SHARED_MS), forget)
  return reply
}
