/*
 * Asks Cloudflare Turnstile whether the token from the sign-in page belongs to a person. `ask`
 * does all the work, from reading the settings to forming the verdict, and `run` hands that on
 * unchanged. Unless the bypass is set, a check that can't be made counts as failed.
 */
import { z } from 'zod'
import { serverFunction } from '../runtime/define'

const PROVIDER = 'https://challenges.cloudflare.com/turnstile/v0/siteverify'
const PATIENCE_MS = 5_000

interface Verdict {
  success: boolean
  errors?: string[]
}

const reply = z.object({
  success: z.boolean(),
  'error-codes': z.array(z.string()).default([]),
})

/**
 * Whether a person sits at the sign-in page. The page can't wave itself through: only the deployment's own
 * setting makes the check unnecessary.
 */
export default serverFunction({
  access: 'anyone',
  input: z.object({ token: z.string().min(1).max(4096) }),
  async ask({ input, address, setting, read }): Promise<Verdict> {
    if (setting('TURNSTILE_BYPASS') === 'true') return { success: true }
    const secret = setting('TURNSTILE_SECRET_KEY')
    if (!secret) {
      console.error('The bot check has no TURNSTILE_SECRET_KEY, so nobody can sign in.')
      return { success: false, errors: ['missing-input-secret'] }
    }
    try {
      const response = await fetch(setting('TURNSTILE_VERIFY_URL') ?? PROVIDER, {
        method: 'POST',
        body: new URLSearchParams({ secret, response: input.token, remoteip: address }),
        signal: AbortSignal.timeout(PATIENCE_MS),
      })
      const { success, 'error-codes': errors } = reply.parse(await response.json())
      // Reached only once the provider has answered with readable JSON. It stands inside the
      // `try`, so when the note fails, the verdict becomes `internal-error` even for a token that
      // passed.
      await read('select internal.note_bot_check($1)', [success])
      return success ? { success } : { success, errors }
    } catch (error) {
      console.error('The bot check could not be asked:', error)
      return { success: false, errors: ['internal-error'] }
    }
  },
  run: async ({ answer }) => answer as Verdict,
})
