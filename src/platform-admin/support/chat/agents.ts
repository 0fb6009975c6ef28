import { backendClient } from '@/core/backendClient'
import type { Row } from '@/core/writes'
import { contains, type RowSource } from '@/ui/dataTable/backendRows'
import type { LookupOption } from '@/ui/fields/LookupField'

export type SupportAgent = Row<'support_agents'> & {
  profiles: { full_name: string | null; email: string | null } | null
}

export const supportAgents = (() =>
  backendClient
    .from('support_agents')
    .select(
      '*, profiles!support_agents_user_id_fkey(full_name, email)',
    )) as unknown as RowSource<SupportAgent>

export async function countAgents(): Promise<{ active: number; all: number }> {
  const agents = () => backendClient.from('support_agents').select('id', { count: 'exact', head: true })
  const [active, all] = await Promise.all([
    agents().eq('is_active', true).throwOnError(),
    agents().throwOnError(),
  ])
  return { active: active.count ?? 0, all: all.count ?? 0 }
}

const PEOPLE_READ = 50
const PEOPLE_OFFERED = 10

/** Whoever is an agent already isn't offered. */
export async function findCandidates(text: string): Promise<LookupOption[]> {
  const { data: people } = await backendClient
    .from('profiles')
    .select('id, full_name, email')
    .or(`${contains('full_name', text)},${contains('email', text)}`)
    .order('full_name')
    .limit(PEOPLE_READ)
    .throwOnError()
  const ids = people.map(({ id }) => id!)
  const { data: agents } = await backendClient
    .from('support_agents')
    .select('user_id')
    .in('user_id', ids)
    .throwOnError()
  const taken = new Set(agents.map(({ user_id }) => user_id))
  return people
    .filter(({ id }) => !taken.has(id!))
    .slice(0, PEOPLE_OFFERED)
    .map(({ id, full_name, email }) => ({
      value: id!,
      label: full_name || email || 'Unknown',
      under: email ?? undefined,
    }))
}
