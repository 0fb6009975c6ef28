import { z } from 'zod'
import { Refusal } from '../runtime/define'
import type { Provider } from './provider'

/** Tells our rules from those that somebody has made there by hand. */
const NOTE = 'Blocked by Tillora'
const RULES_PER_PAGE = 100

export interface BlockedAddress {
  address: string
  /** A terminal or a signed-in person has lately used it. */
  is_ours: boolean
}

export const BLOCKED_ADDRESSES = 'select address, is_ours from internal.blocked_addresses()'

const rules = z.array(
  z.object({
    id: z.string(),
    notes: z.string().nullish(),
    configuration: z.object({ target: z.string(), value: z.string() }),
  }),
)

const rulesPath = (zone: string) => `/zones/${encodeURIComponent(zone)}/firewall/access_rules/rules`

export async function blockRules(ask: Provider, zone: string) {
  const found: z.infer<typeof rules> = []
  for (let page = 1, pages = 1; page <= pages; page++) {
    const { result, result_info } = await ask(
      `${rulesPath(zone)}?mode=block&per_page=${RULES_PER_PAGE}&page=${page}`,
    )
    found.push(...rules.parse(result))
    pages = result_info?.total_pages ?? 1
  }
  return found
}

/** One address of the newer kind can be written in many ways. */
const plain = (address: string) =>
  z.ipv6().safeParse(address).success ? new URL(`http://[${address}]`).hostname.slice(1, -1) : address

const targetOf = (address: string) =>
  z.ipv4().safeParse(address).success ? 'ip' : z.ipv6().safeParse(address).success ? 'ip6' : undefined

/** Opens what is no longer blocked, or turned out to be ours. Gives what stays closed. */
export async function openEnded(
  ask: Provider,
  zone: string,
  blocked: readonly BlockedAddress[],
): Promise<Set<string>> {
  const wanted = new Set(blocked.filter(({ is_ours }) => !is_ours).map(({ address }) => plain(address)))
  const closed = new Set<string>()
  for (const { id, notes, configuration } of await blockRules(ask, zone)) {
    const address = plain(configuration.value)
    if (notes !== NOTE || wanted.has(address)) closed.add(address)
    else await ask(`${rulesPath(zone)}/${encodeURIComponent(id)}`, 'DELETE')
  }
  return closed
}

/** Gives how many addresses it has closed, and how many it has left open because they are ours. */
export async function syncRules(ask: Provider, zone: string, blocked: readonly BlockedAddress[]) {
  const closed = await openEnded(ask, zone, blocked)
  const refusals: string[] = []
  let synced = 0
  for (const { address, is_ours } of blocked) {
    const target = targetOf(address)
    if (is_ours || !target || closed.has(plain(address))) continue
    try {
      await ask(rulesPath(zone), 'POST', {
        mode: 'block',
        configuration: { target, value: address },
        notes: NOTE,
      })
      synced++
    } catch (error) {
      // One that it never takes must not keep the others open.
      if (!(error instanceof Refusal)) throw error
      refusals.push(`${address}: ${error.message}`)
    }
  }
  if (refusals.length > 0) {
    throw new Refusal(`${synced} addresses were closed, and ${refusals.length} not. ${refusals[0]}`)
  }
  return { synced, total: blocked.length, spared: blocked.filter(({ is_ours }) => is_ours).length }
}
