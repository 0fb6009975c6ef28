import type { Row } from '@/core/writes'

export type ReceiptTemplate = Row<'receipt_templates'>
type Branch = Partial<Pick<Row<'branches'>, 'address' | 'contact_phone'>>

/** What a receipt of this branch looks like; null for a company that has no template yet. */
export function chooseReceiptTemplate(
  templates: readonly ReceiptTemplate[],
  branchId: string | null | undefined,
): ReceiptTemplate | null {
  const newestFirst = templates.toSorted((one, other) => other.created_at.localeCompare(one.created_at))
  const ofBranch = newestFirst.filter(({ branch_id }) => branchId && branch_id === branchId)
  const marked = ofBranch.filter(({ is_default }) => is_default)
  const forAll = newestFirst.filter(({ branch_id }) => branch_id === null)
  // An unmarked one of the company is nearer than what another branch prints.
  const ofCompany = forAll.find(({ is_default }) => is_default) ?? forAll[0]
  // Two marked ones contradict each other: then the newest word counts, marked or not.
  return (marked.length === 1 ? marked[0] : ofBranch[0]) ?? ofCompany ?? newestFirst[0] ?? null
}

/**
 * Where the goods were sold. A template for all branches may leave it empty, and one that was made for another branch
 * names that one's: then it is the branch's own.
 */
export function addressOnReceipt(
  template: ReceiptTemplate | null,
  branch: Branch | null,
  branchId: string | null | undefined,
) {
  const named = template?.branch_id && template.branch_id !== branchId ? null : template
  return {
    businessAddress: named?.business_address || branch?.address || undefined,
    businessPhone: named?.business_phone || branch?.contact_phone || undefined,
  }
}
