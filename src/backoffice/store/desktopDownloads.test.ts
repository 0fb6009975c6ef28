import { afterEach, expect, it, vi } from 'vitest'
import { findDownloads, MANIFEST_URL, readManifest } from './desktopDownloads'

afterEach(() => vi.unstubAllGlobals())

/** A host with these files. It answers every other path with the application's own page, as hosts of one-page sites do. */
function host(files: Record<string, BodyInit>) {
  vi.stubGlobal('fetch', async (url: string) => {
    const file = files[url]
    const type = file === undefined ? 'text/html; charset=utf-8' : 'application/octet-stream'
    return new Response(file ?? '<!doctype html>', { headers: { 'content-type': type } })
  })
}

it('offers a download only where its address answers with a file', async () => {
  host({ '/downloads/Tillora-Setup.exe': 'MZ' })
  expect((await findDownloads()).map(({ url }) => url)).toEqual(['/downloads/Tillora-Setup.exe'])
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('Failed to fetch')))
  expect(await findDownloads()).toEqual([])
})

it('shows the published version, and the one that is built in where none can be read', async () => {
  host({ [MANIFEST_URL]: JSON.stringify({ version: '1.0.160', releaseNotes: 'Faster.' }) })
  expect(await readManifest()).toEqual({
    manifest: { version: '1.0.160', releaseNotes: 'Faster.' },
    isPublished: true,
    checkedAt: expect.any(Number),
  })
  const builtIn = { manifest: { version: '1.0.152' }, isPublished: false }
  host({})
  expect(await readManifest()).toEqual(builtIn)
  vi.stubGlobal('fetch', async () => new Response('', { status: 404 }))
  expect(await readManifest()).toEqual({ ...builtIn, checkedAt: expect.any(Number) })
})
