import { z } from 'zod'
import { sendTrialMail } from '../../marketing/trialMails'
import { Refusal, serverFunction } from '../runtime/define'

/** Sends one trial e-mail now to the companies that it is for today. None gets it twice. */
export default serverFunction({
  access: { roles: ['super_admin', 'global_admin'] },
  input: z.object({ template_id: z.uuid() }),
  async run({ sql, input }) {
    const processed = await sendTrialMail(sql, input.template_id)
    if (processed === undefined) throw new Refusal('This template no longer exists.')
    return { ok: true, processed }
  },
})
