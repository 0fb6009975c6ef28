import { BookOpen, Package, ShoppingCart, Users } from 'lucide-react'
import { expect, it } from 'vitest'
import { type Article, type Category, findArticles, progressOf, relatedTo, visibleAt } from './academy'
import { articleIconFor, categoryIcon } from './icons'
import { screenshotsFor, videoFrame, walkthroughVideoFor } from './media'

const article = (id: string, more: Partial<Article> = {}) =>
  ({
    id,
    category_id: 'till',
    title: id,
    summary: null,
    article_type: 'guide',
    tags: [],
    portal_levels: ['customer', 'branch'],
    ...more,
  }) as Article

it('shows each portal what is meant for it, and finds it by title, summary and tag', () => {
  const articles = [
    article('Refunds', { tags: ['money back'] }),
    article('Selling', { summary: 'Take the money' }),
    article('Why?', { article_type: 'faq', category_id: 'books' }),
    article('Plans', { portal_levels: ['customer'] }),
    article('Nobody', { portal_levels: [] }),
  ]
  const idsAt = (type: Parameters<typeof visibleAt>[0]) =>
    visibleAt(type, { categories: [], articles }).articles.map(({ id }) => id)
  expect(idsAt('branch')).toEqual(['Refunds', 'Selling', 'Why?'])
  expect(idsAt('franchisee')).toEqual(['Refunds', 'Selling', 'Why?', 'Plans'])
  expect(idsAt('global')).toEqual([])

  const found = (text: string, type = 'all', categoryId: string | null = null) =>
    findArticles(articles, { text, type, categoryId }).map(({ id }) => id)
  expect(found('MONEY')).toEqual(['Refunds', 'Selling'])
  expect(found(' money')).toEqual(['Selling'])
  expect(found('', 'faq')).toEqual(['Why?'])
  expect(found('', 'all', 'books')).toEqual(['Why?'])
  expect(relatedTo(articles[0]!, articles).map(({ id }) => id)).toEqual(['Selling', 'Plans', 'Nobody'])
})

it('rounds progress, and has none where there is nothing to read', () => {
  const eight = Array.from('abcdefgh', (id) => article(id))
  expect(progressOf(eight, new Set(['a', 'elsewhere']))).toEqual({ done: 1, total: 8, percent: 13 })
  expect(progressOf([], new Set(['a']))).toEqual({ done: 0, total: 0, percent: 0 })
})

it('chooses icons, pictures and videos by words in slug and title', () => {
  const category = (name: string, icon: string | null = null) => categoryIcon({ name, icon } as Category)
  expect([category('Stock Control'), category('Disposals'), category('Other')]).toEqual([
    Package,
    ShoppingCart,
    BookOpen,
  ])
  expect([category('Stock', 'Users'), category('Stock', 'constructor')]).toEqual([Users, Package])
  expect(articleIconFor('launching-pos-terminal', 'Signing in')).toBe(ShoppingCart)
  expect(articleIconFor(null, 'Hello')).toBe(BookOpen)
  const names = (slug: string) => screenshotsFor(slug, '').map(({ src }) => src.split('/').at(-1))
  expect(names('launching-pos-terminal')).toEqual(['terminals-management.png', 'pos-terminal-login.png'])
  expect(names('first-login-product-vat-report')).toHaveLength(3)
  expect(walkthroughVideoFor('launching-pos-terminal', '')?.src).toBe('/videos/pos-login-walkthrough.mp4')
  expect(walkthroughVideoFor('refunds', '')).toBeUndefined()
})

it('frames videos of the web alone', () => {
  expect(videoFrame('https://videos.example/watch?v=a1')).toBe('https://videos.example/embed/a1')
  expect(videoFrame('https://videos.example/a1')).toBe('https://videos.example/a1')
  for (const address of [
    null,
    '',
    'watch',
    'http://videos.example/a',
    'javascript:alert(1)',
    'data:text/html,x',
  ])
    expect(videoFrame(address)).toBeNull()
})
