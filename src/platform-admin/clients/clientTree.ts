/*
 * Builds the tree of companies, franchisees and stores from three flat lists. Each list is read in
 * full, page by page, and then joined in memory by id.
 */
import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { groupBy } from '@/shared/groupBy'

/**
 * The id settles the order of equal names. Without it, rows with the same name could change places
 * between two pages and be read twice or missed.
 */
const readTenants = () =>
  readAllPages((from, to) =>
    backendClient
      .from('customers')
      .select('id, name, is_active')
      .eq('is_demo', false)
      .order('name')
      .order('id')
      .range(from, to),
  )

const readStores = () =>
  readAllPages((from, to) =>
    backendClient
      .from('branches')
      .select('id, name, code, is_active, customer_id, franchisee_id')
      .order('name')
      .order('id')
      .range(from, to),
  )

const readFranchisees = () =>
  readAllPages((from, to) =>
    backendClient
      .from('franchisees')
      .select('id, name, is_active, customer_id')
      .order('name')
      .order('id')
      .range(from, to),
  )

export type Store = Awaited<ReturnType<typeof readStores>>[number]

/** Every company with the stores that it runs itself, and with its franchisees and theirs. */
export async function readClientTree() {
  // The three reads don't depend on each other, so they run side by side. If one fails, the whole
  // tree fails.
  const [tenants, stores, franchisees] = await Promise.all([readTenants(), readStores(), readFranchisees()])
  const storesOf = groupBy(stores, ({ customer_id }) => customer_id)
  const franchiseesOf = groupBy(franchisees, ({ customer_id }) => customer_id)
  return tenants.map((tenant) => {
    // Stores without a franchisee fall under the key null and are the company's own. A store whose
    // company is not among the tenants, such as a demo one, appears nowhere.
    const byOwner = groupBy(storesOf.get(tenant.id) ?? [], ({ franchisee_id }) => franchisee_id)
    return {
      ...tenant,
      ownStores: byOwner.get(null) ?? [],
      franchisees: (franchiseesOf.get(tenant.id) ?? []).map((franchisee) => ({
        ...franchisee,
        stores: byOwner.get(franchisee.id) ?? [],
      })),
    }
  })
}

export type ClientNode = Awaited<ReturnType<typeof readClientTree>>[number]

/**
 * Starts from the company's own stores: 2 of its own and franchisees with 3 and 1 make 6.
 */
export const storeCount = ({
  ownStores,
  franchisees,
}: Pick<ClientNode, 'ownStores' | 'franchisees'>): number =>
  franchisees.reduce((sum, { stores }) => sum + stores.length, ownStores.length)
