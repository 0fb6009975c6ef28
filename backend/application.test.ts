import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { request } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { builtApplication, liveApplication } from './application'
import { type Backend, startTestBackend } from './testing'

let dist: string
let backend: Backend
beforeAll(async () => {
  dist = mkdtempSync(join(tmpdir(), 'built-'))
  mkdirSync(join(dist, 'assets'))
  writeFileSync(join(dist, 'index.html'), '<h1>Tillora</h1>')
  writeFileSync(join(dist, 'join.html'), '<h1>Join</h1>')
  writeFileSync(join(dist, 'home.html'), '<h1>Welcome</h1>')
  writeFileSync(join(dist, 'sw.js'), '// worker')
  writeFileSync(join(dist, 'assets/till-a1b2.js'), 'x'.repeat(5000))
  mkdirSync(join(dist, 'downloads'))
  const script = "'{{BACKEND}}/functions' '{{ANON_KEY}}'\n'{{SITE}}'\n"
  writeFileSync(join(dist, 'downloads/install-qz-cert.cmd'), script)
  writeFileSync(join(dist, 'downloads/install-qz-cert.sh'), "'{{BACKEND}}'\n")
  backend = await startTestBackend({ site: () => builtApplication(dist) })
})
afterAll(async () => {
  await backend.close()
  rmSync(dist, { recursive: true })
})

it.each([
  // A screen's address, also one whose token looks like a file's ending.
  ['/join/v/eyJh.eyJz.c2ln', 'text/html', 200, 'no-cache'],
  ['/sw.js', '*/*', 200, 'no-cache'],
  ['/assets/till-a1b2.js', '*/*', 200, 'public, max-age=31536000, immutable'],
  // A script of an older release: a page in its place would break the screen that asks for it.
  ['/assets/till-0000.js', '*/*', 404, null],
  ['/../keys.json', '*/*', 404, null],
])('serves %s', async (path, accept, status, caching) => {
  const response = await fetch(backend.url + path, { headers: { accept } })
  expect([response.status, response.headers.get('cache-control')]).toEqual([status, caching])
  expect(response.headers.get('content-security-policy')).toBe("frame-ancestors 'self'")
  expect(response.headers.get('x-content-type-options')).toBe('nosniff')
})

it('gives guests the small page, and everybody else the application', async () => {
  const read = async (path: string) =>
    (await fetch(backend.url + path, { headers: { accept: 'text/html' } })).text()
  expect(await read('/join/a1/b2')).toBe('<h1>Join</h1>')
  expect(await read('/count/a1')).toBe('<h1>Join</h1>')
  expect(await read('/joint')).toBe('<h1>Tillora</h1>')
})

// Tills keep what they find there for a start without a line, and reload when it has changed.
it('shows people the first page at the address where devices look for the application', async () => {
  const read = async (accept: string) => (await fetch(backend.url, { headers: { accept } })).text()
  expect(await read('text/html,application/xhtml+xml,*/*;q=0.8')).toBe('<h1>Welcome</h1>')
  expect(await read('*/*')).toBe('<h1>Tillora</h1>')
})

// Windows shops run what they get here as administrators: it must ask this server, and be a file that Windows can read.
it('tells the installers where they came from, unless a request names an address that would run as a command', async () => {
  const script = await (await fetch(`${backend.url}/downloads/install-qz-cert.cmd`)).text()
  expect(script).toBe(`'${backend.url}/functions' 'tillora-local'\r\n'${backend.url}'\r\n`)
  const shell = await (await fetch(`${backend.url}/downloads/install-qz-cert.sh`)).text()
  expect(shell).toBe(`'${backend.url}'\n`)
  const answer = new Promise((answered) =>
    request(
      `${backend.url}/downloads/install-qz-cert.sh`,
      { headers: { host: "x';reboot;'" } },
      answered,
    ).end(),
  )
  expect(await answer).toMatchObject({ statusCode: 400 })
})

it('compresses scripts and leaves the backend its own addresses', async () => {
  const script = await fetch(`${backend.url}/assets/till-a1b2.js`)
  expect(script.headers.get('content-encoding')).toBe('gzip')
  expect((await script.text()).length).toBe(5000)
  const unknown = await fetch(`${backend.url}/functions/v1/none`, { headers: { accept: 'text/html' } })
  expect(unknown.status).toBe(404)
})

// With the keys in the data folder anybody on the same network could read and change every company.
it('serves from the sources what pages are made of, and nothing beside it', async () => {
  const live = await startTestBackend({ site: liveApplication })
  const statusOf = async (path: string) => (await fetch(live.url + path)).status
  expect(await statusOf('/src/shared/money.ts')).toBe(200)
  expect((await fetch(live.url)).headers.get('x-content-type-options')).toBe('nosniff')
  // The development server throws at such an address, which would end the process.
  const answer = new Promise((answered) => request(live.url, { path: 'http://[' }, answered).end())
  expect(await answer).toMatchObject({ statusCode: 400 })
  for (const path of ['/package.json', '/package.json?raw', '/backend/server.ts'])
    expect(await statusOf(path), path).toBe(403)
  await live.close()
}, 300_000)
