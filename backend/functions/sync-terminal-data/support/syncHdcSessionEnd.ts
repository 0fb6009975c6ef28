/*
 * Hands a capture session on to `recordCapture`, with the server's present time as its end if none
 * was sent.
 */
import { terminalAction } from '../action'
import { captureFields, recordCapture } from '../cash/captureSession'

export default terminalAction({
  fields: captureFields,
  async run({ sql, fields, place }) {
    const { ended_at_iso = new Date().toISOString(), ...session } = fields.session
    await recordCapture(sql, place, { session: { ...session, ended_at_iso } })
    return {}
  },
})
