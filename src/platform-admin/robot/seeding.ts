/*
 * Reads and switches the setting that allows the robot to seed. Reading takes a missing row for
 * "no", while writing needs the row to be there. Switching leaves the cached answer of the query
 * as it is, so refreshing it is up to the caller.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient } from '@/core/backendClient'
import { reachedRow } from '@/core/writes'

/** There is one row of settings, and its id is `true`. */
export const robotSeeding = queryOptions({
  queryKey: ['platform_settings', 'allow_robot_seeding'],
  async queryFn() {
    const { data } = await backendClient
      .from('platform_settings')
      .select('allow_robot_seeding')
      .eq('id', true)
      .maybeSingle()
      .throwOnError()
    return data?.allow_robot_seeding === true
  },
})

export async function allowSeeding(allow_robot_seeding: boolean): Promise<void> {
  // An update that matches no row is not an error by itself. The ids are asked back so that
  // reachedRow can throw when there are none.
  const { data } = await backendClient
    .from('platform_settings')
    .update({ allow_robot_seeding })
    .eq('id', true)
    .select('id')
    .throwOnError()
  reachedRow(data)
}
