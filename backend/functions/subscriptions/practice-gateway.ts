import { z } from 'zod'
import { StandInGateway } from '../../billing/standIn'
import { takeNotice } from '../../billing/takeNotice'
import { Refusal, serverFunction } from '../runtime/define'

/** What was paid here is forgotten with the server: no money has moved. */
let gateway: StandInGateway | undefined

/** The payment gateway of a local start. Anywhere else it would give the service away. */
export default serverFunction({
  access: 'anyone',
  input: z.looseObject({}).catch({}),
  async run({ sql, request, setting, path }) {
    const key = setting('PAYMENT_GATEWAY_KEY')
    if (setting('CARD_CHECKOUT') !== 'practice' || !key)
      throw new Refusal('There is no such page here.', {}, 404)
    gateway ??= new StandInGateway(key)
    return gateway.answer(request, path.slice(1), (notice) => takeNotice(sql, notice))
  },
})
