import { useQuery } from '@tanstack/react-query'
import { backendClient } from '@/core/backendClient'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { readAllPages } from '@/core/readPages'

const WARN_DAYS = 90
const FRESH_MS = 5 * 60_000

const utcDate = (date: Date): string => date.toISOString().slice(0, 10)

/** Identity papers and licences of a company's clients that have run out, or will within three months. */
async function readExpiringIdentifiers(tenantId: string) {
  const now = new Date()
  const today = utcDate(now)
  const last = new Date(now)
  last.setDate(last.getDate() + WARN_DAYS)
  const rows = await readAllPages((from, to) =>
    backendClient
      .from('party_identifiers')
      .select('id, party_type, party_id, identifier_type, identifier_value, expires_at')
      .eq('tenant_id', tenantId)
      .not('expires_at', 'is', null)
      .lte('expires_at', utcDate(last))
      .order('id')
      .range(from, to),
  )
  return rows.map((row) => ({
    ...row,
    status: row.expires_at! < today ? ('expired' as const) : ('expiring_soon' as const),
  }))
}

export function useExpiringIdentifiers() {
  const { tenantId } = usePortalContext().context
  const { data: identifiers = [], isLoading } = useQuery({
    queryKey: ['expiring-identifiers', tenantId],
    queryFn: () => readExpiringIdentifiers(tenantId!),
    enabled: Boolean(tenantId),
    staleTime: FRESH_MS,
  })
  return {
    identifiers,
    count: identifiers.length,
    expiredCount: identifiers.filter(({ status }) => status === 'expired').length,
    isLoading,
  }
}
