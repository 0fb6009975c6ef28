/*
 * Fetches a token for one talk from the voice service and gives it to the page. `ask` reads key
 * and agent from the settings and makes the request, with failures turned into refusals. `run`
 * throws such a refusal, or notes the call and returns the token.
 */
import { z } from 'zod'
import { noteAiCall } from '../runtime/aiCalls'
import { Refusal, serverFunction } from '../runtime/define'

const PROVIDER = 'https://api.elevenlabs.io/v1/convai/conversation/token'
const PATIENCE_MS = 8_000

const reply = z.object({ token: z.string().min(1) })

/** Opens one talk with the voice agent. The key stays here: whoever has it talks at the owner's expense. */
export default serverFunction({
  access: { roles: ['super_admin', 'global_admin'] },
  input: z.object({}),
  async ask({ setting }): Promise<string | Refusal> {
    const [key, agent] = [setting('ELEVENLABS_API_KEY'), setting('ELEVENLABS_AGENT_ID')]
    if (!key || !agent) return new Refusal('The AI voice agent is not configured.')
    const address = new URL(setting('ELEVENLABS_TOKEN_URL') ?? PROVIDER)
    address.searchParams.set('agent_id', agent)
    try {
      const response = await fetch(address, {
        headers: { 'xi-api-key': key },
        signal: AbortSignal.timeout(PATIENCE_MS),
      })
      // It knows no such key, or no such agent.
      if (response.status >= 400 && response.status < 500 && response.status !== 429) {
        return new Refusal('The voice service does not accept the configured key or agent.')
      }
      // A 429 or a fault of the service gets here too. Without a token in the body `parse` throws,
      // and the catch below makes it a 502.
      return reply.parse(await response.json()).token
    } catch (error) {
      console.error('The voice service could not be asked:', error)
      return new Refusal('The voice service does not answer. Try again later.', {}, 502)
    }
  },
  async run(call): Promise<{ token: string }> {
    const { answer } = call
    if (answer instanceof Refusal) throw answer
    // Comes after the refusal is thrown, so only a token that was really given out is noted.
    await noteAiCall(call, 'voice-agent')
    return { token: answer as string }
  },
})
