/*
 * Puts the backend calls of the guest pages into typed functions. Apart from the store list they
 * go through `customerAppApiRequest`, which adds the headers, reads the JSON and turns an error
 * status into a `CustomerAppApiError`. Joining needs them in order: the registration gives the
 * tenant slug, requesting a code gives a challenge id, and verifying it gives the token that
 * `updateMemberProfile` needs. `isRefused` and `guestText` let the pages tell such errors from
 * failures of the line.
 */
import { BACKEND_ANON_KEY, BACKEND_URL } from '@/core/backendAddress'

/** What guests ask from their own phones. They have no account here: each call says by itself who asks. */
const API_URL = `${BACKEND_URL}/functions/v1/customer-app-api/customer/v1`

const UNEXPECTED = 'Something went wrong. Please try again.'

/**
 * Thrown only when the server has answered with an error status. A failed `fetch` or an unreadable
 * reply stays an ordinary error, and that difference is what the two helpers below rely on.
 */
class CustomerAppApiError extends Error {
  override readonly name = 'CustomerAppApiError'

  constructor(
    message: string,
    readonly code: string,
    readonly status: number,
  ) {
    super(message)
  }
}

/** The server has looked and says no; anything else may go away by itself. */
export const isRefused = (error: unknown): error is CustomerAppApiError =>
  error instanceof CustomerAppApiError && error.status < 500

/** What to tell the guest: the server's own words, and none of the browser's. */
export const guestText = (error: unknown) =>
  error instanceof CustomerAppApiError ? error.message : UNEXPECTED

/**
 * Returns the parsed body as `Reply` without checking its shape. Without an access token the
 * anonymous key also serves as the bearer.
 */
async function customerAppApiRequest<Reply>(
  path: string,
  { headers, ...options }: Omit<RequestInit, 'headers'> & { headers?: Record<string, string> } = {},
  accessToken = BACKEND_ANON_KEY,
): Promise<Reply> {
  // The caller's headers are spread last and win over the ones set here. They are taken out of
  // `options` beforehand, so that spreading `options` can't replace the whole set.
  const response = await fetch(API_URL + path, {
    ...options,
    headers: {
      'Content-Type': 'application/json',
      apikey: BACKEND_ANON_KEY,
      Authorization: `Bearer ${accessToken}`,
      ...headers,
    },
  })
  // A body that isn't JSON becomes null instead of throwing, so that a gateway's HTML page with
  // status 502 still ends as an error with its status and the general text.
  const reply = await response.json().catch(() => null)
  if (!response.ok) {
    // `||` also replaces an empty message, so the guest never faces a blank problem.
    throw new CustomerAppApiError(
      reply?.message || UNEXPECTED,
      reply?.error || 'request_failed',
      response.status,
    )
  }
  // The sign-in page of a guest network answers with status 200 too.
  if (reply === null) throw new Error('The reply could not be read')
  return reply
}

export interface Registration {
  /**
   * May be empty, in which case the join page treats registration as unavailable.
   */
  tenantSlug: string
  registrationEnabled: boolean
  brand: { logoUrl?: string; displayName?: string }
  branch?: Store
  appOpenUrl?: string
  legal?: { termsUrl?: string; privacyUrl?: string }
  supportEmail?: string
}

export interface Store {
  id: string
  name: string
}

export interface MemberProfile {
  displayName: string
  email: string
  preferredStoreId: string
  registrationComplete: boolean
}

const bodyOf = (method: string, body: object) => ({ method, body: JSON.stringify(body) })
/**
 * Slugs can hold characters that mean something in a query: `zoe & co` becomes `zoe%20%26%20co`,
 * where a bare `&` would end the value.
 */
const tenantIn = (slug: string) => `tenant=${encodeURIComponent(slug)}`

export function resolveRegistration(customerId: string, branchId?: string): Promise<Registration> {
  const query = new URLSearchParams({ customerId, ...(branchId && { branchId }) })
  return customerAppApiRequest(`/registration/resolve?${query}`)
}

/** Who joins can do without a store of his choice. */
export async function listRegistrationStores(tenantSlug: string): Promise<Store[]> {
  // Goes round the common helper because an error status should give an empty list and not an
  // exception. A lost connection still rejects.
  const response = await fetch(`${API_URL}/stores?${tenantIn(tenantSlug)}`, {
    headers: { apikey: BACKEND_ANON_KEY },
  })
  return response.ok ? response.json() : []
}

export const requestMemberOtp = (tenantSlug: string, mobileNumber: string) =>
  customerAppApiRequest<{ challengeId: string }>(
    `/auth/otp/request?${tenantIn(tenantSlug)}`,
    bodyOf('POST', { mobileNumber }),
  )

export const verifyMemberOtp = (
  tenantSlug: string,
  body: { challengeId: string; code: string; registrationSource: string; branchId?: string },
) =>
  customerAppApiRequest<{ accessToken: string; profile: MemberProfile }>(
    `/auth/otp/verify?${tenantIn(tenantSlug)}`,
    bodyOf('POST', body),
  )

interface MemberDetails {
  fullName: string
  email?: string
  preferredStoreId: string | null
  branchId: string | null
  termsAccepted: true
  consents: { orderUpdates: boolean; marketing: boolean }
  source: string
  termsVersion: string
  privacyVersion: string
}

/**
 * The member's token takes the place of the anonymous key as bearer, while the `apikey` header
 * stays the same.
 */
export const updateMemberProfile = (tenantSlug: string, accessToken: string, details: MemberDetails) =>
  customerAppApiRequest<MemberProfile>(`/me?${tenantIn(tenantSlug)}`, bodyOf('PATCH', details), accessToken)

export interface LinkedVoucher {
  /**
   * In hundredths of the currency, so 123456 stands for 1234.56.
   */
  amount?: { minor: number; currency: string }
  status: string
  code?: string
  reissueAvailable: boolean
  valueExpiresAt: string | null
  notice?: string
}

export const readLinkedVoucher = (token: string) =>
  customerAppApiRequest<LinkedVoucher>(`/voucher-links?token=${encodeURIComponent(token)}`)

export interface CompanyPolicies {
  company: string
  registration: string | null
  officer: string | null
  officerEmail: string | null
  officerPhone: string | null
  version: string | null
  privacy: string | null
  cookies: string | null
  terms: string | null
}

export const readPolicies = (customerId: string) =>
  customerAppApiRequest<CompanyPolicies>(`/policies?customerId=${encodeURIComponent(customerId)}`)
