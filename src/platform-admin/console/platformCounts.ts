import { backendClient } from '@/core/backendClient'

export interface PlatformCounts {
  customers: number
  branches: number
  users: number
  activeTerminals: number
}

const COUNT = { count: 'exact', head: true } as const

export async function loadPlatformCounts(): Promise<PlatformCounts> {
  const [customers, branches, users, terminals] = await Promise.all([
    backendClient.from('customers').select('id', COUNT),
    backendClient.from('branches').select('id', COUNT),
    backendClient.from('profiles').select('id', COUNT),
    backendClient.from('terminals').select('id', COUNT).eq('is_active', true),
  ])
  for (const { error } of [customers, branches, users, terminals]) {
    if (!error) continue
    console.error('Error fetching stats:', error)
    throw error
  }
  return {
    customers: customers.count ?? 0,
    branches: branches.count ?? 0,
    users: users.count ?? 0,
    activeTerminals: terminals.count ?? 0,
  }
}
