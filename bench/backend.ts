/*
 * Times three jobs of the backend: starting, reading fifty sales and inserting single rows. Reads
 * and inserts go through a signed-in client, and each is paired with a similar statement sent
 * straight to the database, whose time becomes the `floor` of the figure. The timed starts use a
 * temporary folder of their own, while everything else shares one test backend, which is closed
 * even when a step throws.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { SEEDED_SIGN_INS } from '../backend/seed/people'
import { startBackend } from '../backend/server'
import { type Client, clientFor, newTenant, startTestBackend } from '../backend/testing'
import type { Figure } from './run'

const READS = 200
const INSERTS = 1_000

async function timed(work: () => PromiseLike<unknown>): Promise<number> {
  const start = performance.now()
  await work()
  return performance.now() - start
}

function median(values: number[]): number {
  // Sorts a copy, so the caller's array keeps its order. An even count gives the upper of the two
  // middle values: of 200 reads, index 100, the 101st shortest. An empty array gives NaN.
  return values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? Number.NaN
}

async function startToAnswer(dataDir: string): Promise<number> {
  // Filled in from within the timed callback, so that shutting down happens after the clock has
  // stopped.
  let close = async () => {}
  const ms = await timed(async () => {
    const backend = await startBackend({ port: 0, dataDir, say: () => {} })
    close = backend.close
    // The time ends with an answer over HTTP, not when `startBackend` resolves.
    await fetch(`${backend.url}/auth/v1/health`)
  })
  await close()
  return ms
}

async function readFifty(client: Client): Promise<void> {
  const { data, error } = await client
    .from('sales')
    .select()
    .order('created_at', { ascending: false })
    .limit(50)
  // The client hands errors back instead of throwing them, and a failed read must not count as a
  // quick one.
  if (error) throw error
  if (data.length !== 50) throw new Error(`Expected 50 sales, read ${data.length}`)
}

export async function measureBackend(): Promise<Figure[]> {
  // The first start after a change to the schema builds the demo company; the later ones copy it.
  const backend = await startTestBackend()
  try {
    const folder = await mkdtemp(join(tmpdir(), 'tillora-bench-'))
    const dataDir = join(folder, 'data')
    const firstStart = await startToAnswer(dataDir)
    // Has to follow the first start in the same folder, whose data it finds there.
    const nextStart = await startToAnswer(dataDir)
    await rm(folder, { recursive: true })

    const owner = await clientFor(backend, await personOf(backend, SEEDED_SIGN_INS[0]!.email))
    const { db } = backend.context
    const newest = 'select * from sales order by created_at desc limit 50'
    const reads: number[] = []
    const bareReads: number[] = []
    for (let count = 0; count < READS; count++) {
      reads.push(await timed(() => readFifty(owner)))
      // Taken in turns with the client's read, so that a busy moment of the machine weighs on
      // both.
      bareReads.push(await timed(() => db.query(newest)))
    }

    const tenant = await newTenant(backend)
    const manager = await clientFor(backend, tenant.people.customer_admin)
    let inserts = 0
    let bareInserts = 0
    for (let count = 0; count < INSERTS; count++) {
      // Inserts are added up, not reduced to a median: the figure is the total for all 1,000.
      inserts += await timed(async () => {
        const { error } = await manager
          .from('product_categories')
          .insert({ customer_id: tenant.id, name: `Category ${count}` })
        if (error) throw error
      })
      const insert = 'insert into product_categories (customer_id, name) values ($1, $2)'
      // The prefix `Bare` keeps these names apart from the `Category` rows of the same tenant.
      bareInserts += await timed(() => db.query(insert, [tenant.id, `Bare ${count}`]))
    }
    return [
      { what: 'start to first answer, new data folder', value: firstStart, unit: 'ms', aim: 2_000 },
      { what: 'start to first answer, existing data', value: nextStart, unit: 'ms', aim: 2_000 },
      {
        what: '50 rows under row-level security, median',
        value: median(reads),
        unit: 'ms',
        floor: median(bareReads),
        aim: 5,
      },
      { what: '1,000 single-row inserts', value: inserts, unit: 'ms', floor: bareInserts },
    ]
  } finally {
    await backend.close()
  }
}

async function personOf(backend: Awaited<ReturnType<typeof startTestBackend>>, email: string) {
  const { rows } = await backend.context.db.query<{ id: string }>(
    'select id from auth.users where email = $1',
    [email],
  )
  return rows[0]!
}
