import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { newId } from '@/shared/ids'
import { startStandInModel } from '../../../backend/standInModel'
import {
  type Backend,
  type Client,
  clientFor,
  newTenant,
  startTestBackend,
  type Tenant,
} from '../../../backend/testing'
import { generateMissing } from './pictureBatch'
import { type PhotoProduct, readPhotoProducts, savePhoto, setPicture } from './productPhotos'
import { discardPicture, generatePicture } from './productPictures'

/**
 * Hoisted, because `vi.mock` factories run before the ordinary constants of this module exist.
 */
const office = vi.hoisted(() => ({ client: null as unknown as Client }))
vi.mock('@/core/backendClient', () => ({
  // A getter, since the client changes with each test: a plain value would stay at the null of the
  // first import.
  get backendClient() {
    return office.client
  },
}))
// Node draws nothing.
vi.mock('./shrinkPicture', () => ({ shrinkPicture: async (file: Blob) => file }))
const said = vi.hoisted(() => ({ error: vi.fn(), success: vi.fn(), info: vi.fn() }))
vi.mock('@/ui/layers/toast', () => ({ notify: said }))

let backend: Backend
let tenant: Tenant
const model = await startStandInModel()
/**
 * Without `model`, settings come from the backend itself, which is how a test takes the model
 * away.
 */
const painter: { model?: Record<string, string> } = {}
const worker = { postMessage: vi.fn() }
beforeAll(async () => {
  backend = await startTestBackend()
  // Taken before the spy is set. Read afterwards, it would be the spy, and the fallback would call
  // itself without end.
  const own = backend.context.setting
  vi.spyOn(backend.context, 'setting').mockImplementation((name) => painter.model?.[name] ?? own(name))
  // Products of these names are refused with that status.
  model.answers(({ prompt }) => Number(/: (\d{3})\./.exec(prompt!)?.[1]) || '')
  vi.stubGlobal('navigator', { serviceWorker: { controller: worker } })
  // Batches add and remove a `beforeunload` listener, hence the EventTarget, and relative picture
  // addresses are resolved against `location`.
  vi.stubGlobal('window', Object.assign(new EventTarget(), { location: new URL(backend.url) }))
})
afterAll(async () => {
  model.close()
  await backend.close()
})
beforeEach(async () => {
  tenant = await newTenant(backend)
  office.client = await clientFor(backend, tenant.people.branch_manager)
  // Forgets earlier calls but keeps implementations, so the spy on the settings goes on working.
  vi.clearAllMocks()
  painter.model = model.settings
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})

/**
 * Gives back the tenant's products sorted by name, not in the order of `names`. A name of three
 * digits makes the model refuse with that status.
 */
async function add(...names: string[]): Promise<PhotoProduct[]> {
  await office.client
    .from('products')
    .insert(names.map((name) => ({ customer_id: tenant.id, name, sku: newId(), retail_incl: 10 })))
    .throwOnError()
  return read()
}
const read = () => readPhotoProducts(tenant.id)
const isStored = async (url: string) => (await fetch(url)).ok
const photo = () => new Blob([newId()], { type: 'image/webp' })
/** Files go behind the back of whoever changed the product. */
const gone = (url: string) => vi.waitFor(async () => expect(await isStored(url)).toBe(false))

it('deletes the file of a photo that was taken off or replaced, but not one that another product shows', async () => {
  const [pie, quiche] = await add('Pie', 'Quiche')
  const first = await savePhoto(pie!.id, photo())
  expect(await isStored(first)).toBe(true)
  const second = await savePhoto(pie!.id, photo())
  await gone(first)
  // This browser has kept it in two sizes.
  await vi.waitFor(() =>
    expect(worker.postMessage.mock.calls).toEqual([
      [{ type: 'EVICT_IMAGE', url: first }],
      [{ type: 'EVICT_IMAGE', url: expect.stringContaining('/render/image/') }],
    ]),
  )

  await setPicture(quiche!.id, second)
  await setPicture(pie!.id, null)
  // `setPicture` doesn't wait for its own deletion. This awaited call makes sure that the check
  // for other products has run before the file is looked for.
  await discardPicture(second)
  expect(await isStored(second)).toBe(true)
  await setPicture(quiche!.id, null)
  await gone(second)
})

it('deletes nothing for an address elsewhere that looks like one of ours', async () => {
  const [pie] = await add('Pie')
  const url = await savePhoto(pie!.id, photo())
  // Written directly, as `setPicture` would delete the file. With no product showing it, just the
  // foreign host can keep it from deletion.
  await office.client.from('products').update({ image_url: null }).eq('id', pie!.id).throwOnError()
  await discardPicture(`https://shop.example/product-images/${url.split('/').at(-1)}`)
  expect(await isStored(url)).toBe(true)
})

describe('a generated picture', () => {
  it('belongs to who asked for it, so he can take it off again', async () => {
    const url = await generatePicture({ productName: 'Fish & chips' })
    expect((await fetch(url)).headers.get('content-type')).toBe('image/png')
    await discardPicture(url)
    expect(await isStored(url)).toBe(false)
  })

  it('is refused in words, also where no model is set', async () => {
    const refused = (productName: string, message: string, isForAll: boolean) =>
      expect(generatePicture({ productName })).rejects.toMatchObject({ message, isForAll })
    await refused('402', 'AI credits exhausted. Please top up to continue.', true)
    await refused('503', 'AI provider temporarily unavailable. Please try again.', false)
    // One test for both kinds of refusal: a missing model ends a whole batch, as spent credits do,
    // while a 503 concerns one product.
    painter.model = undefined
    await refused('Pie', 'No AI model is connected to this platform, so no picture can be drawn.', true)
  })
})

describe('pictures for all that have none', () => {
  const generateAll = async (products: PhotoProduct[]) => {
    const written: string[] = []
    await generateMissing(products, tenant.id, (id) =>
      written.push(products.find((one) => one.id === id)!.name),
    )
    return written
  }

  it('passes over a product that is refused, and one that was photographed meanwhile', async () => {
    const products = await add('503', 'Apple', 'Bread')
    const own = await savePhoto(products.find(({ name }) => name === 'Apple')!.id, photo())
    // `products` was read before Apple got its photo, so all three count as missing. 503 is
    // refused, Apple's expected null no longer holds, and Bread is written: 1 of 3. Bread is also
    // the last, so no pause is waited for.
    expect(await generateAll(products)).toEqual(['Bread'])
    expect(said.success).toHaveBeenCalledWith('Generated images for 1 of 3 products')
    expect((await read()).map(({ image_url }) => image_url)).toEqual([
      null,
      own,
      expect.stringMatching(/\.png$/),
    ])
  })

  it('stops where the credits end', async () => {
    // 402 sorts before Apple, so the batch ends at its first product and never asks for the
    // second.
    expect(await generateAll(await add('402', 'Apple'))).toEqual([])
    expect(said.error).toHaveBeenCalledWith('AI credits exhausted. Please top up to continue.')
    expect(said.success).not.toHaveBeenCalled()
  })
})
