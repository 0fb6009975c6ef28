/*
 * Turns the tenant a guest names into its id and returns that company's stores.
 */
import { z } from 'zod'
import { openProgramme, storesOf } from './programme'
import { route } from './route'

export default route({
  fields: z.object({ tenant: z.string() }),
  async run({ sql, fields }) {
    const { tenantId } = await openProgramme(sql, fields.tenant)
    return storesOf(sql, tenantId)
  },
})
