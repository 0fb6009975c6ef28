import { backendClient } from '@/core/backendClient'

/** Active companies that are no demos, with what belongs to them. */
export interface PlatformCounts {
  clients: number
  stores: number
  people: number
  terminals: number
  terminals_in_service: number
}

export async function loadPlatformCounts(): Promise<PlatformCounts> {
  const { data } = await backendClient.rpc('platform_counts').throwOnError()
  return data as unknown as PlatformCounts
}
