/*
 * Reads a tenant's identifiers that expire by the last day to warn, and counts them in the form
 * the sidebar's badge takes.
 */
import { useQuery } from '@tanstack/react-query'
import { backendClient } from '@/core/backendClient'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { readAllPages } from '@/core/readPages'
import { expiryOf, lastDayToWarn } from '@/shared/expiry'

const FRESH_MS = 5 * 60_000

/** Papers of a company, its stores and its clients that have run out, or will within three months. */
async function readExpiringIdentifiers(tenantId: string) {
  // Ordering by `id` keeps the pages stable; without it a row could be skipped or read twice
  // between ranges.
  const rows = await readAllPages((from, to) =>
    backendClient
      .from('party_identifiers')
      .select('id, party_type, party_id, identifier_type, identifier_value, expires_at')
      .eq('tenant_id', tenantId)
      .not('expires_at', 'is', null)
      .lte('expires_at', lastDayToWarn())
      .order('id')
      .range(from, to),
  )
  return rows.map((row) => ({
    ...row,
    status: expiryOf(row.expires_at!),
  }))
}

export function useExpiringIdentifiers() {
  const { tenantId } = usePortalContext().context
  // While loading or without a tenant the list is empty, so both counts are 0.
  const { data: identifiers = [], isLoading } = useQuery({
    queryKey: ['party_identifiers', 'expiring', tenantId],
    // The assertion holds because the query is disabled without a tenant.
    queryFn: () => readExpiringIdentifiers(tenantId!),
    enabled: Boolean(tenantId),
    staleTime: FRESH_MS,
  })
  // `count` includes the expired ones.
  return {
    identifiers,
    count: identifiers.length,
    expiredCount: identifiers.filter(({ status }) => status === 'expired').length,
    isLoading,
  }
}
