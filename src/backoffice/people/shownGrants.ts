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
