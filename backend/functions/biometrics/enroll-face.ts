import { serverFunction } from '../runtime/define'
import { deviceOf } from './device'
import { enrolFace, enrolment } from './faces'

/** The caller's own face. The reply's secret stays in his browser. */
export default serverFunction({
  access: 'signed-in',
  input: enrolment,
  async run(call) {
    const deviceLabel = deviceOf(call.request).isMobile ? 'Mobile camera' : 'Desktop camera'
    const face = { ...call.input, userId: call.caller.userId!, deviceLabel, isConfirmed: true }
    return { success: true, browser_secret: await enrolFace(call, face) }
  },
})
