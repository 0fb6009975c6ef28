import { buildApplication, builtApplication, PAGES_IN_USE } from './application'
import { carriersOf } from './delivery/carriers'
import { startDelivery } from './delivery/deliver'
import { inviteFirstOperator } from './firstOperator'
import { startBackend } from './server'
import { StartError } from './startError'
import { startTimedJobs } from './timedJobs'

/*
 * The start for companies: real messages, no demonstration and nothing that only practises.
 */

/** What nobody can do without, and how it looks. */
const NEEDED: Record<string, [form: RegExp, what: string]> = {
  TILLORA_PUBLIC_URL: [/^https:\/\/[^/]+$/, 'the address that people open, such as https://till.example'],
  MAIL_URL: [/^smtps?:\/\//, 'the mail server, such as smtps://user:password@mail.example'],
  MAIL_FROM: [/@/, 'the sender of mails, such as Tillora <till@shop.example>'],
  OPERATOR_EMAIL: [/^\S+@\S+\.\S+$/, 'who runs this installation'],
  VITE_TURNSTILE_SITE_KEY: [/./, "the bot check's site key: free, for the address above"],
  TURNSTILE_SECRET_KEY: [/./, 'its secret key'],
  SMS_GATEWAY_URL: [/^https?:\/\//, 'what sends SMS: no cashier opens a till without a code by phone'],
}

const DATABASE = /^postgres(ql)?:\/\//

/** Settings of a practice start, which would open doors here. */
const FOR_PRACTICE = ['TURNSTILE_BYPASS', 'CARD_CHECKOUT', 'WEB_SHOPS_ANYWHERE']

function checkSettings(env: NodeJS.ProcessEnv): void {
  // A # or / in a password ends the address too early.
  const fits = (name: string, form: RegExp) =>
    form.test(env[name] ?? '') && (!name.endsWith('_URL') || URL.canParse(env[name]!))
  const missing = Object.entries(NEEDED).filter(([name, [form]]) => !fits(name, form))
  const lines = missing.map(([name, [, what]]) => `  ${name}: ${what}`)
  if (env.DATABASE_URL && !fits('DATABASE_URL', DATABASE)) {
    lines.push('  DATABASE_URL: the database server, such as postgres://user:password@127.0.0.1/tillora')
  }
  if (lines.length > 0) {
    throw new StartError(
      `These settings are missing or have another form (docs/hosting.md; within an address, %23 is # and %2F is /):\n${lines.join('\n')}`,
    )
  }
}

async function serve(): Promise<void> {
  checkSettings(process.env)
  // Uploaded papers and the embedded database are nobody else's on this machine.
  process.umask(0o077)
  // Pages ask for the bot check only at the address that they know to be theirs.
  process.env.VITE_PRODUCTION_ORIGIN ||= process.env.TILLORA_PUBLIC_URL
  await buildApplication(console.log, PAGES_IN_USE)
  const backend = await startBackend({
    settings: Object.fromEntries(FOR_PRACTICE.map((name) => [name, ''])),
    purpose: 'business',
    site: () => builtApplication(PAGES_IN_USE),
  })
  const { context } = backend
  const carriers = carriersOf(context.setting)
  const stopDelivery = await startDelivery(context.db, carriers)
  const email = context.setting('OPERATOR_EMAIL')!
  if (await inviteFirstOperator(context, email)) console.log(`${email} gets a mail with the way in.`)
  const stopTimedJobs = startTimedJobs(context)
  for (const signal of ['SIGINT', 'SIGTERM'] as const) {
    process.once(signal, async () => {
      await Promise.all([stopTimedJobs(), stopDelivery()])
      await backend.close()
      process.exit()
    })
  }
  console.log(`Tillora answers at ${backend.url} for ${context.publicUrl()}.`)
}

serve().catch((error: Error) => {
  console.error(error instanceof StartError ? error.message : error)
  process.exit(1)
})
