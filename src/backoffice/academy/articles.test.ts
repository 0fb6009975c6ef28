import { expect, it } from 'vitest'
import { ADMIN_NAV_MENU } from '@/frame/navigation/adminMenu'
import { BRANCH_NAV_MENU } from '@/frame/navigation/branchMenu'
import { CUSTOMER_NAV_MENU } from '@/frame/navigation/customerMenu'
import { ACADEMY_ARTICLES } from '../../../backend/seed/academy'

const SCREENS = Object.values(
  import.meta.glob<string>(['/src/**/*.{ts,tsx}', '!/src/**/*.test.{ts,tsx}'], {
    query: '?raw',
    import: 'default',
    eager: true,
  }),
).join('\n')

const PLACES = new Set(
  [...ADMIN_NAV_MENU, ...BRANCH_NAV_MENU, ...CUSTOMER_NAV_MENU].flatMap(({ label, items }) =>
    items.map(({ title }) => `${label} → ${title}`),
  ),
)

/** What stands in bold there is to be found on a screen: a button, a field, or the way to a page. */
it('names buttons and pages in its articles as they are called', () => {
  const named = ACADEMY_ARTICLES.flatMap(({ slug, content }) =>
    Array.from(content.matchAll(/\*\*(.+?)\*\*/g), ([, words]) => ({ slug, words: words! })),
  )
  expect(named.length).toBeGreaterThan(100)
  const isThere = (words: string) => (words.includes(' → ') ? PLACES.has(words) : SCREENS.includes(words))
  expect(named.filter(({ words }) => !isThere(words))).toEqual([])
})
