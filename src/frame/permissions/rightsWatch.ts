import { backendClient } from '@/core/backendClient'
import type { PartialPlace } from '@/core/place'
import type { PortalScope } from '@/core/portal/portalScope'
import { onRefusal } from '@/core/refusals'
import { isOperatorRole } from '@/core/session/operatorRole'
import { shareRole } from '@/core/session/roleNow'
import type { PermissionKey } from './permissionCatalogue'
import { holdsAt } from './permissions'

const ASK_EVERY_MS = 60_000

export interface Rights {
  role: string | null
  assignments: { customer_id: string; branch_id: string | null }[]
  grants: { permission: string; customer_id: string | null; branch_id: string | null }[]
  /** Where he only trains: the companies among these that are demonstrations. */
  trainings?: readonly string[]
}

let asked: { userId: string; answer: Promise<Rights | null> } | null = null

/**
 * All that somebody holds. Null where nobody says: an open page must not take that for a no. The parts of a page that
 * ask while it opens share one answer.
 */
export function readRights(userId: string): Promise<Rights | null> {
  if (asked?.userId === userId) return asked.answer
  const answer = askForRights(userId).finally(() => {
    if (asked?.answer === answer) asked = null
  })
  asked = { userId, answer }
  shareRole(
    userId,
    answer.then((rights) => rights?.role ?? null),
  )
  return answer
}

async function askForRights(userId: string): Promise<Rights | null> {
  // Without a session the client would ask as a stranger, who sees nobody's rights.
  const { data: auth } = await backendClient.auth.getSession()
  if (!auth.session) return null
  const { data } = await backendClient
    .from('profiles')
    .select(
      `user_roles(role), user_assignments(customer_id, branch_id, customers(demo_tenant_id)),
       user_permissions(permission, customer_id, branch_id)`,
    )
    .eq('id', userId)
    // The backend cuts long lists, and each reply must hold the same part of them.
    .order('id', { referencedTable: 'user_permissions' })
    .maybeSingle()
    .throwOnError()
  return withTrainings({
    role: data?.user_roles?.role ?? null,
    assignments: data?.user_assignments ?? [],
    grants: data?.user_permissions ?? [],
  })
}

type Work = Rights['assignments'][number] & { customers: { demo_tenant_id: string | null } | null }

/** In the demonstration of his company everybody works in every store, as what he is at home. */
function withTrainings({
  role,
  assignments,
  grants,
}: Omit<Rights, 'assignments'> & { assignments: Work[] }): Rights {
  const homes = new Map(
    assignments.flatMap(({ customer_id, customers }) =>
      customers?.demo_tenant_id ? [[customers.demo_tenant_id, customer_id] as const] : [],
    ),
  )
  const trainings = [...homes.keys()]
  return {
    role,
    trainings,
    assignments: [
      ...assignments.map(({ customer_id, branch_id }) => ({ customer_id, branch_id })),
      ...trainings.map((customer_id) => ({ customer_id, branch_id: null })),
    ],
    grants: [
      ...grants,
      ...trainings.flatMap((customer_id) =>
        grants
          .filter((grant) => grant.customer_id === homes.get(customer_id))
          .map(({ permission }) => ({ permission, customer_id, branch_id: null })),
      ),
    ],
  }
}

export const hasNothingLeft = ({ role, assignments }: Rights): boolean =>
  !role || (assignments.length === 0 && !isOperatorRole(role))

/** An assignment without a branch holds for all of the company's. */
export const worksAt = ({ role, assignments }: Rights, { tenantId, branchId }: PortalScope): boolean =>
  isOperatorRole(role) ||
  assignments.some(
    ({ customer_id, branch_id }) => customer_id === tenantId && (!branch_id || branch_id === branchId),
  )

/** Franchisees run branches, and an administrator may be that of some branches only. */
export const runsCompany = ({ role, assignments }: Rights, tenantId: string): boolean =>
  isOperatorRole(role) ||
  (role === 'customer_admin' &&
    assignments.some(({ customer_id, branch_id }) => customer_id === tenantId && !branch_id))

/** These need no grant where they work. */
const ADMINISTRATORS = ['customer_admin', 'franchisee_admin']

export const isAdministratorRole = (role: string | null): boolean =>
  isOperatorRole(role) || ADMINISTRATORS.includes(role ?? '')

/**
 * Whether somebody may do at a branch what a right of administrators guards, or anywhere in the company where no branch
 * is named. For pages whose rows belong to many branches: it says of each what the row rules will say.
 */
export const mayAdminister = (
  { role, assignments, grants }: Rights,
  right: PermissionKey,
  { tenantId, branchId }: PartialPlace,
): boolean =>
  isOperatorRole(role) ||
  assignments.some(
    (work) =>
      work.customer_id === tenantId &&
      (!branchId || !work.branch_id || work.branch_id === branchId) &&
      (ADMINISTRATORS.includes(role ?? '') ||
        grants.some(
          (grant) =>
            grant.permission === right && holdsAt(grant, { tenantId, branchId: branchId ?? work.branch_id }),
        )),
  )

/** A demonstration comes and goes without a word: nobody has more or less to do. */
const entriesOf = ({ role, assignments, grants, trainings = [] }: Rights): string[] =>
  [
    role,
    ...[...assignments, ...grants].filter(({ customer_id }) => !trainings.includes(customer_id ?? '')),
  ].map((entry) => JSON.stringify(entry))

/** Whether `before` held anything that `now` doesn't. */
export function isTakenAway(before: Rights, now: Rights): boolean {
  const left = new Set(entriesOf(now))
  return entriesOf(before).some((entry) => !left.has(entry))
}

/** Kept beyond the watch: rights may go while its person is on a page that has none. */
let known: { userId: string; rights: Rights } | null = null

export interface RightsWatch {
  ask: () => Promise<void>
  stop: () => void
}

/**
 * Tells of every change of somebody's rights while a page is open. Row rules say nothing when rights are gone: lists
 * are empty, and a page would show a company without products.
 */
export function watchRights(
  userId: string,
  onChange: (now: Rights, before: Rights) => Promise<void>,
  /** With every answer. */
  onAnswer?: (now: Rights) => Promise<void>,
): RightsWatch {
  let asking = false
  let stopped = false

  async function ask(): Promise<void> {
    // What is refused meanwhile may be this very question, and would ask it for ever.
    if (asking || document.hidden || !navigator.onLine) return
    asking = true
    try {
      const now = await readRights(userId)
      if (stopped || !now) return
      const before = known?.userId === userId ? known.rights : now
      if (isTakenAway(before, now) || isTakenAway(now, before)) await onChange(now, before)
      known = { userId, rights: now }
      await onAnswer?.(now)
    } catch (error) {
      console.warn('[Rights] They stay as they are known until the next answer:', error)
    } finally {
      asking = false
    }
  }

  const timer = setInterval(ask, ASK_EVERY_MS)
  window.addEventListener('focus', ask)
  document.addEventListener('visibilitychange', ask)
  const stopListening = onRefusal(ask)
  void ask()

  return {
    ask,
    stop() {
      stopped = true
      clearInterval(timer)
      window.removeEventListener('focus', ask)
      document.removeEventListener('visibilitychange', ask)
      stopListening()
    },
  }
}
