/*
 * Hands the checked fields to `recordCapture` as they came, and answers with an empty object.
 */
import { terminalAction } from '../action'
import { captureFields, recordCapture } from '../cash/captureSession'

export default terminalAction({
  fields: captureFields,
  async run({ sql, fields, place }) {
    await recordCapture(sql, place, fields)
    return {}
  },
})
