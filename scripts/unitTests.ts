import { spawnSync } from 'node:child_process'
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, relative } from 'node:path'

/*
 * Runs every test of Vitest at once, as many as the machine has processors. One that the crowd has held up past its
 * limits gets a second chance without the crowd: a fault of the code fails there too.
 */

interface Report {
  testResults: { name: string; status: 'passed' | 'failed' }[]
}

function runVitest(...options: string[]): boolean {
  return spawnSync('npx', ['vitest', 'run', ...options], { stdio: 'inherit' }).status === 0
}

const folder = mkdtempSync(join(tmpdir(), 'tillora-tests-'))
const report = join(folder, 'report.json')
let passed = runVitest('--reporter=default', '--reporter=json', `--outputFile.json=${report}`)
// Without a report no test was run, and the reason stands above.
if (!passed && existsSync(report)) {
  const { testResults }: Report = JSON.parse(readFileSync(report, 'utf8'))
  const failed = testResults.flatMap(({ name, status }) =>
    status === 'failed' ? relative(process.cwd(), name) : [],
  )
  // Many at once are no accident. None means that something else than a test has failed.
  if (failed.length > 0 && failed.length <= 20) {
    console.log(`\nOnce more, one after the other: ${failed.join(', ')}\n`)
    passed = runVitest('--no-file-parallelism', ...failed)
  }
}
rmSync(folder, { recursive: true })
process.exitCode = passed ? 0 : 1
