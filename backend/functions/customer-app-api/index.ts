import { z } from 'zod'
import { Refusal, serverFunction } from '../runtime/define'
import { refusal } from './route'
import { ROUTES } from './routes'

/** What members and guests ask from their own phones: the page behind a receipt's code, and the members' app. */
export default serverFunction({
  access: 'anyone',
  input: z.looseObject({}),
  async run({ input, ...call }) {
    const name = `${call.request.method} ${call.path.replace(/^\/customer\/v1/, '')}`
    const route = Object.hasOwn(ROUTES, name) ? ROUTES[name] : undefined
    if (!route) throw new Refusal('Nothing answers at this address.', {}, 404)
    const query = Object.fromEntries(new URL(call.request.url).searchParams)
    const fields = route.fields.safeParse({ ...input, ...query })
    if (!fields.success) throw refusal(400, 'invalid', fields.error.issues[0]!.message)
    try {
      return await route.run({ ...call, fields: fields.data })
    } catch (error) {
      // What is shared with the pages of staff refuses with status 200, which the members' app takes for a yes.
      if (!(error instanceof Refusal) || error.status !== 200) throw error
      throw refusal(400, 'refused', error.message)
    }
  },
})
