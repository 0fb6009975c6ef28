/*
 * Reads one member's record for the company in scope, notes the view, and tells whether the caller
 * is an administrator.
 */
import { z } from 'zod'
import { centreAction } from './action'
import { memberRecord } from './memberRecord'
import { noteInTrail } from './trail'

/** Everything about one member. Who looked is noted. */
export default centreAction({
  right: 'manage_patron_app_global',
  fields: z.object({ patronId: z.uuid() }),
  async run(call) {
    const { sql, scope, fields } = call
    // Read before the note is written: if this throws, no view is recorded.
    const record = await memberRecord(sql, scope, fields.patronId)
    await noteInTrail(call, { action: 'patron.viewed', entityType: 'patron', entityId: fields.patronId })
    return { ...record, mayMoveMoney: scope.isAdministrator }
  },
})
