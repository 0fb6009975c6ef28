import { backendClient } from '@/core/backendClient'
import { ServerFunctionError } from '@/core/serverFunctions'
import { reachedRow } from '@/core/writes'
import { deleteClient } from '@/platform-admin/clients/deletion'
import type { DemoRequest } from './errorLog'

/**
 * A demo company is deleted like any other, in portions. A client for whom one was made stays, and forgets it. One that may not
 * be deleted holds up none of the others, and is named at the end.
 */
export async function deleteDemoRequests(
  requests: readonly Pick<DemoRequest, 'id' | 'name' | 'is_demo'>[],
  onDone: (requests: number) => void,
): Promise<void> {
  const refused: string[] = []
  for (const [place, { id, name, is_demo }] of requests.entries()) {
    try {
      await (is_demo ? deleteClient(id, () => {}) : forgetDemo(id))
    } catch (error) {
      if (!(error instanceof ServerFunctionError && error.kind === 'refused')) throw error
      refused.push(`${name}: ${error.message}`)
    }
    onDone(place + 1)
  }
  if (refused.length > 0) throw new Error(refused.join(' '))
}

async function forgetDemo(id: string): Promise<void> {
  const { data } = await backendClient
    .from('customers')
    .update({ demo_tenant_id: null })
    .eq('id', id)
    .select('id')
    .throwOnError()
  reachedRow(data)
}
