import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import type { Place } from '@/core/place'
import { ServerFunctionError } from '@/core/serverFunctions'
import type { Row } from '@/core/writes'
import type { QueuedMember } from '@/device/queue/queueRecords'
import { readExtras } from '@/device/storedExtras'
import { getTerminalAuth } from '@/device/terminalAuth'
import { type ActionReply, askForBranch } from '@/device/terminalProxy'
import type { SelectedPatron } from '@/sale/saleSnapshot'
import { normalizePhoneE164, numbersLike } from '@/shared/phone'
import type { PatronPointsEntry } from '@/terminal/catalogue/offlineLoyalty'
import { type NewMember, queueNewMember, readNewMembers } from '@/terminal/queue/newMembers'

type Member = Row<'patrons'>

export const SHORTEST_SEARCH = 3
const MEMBERS_SHOWN = 5
/** The customer stands there, and the device knows most members too. */
const SEARCH_LIMIT_MS = 5000
/** A second attempt with the same number finds whoever the first one has registered. */
const REGISTER_LIMIT_MS = 15_000

const askAs = ({ branchId }: Place) => getTerminalAuth({ branchId, evenIfRefused: true })

/** Never fails: without an answer the device's own copy is searched. */
export async function searchMembers(place: Place, text: string): Promise<SelectedPatron[]> {
  if (text.trim().length < SHORTEST_SEARCH) return []
  if (navigator.onLine) {
    try {
      const options = { timeoutMs: SEARCH_LIMIT_MS }
      const fields = { phone: text }
      return (await askForBranch('lookup_patrons', place.branchId, askAs(place), fields, options)).patrons
    } catch (error) {
      console.warn('[patrons] searched on this device:', error)
    }
  }
  return searchOnDevice(place.tenantId, text)
}

async function searchOnDevice(tenantId: string, text: string): Promise<SelectedPatron[]> {
  const [known, joined] = await Promise.all([
    readExtras<Member>('patrons', tenantId).catch(() => []),
    readNewMembers(tenantId).catch(() => []),
  ])
  const numbers = numbersLike(text)
  const words = text.trim().toLowerCase()
  const matches = ({ phone_number, name, email }: SelectedPatron) =>
    numbers.some((number) => phone_number?.includes(number)) ||
    `${name ?? ''} ${email ?? ''}`.toLowerCase().includes(words)
  const members = [...joined.map(memberOf), ...known.filter(({ is_active }) => is_active !== false)]
  const found = [...new Map(members.filter(matches).map((member) => [member.id, member])).values()]
    .sort((one, other) => (other.last_visit ?? '').localeCompare(one.last_visit ?? ''))
    .slice(0, MEMBERS_SHOWN)
  return withLastPoints(found)
}

/** They are fetched anew after uploads, and the list of members only with the whole catalogue. */
async function withLastPoints(members: SelectedPatron[]): Promise<SelectedPatron[]> {
  const ids = members.map(({ id }) => id)
  const entries = await offlineStorage
    .getEach<PatronPointsEntry>(STORES.PATRON_POINTS_CACHE, ids)
    .catch(() => [])
  const byId = new Map(entries.map((entry) => [entry.patron_id, entry]))
  return members.map((member) => {
    const { balance, lifetime, tier } = byId.get(member.id) ?? {}
    return balance === undefined
      ? member
      : { ...member, loyalty_points: balance, lifetime_points: lifetime, tier: tier ?? member.tier }
  })
}

const memberOf = ({ id, patron, member }: QueuedMember): SelectedPatron =>
  patron ?? {
    id,
    name: member.name,
    phone_number: member.phone,
    email: member.email,
    loyalty_points: 0,
    lifetime_points: 0,
    tier: 'bronze',
    last_visit: null,
  }

/** Without a line the member joins on this device, and is registered before his first sale is sent. */
export async function registerMember(
  place: Place,
  { name, phone, email }: NewMember,
): Promise<SelectedPatron> {
  const member = { name: name.trim(), phone: normalizePhoneE164(phone), email: email?.trim() || null }
  if (!navigator.onLine) return joinOnDevice(place, member)
  try {
    const options = { fallback: 'register failed', timeoutMs: REGISTER_LIMIT_MS }
    return (await askForBranch('register_patron', place.branchId, askAs(place), member, options)).patron
  } catch (error) {
    // The line is worse than the device thinks. Whoever was registered all the same is found again by his number.
    if (error instanceof ServerFunctionError && error.kind === 'connection')
      return joinOnDevice(place, member)
    throw error
  }
}

async function joinOnDevice(place: Place, member: NewMember): Promise<SelectedPatron> {
  const { tenantId: customer_id, branchId: branch_id, terminalId: terminal_id } = place
  return memberOf(await queueNewMember({ customer_id, branch_id, terminal_id }, member))
}

/** The company's debtors. Without a line there are none: what they owe can't be known. */
export async function searchClients(place: Place, text: string): Promise<SelectedPatron[]> {
  const fields = { text }
  const options = { timeoutMs: SEARCH_LIMIT_MS }
  const { clients } = await askForBranch('lookup_clients', place.branchId, askAs(place), fields, options)
  return clients.map(debtorOf)
}

const debtorOf = (client: ActionReply<'lookup_clients'>['clients'][number]): SelectedPatron => ({
  id: client.id,
  fin_customer_id: client.id,
  source: 'fin_customer',
  name: client.name,
  phone_number: client.phone ?? '',
  email: client.email,
  loyalty_points: 0,
  lifetime_points: 0,
  tier: 'bronze',
  last_visit: null,
  client_code: client.client_code,
  credit_limit: Number(client.credit_limit ?? 0),
  credit_status: client.credit_status ?? 'open',
  is_on_hold: client.is_on_hold,
  price_level_id: client.price_level_id,
  address: client.address,
  vat_number: client.vat_number,
})
