import type { Row } from '@/core/writes'

export type ReceiptTemplate = Row<'receipt_templates'>

/** What a receipt of this branch looks like; null for a company that has no template yet. */
export function chooseReceiptTemplate(
  templates: readonly ReceiptTemplate[],
  branchId: string | null | undefined,
): ReceiptTemplate | null {
  const newestFirst = templates.toSorted((one, other) => other.created_at.localeCompare(one.created_at))
  const ofBranch = newestFirst.filter(({ branch_id }) => branchId && branch_id === branchId)
  const marked = ofBranch.filter(({ is_default }) => is_default)
  const ofCompany = newestFirst.find(({ branch_id, is_default }) => branch_id === null && is_default)
  // Two marked ones contradict each other: then the newest word counts, marked or not.
  return (marked.length === 1 ? marked[0] : ofBranch[0]) ?? ofCompany ?? newestFirst[0] ?? null
}
