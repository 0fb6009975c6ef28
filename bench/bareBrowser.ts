import { spawn } from 'node:child_process'
import { existsSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { WebSocket } from 'ws'
import { findBrowser } from '../scripts/browser'

const FLAGS = ['--headless=new', '--no-sandbox', '--no-first-run', '--disable-extensions', '--disable-sync']
/** Its own start isn't to be measured with the page's. */
const SETTLED_MS = 1000

type Reply = Record<string, unknown>

/**
 * A browser that is only told what to do. The runner's own way of driving one watches each request of a page and who
 * made it, for which the browser reads all scripts a second time: half a second on a slow device.
 */
export async function startBareBrowser(profile: string) {
  const portFile = join(profile, 'DevToolsActivePort')
  rmSync(portFile, { force: true })
  const flags = [...FLAGS, '--remote-debugging-port=0', `--user-data-dir=${profile}`, 'about:blank']
  const browser = spawn(findBrowser(), flags, { stdio: 'ignore' })
  const ended = new Promise((resolve) => browser.once('exit', resolve))
  const portLines = () => (existsSync(portFile) ? readFileSync(portFile, 'utf8').split('\n') : [])
  while (portLines().length < 2) await pause(50)
  await pause(SETTLED_MS)

  const [port, path] = portLines()
  const socket = new WebSocket(`ws://127.0.0.1:${port}${path}`, { perMessageDeflate: false })
  await new Promise((resolve) => socket.once('open', resolve))
  const waiting: ((reply: { result: Reply; error?: { message: string } }) => void)[] = []
  socket.on('message', (data) => {
    const reply = JSON.parse(String(data))
    if (reply.id !== undefined) waiting[reply.id]!(reply)
  })
  const send = (method: string, params: object = {}, sessionId?: string) =>
    new Promise<Reply>((resolve, reject) => {
      const id = waiting.length
      waiting.push(({ result, error }) => (error ? reject(new Error(error.message)) : resolve(result)))
      socket.send(JSON.stringify({ id, method, params, sessionId }))
    })

  return {
    async newPage() {
      const { targetId } = await send('Target.createTarget', { url: 'about:blank' })
      const { sessionId } = await send('Target.attachToTarget', { targetId, flatten: true })
      const tell = (method: string, params?: object) => send(method, params, String(sessionId))
      return {
        tell,
        /** What the expression comes to in the page, once that is settled. */
        async ask<Answer>(expression: string): Promise<Answer> {
          const params = { expression, awaitPromise: true, returnByValue: true }
          const { result, exceptionDetails } = await tell('Runtime.evaluate', params)
          if (exceptionDetails) throw new Error(JSON.stringify(exceptionDetails))
          return (result as { value: Answer }).value
        },
        async press(key: string) {
          const typed =
            key === 'Enter' ? { key, code: key, text: '\r', windowsVirtualKeyCode: 13 } : { key, text: key }
          await tell('Input.dispatchKeyEvent', { type: 'keyDown', ...typed })
          await tell('Input.dispatchKeyEvent', { type: 'keyUp', ...typed })
        },
      }
    },
    async close() {
      await send('Browser.close')
      await ended
    },
  }
}
