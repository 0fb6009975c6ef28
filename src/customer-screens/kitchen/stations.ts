import { getPublicOrigin } from '@/auth/publicOrigin'
import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { type Row, updateEach, updateExpected } from '@/core/writes'
import { fingerprintOf } from '@/shared/kitchenMove'

export type Station = Row<'kitchen_stations'>

/** With their tokens: only who manages the stations may read them so. */
export async function readStations(branchId: string): Promise<Station[]> {
  const { data } = await backendClient
    .from('kitchen_stations')
    .select()
    .eq('branch_id', branchId)
    .order('display_order')
    .order('name')
    .throwOnError()
  return data
}

const TOKEN_LASTS_MS = 48 * 60 * 60 * 1000

/** A new token for the station's screens. The link that they were opened with ends with the old one. */
export async function regenerateKdsToken(stationId: string): Promise<{ token: string; expiresAt: string }> {
  const token = crypto.randomUUID()
  const expiresAt = new Date(Date.now() + TOKEN_LASTS_MS).toISOString()
  await updateExpected(
    'kitchen_stations',
    stationId,
    {},
    {
      kds_access_token: token,
      kds_token_hash: await fingerprintOf(token),
      kds_token_expires_at: expiresAt,
      kds_token_created_at: new Date().toISOString(),
    },
  )
  return { token, expiresAt }
}

export const stationLink = ({ id, branch_id, kds_access_token }: Station): string =>
  `${getPublicOrigin()}/kds/${branch_id}/${id}?token=${kds_access_token ?? ''}`

/** What whole groups of products are linked by. */
export type Grouping = 'department' | 'category'

const GROUP_COLUMN = { department: 'department_group_id', category: 'category_id' } as const

export async function readGroups(
  grouping: Grouping,
  tenantId: string,
): Promise<{ id: string; name: string }[]> {
  return grouping === 'department'
    ? readAllPages((from, to) =>
        backendClient
          .from('department_groups')
          .select('id, name')
          .eq('tenant_id', tenantId)
          .order('sort_order')
          .order('name')
          .order('id')
          .range(from, to),
      )
    : readAllPages((from, to) =>
        backendClient
          .from('product_categories')
          .select('id, name')
          .eq('customer_id', tenantId)
          .order('display_order')
          .order('name')
          .order('id')
          .range(from, to),
      )
}

export interface LinkChoice {
  tenantId: string
  grouping: Grouping
  groupIds: readonly string[]
  /** Also products that another station makes already. */
  overwrites: boolean
}

/** The products that stand directly in the chosen groups. */
export async function productsToLink(choice: LinkChoice): Promise<string[]> {
  const { tenantId, grouping, groupIds, overwrites } = choice
  const rows = await readAllPages((from, to) => {
    const inGroups = backendClient
      .from('products')
      .select('id')
      .eq('customer_id', tenantId)
      .in(GROUP_COLUMN[grouping], groupIds)
    return (overwrites ? inGroups : inGroups.is('kitchen_station_id', null)).order('id').range(from, to)
  })
  return rows.map(({ id }) => id)
}

/** Returns how many products are made at the station now. */
export async function linkProducts(stationId: string, choice: LinkChoice): Promise<number> {
  const expected = choice.overwrites ? {} : { kitchen_station_id: null }
  return updateEach('products', await productsToLink(choice), expected, { kitchen_station_id: stationId })
}
