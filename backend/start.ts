import { randomUUID } from 'node:crypto'
import { buildApplication, builtApplication, liveApplication } from './application'
import { signInList } from './seed/signInList'
import { tradeOn } from './seed/tradeOn'
import { type Backend, startBackend } from './server'
import { StartError } from './startError'
import { startTimedJobs } from './timedJobs'

const say = (line: string) => console.log(line)

async function start(): Promise<void> {
  const live = process.argv.includes('--dev')
  if (!live) await buildApplication(say)
  // The provider of the bot check knows no local addresses.
  const settings: Record<string, string | undefined> = {
    TURNSTILE_BYPASS: process.env.TURNSTILE_BYPASS ?? 'true',
    // Nor is there anybody to take a card, unless he is named. Beside him a page that takes no money would settle every bill.
    CARD_CHECKOUT: process.env.PAYMENT_GATEWAY_URL ? '' : (process.env.CARD_CHECKOUT ?? 'practice'),
  }
  const backend = await startBackend({
    say,
    settings,
    site: live ? liveApplication : () => builtApplication(),
  })
  settings.TILLORA_PUBLIC_URL = process.env.TILLORA_PUBLIC_URL ?? backend.url
  if (settings.CARD_CHECKOUT === 'practice') {
    settings.PAYMENT_GATEWAY_KEY = randomUUID()
    settings.PAYMENT_GATEWAY_URL = `${backend.url}/functions/v1/practice-gateway`
  }
  await printMessages(backend)
  const stopTimedJobs = startTimedJobs(backend.context)
  const stopTrading = startTrading(backend)
  stopOnSignal(backend, () => Promise.all([stopTimedJobs(), stopTrading()]))
  say(`\n${signInList()}\n\n  Tillora is ready: ${backend.url}\n\n  Stop it with Ctrl+C.\n`)
}

const MEANS: Record<string, string> = { email: 'E-mail', sms: 'SMS', push: 'Message' }

/** Nothing is sent from a local start, and a newcomer still needs the codes that people get by SMS or e-mail. */
async function printMessages({ context: { db } }: Backend): Promise<void> {
  await db.listen('outbox', async (id) => {
    const { rows } = await db.query<{
      kind: string
      recipient: string
      subject: string | null
      body: string
    }>('select kind, recipient, subject, body from internal.outbox where id = $1', [id])
    for (const { kind, recipient, subject, body } of rows) {
      say(`\n  ${MEANS[kind]} to ${recipient}${subject ? `: ${subject}` : ''}\n  ${body}\n`)
    }
  })
}

/** Whoever looks at the demonstration finds a day in full swing. Nobody waits for it. */
function startTrading({ context: { db } }: Backend): () => Promise<void> {
  const closing = new AbortController()
  const trading = tradeOn(db, closing.signal).catch((error) =>
    console.error('The demonstration could not trade on:', error),
  )
  return () => {
    closing.abort()
    return trading
  }
}

function stopOnSignal(backend: Backend, stopWork: () => Promise<unknown>): void {
  for (const signal of ['SIGINT', 'SIGTERM'] as const) {
    process.once(signal, async () => {
      await stopWork()
      await backend.close()
      process.exit()
    })
  }
}

start().catch((error: Error) => {
  console.error(error instanceof StartError ? error.message : error)
  process.exit(1)
})
