import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { updateExpected } from '@/core/writes'

export type TrustedDevice = Awaited<ReturnType<typeof readTrustedDevices>>[number]

/** The tills of a company that were let in on a device, lately seen ones first. */
export const readTrustedDevices = (tenantId: string) =>
  readAllPages((from, to) =>
    backendClient
      .from('terminal_trusted_devices')
      .select(
        'id, terminal_id, device_id, label, ip_last, last_seen_at, revoked_at, terminals(terminal_code), branches!inner(name)',
      )
      .eq('branches.customer_id', tenantId)
      .order('last_seen_at', { ascending: false })
      .order('id')
      .range(from, to),
  )

/** The device needs a manager again, also after its storage was emptied. */
export const revokeTrustedDevice = (id: string, userId: string) =>
  updateExpected(
    'terminal_trusted_devices',
    id,
    {},
    {
      revoked_at: new Date().toISOString(),
      revoked_by: userId,
      revoked_reason: 'Manual revocation from dashboard',
    },
  )
