/*
 * Runs the worker's answering functions in Node against a fake `caches` and a fake `fetch`, and
 * checks which requests they take, what they return and what stays stored. A test fills `network`
 * with answers by address, calls a function, and then looks at its response or at the caches. Work
 * that the functions hand to `keepAlive` goes on after they answer, so a test that depends on what
 * was stored waits for `backgroundDone` first. State and stubs are set anew before each test.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { createFakeCaches } from '@/testing/fakeCaches'
import { answerAsset, answerPage, isApplicationKept, keepApplication, SHELL_CACHE } from './applicationCache'
import { answerImage, evictImage, trimCache } from './imageAnswers'
import { IMAGE_CACHE, META_CACHE, metaKey } from './imageCaches'
import { kindOf } from './requestKind'

const SITE = 'https://tillora.test'
const STORE = 'https://files.test/storage/v1'
const DAY = 24 * 60 * 60_000

/** What the network answers by address. Without an answer there is no network. */
let network: Record<string, () => Response>
let asked: string[]
let background: Promise<unknown>[]
const keepAlive = (work: Promise<unknown>) => void background.push(work)
/**
 * Empties the list as it waits, so each call covers just the work added since the last one. A
 * rejected promise in it fails the test.
 */
const backgroundDone = () => Promise.all(background.splice(0))

beforeEach(() => {
  network = {}
  asked = []
  background = []
  vi.stubGlobal('caches', createFakeCaches())
  // Relative paths, as `keepApplication` fetches them, are completed with the site's origin. Keys
  // in `network` leave that origin out, while addresses on other hosts stay whole. Each answer is
  // a function because a response's body can be read only once.
  vi.stubGlobal('fetch', async (target: Request | string) => {
    const { url } = new Request(new URL(target instanceof Request ? target.url : target, SITE))
    asked.push(url.replace(SITE, ''))
    const answer = network[url.replace(SITE, '')]
    if (!answer) throw new TypeError('Failed to fetch')
    return answer()
  })
})

/** Node makes no requests as a browser's page would: their kind is put on afterwards. */
function request(url: string, fields: Partial<Request> = {}): Request {
  // The constructor throws for mode `navigate`, and these fields are getters without setters, so
  // they are defined on the finished object. `no-cors` is what a plain picture or script tag
  // sends.
  const made = new Request(new URL(url, SITE), { method: fields.method })
  for (const [field, value] of Object.entries({ mode: 'no-cors', ...fields })) {
    Object.defineProperty(made, field, { value })
  }
  return made
}

describe('what the worker answers', () => {
  const page = { mode: 'navigate', destination: 'document' } as const
  // The same address can change its kind with its fields: a `.csv` that is navigated to is refused
  // for its extension, while `/?_vc=` matches no rule and so reaches the real site.
  it.each<[string, Partial<Request>, string]>([
    ['/pos', page, 'page'],
    ['/count/abc?pin=1', page, 'page'],
    // Kept as the application's page, either would be what the next start without a network opens.
    ['/downloads/Tillora-Setup.zip', page, 'other'],
    ['/templates/products.csv', page, 'other'],
    ['/auth/v1/verify?token=x', page, 'other'],
    ['/assets/index-B_LfmP4o.js', { destination: 'script' }, 'asset'],
    ['/?_vc=1767225600000', {}, 'other'],
    ['/terminal-version.json', {}, 'other'],
    ['/rest/v1/sales', { method: 'POST' }, 'other'],
    [`${STORE}/object/public/product-images/abc`, {}, 'image'],
    ['https://cdn.test/logo', { destination: 'image' }, 'image'],
    // Somebody's identity document must not stay on a till.
    [`${STORE}/object/sign/client-documents/id.png?token=x`, { destination: 'image' }, 'other'],
  ])('%s %o: %s', (url, fields, kind) => {
    expect(kindOf(request(url, fields), SITE)).toBe(kind)
  })
})

describe('the application', () => {
  const html = (script: string) => () =>
    new Response(`<script type="module" src="/assets/${script}.js"></script>`, {
      headers: { 'content-type': 'text/html; charset=utf-8' },
    })
  const script = () => new Response('', { headers: { 'content-type': 'text/javascript' } })
  // The picture isn't code, so it is neither downloaded nor missed when the build is checked.
  const files = ['/assets/a.js', '/assets/a-pos.js', '/assets/hero.jpg']
  const kept = async () =>
    (await (await caches.open(SHELL_CACHE)).keys()).map(({ url }) => url.slice(SITE.length))
  const open = (url = '/pos') => answerPage(request(url), keepAlive, async () => {})

  it('is kept whole or not at all', async () => {
    // The second script comes as HTML with status 200, which must count as missing. The page is
    // stored last, so this failure leaves no `/` behind.
    network = { '/assets/a.js': script, '/assets/a-pos.js': html('a') }
    await expect(keepApplication(html('a')(), files)).rejects.toThrow('/assets/a-pos.js is missing')
    expect(await kept()).not.toContain('/')
    expect(await isApplicationKept(files)).toBe(false)

    // What is there already isn't fetched again.
    network = { '/assets/a-pos.js': script }
    // The failed turn before this one must not block the queue.
    expect(await keepApplication(html('a')(), files)).toBe(true)
    expect(await isApplicationKept(files)).toBe(true)
    await (await caches.open(SHELL_CACHE)).delete('/assets/a.js')
    expect(await isApplicationKept(files)).toBe(false)
    await (await caches.open(SHELL_CACHE)).put('/assets/a.js', script())
    expect((await kept()).sort()).toEqual(['/', '/assets/a-pos.js', '/assets/a.js'])
    // This page names `/assets/b.js`, which isn't in `files`, so the stored page of `a` stays and
    // still opens.
    expect(await keepApplication(html('b')(), files)).toBe(false)
    expect(await (await open()).text()).toContain('a.js')
  })

  it('opens without a network, with a site in trouble and on a line that leads nowhere', async () => {
    expect((await open()).status).toBe(503)
    expect((await open('/terminal-login?terminal=1')).type).toBe('error')

    network = {
      '/assets/a.js': script,
      '/assets/a-pos.js': script,
      '/pos': () => new Response('', { status: 502 }),
    }
    // With nothing stored, the waiting page takes over the site's own status. Once the build is
    // kept, the same 502 gives way to the stored page.
    expect((await open()).status).toBe(502)
    await keepApplication(html('a')(), files)
    expect((await open()).status).toBe(200)
    // Fake timers must be in place before `open()` starts its three seconds of patience.
    vi.useFakeTimers()
    vi.stubGlobal('fetch', () => new Promise(() => {}))
    const answer = open()
    await vi.advanceTimersByTimeAsync(3000)
    expect((await answer).status).toBe(200)
    vi.useRealTimers()
  })

  it('never keeps the page that some hosts send for a missing script', async () => {
    network = { '/assets/old.js': html('a') }
    await answerAsset(request('/assets/old.js'), keepAlive)
    await backgroundDone()
    expect(await kept()).toEqual([])
    network = {}
    expect((await answerAsset(request('/assets/old.js'), keepAlive)).status).toBe(504)
  })
})

describe('an image', () => {
  const url = `${STORE}/object/public/product-images/pie.png`
  const thumb = `${STORE}/render/image/public/product-images/pie.png?width=300`
  const picture = (text: string) => () => new Response(text)
  // Waits for storing and refreshing, so the next call sees their result.
  const show = async (address: string, fields?: Partial<Request>) => {
    const answer = await answerImage(request(address, fields), keepAlive)
    await backgroundDone()
    return answer.ok ? answer.text() : answer.status
  }
  async function keep(cacheName: string, address: string, text: string, ageInDays?: number) {
    await (await caches.open(cacheName)).put(address, new Response(text))
    if (ageInDays === undefined) return
    const stamp = new Response(String(Date.now() - ageInDays * DAY))
    await (await caches.open(META_CACHE)).put(metaKey(address), stamp)
  }

  // The limit is seven days: at 6 nothing is fetched, at 8 the old image is returned first and the
  // new one is stored for the second look.
  it.each([
    [6, 'old'],
    [8, 'new'],
  ])('kept for %i days shows at once, and then as %s', async (age, then) => {
    await keep(IMAGE_CACHE, url, 'old', age)
    network = { [url]: picture('new') }
    expect(await show(url)).toBe('old')
    expect(await show(url)).toBe(then)
  })

  it('shows offline in another size, and from the caches of an earlier version', async () => {
    await keep('tillora-product-images-v8', url, 'pie')
    // The resized address loses its query and becomes the full-size one, which the v8 cache holds.
    expect(await show(thumb)).toBe('pie')
    expect(await show(`${STORE}/object/public/product-images/cake.png`)).toBe(504)
  })

  it('is fetched anew after it was replaced, and when the page asks for a fresh one', async () => {
    await keep(IMAGE_CACHE, `${url}?v=1`, 'old', 1)
    await keep('tillora-product-images-v8', url, 'older')
    network = { [url]: picture('new'), [`${url}?v=1`]: picture('newest') }
    // Must also clear the v8 cache, or `older` would be found there before the network is asked.
    await evictImage(url)
    expect(await show(url)).toBe('new')
    network[url] = picture('newest')
    expect(await show(url, { cache: 'reload' })).toBe('newest')
    expect(await show(url)).toBe('newest')
  })

  it('that only a screen may show is not handed to a receipt that reads its bytes', async () => {
    const opaque = Object.defineProperty(new Response('?'), 'type', { value: 'opaque' })
    // A real clone would lose the type that was put on.
    opaque.clone = () => opaque
    await (await caches.open(IMAGE_CACHE)).put(url, opaque)
    network = { [url]: picture('bytes') }
    expect((await answerImage(request(url), keepAlive)).type).toBe('opaque')
    expect(await show(url, { mode: 'cors' })).toBe('bytes')
  })

  it('goes only when there are too many and it is older than a week', async () => {
    // Ages run from 0.5 to 9.5 days, so only the images 7, 8 and 9 may go. With a limit of 9 the
    // oldest goes; with a limit of 2 the excess is 7, yet just two more are old enough, and 7
    // remain.
    for (let at = 0; at < 10; at++) await keep(IMAGE_CACHE, `${url}?${at}`, '', at + 0.5)
    const [images, meta] = [await caches.open(IMAGE_CACHE), await caches.open(META_CACHE)]
    await trimCache(images, meta, 9)
    expect((await images.keys()).map(({ url }) => url.at(-1)).join('')).toBe('012345678')
    await trimCache(images, meta, 2)
    expect(await images.keys()).toHaveLength(7)
    expect(await meta.keys()).toHaveLength(7)
  })
})
