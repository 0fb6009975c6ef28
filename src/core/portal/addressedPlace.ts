const COMPANY = 'company'
const BRANCH = 'branch'

/** A place as the address names it: by id, for names change. Head office has no branch. */
export interface AddressedPlace {
  tenantId: string
  branchId?: string
}

export function placeIn(search: string): AddressedPlace | null {
  const params = new URLSearchParams(search)
  const tenantId = params.get(COMPANY)
  return tenantId ? { tenantId, branchId: params.get(BRANCH) ?? undefined } : null
}

/** A page's path with the place where it is to open. */
export function pathAt(path: string, { tenantId, branchId }: Partial<AddressedPlace>): string {
  const [pathname, query] = path.split('?')
  const params = new URLSearchParams(query)
  for (const [name, id] of [
    [COMPANY, tenantId],
    [BRANCH, branchId],
  ] as const) {
    if (id) params.set(name, id)
    else params.delete(name)
  }
  return params.size > 0 ? `${pathname}?${params}` : pathname!
}

export const isSamePlace = (
  one: Partial<AddressedPlace> | null,
  other: Partial<AddressedPlace> | null,
): boolean => one?.tenantId === other?.tenantId && one?.branchId === other?.branchId
