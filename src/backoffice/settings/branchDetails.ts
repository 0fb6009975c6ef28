import { readRow } from '@/core/writes'

/** A branch takes from its company whatever it leaves open. */
export async function readBranchWithCompany(id: string) {
  const branch = await readRow('branches', id)
  if (!branch) return null
  return { branch, company: await readRow('customers', branch.customer_id) }
}
export type BranchWithCompany = NonNullable<Awaited<ReturnType<typeof readBranchWithCompany>>>
