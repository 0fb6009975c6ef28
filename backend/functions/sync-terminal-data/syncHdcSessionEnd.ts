/*
 * Passes a capture session on to `recordCapture`, and dates its end by the server's clock where
 * the fields name none.
 */
import { terminalAction } from './action'
import { captureFields, recordCapture } from './captureSession'

export const syncHdcSessionEnd = terminalAction<'sync_hdc_session_end'>({
  fields: captureFields,
  async run({ sql, fields, place }) {
    const { ended_at_iso = new Date().toISOString(), ...session } = fields.session
    await recordCapture(sql, place, { ...session, ended_at_iso })
    return {}
  },
})
