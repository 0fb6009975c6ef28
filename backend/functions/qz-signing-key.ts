import { z } from 'zod'
import { serverFunction } from './runtime/define'
import { terminalAuth, trustedTerminal } from './runtime/terminals'

/**
 * Gives a terminal what it needs to sign for its own print service while it is offline. The key goes to registered
 * terminals only: who is signed in doesn't matter.
 */
export default serverFunction({
  access: 'anyone',
  input: z.object({ terminalAuth: terminalAuth.optional() }),
  async run({ input, request, sql, setting }) {
    const action = new URL(request.url).searchParams.get('action')
    if (action === 'cert') return new Response(setting('QZ_SIGNING_CERTIFICATE') ?? '')
    if (action !== 'key' || !input.terminalAuth) return new Response('', { status: 400 })
    await trustedTerminal(sql, input.terminalAuth)
    return new Response(setting('QZ_SIGNING_KEY') ?? '', { headers: { 'Cache-Control': 'no-store' } })
  },
})
