import { z } from 'zod'
import { administeredPerson } from '../people/reach'
import { Refusal, serverFunction } from '../runtime/define'
import { deviceOf } from './device'
import { enrolFace, enrolment } from './faces'

/**
 * The face of somebody who sits before an administrator's camera. It opens nothing until he has signed in there with his
 * password: an administrator could else show his own face and act in the other's name.
 */
export default serverFunction({
  access: 'signed-in',
  input: enrolment.extend({ target_user_id: z.uuid() }),
  async run(call) {
    const { target_user_id: userId, ...face } = call.input
    await administeredPerson(call, userId)
    const account = await call.accounts.find('id', userId)
    if (!account?.email) throw new Refusal('This person signs in at tills only, by PIN.')
    const deviceLabel = deviceOf(call.request).isMobile ? 'Admin mobile camera' : 'Admin desktop camera'
    const secret = await enrolFace(call, { ...face, userId, deviceLabel, isConfirmed: false })
    return { success: true, browser_secret: secret, email: account.email }
  },
})
