import { backendClient } from './backendClient'

const JOIN_LIMIT_MS = 10_000

/** Says one thing on a channel that somebody else listens to. Whether it was heard, only what he then does can say. */
export async function callOnce(
  topic: string,
  event: string,
  payload: object,
  isPrivate = true,
): Promise<void> {
  const channel = backendClient.channel(topic, { config: { private: isPrivate } })
  try {
    await new Promise<void>((resolve, reject) => {
      channel.subscribe((status, error) => {
        if (status === 'SUBSCRIBED') resolve()
        else reject(error ?? new Error('The device’s channel could not be opened'))
      }, JOIN_LIMIT_MS)
    })
    const sent = await channel.send({ type: 'broadcast', event, payload })
    if (sent !== 'ok') throw new Error('Broadcast not accepted')
  } finally {
    await backendClient.removeChannel(channel)
  }
}

/**
 * Asks a terminal for something, as a manager of its branch: `sync-now` to send what waits and to read who works there,
 * `renew-line` after its customer display got another code.
 */
export const callTerminal = (
  terminalId: string,
  event: 'sync-now' | 'renew-line',
  isPrivate = true,
): Promise<void> => callOnce(`pos-cmd:${terminalId}`, event, { at: Date.now() }, isPrivate)
