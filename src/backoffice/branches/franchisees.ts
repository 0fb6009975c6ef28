/*
 * Reads a company's franchisees, the stores they can be given and their administrators, and hands
 * stores over. The reads are query objects with a key and a function. A move is one database call,
 * to which the ids from administratorsQuery can be passed on.
 */
import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import type { Row } from '@/core/writes'
import { z } from '@/shared/zod'

export type Franchisee = Row<'franchisees'> & { stores: number }

export const franchiseesQuery = (tenantId: string) => ({
  queryKey: ['franchisees', tenantId, 'page'],
  async queryFn(): Promise<Franchisee[]> {
    // Counts inactive stores too, while storesQuery lists only active ones, so the two can differ.
    const franchisees = await readAllPages((from, to) =>
      backendClient
        .from('franchisees')
        .select('*, branches(count)')
        .eq('customer_id', tenantId)
        .order('name')
        .order('id')
        .range(from, to),
    )
    // The count arrives as a list with one entry: [{ count: 3 }] becomes stores: 3, and an empty
    // list becomes 0.
    return franchisees.map(({ branches: [branches], ...franchisee }) => ({
      ...franchisee,
      stores: branches?.count ?? 0,
    }))
  },
})

export const franchiseeSchema = z.object({
  name: z.string().check(z.trim(), z.minLength(1, 'Enter a name')),
  contact_email: z.string(),
  contact_phone: z.string(),
  address: z.string(),
})

/** The stores that may be given to somebody, and his own. */
export const storesQuery = (tenantId: string) => ({
  queryKey: ['branches', tenantId, 'ownership'],
  queryFn: () =>
    readAllPages((from, to) =>
      backendClient
        .from('branches')
        .select('id, name, code, franchisee_id')
        .eq('customer_id', tenantId)
        .eq('is_active', true)
        .order('name')
        .order('id')
        .range(from, to),
    ),
})

export const administratorsQuery = (franchiseeId: string) => ({
  queryKey: ['user_assignments', 'franchisee', franchiseeId],
  // Asks a database function instead of a table; whoever has no say over the franchisee gets an
  // empty list.
  async queryFn() {
    const { data } = await backendClient
      .rpc('franchisee_administrators', { _franchisee_id: franchiseeId })
      .throwOnError()
    return data
  },
})

interface Move {
  storeId: string
  /**
   * Left out when the store is to belong to no franchisee.
   */
  franchiseeId?: string
  /** Who gets the store with it. */
  administrators?: string[]
}

/** The administrators of whoever had it before lose it in the same step. */
export async function moveStore({ storeId, franchiseeId, administrators }: Move): Promise<void> {
  // A refusal such as a missing right rejects, so the caller can't take it for a finished move.
  await backendClient
    .rpc('move_store', {
      _branch_id: storeId,
      _franchisee_id: franchiseeId,
      _administrators: administrators,
    })
    .throwOnError()
}
