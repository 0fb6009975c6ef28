/*
 * Reads and writes what the governance lists show: policies, substitutions and the newest recipe
 * versions. The query builders pair a key with a fetch for one tenant, and the row types of the
 * first two are derived from what those fetches return. The schemas check a form before its save
 * function runs. Lists refresh by the first part of the query key, so changing a key here means
 * changing it in the list too.
 */
import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { deleteRow, saveRow, updateExpected } from '@/core/writes'
import { day } from '@/shared/officeText'
import { z } from '@/shared/zod'
import type { RecordChange } from '@/ui/record/useRecordForm'
import type { RecipeVersion } from '../recipeVersions'

/**
 * Serves as the options of the form and as the labels of the table. The schema takes any string,
 * so the select is what keeps to these values.
 */
export const POLICY_TYPES = [
  { value: 'locked', label: 'Fully Locked' },
  { value: 'substitution_with_approval', label: 'Substitution (Approval)' },
  { value: 'flexible', label: 'Flexible' },
]

export const policiesQuery = (tenantId: string) => ({
  queryKey: ['recipe_policies', tenantId],
  // Sorting by id as well settles the order of rows created at the same moment. Without it such
  // rows could change places between two page requests, and one might come twice and another not
  // at all.
  queryFn: () =>
    readAllPages((from, to) =>
      backendClient
        .from('recipe_policies')
        .select('*, product:products(name, sku)')
        .eq('tenant_id', tenantId)
        .order('created_at', { ascending: false })
        .order('id')
        .range(from, to),
    ),
})

/**
 * Follows the select above: a column or join added there appears in this type by itself.
 */
export type RecipePolicy = Awaited<ReturnType<ReturnType<typeof policiesQuery>['queryFn']>>[number]

export const substitutionsQuery = (tenantId: string) => ({
  queryKey: ['approved_substitutions', tenantId],
  // Two columns point to products, so each join names the one it follows. Without that hint the
  // backend couldn't tell which relation is meant.
  queryFn: () =>
    readAllPages((from, to) =>
      backendClient
        .from('approved_substitutions')
        .select(
          '*, original:products!original_product_id(name, sku), substitute:products!substitute_product_id(name, sku)',
        )
        .eq('tenant_id', tenantId)
        .order('created_at', { ascending: false })
        .order('id')
        .range(from, to),
    ),
})

export type Substitution = Awaited<ReturnType<ReturnType<typeof substitutionsQuery>['queryFn']>>[number]

/** Who looks for older ones finds them with the recipe itself. */
const NEWEST_VERSIONS = 100

export interface ListedVersion extends RecipeVersion {
  product: { name: string } | null
}

export const newestVersionsQuery = (tenantId: string) => ({
  queryKey: ['recipe_versions', tenantId, 'newest'],
  // One request with a fixed limit, not page by page like the two lists above. throwOnError turns
  // a failed answer into a rejection, which is how useQuery comes to report an error.
  async queryFn() {
    const { data } = await backendClient
      .from('recipe_versions')
      .select('*, product:products(name)')
      .eq('tenant_id', tenantId)
      .order('created_at', { ascending: false })
      .order('id')
      .limit(NEWEST_VERSIONS)
      .throwOnError()
    // The cast is a promise to the compiler and checks nothing at runtime. The select and
    // ListedVersion must be changed together.
    return data as unknown as ListedVersion[]
  },
})

/** "2 Jan 2027 → ∞" */
export const periodText = (from: string | null, until: string | null) =>
  `${day(from)} → ${until ? day(until) : '∞'}`

/**
 * The days are compared as text, which matches their order when the year comes first: "2027-01-02"
 * is before "2027-01-10". The same day twice is accepted, and an empty first or last day skips the
 * comparison.
 */
export const policySchema = z
  .object({
    product_id: z.string().check(z.minLength(1, 'Please select a product')),
    policy_type: z.string(),
    effective_from: z.string(),
    effective_until: z.string(),
    is_locked: z.boolean(),
    allow_substitutions: z.boolean(),
    requires_approval: z.boolean(),
  })
  .check(
    z.refine(({ effective_from: from, effective_until: until }) => !from || !until || from <= until, {
      path: ['effective_until'],
      message: 'Choose a day after the first',
    }),
  )

/**
 * Binds table and tenant first and leaves the function that the form calls with its change.
 */
export const savePolicy = (tenantId: string) => saveRow('recipe_policies', { tenant_id: tenantId })

/**
 * Writes the opposite of the `is_active` it is given, so the caller has to pass the row as it is
 * now, not the state it wants.
 */
export const switchPolicy = ({ id, is_active }: Pick<RecipePolicy, 'id' | 'is_active'>) =>
  updateExpected('recipe_policies', id, {}, { is_active: !is_active })

export const deletePolicy = (id: string) => deleteRow('recipe_policies', id)

/**
 * The rule that both products differ is reported at the substitute, the second of the two fields.
 * The ratio may be null here and is filled in on saving.
 */
export const substitutionSchema = z
  .object({
    original_product_id: z.string().check(z.minLength(1, 'Please select both products')),
    substitute_product_id: z.string().check(z.minLength(1, 'Please select both products')),
    max_substitution_ratio: z.nullable(z.number()),
    notes: z.string().check(z.trim()),
  })
  .check(
    z.refine((rule) => rule.original_product_id !== rule.substitute_product_id, {
      path: ['substitute_product_id'],
      message: 'Original and substitute must be different',
    }),
  )

/** An empty ratio means one for one. */
export const requestSubstitution =
  (tenantId: string) => (change: RecordChange<z.output<typeof substitutionSchema>>) =>
    saveRow('approved_substitutions', { tenant_id: tenantId, status: 'pending' })({
      ...change,
      changes: { ...change.changes, max_substitution_ratio: change.values.max_substitution_ratio || 1 },
    })

/**
 * A decision has two outcomes. Pending is left out, so a rule can't be sent back to waiting this
 * way.
 */
export interface Decision {
  id: string
  status: 'approved' | 'rejected'
}

/** Two may decide at once: the first one counts. */
export const decideSubstitution = ({ id, status }: Decision) =>
  updateExpected(
    'approved_substitutions',
    id,
    { status: 'pending' },
    { status, approved_at: status === 'approved' ? new Date().toISOString() : null },
  )

export const deleteSubstitution = (id: string) => deleteRow('approved_substitutions', id)
