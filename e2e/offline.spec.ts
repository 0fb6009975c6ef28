import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { createServer, type Server } from 'node:http'
import { tmpdir } from 'node:os'
import { extname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { expect, type Page, test } from '@playwright/test'
import { build } from 'vite'

const PORT = 5465
const ADDRESS = `http://localhost:${PORT}/`
const project = (path: string) => fileURLToPath(new URL(`../${path}`, import.meta.url))

const TYPES: Record<string, string> = { '.js': 'text/javascript', '.css': 'text/css', '.html': 'text/html' }

let server: Server
let folder: string
/** The build that is published. */
let site: string

/** The least helpful of hosts: nothing stays in the browser's own cache, and a missing file is the page. */
async function goOnline(): Promise<void> {
  server = createServer((request, response) => {
    const wanted = join(site, new URL(request.url!, ADDRESS).pathname)
    const file = extname(wanted) && existsSync(wanted) ? wanted : join(site, 'index.html')
    response.setHeader('cache-control', 'no-store')
    response.setHeader('content-type', TYPES[extname(file)] ?? 'application/octet-stream')
    response.end(readFileSync(file))
  })
  await new Promise<void>((resolve) => server.listen(PORT, resolve))
}

/** Nothing answers any more: neither page nor worker is told that it is offline. */
async function goOffline(): Promise<void> {
  server.closeAllConnections()
  await new Promise((resolve) => server.close(resolve))
}

/**
 * The worker keeps the page last, when it has everything that the page needs: hundreds of files, which take a busy machine
 * as long as they take.
 */
const isKept = (page: Page, text: string) =>
  expect
    .poll(
      () =>
        page.evaluate(async () => {
          const kept = await (await caches.open('tillora-app-shell-v9')).match('/')
          return kept?.text()
        }),
      { timeout: 0 },
    )
    .toContain(text)

test.beforeAll(() => {
  folder = mkdtempSync(join(tmpdir(), 'tillora-builds-'))
})
test.afterAll(() => rmSync(folder, { recursive: true }))
test.beforeEach(goOnline)
test.afterEach(goOffline)

/** A small application with the real worker, for it must tell which build it is. */
async function buildNamed(name: string): Promise<{ site: string; script: string }> {
  const outDir = join(folder, name)
  const result = await build({
    root: project('e2e/support/offlineApp'),
    configFile: project('vite.config.ts'),
    logLevel: 'warn',
    define: { BUILD: JSON.stringify(name) },
    build: { outDir, emptyOutDir: false },
  })
  const script = (result as { output: { fileName: string; isEntry?: boolean }[] }).output.find(
    (o) => o.isEntry,
  )!
  return { site: outDir, script: script.fileName }
}

test('a terminal opens without a network after its first visit', async ({ page }) => {
  site = project('dist')
  await page.goto(`${ADDRESS}terminal-login`)
  const heading = page.getByRole('heading').first()
  const before = await heading.innerText()
  await isKept(page, '/assets/')
  await goOffline()
  await page.reload()
  await expect(heading).toHaveText(before)

  await goOnline()
  await page.goto(`${ADDRESS}terminal-login?sw=off`)
  const registrations = () =>
    page.evaluate(async () => (await navigator.serviceWorker.getRegistrations()).length)
  await expect.poll(registrations).toBe(0)
})

test('a new build replaces the old one, and neither is ever half there', async ({ context, page }) => {
  const [first, second] = [await buildNamed('first build'), await buildNamed('second build')]
  site = first.site
  await page.goto(`${ADDRESS}pos`)
  await isKept(page, first.script)
  await goOffline()
  await page.reload()
  await expect(page.getByRole('heading')).toHaveText('first build')

  // A till that nobody touches goes on with the old build while another window brings the new one.
  site = second.site
  await goOnline()
  const other = await context.newPage()
  await other.goto(`${ADDRESS}reports?period=week`)
  await expect(other.getByRole('heading')).toHaveText('second build')
  await isKept(other, second.script)
  await other.reload()
  await page.getByRole('button').click()
  await expect(page.locator('p')).toHaveText('screen of the first build')

  await goOffline()
  await page.reload()
  await expect(page.getByRole('heading')).toHaveText('second build')
  await page.getByRole('button').click()
  await expect(page.locator('p')).toHaveText('screen of the second build')

  // Nobody needs the first build any more.
  await goOnline()
  await page.reload()
  await expect
    .poll(() =>
      page.evaluate(async (script) => {
        const kept = await (await caches.open('tillora-app-shell-v9')).keys()
        return kept.filter(({ url }) => url.endsWith(script)).length
      }, first.script),
    )
    .toBe(0)
})

test('a page that started without a network moves to the newest build with one reload', async ({ page }) => {
  const [first, second] = [await buildNamed('old build'), await buildNamed('new build')]
  site = first.site
  await page.clock.install()
  await page.goto(ADDRESS)
  await isKept(page, first.script)
  await goOffline()
  await page.reload()
  await expect(page.getByRole('heading')).toHaveText('old build')

  site = second.site
  await goOnline()
  let loads = 0
  page.on('load', () => loads++)
  await page.clock.runFor('00:06')
  await expect(page.getByRole('heading')).toHaveText('new build')
  await page.clock.runFor('30:00')
  expect(loads).toBe(1)
})
