/*
 * Finds the member behind a deletion request, texts him links to the vouchers that replace his
 * wallet balance, and lists those vouchers. holdRequest locks the request and then reads it
 * through requestOf, which refuses one that is missing or withdrawn and picks the phone number.
 * The Request that comes back goes into sendLink, which stores a row in internal.voucher_links and
 * sends the text. Those rows tie vouchers to requests: vouchersOf finds its vouchers through them,
 * and requestOf takes the last number used from them.
 */
import { normalizePhoneE164, southAfricanMobile } from '../../../src/shared/phone'
import type { Sql } from '../../db/database'
import { digestOf, newSecret } from '../codes/secrets'
import { Refusal } from '../runtime/define'
import { jsonRows } from '../sync-terminal-data/rows'
import type { CentreCall } from './action'

export interface SettlementVoucher {
  id: string
  /**
   * The first case that fits wins. A redeemed voucher is checked before the expiry date, so it
   * stays "redeemed" after that date, while an active one that was reissued once and has since
   * expired reads "void", not "reissued".
   */
  status: 'issued' | 'reissued' | 'superseded' | 'redeemed' | 'void'
  /**
   * What the voucher was issued for: 150.75 becomes 15075.
   */
  amount_cents: number
  created_at: string
  delivery_status: 'sent' | 'failed'
  reissue_count: number
  /**
   * When the link runs out. The voucher has its own date in value_expires_at, and just that one
   * counts for the status.
   */
  token_expires_at: string
  value_expires_at: string
  redeemed_at: string | null
}

export interface Delivery {
  status: 'sent' | 'failed'
  error?: string
}

/** The newest first. */
export const vouchersOf = (sql: Sql, requestId: string) =>
  jsonRows<SettlementVoucher>(
    sql,
    `select voucher.id, case
         when voucher.status = 'replaced' then 'superseded'
         when voucher.status = 'redeemed' then 'redeemed'
         when voucher.status <> 'active' or voucher.expires_at <= now() then 'void'
         when reissue_count > 0 then 'reissued'
         else 'issued' end as status,
       round(original_amount * 100)::int as amount_cents, voucher.created_at, delivery_status, reissue_count,
       link.expires_at as token_expires_at, voucher.expires_at as value_expires_at, redeemed_at
     from internal.voucher_links as link join refund_vouchers as voucher on voucher.id = voucher_id
     where request_id = $1 order by voucher.created_at desc, voucher.id`,
    [requestId],
  )

export interface Request {
  id: string
  patronId: string
  company: string
  /** Of the member, or once he has been forgotten the one that his last voucher went to. */
  phone: string | null
}

/** Held until this call ends: two people who settle it at the same moment take their turns. */
export async function holdRequest(
  call: Pick<CentreCall<unknown>, 'sql' | 'scope'>,
  requestId: string,
): Promise<Request> {
  // Locks the row and reads nothing from it. The request is read by a second statement, so whoever
  // had to wait sees what the one before him changed. "No key update" still lets other
  // transactions add rows that refer to this request. If no row matches, nothing is locked and
  // requestOf refuses.
  await call.sql.query(
    'select from patron_deletion_requests where id = $1 and customer_id = $2 for no key update',
    [requestId, call.scope.customerId],
  )
  return requestOf(call, requestId)
}

/** Refuses one of another company. */
export async function requestOf(
  { sql, scope }: Pick<CentreCall<unknown>, 'sql' | 'scope'>,
  requestId: string,
): Promise<Request> {
  // The phones stand in order of preference: the app profile, then the member's own number while
  // the request is pending, then the one on the newest link. Company and id are both in the
  // condition, so another company's request looks the same as one that doesn't exist.
  const { rows } = await sql.query<Request & { status: string; phones: (string | null)[] }>(
    `select request.id, request.patron_id as "patronId", request.status,
       coalesce(nullif(business_display_name, ''), customers.name) as company,
       array[
         -- Managers may still write a number to a member who has been forgotten.
         profile.phone, case when request.status = 'pending' then patrons.phone_number end,
         (select phone from internal.voucher_links where request_id = request.id order by created_at desc limit 1)
       ] as phones
     from patron_deletion_requests as request
     join customers on customers.id = request.customer_id
     join patrons on patrons.id = request.patron_id
     left join patron_app_profiles as profile on profile.patron_id = patrons.id
     where request.id = $1 and request.customer_id = $2`,
    [requestId, scope.customerId],
  )
  const request = rows[0]
  if (!request) throw new Refusal('This deletion request no longer exists.', { code: 'NOT_FOUND' })
  if (request.status === 'cancelled') {
    throw new Refusal('The member has withdrawn this request.', { code: 'INVALID' })
  }
  const { id, patronId, company, phones } = request
  // Takes the first number that can get a text, so a landline in the profile doesn't hide a mobile
  // further on. Null if none will do.
  return { id, patronId, company, phone: phones.map(mobileOf).find(Boolean) ?? null }
}

/** Members may live abroad. */
function mobileOf(phone: string | null): string | null {
  if (!phone) return null
  const number = normalizePhoneE164(phone)
  // A number abroad needs a plus and 8 to 15 digits, the first not a zero. Those with +27 are
  // barred from that second test: one that southAfricanMobile turns down gives null instead of
  // passing as foreign.
  return southAfricanMobile(number) ?? (/^\+(?!27)[1-9]\d{7,14}$/.test(number) ? number : null)
}

interface Linked {
  request: Request
  voucherId: string
  cents: number
  reissueCount: number
}

/** Texts the member a link to his voucher. Only he has the secret in it; here stands its digest. */
export async function sendLink(
  { sql, scope, sendSms, pageUrl }: Pick<CentreCall<unknown>, 'sql' | 'scope' | 'sendSms' | 'pageUrl'>,
  { request: { id, phone, company }, voucherId, cents, reissueCount }: Linked,
): Promise<Delivery> {
  // A new secret for each call, so sending again makes another link with a row of its own.
  const secret = newSecret()
  // The row is written even without a phone number, marked "failed", so the voucher still shows up
  // in vouchersOf.
  await sql.query(
    `insert into internal.voucher_links (digest, voucher_id, request_id, phone, delivery_status, reissue_count)
     values ($1, $2, $3, $4, $5, $6)`,
    [await digestOf(secret), voucherId, id, phone, phone ? 'sent' : 'failed', reissueCount],
  )
  // Returned rather than thrown, so the caller carries on and can report it.
  if (!phone) return { status: 'failed', error: 'the member has no mobile number' }
  // The amount is held in cents and written in rand: 15075 reads R150.75.
  await sendSms({
    to: phone,
    companyId: scope.customerId,
    text: `${company}: your wallet balance of R${(cents / 100).toFixed(2)} is now a store voucher. Open: ${pageUrl(`/join/v/${secret}`)}`,
  })
  return { status: 'sent' }
}
