/*
 * Tests the screensaver pictures and the paired terminals against a running test backend with its
 * own database and file storage. One backend serves the whole file, while each test gets a new
 * tenant and a client signed in as its branch manager. That client reaches the tested functions
 * through a mocked module, and direct queries check what they can't report themselves.
 */
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { type Backend, clientFor, newTenant, startTestBackend, type Tenant } from '../../../backend/testing'
import { readPairedTerminals } from './pairedTerminals'
import { readScreensaver, removeScreensaverImage, uploadScreensaverImages } from './screensaverImages'

/**
 * Hoisted because vi.mock runs before the imports. The functions under test read the client from
 * this one object, so assigning to its property before each test is enough to swap it.
 */
const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

let backend: Backend
let shop: Tenant

beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())
beforeEach(async () => {
  shop = await newTenant(backend)
  core.backendClient = await clientFor(backend, shop.people.branch_manager)
})

const query = async <Row>(text: string, params: unknown[]) =>
  (await backend.context.db.query<Row>(text, params)).rows

it('adds pictures behind those that are there, and leaves no file without its place in the list', async () => {
  const place = { tenantId: shop.id, branchId: shop.branchId }
  const picture = (name: string, type = 'image/png') => new File(['picture'], name, { type })
  const problems: string[] = []
  const upload = (...files: File[]) => uploadScreensaverImages(place, files, (text) => problems.push(text))
  // The file endings stand in for the pictures and show their order. A name without a dot, such as
  // "three", is stored with the ending jpg.
  const endings = async () => (await readScreensaver(place)).map(({ path }) => path.split('.').at(-1))

  expect(await upload(picture('a.one'))).toBe(1)
  expect(await upload(picture('b.two'), picture('prices.pdf', 'application/pdf'), picture('three'))).toBe(2)
  expect(problems).toEqual(['prices.pdf is not an image — skipped'])
  expect(await endings()).toEqual(['one', 'two', 'jpg'])
  const [first] = await readScreensaver(place)
  expect(await (await fetch(new URL(first!.address!, backend.url))).text()).toBe('picture')
  await removeScreensaverImage(first!)
  expect(await endings()).toEqual(['two', 'jpg'])

  // This looks at the bucket across all tenants, so the 2 holds only while no earlier test leaves
  // files there: three were uploaded and one removed.
  const files = () => query("select name from storage.objects where bucket_id = 'customer-display-media'", [])
  const before = await files()
  expect(before).toHaveLength(2)
  const stranger = await newTenant(backend)
  // The tenant is the manager's own but the branch is another's, so no picture may be added. The
  // unchanged file list proves that no upload stays behind without its row.
  expect(
    await uploadScreensaverImages({ ...place, branchId: stranger.branchId }, [picture('d.png')], () => {}),
  ).toBe(0)
  expect(await files()).toEqual(before)
})

// Two things make a terminal public: its kind, as with X-KIOSK, or the lookup mode in its
// settings, as with X-PRICES, which is of the ordinary kind pos. The tenant's own terminal has
// neither and must come out as not public.
it('knows the terminals that customers use by themselves', async () => {
  const rows = await query<{ id: string }>(
    `insert into terminals (branch_id, terminal_code, kind) values ($1, 'X-KIOSK', 'kiosk'), ($1, 'X-PRICES', 'pos')
     returning id`,
    [shop.branchId],
  )
  await query(
    `insert into terminal_settings (terminal_id, settings) values ($1, '{"terminal_mode": {"mode": "lookup"}}')`,
    [rows[1]!.id],
  )
  const found = await readPairedTerminals(shop.branchId)
  expect(found.filter(({ isPublic }) => isPublic).map(({ terminal_code: code }) => code)).toEqual([
    'X-KIOSK',
    'X-PRICES',
  ])
  expect(found.some(({ id, isPublic }) => id === shop.terminalId && !isPublic)).toBe(true)
})
