import { readRow } from '@/core/writes'
import { readRights, runsCompany } from '@/frame/permissions/rightsWatch'

/** The company, and whether the user may change what holds for all of it: franchisees only see it. */
export async function readOwnCompany(tenantId: string, userId: string) {
  const [company, rights] = await Promise.all([readRow('customers', tenantId), readRights(userId)])
  return company && { company, mayChange: rights !== null && runsCompany(rights, tenantId) }
}
