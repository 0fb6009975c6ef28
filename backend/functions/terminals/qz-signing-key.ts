import { z } from 'zod'
import { serverFunction } from '../runtime/define'
import { terminalAuth, trustedTerminal } from '../runtime/terminals'
import { isOnTrial } from './qz-sign'

/**
 * Gives a terminal what it needs to sign for its own print service while it is offline. The key goes to registered
 * terminals only, and to none of a company on trial: who is signed in doesn't matter.
 */
export default serverFunction({
  access: 'anyone',
  input: z.object({ terminalAuth: terminalAuth.optional() }),
  async run({ input, request, sql, setting }) {
    const action = new URL(request.url).searchParams.get('action')
    if (action === 'cert') return new Response(setting('QZ_SIGNING_CERTIFICATE') ?? '')
    if (action !== 'key' || !input.terminalAuth) return new Response('', { status: 400 })
    const { tenantId } = await trustedTerminal(sql, input.terminalAuth)
    const key = (await isOnTrial(sql, tenantId)) ? '' : setting('QZ_SIGNING_KEY')
    return new Response(key ?? '', { headers: { 'Cache-Control': 'no-store' } })
  },
})
