/**
 * Who signed in last at the till of a branch: what a till does between two sign-ins is his. Nobody when the note is
 * missing or damaged.
 */
export function lastStaff(
  branchId: string | null | undefined,
): { id: string; fullName: string | null } | null {
  if (!branchId) return null
  try {
    const { id, fullName } = JSON.parse(localStorage.getItem(`tillora.lastStaff.${branchId}`) ?? 'null') ?? {}
    return typeof id === 'string' && id ? { id, fullName: fullName ?? null } : null
  } catch {
    return null
  }
}

export const lastStaffId = (branchId: string | null | undefined): string | null =>
  lastStaff(branchId)?.id ?? null
