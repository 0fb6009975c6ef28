import { mkdtempSync, rmSync } from 'node:fs'
import { type AddressInfo, connect, createServer, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Sql } from '../backend/db/database'
import { type Backend, startTestBackend } from '../backend/testing'

export interface MortalBackend {
  /** Another one after each death, at the same address. */
  alive: Backend
  /** Dies in the middle of its work, after so many more statements. Resolves when it has. */
  dieAfter: (statements: number) => Promise<void>
  revive: () => Promise<void>
  close: () => Promise<void>
}

/**
 * A backend that a drill can kill. What it had not committed by then has never been, it remembers nothing else, and
 * whoever waits for an answer gets none.
 */
export async function startMortalBackend(): Promise<MortalBackend> {
  const dataDir = mkdtempSync(join(tmpdir(), 'tillora-drill-'))
  const front = await startFront()
  let statementsLeft = Number.POSITIVE_INFINITY
  let died = () => {}

  const mortal = ({ query, exec }: Sql): Sql => {
    const live = async () => {
      if (statementsLeft-- > 0) return
      front.leadTo(null)
      died()
      throw new Error('The backend has been killed')
    }
    return {
      query: (text, params) => live().then(() => query(text, params)),
      exec: (text) => live().then(() => exec(text)),
    }
  }

  async function start(): Promise<Backend> {
    const started = await startTestBackend({ dataDir })
    const { db } = started.context
    const { transaction } = db
    const mortalTransaction: typeof transaction = (work) => transaction((sql) => work(mortal(sql)))
    Object.assign(db, mortal(db), { transaction: mortalTransaction })
    front.leadTo(started)
    return { ...started, url: front.url }
  }

  const backend: MortalBackend = {
    alive: await start(),
    dieAfter: (statements) =>
      new Promise((resolve) => {
        statementsLeft = statements
        died = resolve
      }),
    async revive() {
      await backend.alive.close()
      statementsLeft = Number.POSITIVE_INFINITY
      backend.alive = await start()
    },
    async close() {
      front.close()
      await backend.alive.close()
      rmSync(dataDir, { recursive: true })
    },
  }
  return backend
}

/** Keeps the address while no backend is alive: another process could take a port that is free. */
async function startFront() {
  const sockets = new Set<Socket>()
  let target: string | null = null

  function pass(from: Socket, to: Socket) {
    sockets.add(from)
    from.setNoDelay()
    // It closes as well.
    from.on('error', () => {})
    from.on('close', () => {
      sockets.delete(from)
      to.destroy()
    })
    from.pipe(to)
  }

  const server = createServer((client) => {
    if (!target) return client.destroy()
    const { hostname, port } = new URL(target)
    const backend = connect(Number(port), hostname)
    pass(client, backend)
    pass(backend, client)
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))

  const leadTo = (backend: Pick<Backend, 'url'> | null) => {
    target = backend?.url ?? null
    for (const socket of sockets) socket.destroy()
  }
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    leadTo,
    close() {
      leadTo(null)
      server.close()
    },
  }
}
