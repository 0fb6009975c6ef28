import { backendClient } from '../backendClient'
import { isOperatorRole } from '../session/operatorRole'
import { roleNow } from '../session/roleNow'

/** Where the signed-in user works: the whole platform, one company, one of its branches or one franchisee. */
export interface PortalScope {
  type: 'global' | 'customer' | 'branch' | 'franchisee'
  tenantId?: string
  tenantName?: string
  branchId?: string
  branchName?: string
  franchiseeId?: string
  franchiseeName?: string
}

const SCOPE_KEY = 'portal_context'
/** Who worked there. Signing out leaves the scope behind, and the next person may be of another company. */
const SCOPE_USER_KEY = 'portal_context_user'
const DEMO_KEY = 'portal_demo_mode'
const ASSIGNMENTS_READ = 20

/** Browsers keep the scope under these names. */
interface StoredScope extends Omit<PortalScope, 'tenantId' | 'tenantName'> {
  customerId?: string
  customerName?: string
}

export function storedScope(): PortalScope {
  try {
    const scopeBefore: StoredScope | null = JSON.parse(stored(SCOPE_KEY) ?? 'null')
    if (typeof scopeBefore?.type !== 'string') return { type: 'global' }
    const { customerId: tenantId, customerName: tenantName, ...scope } = scopeBefore
    return { ...scope, tenantId, tenantName }
  } catch {
    return { type: 'global' }
  }
}

export const storedDemoMode = (): boolean => stored(DEMO_KEY) === 'true'

export function storeScope({ tenantId, tenantName, ...scope }: PortalScope): void {
  const stored: StoredScope = { ...scope, customerId: tenantId, customerName: tenantName }
  store(SCOPE_KEY, JSON.stringify(stored))
}
export const storedScopeUser = (): string | null => stored(SCOPE_USER_KEY)
/** Without anybody the scope is nobody's, and who opens the browser next waits until his own is known. */
export function storeScopeUser(userId: string | null): void {
  if (userId) store(SCOPE_USER_KEY, userId)
  else for (const storage of [sessionStorage, localStorage]) storage.removeItem(SCOPE_USER_KEY)
}
export const storeDemoMode = (on: boolean): void => store(DEMO_KEY, String(on))

/** Each tab goes by its own: an operator has two companies open side by side. A new one begins where the last was. */
const stored = (key: string): string | null =>
  // Workers have neither.
  globalThis.sessionStorage?.getItem(key) ?? globalThis.localStorage?.getItem(key) ?? null

function store(key: string, value: string): void {
  // A frame shares the storage of the tab around it, whose place stays what it is.
  if (window.self !== window.top) return
  try {
    sessionStorage.setItem(key, value)
    localStorage.setItem(key, value)
  } catch {
    // On a full device the scope holds until the page is closed.
  }
}

export const isPlatformOperator = async (userId: string): Promise<boolean> =>
  isOperatorRole(await roleNow(userId))

const BRANCH = 'id, name, customer_id, customers(name)'

/** The scope that follows from where somebody works: their first branch, or else their company. */
export async function assignedScope(userId: string): Promise<PortalScope | null> {
  const { data: assignments, error } = await backendClient
    .from('user_assignments')
    .select(`customers(id, name), branches(${BRANCH})`)
    .eq('user_id', userId)
    .limit(ASSIGNMENTS_READ)
  if (error) throw error
  const branch = assignments.find(({ branches }) => branches)?.branches
  const company = assignments.find(({ customers }) => customers)?.customers
  return scopeOfBranch(branch) ?? scopeOfTenant(company)
}

export async function branchScope(branchId: string): Promise<PortalScope | null> {
  const { data, error } = await backendClient.from('branches').select(BRANCH).eq('id', branchId).maybeSingle()
  if (error) throw error
  return scopeOfBranch(data)
}

export async function tenantScope(tenantId: string): Promise<PortalScope | null> {
  const { data, error } = await backendClient
    .from('customers')
    .select('id, name')
    .eq('id', tenantId)
    .maybeSingle()
  if (error) throw error
  return scopeOfTenant(data)
}

interface Branch {
  id: string
  name: string
  customer_id: string | null
  customers: { name: string } | null
}

const scopeOfBranch = (branch: Branch | null | undefined): PortalScope | null =>
  branch?.customer_id
    ? {
        type: 'branch',
        tenantId: branch.customer_id,
        tenantName: branch.customers?.name || 'My Organisation',
        branchId: branch.id,
        branchName: branch.name,
      }
    : null

const scopeOfTenant = (company: { id: string; name: string } | null | undefined): PortalScope | null =>
  company ? { type: 'customer', tenantId: company.id, tenantName: company.name } : null

export interface Demonstration {
  /** The company that trains in it. */
  homeId: string
  id: string
  name: string
  /** Where training begins. */
  branch: { id: string; name: string }
}

/** For the cache: the frame asks as it opens, and so do parts of it. Whoever makes or deletes one has it read again. */
export const demonstrationOf = (tenantId: string | undefined) => ({
  queryKey: ['demonstration', tenantId],
  queryFn: () => findDemonstration(tenantId!),
})

/** The demonstration that a company trains in, or that it is. Null without one, or while it is being made. */
export async function findDemonstration(tenantId: string): Promise<Demonstration | null> {
  const { data, error } = await backendClient
    .from('customers')
    .select('id, is_demo, demo_tenant_id')
    .eq('id', tenantId)
    .maybeSingle()
  if (error) throw error
  if (!data?.demo_tenant_id) return null
  const [id, homeId] = data.is_demo ? [data.id, data.demo_tenant_id] : [data.demo_tenant_id, data.id]
  const { data: branches, error: branchError } = await backendClient
    .from('branches')
    .select('id, name, customers(name)')
    .eq('customer_id', id)
    .eq('is_active', true)
    .order('created_at')
    .limit(1)
  if (branchError) throw branchError
  const [branch] = branches
  return branch ? { homeId, id, name: branch.customers?.name ?? 'Demo', branch } : null
}
