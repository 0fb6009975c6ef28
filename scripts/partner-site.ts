import { randomUUID } from 'node:crypto'
import { createInterface } from 'node:readline'
import { startStandInSite } from '../backend/partner/standIn'

/*
 * The partner's site, to try the connection with: `npx tsx scripts/partner-site.ts`. The backend is started with
 * `TQ_ONLINE_EVENTS_URL`, as printed here; the operator's page "TQ Online Sync" gives the code.
 */

const backendUrl = process.env.TILLORA_URL ?? 'http://localhost:5180'
const site = await startStandInSite({
  backendUrl: () => backendUrl,
  port: Number(process.env.PARTNER_SITE_PORT ?? 5191),
  onEvent: ({ event_type, payload }) => console.log(`  ${event_type} ${JSON.stringify(payload)}`),
})

console.log(`
  TQ_ONLINE_EVENTS_URL=${site.eventsUrl}

  claim ABCD EFGH JKLM   somebody types the code in
  deal_won               a deal is won; other events go by their names too
  away                   the site answers nothing, until it is typed again
`)

for await (const line of createInterface({ input: process.stdin })) {
  const [word = '', ...more] = line.trim().split(/\s+/)
  if (word === 'away') {
    site.isAway = !site.isAway
    console.log(site.isAway ? '  away' : '  back')
  } else if (word === 'claim') {
    const { status, reply } = await site.claim(more.join(''))
    console.log(status === 200 ? '  connected' : `  ${reply.error}`)
  } else if (word) {
    const payload = { company_name: 'Padstal', name: 'Naledi Khumalo', email: 'naledi@padstal.example' }
    console.log(`  ${await site.tell({ event_id: randomUUID(), event_type: word, payload })}`)
  }
}
await site.close()
