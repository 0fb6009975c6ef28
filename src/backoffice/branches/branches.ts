/*
 * Reads, checks and changes branches through the backend. Lists come either complete for one
 * company or as a row source over all companies for the operator. The two form schemas share one
 * set of details, so opening and editing a branch follow the same rules for them. Plain edits are
 * saved as a row, while creating and deleting go through server functions and switching off and on
 * through database functions.
 */
import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { callServerFunction } from '@/core/serverFunctions'
import { saveRow } from '@/core/writes'
import { type Rights, runsCompany } from '@/frame/permissions/rightsWatch'
import { z } from '@/shared/zod'
import type { RowSource } from '@/ui/dataTable/backendRows'
import type { FormValues } from '@/ui/record/formValues'
import type { RecordChange } from '@/ui/record/useRecordForm'
import { sentDetails, vatNumberRule } from '../settings/legalDetails'

/**
 * A row as the lists show it: the contact and the number of terminals are worked out in
 * readBranches, the rest comes as stored.
 */
export interface ListedBranch {
  id: string
  customer_id: string
  name: string
  code: string
  contact: string
  terminal_count: number
  is_active: boolean
  deleting_since: string | null
}

/**
 * Returns active and inactive branches together, newest first, and leaves it to the caller to part
 * them by is_active.
 */
export async function readBranches(tenantId: string, isDemo: boolean): Promise<ListedBranch[]> {
  // Pages are cut by position, so the order must be the same for each request. The id decides
  // between branches with the same created_at; without it one could show up on two pages or on
  // none.
  const branches = await readAllPages((from, to) =>
    backendClient
      .from('branches')
      .select(
        'id, customer_id, name, code, contact_email, contact_phone, address, is_active, deleting_since, terminals(count)',
      )
      .eq('is_demo', isDemo)
      .eq('customer_id', tenantId)
      .order('created_at', { ascending: false })
      .order('id')
      .range(from, to),
  )
  // Empty parts drop out before joining, so an address without an email or phone stands alone with
  // no stray commas: null, '021' and 'Main Rd' become '021, Main Rd'. The embedded count arrives
  // as a list with one entry, and a missing one counts as 0.
  return branches.map(({ contact_email, contact_phone, address, terminals, ...branch }) => ({
    ...branch,
    contact: [contact_email, contact_phone, address].filter(Boolean).join(', '),
    terminal_count: terminals[0]?.count ?? 0,
  }))
}

export interface PlacedBranch extends ListedBranch {
  customer_name: string
}

/** Of all companies, for the platform's operator: thousands. */
export const branchesOfAll = (isDemo: boolean, isActive: boolean) =>
  (() =>
    backendClient
      .from('branch_places')
      .select()
      .eq('is_demo', isDemo)
      .eq('is_active', isActive)) as unknown as RowSource<PlacedBranch>

/**
 * Counts on the server and fetches no rows, as head asks for the count alone. Both numbers are
 * asked for at once, and if either request fails the whole call rejects instead of showing a 0.
 */
export async function countBranchesOfAll(isDemo: boolean) {
  const countOf = async (isActive: boolean) => {
    const { count } = await backendClient
      .from('branch_places')
      .select('id', { count: 'exact', head: true })
      .eq('is_demo', isDemo)
      .eq('is_active', isActive)
      .throwOnError()
    return count ?? 0
  }
  const [active, archived] = await Promise.all([countOf(true), countOf(false)])
  return { active, archived }
}

/** What shows stores or terminals, and is read again when one of them changes. */
export const LISTS_OF_BRANCHES = ['branches', 'branch_places', 'terminals', 'terminal_places']

/**
 * Who may open and delete the company's branches: its administrators, and whoever holds the right for the whole of it.
 * Franchisees keep their own.
 */
export const keepsBranches = (rights: Rights, tenantId: string): boolean =>
  runsCompany(rights, tenantId) ||
  (rights.assignments.some((work) => work.customer_id === tenantId && !work.branch_id) &&
    rights.grants.some(
      ({ permission, customer_id, branch_id }) =>
        permission === 'manage_branches' && !branch_id && (!customer_id || customer_id === tenantId),
    ))

/**
 * Trims before it measures, so spaces at the ends don't use up the length and aren't kept.
 */
const text = (longest: number) => z.string().check(z.trim(), z.maxLength(longest))
/**
 * Either exactly empty or a valid address. Nothing is trimmed here, so a lone space is refused.
 */
const email = z.union([z.literal(''), z.email('Invalid email').check(z.maxLength(255))])

/** What a new branch is asked for too. Empty texts stand for the company's own. */
const details = {
  name: z.string().check(z.trim(), z.minLength(1, 'Branch name is required'), z.maxLength(100)),
  code: z.string().check(z.trim(), z.minLength(1, 'Branch code is required'), z.maxLength(20)),
  contact_email: email,
  contact_phone: text(50),
  address: text(500),
  registered_name: text(200),
  trading_as: text(200),
  registration_number: text(50),
  // A switch could not say "as the company", and a branch that was renamed would lose its VAT.
  is_vat_registered: z.nullable(z.literal([true, false])),
  vat_number: text(20),
  complaint_contact_name: text(100),
  complaint_contact_email: email,
  complaint_contact_phone: text(20),
}

/**
 * Has no VAT rule attached, unlike the two schemas below; in this module it serves to derive
 * BranchDetails.
 */
const detailsSchema = z.object(details)
export type BranchDetails = FormValues<typeof detailsSchema>

/**
 * For opening a branch. The customer must be chosen, while franchisee and region may stay empty.
 * The VAT rule is attached to the whole object, so that it can weigh several fields against each
 * other.
 */
export const newBranchSchema = z
  .object({
    customer_id: z.string().check(z.minLength(1, 'Customer is required')),
    franchisee_id: z.string(),
    region_id: z.string(),
    ...details,
  })
  .check(vatNumberRule)

/**
 * For editing a branch. It leaves out customer, franchisee and region, so this form can't move a
 * branch, and adds settings that opening doesn't ask for. Coordinates may be null, but otherwise
 * must lie within 90 degrees of latitude and 180 of longitude either way.
 */
export const branchSchema = z
  .object({
    ...details,
    latitude: z.nullable(z.number().check(z.gte(-90), z.lte(90))),
    longitude: z.nullable(z.number().check(z.gte(-180), z.lte(180))),
    stock_management_type: z.string(),
    stock_enforcement: z.string(),
    uses_kds: z.nullable(z.literal([true, false])),
    is_active: z.boolean(),
  })
  .check(vatNumberRule)

/**
 * Kept as constants so that each value has its literal type instead of plain string.
 */
export const OWNERSHIP = [
  { value: 'corporate', label: 'Corporate Owned' },
  { value: 'franchise', label: 'Franchise' },
  { value: 'independent', label: 'Independent' },
] as const

/**
 * Has one choice more than a StoreSetup can hold: 'hybrid' can't be given when a store is opened
 * through openStore.
 */
export const STOCK_KEEPERS = [
  { value: 'branch_managed', label: 'Branch Managed – branch controls own stock' },
  { value: 'client_managed', label: 'Client Managed – franchisor/HQ controls stock' },
  { value: 'hybrid', label: 'Hybrid – shared responsibility' },
]

export const WITHOUT_STOCK = [
  { value: 'warn', label: 'Warn but allow sale' },
  { value: 'block', label: 'Block the sale' },
]

/** In the order of nothing, yes and no. */
export const KDS_USE = ['Auto-detect', 'Always on', 'Off — skip all KDS calls'] as const

/** The server gives it all that a first sale needs, so it is no plain row. */
export async function createBranch({ id, values }: RecordChange<z.output<typeof newBranchSchema>>) {
  // The id comes from the caller and not from the server. A failure rejects, with the fallback
  // text at hand for when there is nothing better to show.
  await callServerFunction(
    'create-branch',
    {
      id,
      customerId: values.customer_id,
      franchiseeId: values.franchisee_id,
      regionId: values.region_id,
      name: values.name,
      code: values.code,
      ...sentDetails(values),
    },
    { fallback: 'Failed to create branch' },
  )
}

export const saveBranch = saveRow('branches')

/**
 * Offers only active entries of the company. The id after the name keeps the order fixed between
 * pages when two share a name.
 */
const named = (table: 'franchisees' | 'regions', tenantId: string) =>
  readAllPages((from, to) =>
    backendClient
      .from(table)
      .select('id, name')
      .eq('customer_id', tenantId)
      .eq('is_active', true)
      .order('name')
      .order('id')
      .range(from, to),
  )

/** Where a new branch may belong within its company. */
export async function readBranchGroups(tenantId: string) {
  // Neither list depends on the other, so they are read at the same time; if one fails, both are
  // lost.
  const [franchisees, regions] = await Promise.all([
    named('franchisees', tenantId),
    named('regions', tenantId),
  ])
  return { franchisees, regions }
}

/**
 * One database call switches off the branch and what belongs to it, and answers with how many
 * terminals and products that took in. A refusal rejects; the shape of the answer is only
 * asserted, not checked.
 */
export async function deactivateBranch(id: string) {
  const { data } = await backendClient.rpc('deactivate_branch', { p_branch_id: id }).throwOnError()
  return data as { branch_name: string; terminals_deactivated: number; products_hidden: number }
}

/**
 * The counterpart of deactivateBranch, called and answered in the same way, with counts of what
 * came back.
 */
export async function reactivateBranch(id: string) {
  const { data } = await backendClient.rpc('reactivate_branch', { p_branch_id: id }).throwOnError()
  return data as { branch_name: string; terminals_reactivated: number; products_restored: number }
}

/** Goes on until nothing is left: the server deletes for a moment only, so that tills are served in between. */
export async function deleteBranch(id: string, onProgress: (salesLeft: number) => void): Promise<void> {
  // Each round waits for the server's answer before the next begins. If it answers 500 left, then
  // 200 left, then done, onProgress gets 500 and 200 and the promise resolves without a last call
  // for 0. An error leaves the loop at once and reaches the caller, with the earlier rounds
  // already carried out.
  for (;;) {
    const { done, salesLeft } = await callServerFunction(
      'delete-branch',
      { branch_id: id },
      { fallback: 'Failed to delete branch', mustConfirm: true },
    )
    if (done) return
    onProgress(salesLeft)
  }
}
