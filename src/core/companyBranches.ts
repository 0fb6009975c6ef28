import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'

const readBranches = (tenantId: string) =>
  readAllPages((from, to) =>
    backendClient
      .from('branches')
      .select('id, name, code, is_active, is_demo, uses_kds')
      .eq('customer_id', tenantId)
      .order('name')
      .order('id')
      .range(from, to),
  )
type Branch = Awaited<ReturnType<typeof readBranches>>[number]

/** As a document chooses one. */
export type BranchChoice = Pick<Branch, 'id' | 'name' | 'code'>

export const branchOptions = (branches: readonly BranchChoice[] = []) =>
  branches.map(({ id, name, code }) => ({ value: id, label: code ? `${name} (${code})` : name }))

/** A company's branches by name, with those that are switched off. Lists of some of them narrow this one by `select`. */
export const branchesOf = (tenantId: string) => ({
  queryKey: ['branches', 'by-name', tenantId],
  queryFn: () => readBranches(tenantId),
  enabled: tenantId !== '',
})

const active = (branches: Branch[]) => branches.filter(({ is_active }) => is_active)

export const activeBranchesOf = (tenantId: string) => ({ ...branchesOf(tenantId), select: active })

/** Where real goods and sales are, or in the demo mode those for practice. */
export const workingBranchesOf = (tenantId: string, isDemoMode: boolean) => ({
  ...branchesOf(tenantId),
  select: (branches: Branch[]) => active(branches).filter(({ is_demo }) => is_demo === isDemoMode),
})
