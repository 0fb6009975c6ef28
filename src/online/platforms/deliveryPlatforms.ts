import { BACKEND_URL } from '@/core/backendAddress'
import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { callServerFunction } from '@/core/serverFunctions'
import { type Row, saveRow, type Update, updateExpected } from '@/core/writes'
import { newId } from '@/shared/ids'
import type { PLATFORMS } from './platformNames'

export type Platform = Row<'delivery_platforms'>

export const platformsOf = (tenantId: string) => ({
  queryKey: ['delivery_platforms', tenantId],
  async queryFn() {
    const { data } = await backendClient
      .from('delivery_platforms')
      .select()
      .eq('tenant_id', tenantId)
      .order('platform', { ascending: false })
      .throwOnError()
    return data
  },
})

export const storesOf = (tenantId: string) => ({
  queryKey: ['delivery_platform_stores', tenantId],
  queryFn: () =>
    readAllPages((from, to) =>
      backendClient
        .from('delivery_platform_stores')
        .select('*, branches(name, code)')
        .eq('tenant_id', tenantId)
        .order('created_at')
        .order('id')
        .range(from, to),
    ),
})
export type LinkedStore = Awaited<ReturnType<ReturnType<typeof storesOf>['queryFn']>>[number]

const RUNS_SHOWN = 20

export const menuRunsOf = (tenantId: string) => ({
  queryKey: ['delivery_menu_sync_logs', tenantId],
  async queryFn() {
    const { data } = await backendClient
      .from('delivery_menu_sync_logs')
      .select()
      .eq('tenant_id', tenantId)
      .order('created_at', { ascending: false })
      .limit(RUNS_SHOWN)
      .throwOnError()
    return data
  },
})

/** Without a secret its orders would be refused, so it gets one at once. Answers that: nobody can read it later. */
export async function addPlatform(
  tenantId: string,
  { key }: (typeof PLATFORMS)[number],
): Promise<MadeSecret> {
  const { id } = await saveRow('delivery_platforms', { tenant_id: tenantId, platform: key })({
    id: newId(),
    isNew: true,
    changes: {},
    seen: {},
  })
  return setSecret(id)
}

/** Each change to a platform's settings counts at once. */
export const changePlatform = (id: string, changes: Update<'delivery_platforms'>) =>
  updateExpected('delivery_platforms', id, {}, changes)

export interface MadeSecret {
  platformId: string
  made?: string
}

/** Without a secret one is made. */
export async function setSecret(platformId: string, secret?: string | null): Promise<MadeSecret> {
  const { made } = await callServerFunction('delivery-platform-secret', { platform_id: platformId, secret })
  return { platformId, made }
}

const DUPLICATE = '23505'

export async function linkStore(platform: Platform, branchId: string, storeId: string) {
  const { error } = await backendClient.from('delivery_platform_stores').insert({
    tenant_id: platform.tenant_id,
    platform_id: platform.id,
    branch_id: branchId,
    platform_store_id: storeId.trim(),
  })
  if (error?.code === DUPLICATE) {
    throw new Error('This store or branch is linked already. A store of a platform belongs to one branch.')
  }
  if (error) throw error
}

export const pushMenu = ({ platform_id, branch_id }: LinkedStore) =>
  callServerFunction('delivery-menu-sync', { platform_id, branch_id })

/** Where the platform sends the orders of a store. */
export const orderAddress = (platform: string) =>
  `${BACKEND_URL}/functions/v1/delivery-webhook?platform=${platform}&store_id=YOUR_STORE_ID`
