import { BACKEND_URL } from '@/core/backendAddress'
import { backendClient } from '@/core/backendClient'
import { callServerFunction, type FunctionReply } from '@/core/serverFunctions'
import type { Row } from '@/core/writes'
import { z } from '@/shared/zod'
import type { RecordChange } from '@/ui/record/useRecordForm'

export type Store = Row<'woocommerce_stores'>

/** The branch whose store it is, and its company. */
export interface StorePlace {
  branchId: string
  tenantId: string
}

/** All that shows something of the link begins its queries with one of these. */
export const STORE_TABLES = ['woocommerce_stores', 'woocommerce_sync_jobs']

export async function readStore(branchId: string): Promise<Store | null> {
  const { data } = await backendClient
    .from('woocommerce_stores')
    .select()
    .eq('branch_id', branchId)
    .maybeSingle()
    .throwOnError()
  return data
}

export const webhookAddress = ({ id }: Pick<Store, 'id'>): string =>
  `${BACKEND_URL}/functions/v1/woocommerce-webhook-receiver?store_id=${id}`

const amount = z.nullable(z.number())

/** Keys are written and never read back: a linked store keeps its own where both fields stay empty. */
export const storeSchema = (isLinked: boolean) => {
  const key = z
    .string()
    .check(
      z.refine(
        (text) => isLinked || text.trim() !== '',
        'Consumer key and secret are required for the first save',
      ),
    )
  return z.object({
    store_url: z.string().check(z.refine((text) => text.trim() !== '', 'Store URL is required')),
    consumer_key: key,
    consumer_secret: key,
    active: z.boolean(),
    publish_all_products: z.boolean(),
    auto_print_kitchen: z.boolean(),
    reserve_stock_on_order: z.boolean(),
    supports_delivery: z.boolean(),
    out_of_stock_behaviour: z.string(),
    ready_status_slug: z.string(),
    reservation_ttl_minutes: amount,
    sync_interval_minutes: amount,
  })
}

type StoreFields = z.output<ReturnType<typeof storeSchema>>

/** What a new link begins with. */
export const NEW_STORE = {
  active: true,
  publish_all_products: false,
  auto_print_kitchen: true,
  reserve_stock_on_order: true,
  supports_delivery: false,
  out_of_stock_behaviour: 'hide',
  ready_status_slug: 'ready-for-pickup',
  reservation_ttl_minutes: 30,
  sync_interval_minutes: 5,
}

const minutesOr = (usual: number, typed: number | null) => Math.max(1, Math.round(typed ?? 0) || usual)

/** Gives back what stands in the fields then: no keys, and the usual minutes where none were named. */
export const saveStore =
  ({ branchId, tenantId }: StorePlace) =>
  async ({ values }: RecordChange<StoreFields>) => {
    const reservation_ttl_minutes = minutesOr(30, values.reservation_ttl_minutes)
    const sync_interval_minutes = minutesOr(5, values.sync_interval_minutes)
    await callServerFunction(
      'woocommerce-save-store',
      {
        branchId,
        tenantId,
        storeUrl: values.store_url.trim(),
        consumerKey: values.consumer_key.trim() || undefined,
        consumerSecret: values.consumer_secret.trim() || undefined,
        settings: {
          active: values.active,
          publishAllProducts: values.publish_all_products,
          autoPrintKitchen: values.auto_print_kitchen,
          reserveStockOnOrder: values.reserve_stock_on_order,
          reservationTtlMinutes: reservation_ttl_minutes,
          outOfStockBehaviour: values.out_of_stock_behaviour === 'backorder' ? 'backorder' : 'hide',
          readyStatusSlug: values.ready_status_slug,
          supportsDelivery: values.supports_delivery,
          syncIntervalMinutes: sync_interval_minutes,
        },
      },
      { fallback: 'Save failed' },
    )
    return { consumer_key: '', consumer_secret: '', reservation_ttl_minutes, sync_interval_minutes }
  }

export type StoreInfo = FunctionReply<'woocommerce-test-connection'>['info']

/** A linked store is tried with the stored keys, also when new ones are typed. */
export async function testStore(
  place: StorePlace,
  storeId: string | undefined,
  typed: Pick<StoreFields, 'store_url' | 'consumer_key' | 'consumer_secret'>,
): Promise<StoreInfo> {
  const { info } = await callServerFunction(
    'woocommerce-test-connection',
    storeId
      ? { storeId }
      : {
          branchId: place.branchId,
          storeUrl: typed.store_url,
          consumerKey: typed.consumer_key,
          consumerSecret: typed.consumer_secret,
        },
    { fallback: 'Test failed' },
  )
  return info
}
