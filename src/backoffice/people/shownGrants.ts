interface Grant {
  permission: string
  branch_id: string | null
}

export interface ShownGrants {
  /** Whether the editor begins with one list for all branches. */
  forAll: boolean
  permissions: string[]
}

/**
 * Which rights are not yet as `wanted` at these branches, or everywhere. Only these are changed: the others stay as somebody else
 * may have set them since they were read.
 */
export function changedRights(
  grants: Grant[],
  { branches, forAll }: { branches: string[]; forAll: boolean },
  wanted: readonly string[],
): string[] {
  const known = new Set([...wanted, ...grants.map(({ permission }) => permission)])
  return [...known].filter((permission) => {
    const own = grants.filter((grant) => grant.permission === permission)
    const isHeldAt = (branch: string) => own.some(({ branch_id }) => (branch_id ?? branch) === branch)
    if (wanted.includes(permission)) return !branches.every(isHeldAt)
    // Also at a branch that is switched off.
    return forAll || branches.some(isHeldAt)
  })
}

/**
 * What an editor of somebody's rights begins with. One list for all branches would make the manager of one who sells at
 * another the manager of both, so it stands only where they agree; else it is the chosen branch's. Without one it is what
 * he may do everywhere, and a branch has to be chosen first.
 *
 * `grants` are his in the company, `branches` the ids of its active ones. A grant without a branch holds at each.
 */
export function shownGrants(grants: Grant[], branches: string[], branchId: string | null): ShownGrants {
  const heldAt = (id: string) =>
    new Set(
      grants
        .filter(({ branch_id }) => branch_id === null || branch_id === id)
        .map((grant) => grant.permission),
    )
  const lists = branches.map(heldAt)
  const anywhere = new Set(lists.flatMap((list) => [...list]))
  const everywhere = [...anywhere].filter((permission) => lists.every((list) => list.has(permission)))
  const forAll = everywhere.length === anywhere.size
  return { forAll, permissions: forAll || !branchId ? everywhere : [...heldAt(branchId)] }
}
