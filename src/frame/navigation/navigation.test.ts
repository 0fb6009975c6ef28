/*
 * Follows the menus through the functions that narrow them: from the portal and role to entries,
 * then by company options and openable pages, and from there to the sidebar, which also applies
 * rights, or to the palette, which does not. The real menus are used, so a renamed or moved entry
 * can fail a test here. The second half covers pinned and recent pages, which live in localStorage
 * and have to survive damaged contents.
 */
import { beforeEach, describe, expect, it } from 'vitest'
import { companyOptionDefault } from '@/device/options/companyOptions'
import type { Rights } from '../permissions/rightsWatch'
import { hasOfficePage, OFFICE_TABS, pagesWithoutUse } from '../tabs/officeTabs'
import { entryOf, tabOfPath } from './currentPage'
import {
  getMenuForPortal,
  getNavigationEntries,
  iconInMenu,
  menusToText,
  type NavEntry,
  visibleEntries,
} from './navigation'
import { findItems, paletteItems } from './paletteItems'
import { sidebarEntries } from './sidebarEntries'
import {
  MAX_PINNED_MODULES,
  pinsKey,
  pushRecentModule,
  readPinnedModules,
  readRecentModules,
  withPinToggled,
} from './storedModules'

/**
 * Serves both as "every page can be opened" and as "every right is held", since either callback
 * only has to return true.
 */
const everywhere = () => true
const holdsNothing = () => false
const NOTHING_EXPIRES = { count: 0, expiredCount: 0 }

const titles = (entries: readonly NavEntry[]) => entries.map(({ title }) => title)
const under = (entries: readonly NavEntry[], title: string) =>
  titles(entries.find((entry) => entry.title === title)?.children ?? [])

/** A menu as it looks where nothing is hidden. */
const menu = (scope: 'branch' | 'customer' | 'global', role: string, options: Record<string, boolean> = {}) =>
  visibleEntries(
    getNavigationEntries(scope, role),
    (key) => options[key] ?? companyOptionDefault(key),
    everywhere,
  )

describe('the menu', () => {
  // The portal depends on scope and role together: in the global scope `super_admin` gets the
  // admin menu, while `customer_admin` gets the customer one and so finds "Franchise".
  it.each([
    ['global', 'super_admin', 'Client Centre'],
    ['customer', 'super_admin', 'Franchise'],
    ['branch', 'super_admin', 'Setup & Help'],
    ['global', 'customer_admin', 'Franchise'],
    ['branch', 'branch_manager', 'Setup & Help'],
  ] as const)('for the scope %s and the role %s has "%s"', (scope, role, entry) => {
    expect(titles(getNavigationEntries(scope, role))).toContain(entry)
  })

  it('leads a franchisee from his store to what head office owes him, and nobody else', () => {
    // Groups that name a role are dropped for everybody else before options are even considered.
    expect(under(menu('branch', 'franchisee_admin'), 'App Operations')).toContain('Settlement')
    expect(titles(menu('branch', 'branch_manager'))).not.toContain('App Operations')
  })

  it('marks one entry as open, whichever lead to the page', () => {
    // Groups are replaced by their children, and entries without children stand for themselves, so
    // the list holds pages only.
    const entries = menu('customer', 'customer_admin').flatMap((entry) => entry.children ?? entry)
    const open = (search: string) => entryOf(entries, 'customer', { pathname: '/dashboard', search })?.title
    expect(open('')).toBe('Command Center')
    expect(open('?tab=hr&hr=leave-types')).toBe('Leave Types')
    // No `hr` parameter is given, so no entry that asks for a certain part matches. The second
    // search then takes the first entry whose parameters are all absent from the address.
    expect(open('?tab=hr')).toBe('Employees')
    // Outside `/dashboard` the path itself is compared, not the `tab` parameter.
    expect(entryOf(entries, 'customer', { pathname: '/kitchen', search: '' })?.title).toBe('Kitchen Display')
  })

  it('offers nobody a page that could only tell him that it is not for him', async () => {
    const manager = {
      role: 'branch_manager',
      assignments: [{ customer_id: 'c', branch_id: 'b' }],
      grants: [],
    }
    const left = (rights: Rights) => pagesWithoutUse({ rights, tenantId: 'c' })
    expect(await left(manager)).toEqual(
      expect.arrayContaining(['my-subscription', 'module-visibility', 'backups']),
    )
    // The owner differs in role and in an assignment without a branch. His list is compared
    // exactly, whereas the manager's may hold further pages.
    const owner = { ...manager, role: 'customer_admin', assignments: [{ customer_id: 'c', branch_id: null }] }
    expect(await left(owner)).toEqual(['empties'])
  })

  it('offers orders to suppliers in one place, with or without a group for buying', () => {
    // The option moves the entry between groups: exactly one of "Buy" and "Stock" lists it under
    // either setting.
    const small = menu('branch', 'branch_manager', { 'nav.sell_buy_groups': false })
    expect(titles(small)).not.toContain('Buy')
    expect(under(small, 'Stock')).toEqual(expect.arrayContaining(['Purchase Orders', 'Receive (GRV)']))
    const trading = menu('branch', 'branch_manager', { 'nav.sell_buy_groups': true })
    expect(under(trading, 'Buy')).toContain('Purchase Orders')
    expect(under(trading, 'Stock')).not.toContain('Purchase Orders')
  })

  it('leads to no page that does not exist', () => {
    // Every option counts as on here, so entries meant for companies without a feature are left
    // out of this check.
    const entries = visibleEntries(getNavigationEntries('customer', 'customer_admin'), everywhere, (path) =>
      hasOfficePage('customer', path),
    )
    // A few pages have an address of their own.
    const offered = paletteItems(entries).flatMap(({ path }) => tabOfPath(path)?.split('&')[0] ?? [])
    const pages = OFFICE_TABS.filter((tab) => tab.portals.includes('customer'))
    // The first key is checked by itself below, because a menu can name the command centre without
    // a row being looked up for it.
    expect(pages.map(({ key }) => key)).toEqual(expect.arrayContaining(offered.slice(1)))
    expect(offered[0]).toBe('overview')
  })

  it('keeps the review of offline sales from whoever has no right to it, while the palette lists it', () => {
    // `menu` applies options but no rights. The sidebar filters by right afterwards, and the
    // palette at the end is built from the unfiltered entries.
    const branch = menu('branch', 'branch_manager')
    expect(under(sidebarEntries(branch, holdsNothing, NOTHING_EXPIRES), 'Setup & Help')).not.toContain(
      'Offline POS Review',
    )
    expect(under(sidebarEntries(branch, everywhere, NOTHING_EXPIRES), 'Setup & Help')).toContain(
      'Offline POS Review',
    )
    expect(titles(sidebarEntries(menu('customer', 'finance'), holdsNothing, NOTHING_EXPIRES))).not.toContain(
      'Support',
    )
    expect(paletteItems(branch).map(({ title }) => title)).toContain('Offline POS Review')
  })

  it.each([
    [NOTHING_EXPIRES, {}],
    [
      { count: 3, expiredCount: 0 },
      { badge: 3, badgeVariant: 'warning' },
    ],
    [
      { count: 3, expiredCount: 1 },
      { badge: 3, badgeVariant: 'destructive' },
    ],
  ])('warns at the clients of papers that run out: %o', (expiring, badge) => {
    const entries = sidebarEntries(
      menu('branch', 'branch_manager', { 'docs.client_cards': true }),
      everywhere,
      expiring,
    )
    const clients = entries.flatMap((entry) => entry.children ?? []).find(({ title }) => title === 'Clients')
    const { badge: count, badgeVariant } = clients!
    // The round trip through JSON drops undefined keys, so an entry without a badge compares as an
    // empty object.
    expect(JSON.parse(JSON.stringify({ badge: count, badgeVariant }))).toEqual(badge)
  })

  it('shows no page twice in the palette', () => {
    const items = paletteItems(menu('customer', 'customer_admin'))
    // Items are keyed by path and the first one wins. The empty group shows that it came from a
    // top-level entry and not from a group's children.
    expect(items.filter(({ path }) => path.endsWith('tab=overview'))).toMatchObject([
      { title: 'Command Center', group: '' },
    ])
  })

  it.each([
    ['branch', 'staff', 'Users'],
    ['branch', 'stock take', 'Counts'],
    ['customer', 'refund', 'Credit Notes'],
    ['branch', 'payslip', 'Self-Service Portal'],
    ['customer', 'Tills ', 'Terminals'],
    // Others have the word among theirs.
    ['customer', 'price', 'Price Levels'],
  ] as const)('at a %s leads whoever types "%s" to %s first', (scope, typed, title) => {
    // A word at the very start of an entry's other words scores 0.8, and each character further in
    // costs 0.001. "payslip" opens the list of the self-service entry, so it gets the full 0.8.
    // The space after "Tills" is trimmed before ranking.
    const items = paletteItems(menu(scope, 'customer_admin', { 'nav.sell_buy_groups': true }))
    expect(findItems(items, typed)[0]?.title).toBe(title)
    expect(findItems(items, 'qqq')).toEqual([])
  })

  it('is told in words with everything in it', () => {
    // The menu is taken unfiltered, so groups bound to a role or an option count among the lines
    // too.
    const lines = menusToText(getMenuForPortal('branch')).split('\n')
    expect(lines).toHaveLength(14)
    expect(lines[2]).toBe('Buy: Purchase Orders, Receive / GRV, Supplier Returns, Creditors')
  })
})

describe('what a browser remembers', () => {
  // The recent list has one fixed key, so entries left by one test would show up in the next.
  beforeEach(() => localStorage.clear())
  const page = (path: string) => ({ title: path, path, group: '' })

  it('takes no ninth pin, and an unpinned page frees its place', () => {
    // The eight pins are `/0` to `/7`. Toggling `/0` leaves seven, and `/new` is then added at the
    // end.
    let pins = Array.from({ length: MAX_PINNED_MODULES }, (_, at) => page(`/${at}`))
    expect(withPinToggled(pins, page('/new'))).toEqual(pins)
    pins = withPinToggled(pins, page('/0')) as typeof pins
    expect(withPinToggled(pins, page('/new')).map(({ path }) => path)).toEqual([
      ...pins.map(({ path }) => path),
      '/new',
    ])
  })

  it('keeps the last five pages, each once', () => {
    // After `/f` the list is f, e, d, c, b, with `/a` already pushed out. Visiting `/b` again
    // moves it to the front instead of adding a sixth.
    for (const path of ['/a', '/b', '/c', '/d', '/e', '/f', '/b']) pushRecentModule(page(path))
    expect(readRecentModules().map(({ path }) => path)).toEqual(['/b', '/f', '/e', '/d', '/c'])
  })

  // The first text fails to parse, the next two parse to something other than a list, and the last
  // is a list in which no element has a text for its path.
  it.each(['{', 'null', '"text"', '[null, 5, {"path": 1}]'])('starts afresh after damage: %s', (damaged) => {
    const key = pinsKey(undefined, 'branch')
    localStorage.setItem(key, damaged)
    // This must equal the key that storedModules keeps to itself, or the damage would never be
    // read.
    localStorage.setItem('tillora-recent-nav', damaged)
    expect(readPinnedModules(key)).toEqual([])
    pushRecentModule(page('/a'))
    expect(readRecentModules()).toHaveLength(1)
  })

  it('finds the icon of whatever can be pinned', () => {
    for (const portal of ['branch', 'customer', 'admin'] as const) {
      for (const { items } of getMenuForPortal(portal)) {
        // The lookup returns the first entry with a given path, so an entry that shares its path
        // with an earlier one passes only if their icons agree.
        for (const { path, icon } of items.filter(({ title }) => title !== 'Sales Overview')) {
          const pin = withPinToggled([], { title: path, path })[0]!
          expect(iconInMenu(portal, pin.path)).toBe(icon)
        }
      }
    }
    expect(iconInMenu('branch', '/gone')).toBeUndefined()
  })
})
