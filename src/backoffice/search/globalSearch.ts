import { backendClient } from '@/core/backendClient'
import type { PortalScope } from '@/core/portal/portalScope'

const ROWS_A_KIND = 5

export type ResultKind = 'customer' | 'branch' | 'product' | 'user'

export interface SearchResult {
  id: string
  type: ResultKind
  title: string
  subtitle: string
  /** The company of a branch. */
  tenantId?: string
  tenantName?: string
}

export interface SearchAnswer {
  results: SearchResult[]
  /** Something could not be searched: no row is then no proof that there is none. */
  isPartial: boolean
}

/** Finds by name what the scope holds, of the kinds whose pages can be opened. */
export async function searchEverything(
  text: string,
  scope: PortalScope,
  kinds: readonly ResultKind[],
): Promise<SearchAnswer> {
  const pattern = `%${text}%`
  const answers = await Promise.allSettled(kinds.map((kind) => SEARCHES[kind](pattern, scope)))
  for (const answer of answers)
    if (answer.status === 'rejected') console.error('Search error:', answer.reason)
  return {
    results: answers.flatMap((answer) => (answer.status === 'fulfilled' ? answer.value : [])),
    isPartial: answers.some(({ status }) => status === 'rejected'),
  }
}

const SEARCHES: Record<ResultKind, (pattern: string, scope: PortalScope) => Promise<SearchResult[]>> = {
  customer: searchCustomers,
  branch: searchBranches,
  product: searchProducts,
  user: searchUsers,
}

async function searchCustomers(pattern: string, scope: PortalScope): Promise<SearchResult[]> {
  if (scope.type !== 'global') return []
  const { data } = await backendClient
    .from('customers')
    .select('id, name, contact_email')
    .eq('is_demo', false)
    .ilike('name', pattern)
    .limit(ROWS_A_KIND)
    .throwOnError()
  return data.map(({ id, name, contact_email }) => ({
    id,
    type: 'customer',
    title: name,
    subtitle: contact_email ?? '',
  }))
}

async function searchBranches(pattern: string, { branchId, tenantId }: PortalScope): Promise<SearchResult[]> {
  let query = backendClient
    .from('branches')
    .select('id, name, code, customer_id, customers(name)')
    .ilike('name', pattern)
  if (branchId) query = query.eq('id', branchId)
  else if (tenantId) query = query.eq('customer_id', tenantId)
  else query = query.eq('is_demo', false)
  const { data } = await query.limit(ROWS_A_KIND).throwOnError()
  return data.map(({ id, name, code, customer_id, customers }) => ({
    id,
    type: 'branch',
    title: name,
    subtitle: `${code} • ${customers?.name ?? ''}`,
    tenantId: customer_id,
    tenantName: customers?.name,
  }))
}

async function searchProducts(pattern: string, { tenantId }: PortalScope): Promise<SearchResult[]> {
  let query = backendClient.from('products').select('id, name, sku').ilike('name', pattern)
  if (tenantId) query = query.eq('customer_id', tenantId)
  const { data } = await query.limit(ROWS_A_KIND).throwOnError()
  return data.map(({ id, name, sku }) => ({ id, type: 'product', title: name, subtitle: sku ?? '' }))
}

async function searchUsers(pattern: string, { branchId, tenantId }: PortalScope): Promise<SearchResult[]> {
  const people = backendClient.from('profiles')
  const everybody = people.select('id, full_name, email')
  // Only who works there, however many they are.
  const staff = people.select('id, full_name, email, user_assignments!inner(user_id)')
  const query = branchId
    ? staff.eq('user_assignments.branch_id', branchId)
    : tenantId
      ? staff.eq('user_assignments.customer_id', tenantId)
      : everybody
  const { data } = await query.ilike('full_name', pattern).limit(ROWS_A_KIND).throwOnError()
  return data.map(({ id, full_name, email }) => ({
    id: id!,
    type: 'user',
    title: full_name ?? '',
    subtitle: email ?? '',
  }))
}
