import { backendClient } from '../backendClient'
import { isOperatorRole } from '../session/operatorRole'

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
const stored = (key: string): string | null => sessionStorage.getItem(key) ?? localStorage.getItem(key)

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

export async function isPlatformOperator(userId: string): Promise<boolean> {
  const { data, error } = await backendClient.from('user_roles').select('role').eq('user_id', userId)
  if (error) throw error
  return data.some(({ role }) => isOperatorRole(role))
}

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

export async function findDemoBranch(tenantId: string): Promise<{ id: string; name: string } | null> {
  const { data, error } = await backendClient
    .from('branches')
    .select('id, name')
    .eq('customer_id', tenantId)
    .eq('is_demo', true)
    .eq('is_active', true)
    .limit(1)
  if (error) throw error
  return data[0] ?? null
}

export async function hasDemoBranch(tenantId: string): Promise<boolean> {
  const { data, error } = await backendClient
    .from('branches')
    .select('id')
    .eq('customer_id', tenantId)
    .eq('is_demo', true)
    .limit(1)
  if (error) throw error
  return data.length > 0
}

export async function isDemoBranch(branchId: string): Promise<boolean> {
  const { data, error } = await backendClient
    .from('branches')
    .select('is_demo')
    .eq('id', branchId)
    .maybeSingle()
  if (error) throw error
  return data?.is_demo === true
}

/** Where leaving demo mode leads, from a scope that was remembered when it began. */
export function scopeAfterDemo(current: PortalScope, before: PortalScope | null): PortalScope {
  // After a reload nothing is remembered, and an operator may have moved on to another company meanwhile.
  const { tenantId, tenantName } = current
  if (before?.branchId && before.type !== 'customer' && before.tenantId === tenantId) return before
  return tenantId ? { type: 'customer', tenantId, tenantName } : current
}
