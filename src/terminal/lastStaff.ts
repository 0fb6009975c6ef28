/**
 * Who signed in last at the till of a branch: what a till does between two sign-ins is his. Nobody when the note is
 * missing or damaged.
 */
export function lastStaffId(branchId: string | null | undefined): string | null {
  if (!branchId) return null
  try {
    const { id } = JSON.parse(localStorage.getItem(`tillora.lastStaff.${branchId}`) ?? 'null') ?? {}
    return typeof id === 'string' && id ? id : null
  } catch {
    return null
  }
}
