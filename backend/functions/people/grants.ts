import type { Grant } from './reach'

export interface GrantChange {
  added: Grant[]
  removed: Grant[]
}

const nameOf = ({ permission, branchId }: Grant) => `${permission} ${branchId}`

/**
 * What has to be written so that somebody holds these permissions, and no others, at the branch or, without one, at all
 * active branches. `held` are his grants in the company; one without a branch holds at each.
 */
export function changeOfGrants(
  held: Grant[],
  permissions: string[],
  branches: { id: string; isActive: boolean }[],
  branchId: string | null,
): GrantChange {
  const wanted = new Set(permissions)
  const known = new Set(held.map(nameOf))
  const places = branchId ? [branchId] : branches.filter(({ isActive }) => isActive).map(({ id }) => id)
  const lacks = (permission: string) => (id: string) =>
    !known.has(nameOf({ permission, branchId: null })) && !known.has(nameOf({ permission, branchId: id }))
  const added = [...wanted].flatMap((permission) =>
    places.filter(lacks(permission)).map((id): Grant => ({ permission, branchId: id })),
  )
  const removed = held.filter(
    (grant) => !wanted.has(grant.permission) && (!branchId || (grant.branchId ?? branchId) === branchId),
  )
  // One that holds everywhere would go on holding here: it stays at the other branches alone.
  const elsewhere = removed
    .filter((grant) => branchId && !grant.branchId)
    .flatMap(({ permission }) =>
      branches
        .filter(({ id }) => id !== branchId && !known.has(nameOf({ permission, branchId: id })))
        .map(({ id }): Grant => ({ permission, branchId: id })),
    )
  return { added: [...added, ...elsewhere], removed }
}
