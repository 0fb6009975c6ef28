import { z } from 'zod'
import { Refusal } from '../runtime/define'
import type { Scope } from './action'

const moment = z.iso.datetime({ offset: true, message: 'Choose the days from which and up to which' })

/** Whose money is looked at, and of when. */
export const periodFields = z.object({
  from: moment,
  /** Its last second. */
  to: moment,
  branchId: z.uuid().nullish(),
})

export interface Settled {
  customerId: string
  branchIds: string[] | null
  from: string
  /** The first moment after it: what is paid in the last second belongs to it as well. */
  before: string
}

export function settledPeriod(
  { customerId, branchIds }: Scope,
  { from, to, branchId }: z.output<typeof periodFields>,
): Settled {
  if (branchId && branchIds && !branchIds.includes(branchId)) {
    throw new Refusal('Forbidden: this store is not yours.', { code: 'FORBIDDEN' })
  }
  const before = new Date(Math.floor(Date.parse(to) / 1000) * 1000 + 1000).toISOString()
  return { customerId, branchIds: branchId ? [branchId] : branchIds, from, before }
}
