/*
 * Takes the session out of the checked fields and passes it to `recordCapture` as it came.
 */
import { terminalAction } from './action'
import { captureFields, recordCapture } from './captureSession'

export const syncHdcSessionStart = terminalAction<'sync_hdc_session_start'>({
  fields: captureFields,
  async run({ sql, fields, place }) {
    await recordCapture(sql, place, fields.session)
    return {}
  },
})
