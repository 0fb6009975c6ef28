/*
 * Runs the function that fetches a voice token against a small HTTP server on this machine, which
 * stands for the voice service. The helper joins the function's two steps: what `ask` brings back
 * goes as `answer` into `run`, whose database is only a spy. That spy counts over the whole test,
 * so the order of the calls matters.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterEach, expect, it, vi } from 'vitest'
import { SERVER } from '../../identity'
import type { AskCall, FunctionCall } from '../runtime/define'
import voiceToken from './elevenlabs-conversation-token'

afterEach(() => vi.restoreAllMocks())

const query = vi.fn()

async function ask(settings: Record<string, string>) {
  const setting = (name: string) => settings[name]
  const answer = await voiceToken.ask!({ setting } as AskCall<Record<string, never>>)
  const call = { answer, sql: { query }, caller: SERVER, address: '203.0.113.9' }
  return voiceToken.run(call as unknown as FunctionCall<Record<string, never>>)
}

it('gets a token of the voice service, and says what is wrong where there is none', async () => {
  const service = createServer(({ url, headers }, response) => {
    response.statusCode = headers['xi-api-key'] === 'key' ? 200 : 401
    response.end(JSON.stringify({ token: `for ${url}` }))
  })
  await new Promise<void>((resolve) => service.listen(0, '127.0.0.1', resolve))
  const settings = {
    ELEVENLABS_API_KEY: 'key',
    ELEVENLABS_AGENT_ID: 'agent 7',
    ELEVENLABS_TOKEN_URL: `http://127.0.0.1:${(service.address() as AddressInfo).port}/`,
  }
  expect(await ask(settings)).toEqual({ token: 'for /?agent_id=agent+7' })
  // What the talk costs is noted once, and a refusal costs nothing.
  expect(query).toHaveBeenCalledOnce()
  // The server says 401 to this key, but the refusal that the caller sees has status 200.
  await expect(ask({ ...settings, ELEVENLABS_API_KEY: 'old' })).rejects.toMatchObject({ status: 200 })
  await expect(ask({})).rejects.toThrow('not configured')
  service.closeAllConnections()
  await new Promise((resolve) => service.close(resolve))
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // The port is closed by now, so settings that worked before end in a 502.
  await expect(ask(settings)).rejects.toMatchObject({ status: 502 })
  expect(query).toHaveBeenCalledOnce()
})
