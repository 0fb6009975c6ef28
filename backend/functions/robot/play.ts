import type { AskCall } from '../runtime/define'
import { addUpBooks } from './books'
import { look } from './checks'
import { openCompany } from './company'
import { tradeADay } from './day'
import { doorsOf } from './doors'
import { Findings } from './findings'
import { stockUp } from './goods'
import { PEOPLE } from './people'
import { SERVICE } from './service'
import { playSteps } from './steps'
import { STOCKROOM } from './stockroom'

/** A server function is cut off soon afterwards, and what it found would be lost. */
const TIME_LIMIT_MS = 130_000

export interface Played {
  startedAt: string
  findings: Findings
  /** The companies that this run has opened. */
  companies: string[]
}

/** Looks over the whole database and, while seeding is allowed, trades. Answers "busy" while another run trades. */
export async function play(call: AskCall<unknown>): Promise<Played | 'busy'> {
  const { read } = call
  const signal = AbortSignal.timeout(TIME_LIMIT_MS)
  const startedAt = new Date().toISOString()
  const [settings] = await read<{ isAllowed: boolean }>(
    'select allow_robot_seeding as "isAllowed" from platform_settings where id',
  )
  const findings = new Findings()
  if (!settings?.isAllowed) {
    await lookOver(findings, read)
    await addUpBooks(findings, read, { mayFix: false })
    return { startedAt, findings, companies: [] }
  }
  const run = crypto.randomUUID().slice(0, 8).toUpperCase()
  const [begun] = await read<{ company_id: string; neighbour_id: string }>(
    'select * from internal.begin_robot_run($1)',
    [run],
  )
  if (!begun) return 'busy'
  const { company_id: companyId, neighbour_id: neighbourId } = begun
  await lookOver(findings, read)
  await addUpBooks(findings, read, { mayFix: true })
  await trade(call, { findings, run, companyId, neighbourId, signal })
  return { startedAt, findings, companies: [companyId, neighbourId] }
}

async function lookOver(findings: Findings, read: AskCall<unknown>['read']): Promise<void> {
  for await (const { check, found, error } of look(read)) {
    const { module, name, severity, proposedFix } = check
    if (error !== null) findings.fail(module, name, error)
    else findings.add(module, name, 'none', found, { severity, proposedFix })
  }
}

interface Run {
  findings: Findings
  run: string
  companyId: string
  neighbourId: string
  signal: AbortSignal
}

async function trade({ request, read, backendUrl }: AskCall<unknown>, run: Run): Promise<void> {
  const { findings } = run
  const token = request.headers.get('authorization')?.replace(/^Bearer /i, '') ?? ''
  const apiKey = request.headers.get('apikey') ?? token
  const address = { url: backendUrl, apiKey, signal: run.signal }
  const operator = doorsOf(address, token)
  const visitor = doorsOf(address, apiKey)
  // What fails here leaves nothing to trade with, so the rest would only repeat it.
  try {
    const world = await openCompany({ ...run, operator, visitor, look: read })
    const goods = await stockUp(world)
    await playSteps(world, goods, [
      { module: 'day_end', play: tradeADay },
      ...PEOPLE,
      ...STOCKROOM,
      ...SERVICE,
    ])
    findings.add('data_population', 'The robot gets through its day', 'To the end', 'To the end')
  } catch (error) {
    findings.fail('data_population', 'The robot gets through its day', error, { severity: 'critical' })
  }
}
