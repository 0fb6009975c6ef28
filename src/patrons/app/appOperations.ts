import { callServerFunction } from '@/core/serverFunctions'
import type { z } from '@/shared/zod'
import type { ServedRows, WantedPage } from '@/ui/dataTable/servedRows'
import type * as Actions from '../../../backend/functions/app-operations/actions.list'

export type CentreActionName = keyof typeof Actions

/** What an action of the members' app takes and answers, as its own file says it. */
export type CentreFields<Name extends CentreActionName> = z.input<(typeof Actions)[Name]['fields']>
export type CentreReply<Name extends CentreActionName> = Awaited<ReturnType<(typeof Actions)[Name]['run']>>

/** Throws what the server says no with. */
export async function invokeAppOperations<Name extends CentreActionName>(
  action: Name,
  customerId: string,
  fields: CentreFields<Name>,
): Promise<CentreReply<Name>> {
  const body = { ...fields, action, customerId }
  const reply = await callServerFunction('app-operations', body, {
    fallback: 'App operations request failed',
  })
  return reply as unknown as CentreReply<Name>
}

/** Every list of the centre is read under this, its action and the company, so that a change refreshes what shows it. */
export const centreKey = (action: CentreActionName, customerId: string, ...more: unknown[]) => [
  'app-operations',
  action,
  customerId,
  ...more,
]

type ListName = {
  [Name in CentreActionName]: CentreFields<Name> extends Partial<WantedPage>
    ? CentreReply<Name> extends { total: number }
      ? Name
      : never
    : never
}[CentreActionName]

/** A list of the centre, for a `DataTable`. */
export const centreList = <Name extends ListName, Row>(
  action: Name,
  customerId: string,
  rowsOf: (reply: CentreReply<Name>) => readonly Row[],
  /** What the action takes besides: whose rows, or of when. */
  more: Partial<CentreFields<Name>> = {},
): ServedRows<Row> => ({
  queryKey: centreKey(action, customerId, more),
  async read(wanted) {
    const fields = { ...more, ...wanted } as unknown as CentreFields<Name>
    const reply = await invokeAppOperations(action, customerId, fields)
    return { rows: rowsOf(reply), total: (reply as { total: number }).total }
  },
})
