import { type ChildProcess, execFileSync, spawn } from 'node:child_process'
import { existsSync, mkdtempSync, readFileSync, rmSync, statfsSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { chromium, type Page } from '@playwright/test'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import type { Backend } from '../backend/testing'
import { findBrowser } from '../scripts/browser'
import { randomFrom } from './random'
import {
  openLine,
  openRealShop,
  salesOf,
  sellBread,
  signedInStorage,
  signInCashier,
  startSite,
} from './realTill'
import { MOST_MS, seedsToPlay } from './settings'

/*
 * A till without a line sells on while something else fills its disk to the last byte. Its browser then throws away all that
 * the till has stored, and is killed on top of that. No sale is lost, and the cashier has been told.
 */
const SEEDS = seedsToPlay(1)
const DISK_MB = 250
const MOST_SALES = 4
/** The browser itself notes every half minute where it keeps what. What it forgets before, no page can bring back. */
const WRITTEN_DOWN_MS = 40_000

/** Only an administrator of the machine may add a small disk. */
function addDisk(): string | undefined {
  const folder = mkdtempSync(join(tmpdir(), 'tillora-disk-'))
  try {
    execFileSync('mount', ['-t', 'tmpfs', '-o', `size=${DISK_MB}m`, 'tmpfs', folder], { stdio: 'ignore' })
    return folder
  } catch {
    rmSync(folder, { recursive: true })
    return undefined
  }
}

const disk = addDisk()
let backend: Backend
let browser: ChildProcess | undefined
beforeAll(async () => {
  backend = await startSite()
}, MOST_MS)
afterAll(async () => {
  await backend.close()
  if (!disk) return
  await killBrowser()
  execFileSync('umount', ['-l', disk])
  rmSync(disk, { recursive: true })
})

const FLAGS = ['--headless=new', '--no-sandbox', '--no-first-run', '--disk-cache-size=1000000']

/** The runner's own browser can't be killed without it. */
async function startBrowser(profile: string): Promise<Page> {
  const portFile = join(profile, 'DevToolsActivePort')
  rmSync(portFile, { force: true })
  const flags = [...FLAGS, '--remote-debugging-port=0', `--user-data-dir=${profile}`, 'about:blank']
  browser = spawn(findBrowser(), flags, { stdio: 'ignore', detached: true })
  const port = () => (existsSync(portFile) ? readFileSync(portFile, 'utf8').split('\n')[0] : '')
  await vi.waitFor(() => expect(port()).toBeTruthy(), MOST_MS)
  const { contexts } = await chromium.connectOverCDP(`http://127.0.0.1:${port()}`).then((connected) => ({
    contexts: connected.contexts(),
  }))
  const page = await contexts[0]!.newPage()
  page.setDefaultTimeout(MOST_MS / 2)
  await page.addInitScript(() => {
    window.print = () => {}
  })
  return page
}

async function killBrowser(): Promise<void> {
  if (!browser || browser.exitCode !== null || browser.signalCode !== null) return
  const ended = new Promise((resolve) => browser!.once('exit', resolve))
  // With all the processes that it has started.
  process.kill(-browser.pid!, 'SIGKILL')
  await ended
}

function fillDisk(file: string): void {
  const { bavail, bsize } = statfsSync(disk!)
  try {
    writeFileSync(file, Buffer.alloc(bavail * bsize))
  } catch {
    // The browser has taken some of it meanwhile. There is none left.
  }
}

it.runIf(disk).each(SEEDS)('loses no sale on a full disk (seed %i)', { timeout: MOST_MS }, async (seed) => {
  const random = randomFrom(seed)
  const tenant = await openRealShop(backend)
  const line = await openLine(backend)
  const [profile, filler] = [join(disk!, `profile-${seed}`), join(disk!, 'something-else')]
  try {
    const page = await startBrowser(profile)
    // Any file of the site will do: nothing of the till has been loaded yet.
    await page.goto(`${line.url}/icons/icon.svg`)
    const { origins } = await signedInStorage(backend, tenant, line.url)
    await page.evaluate((records) => {
      for (const { name, value } of records) localStorage.setItem(name, value)
    }, origins[0]!.localStorage)
    await page.goto(`${line.url}/pos`)
    await signInCashier(page, tenant)
    const hasReserve = () =>
      page.evaluate(async () => (await (await caches.open('tillora-reserve')).keys()).length === 8)
    await vi.waitFor(async () => expect(await hasReserve()).toBe(true), {
      timeout: MOST_MS / 2,
      interval: 200,
    })
    line.cut()
    const sell = async (count: number) => {
      for (let sale = 0; sale < count; sale++) await sellBread(page)
      return count
    }
    let sold = await sell(1 + random.upTo(MOST_SALES))
    fillDisk(filler)
    sold += await sell(1 + random.upTo(MOST_SALES))
    await page.getByRole('alert').getByText('The disk of this device is full').waitFor()
    await pause(WRITTEN_DOWN_MS)

    await killBrowser()
    rmSync(filler)
    line.mend()
    const again = await startBrowser(profile)
    await again.goto(`${line.url}/pos`)
    await vi.waitFor(async () => expect(await salesOf(backend, tenant)).toBe(sold), {
      timeout: MOST_MS / 2,
      interval: 200,
    })
  } finally {
    line.close()
    await killBrowser()
    rmSync(profile, { recursive: true, force: true })
    rmSync(filler, { force: true })
  }
})
