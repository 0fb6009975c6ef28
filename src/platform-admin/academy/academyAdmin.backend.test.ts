import { randomUUID } from 'node:crypto'
import { afterAll, beforeEach, expect, it, vi } from 'vitest'
import { academyQuery, markArticleComplete, progressQuery, visibleAt } from '@/backoffice/academy/academy'
import { clientFor, newPerson, newTenant, startTestBackend } from '../../../backend/testing'
import { articleSchema, everyArticle, NEW_ARTICLE, saveAcademyArticle, typedTags } from './academyAdmin'
import { extensionOf, storeScreenshot } from './screenshots'

const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

const backend = await startTestBackend()
const tenant = await newTenant(backend)
const operator = await newPerson(backend, 'global_admin')
const [ofOperator, ofCashier] = [
  await clientFor(backend, operator),
  await clientFor(backend, tenant.people.cashier),
]
afterAll(() => backend.close())
beforeEach(() => {
  core.backendClient = ofOperator
})

const { categories, articles } = await (async () => {
  core.backendClient = ofOperator
  return academyQuery.queryFn()
})()

const EMPTY = { summary: '', video_url: '', tags: [], content: '', category_id: categories[0]!.id }
const add = (more: object) => {
  const values = articleSchema.parse({ ...NEW_ARTICLE, ...EMPTY, ...more })
  return saveAcademyArticle()({ id: randomUUID(), isNew: true, values, changes: values, seen: {} })
}

it('comes with articles for stores and head office', () => {
  for (const type of ['branch', 'customer'] as const) {
    const seen = visibleAt(type, { categories, articles })
    expect(seen.articles.length).toBeGreaterThan(25)
    const filled = new Set(seen.articles.map(({ category_id }) => category_id))
    expect(seen.categories.filter(({ id }) => !filled.has(id))).toEqual([])
  }
})

it('names an article once, and publishes it to whom it is for', async () => {
  const made = await add({ title: 'Why no VAT?', is_published: false })
  expect(made.slug).toBe('why-no-vat-')
  const renamed = await saveAcademyArticle(made.slug)({
    id: made.id,
    isNew: false,
    values: articleSchema.parse({ ...made, summary: '', video_url: '', content: '', title: 'VAT' }),
    changes: { title: 'VAT' },
    seen: { title: made.title },
  })
  expect(renamed).toMatchObject({ title: 'VAT', slug: 'why-no-vat-' })
  expect((await everyArticle.queryFn()).map(({ id }) => id)).toContain(made.id)
  expect((await academyQuery.queryFn()).articles.map(({ id }) => id)).not.toContain(made.id)

  await expect(add({ title: ' ' })).rejects.toThrow('Title and category are required')
  await expect(add({ title: 'Tax', category_id: '' })).rejects.toThrow('Title and category are required')
  core.backendClient = ofCashier
  await expect(add({ title: 'Mine' })).rejects.toMatchObject({ code: '42501' })
})

it('remembers who has read what, and tells a mark that was not kept', async () => {
  core.backendClient = ofCashier
  const { id } = tenant.people.cashier
  const [article, other] = articles
  await ofCashier.from('academy_progress').insert({ user_id: id, article_id: article!.id, completed: false })
  const read = progressQuery(id).queryFn
  expect(await read()).toEqual(new Set())
  await markArticleComplete(id)(article!.id)
  await markArticleComplete(id)(article!.id)
  expect(await read()).toEqual(new Set([article!.id]))
  await expect(markArticleComplete(operator.id)(other!.id)).rejects.toMatchObject({ code: '42501' })
})

it('keeps screenshots under names that are never used again', async () => {
  const picture = new Blob(['a picture'], { type: 'image/png' })
  const [one, other] = [
    await storeScreenshot('refunds', picture, extensionOf('Till.1.PNG')),
    await storeScreenshot('refunds', picture, extensionOf('till')),
  ]
  expect(one).toMatch(/\/academy-screenshots\/refunds\/\d+-[a-z\d]{6}\.png$/)
  expect(other).not.toBe(one)
  expect(await (await fetch(one)).text()).toBe('a picture')
  core.backendClient = ofCashier
  await expect(storeScreenshot('refunds', picture, 'png')).rejects.toThrow(/^Upload failed: /)
})

it('leaves no empty tags', () => {
  expect(typedTags(' vat,, new product , ')).toEqual(['vat', 'new product'])
})
