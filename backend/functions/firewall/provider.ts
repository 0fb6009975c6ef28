/*
 * Builds a function that sends one request to the Cloudflare API with the account's token and
 * gives back the parsed envelope of the answer. What the service refuses comes out as a Refusal,
 * while a timeout, a network failure or an answer of another shape throws its own error. Rule
 * syncing leans on that difference: it goes on after a Refusal and stops at anything else.
 */
import { z } from 'zod'
import { Refusal } from '../runtime/define'

const PROVIDER = 'https://api.cloudflare.com/client/v4'
const PATIENCE_MS = 8_000

type Setting = (name: string) => string | undefined

const reply = z.object({
  success: z.boolean().optional(),
  errors: z.array(z.object({ message: z.string() })).nullish(),
  result: z.unknown().optional(),
  data: z.unknown().optional(),
  result_info: z.object({ total_pages: z.number().optional() }).nullish(),
})

export type Reply = z.infer<typeof reply>

export type Provider = (path: string, method?: 'GET' | 'POST' | 'DELETE', body?: object) => Promise<Reply>

/** Undefined without the key of an account. */
export function providerOf(setting: Setting): Provider | undefined {
  const token = setting('CLOUDFLARE_API_TOKEN')
  if (!token) return
  return async (path, method = 'GET', body) => {
    const response = await fetch(`${setting('CLOUDFLARE_API_URL') ?? PROVIDER}${path}`, {
      method,
      headers: { Authorization: `Bearer ${token}`, 'Content-Type': 'application/json' },
      body: body && JSON.stringify(body),
      signal: AbortSignal.timeout(PATIENCE_MS),
    })
    const said = reply.parse(await response.json())
    // An answer with a good status can still carry success false or errors, so each is looked at.
    if (!response.ok || said.success === false || said.errors?.length) {
      throw new Refusal(`Cloudflare refuses: ${said.errors?.[0]?.message ?? response.status}`)
    }
    return said
  }
}
