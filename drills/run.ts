import { spawn } from 'node:child_process'
import { availableParallelism } from 'node:os'
import { parseArgs } from 'node:util'
import { buildApplication } from '../backend/application'

/*
 * Plays the drills with many seeds: `npm run drill -- --seeds 1000`, or one again: `npm run drill -- --seed 4711`.
 * Each process has a backend of its own and its share of the seeds.
 */
const { values } = parseArgs({ options: { seeds: { type: 'string' }, seed: { type: 'string' } } })
const first = Number(values.seed ?? Math.floor(Math.random() * 2 ** 31))
const count = Number(values.seeds ?? (values.seed ? 1 : 100))
if (!Number.isInteger(first) || !Number.isInteger(count) || count < 1) {
  console.error('Usage: npm run drill -- [--seeds 1000] [--seed 4711]')
  process.exit(2)
}

// Some drills run it in a real browser, and all processes share it.
await buildApplication(console.info)

const processes = Math.min(Math.ceil(availableParallelism() / 2), Math.ceil(count / 10))
const share = Math.ceil(count / processes)
console.info(`Seeds ${first} to ${first + count - 1}`)

const results = Array.from({ length: processes }, (_, at) => {
  const from = first + at * share
  const seeds = Math.min(share, first + count - from)
  return new Promise<number>((resolve) => {
    const env = { ...process.env, DRILL_SEED: String(from), DRILL_SEEDS: String(seeds) }
    const vitest = spawn('npx', ['vitest', 'run', 'drills', '--reporter=dot'], { env, stdio: 'inherit' })
    vitest.on('exit', (code) => resolve(code ?? 1))
  })
})
process.exit(Math.max(...(await Promise.all(results))))
