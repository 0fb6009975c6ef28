/*
 * Checks how picture addresses become thumbnail addresses, in a browser and in the desktop shell,
 * and how pictures are stored ahead of need. The storing tests run against a fake cache and a fake
 * fetch, so the number of fetch calls shows what was really asked for.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { createShell } from '@/core/shell/standIn'
import { createFakeCaches } from '@/testing/fakeCaches'
import { getOriginalImageUrl, getThumbUrl, prefetchOriginals, prefetchThumbs } from './productImageCache'

const HOST = 'https://files.example'
const OBJECT = `${HOST}/storage/v1/object/public/products/cola.jpg`
const RENDER = `${HOST}/storage/v1/render/image/public/products/cola.jpg`

afterEach(() => {
  window.tillora = undefined
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

it.each([
  [OBJECT, `${RENDER}?width=96&height=96&resize=cover&quality=82`],
  [`${RENDER}?width=600&v=2`, `${RENDER}?width=96&v=2&height=96&resize=cover&quality=82`],
  ['https://elsewhere.example/cola.jpg', 'https://elsewhere.example/cola.jpg'],
  ['/images/cola.jpg', `${window.location.origin}/images/cola.jpg`],
  ['https://', 'https://'],
  ['', undefined],
])('shows %s as %s', (url, thumb) => expect(getThumbUrl(url, 96)).toBe(thumb))

it('finds what lies beside the page of the desktop shell', () => {
  window.tillora = createShell('desktop').bridge
  expect(getThumbUrl('/images/cola.jpg')).toBe('./images/cola.jpg')
  expect(getOriginalImageUrl(OBJECT)).toBe(getThumbUrl(OBJECT))
})

describe('storing pictures ahead of need', () => {
  const answer = vi.fn(async () => new Response('picture'))
  beforeEach(() => {
    answer.mockClear()
    vi.stubGlobal('caches', createFakeCaches())
    vi.stubGlobal('fetch', answer)
  })

  it('asks once for each, and later for none', async () => {
    const progress = vi.fn()
    const urls = [OBJECT, '', OBJECT, null, `${HOST}/other.jpg`]
    expect(await prefetchThumbs(urls, 300, progress)).toBe(2)
    expect(progress).toHaveBeenLastCalledWith(2, 2)
    // Offline, the two stored thumbnails still count, while new.jpg is neither stored nor fetched:
    // the calls stay at 2.
    vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
    expect(await prefetchThumbs(urls, 300)).toBe(2)
    expect(await prefetchOriginals([`${HOST}/new.jpg`])).toBe(0)
    expect(answer).toHaveBeenCalledTimes(2)
  })

  it('leaves the last fifth of the disk to sales', async () => {
    // 81 of 100 is above the limit of 0.8, and room is looked at before the first picture.
    vi.stubGlobal('navigator', {
      onLine: true,
      storage: { estimate: async () => ({ usage: 81, quota: 100 }) },
    })
    expect(await prefetchOriginals([OBJECT])).toBe(0)
    expect(answer).not.toHaveBeenCalled()
  })
})
