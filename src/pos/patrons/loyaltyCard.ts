/*
 * Turns the code from a member's phone into a patron by asking the customer app's endpoint. The
 * company's slug is read first, because the request names the company by it. Refusals are thrown
 * as `LoyaltyCardError` with text for the cashier, while network failures and timeouts of the
 * request pass through as they are.
 */
import { BACKEND_ANON_KEY, BACKEND_URL, backendClient } from '@/core/backendClient'
import type { Place } from '@/core/place'
import { getTerminalAuth } from '@/device/terminalAuth'
import { selectWithProxyFallback } from '@/device/terminalProxy'
import type { SelectedPatron } from '@/sale/saleSnapshot'

/** What the code on a member's phone says. It is good for a moment only. */
export const isLoyaltyCardToken = (text: string) => /^tql_[0-9a-f]{32,}$/.test(text.trim())

const ANSWER_LIMIT_MS = 8000

/** Why a code leads to nobody, as the cashier should read it. */
export class LoyaltyCardError extends Error {
  override readonly name = 'LoyaltyCardError'
}

export async function resolveLoyaltyCard(place: Place, text: string): Promise<SelectedPatron> {
  if (!navigator.onLine) {
    throw new LoyaltyCardError('Loyalty QR codes need an internet connection. Search by phone instead.')
  }
  const slug = await readAppSlug(place)
  if (!slug) throw new LoyaltyCardError('Loyalty app is not set up for this company.')
  // Without terminal credentials `terminalAuth` becomes undefined, and `JSON.stringify` leaves it
  // out of the body.
  const auth = getTerminalAuth({ branchId: place.branchId, evenIfRefused: true })
  const { data } = await backendClient.auth.getSession()
  const response = await fetch(
    `${BACKEND_URL}/functions/v1/customer-app-api/customer/v1/loyalty-card/resolve?tenant=${encodeURIComponent(slug)}`,
    {
      method: 'POST',
      headers: {
        'Content-Type': 'application/json',
        apikey: BACKEND_ANON_KEY,
        ...(data.session && { Authorization: `Bearer ${data.session.access_token}` }),
      },
      body: JSON.stringify({
        token: text.trim(),
        terminalAuth: auth ? { terminalId: auth.terminalId, deviceId: auth.deviceId } : undefined,
      }),
      signal: AbortSignal.timeout(ANSWER_LIMIT_MS),
    },
  )
  // A body that is not JSON, such as a proxy's HTML page, becomes null and ends in the general
  // refusal below.
  const reply: { patron?: SelectedPatron; message?: string } | null = await response.json().catch(() => null)
  if (response.ok && reply?.patron) return reply.patron
  throw new LoyaltyCardError(
    reply?.message || 'That loyalty code is no longer valid — ask the customer to refresh it.',
  )
}

async function readAppSlug({ tenantId, branchId }: Place): Promise<string | null> {
  const rows = await selectWithProxyFallback('customer_app_settings', branchId, () =>
    backendClient.from('customer_app_settings').select('*').eq('customer_id', tenantId).limit(1),
  )
  // The rows are matched against the company once more, so a row of another company cannot supply
  // the slug.
  return rows.find((row) => row.customer_id === tenantId)?.tenant_slug ?? null
}
