import { z } from 'zod'
import { takeNotice } from '../../billing/takeNotice'
import { isSigned } from '../delivery/signature'
import { Refusal, serverFunction } from '../runtime/define'

const notice = z.object({
  reference: z.uuid(),
  amount: z.number().min(0),
  token: z.string().max(200).optional(),
  bank: z.string().max(200).optional(),
})

/** Hears from the payment gateway that somebody has paid. It tells again until it is answered with 200. */
export default serverFunction({
  access: 'anyone',
  // Nothing is said about the notice before it is known who sends it.
  input: z.looseObject({}).catch({}),
  async run({ sql, input, request, setting }) {
    const secret = setting('PAYMENT_GATEWAY_KEY')
    if (!secret || !(await isSigned({ request, secret }))) {
      throw new Refusal('This notice is not signed by the payment gateway.', {}, 401)
    }
    const payment = notice.safeParse(input)
    if (!payment.success) throw new Refusal(z.prettifyError(payment.error), {}, 422)
    if (!(await takeNotice(sql, payment.data))) {
      throw new Refusal('No such payment was asked for here.', {}, 409)
    }
    return { success: true }
  },
})
