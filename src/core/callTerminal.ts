import { backendClient } from './backendClient'

const JOIN_LIMIT_MS = 10_000

/**
 * Asks a terminal for something, as a manager of its branch: `sync-now` to send what waits and to read who works there, `renew-line` after its
 * customer display got another code. Whether it was heard, only what the terminal then does can say.
 */
export async function callTerminal(
  terminalId: string,
  event: 'sync-now' | 'renew-line',
  isPrivate = true,
): Promise<void> {
  const channel = backendClient.channel(`pos-cmd:${terminalId}`, { config: { private: isPrivate } })
  try {
    await new Promise<void>((resolve, reject) => {
      channel.subscribe((status, error) => {
        if (status === 'SUBSCRIBED') resolve()
        else reject(error ?? new Error('The terminal’s channel could not be opened'))
      }, JOIN_LIMIT_MS)
    })
    const sent = await channel.send({ type: 'broadcast', event, payload: { at: Date.now() } })
    if (sent !== 'ok') throw new Error('Broadcast not accepted')
  } finally {
    await backendClient.removeChannel(channel)
  }
}
