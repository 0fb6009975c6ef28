import { managerLevel } from '@/device/staff/managerRights'
import { type Rights, worksAt } from '@/frame/permissions/rightsWatch'

/** Whose design it is. Without a branch it is the company's, which all branches without one of their own print. */
export interface DesignOwner {
  tenantId: string
  branchId: string | null
}

/** Says what the row rules will say. */
export const mayDesign = (rights: Rights | null, { tenantId, branchId }: DesignOwner): boolean =>
  rights !== null &&
  managerLevel({ roles: [rights.role ?? ''], manager_permissions: [] }) !== null &&
  worksAt(rights, { type: branchId ? 'branch' : 'customer', tenantId, branchId: branchId ?? undefined })
