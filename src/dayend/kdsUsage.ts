const usage = new Map<string, boolean>()

export function setBranchUsesKds(branchId: string | null | undefined, uses: boolean): void {
  if (branchId) usage.set(branchId, uses)
}

/** A branch that this page knows nothing about counts as using one: a ticket too many disturbs nobody. */
export function branchUsesKds(branchId: string | null | undefined): boolean {
  return usage.get(branchId ?? '') ?? true
}
