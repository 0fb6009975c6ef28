/*
 * Tests the functions behind the robot's screens: which address the preview opens, how results set
 * the state of a module, and which results a filter leaves. They are called directly with small
 * made-up rows, without rendering anything. The preview also depends on localStorage, which is
 * therefore cleared after each test.
 */
import { afterEach, expect, it } from 'vitest'
import { tabPath } from '@/frame/tabs/officePage'
import { OFFICE_TABS } from '@/frame/tabs/officeTabs'
import { ROBOT_MODULES } from '@/shared/robotModules'
import { ALL_SHOWN, shownOf } from './ResultList'
import type { RobotResult } from './runs'
import { moduleStates } from './simulation/moduleStates'
import { previewPath } from './simulation/previewPath'
import { VISUAL_SIMULATION_STEPS } from './visual/visualSteps'

afterEach(() => localStorage.clear())

const place = { tenantId: 'padstal', branchId: 'graaff-reinet' }

it('shows pages where they are, and never one that signs the operator out', () => {
  // A tab may have another name in the office, and gets as much of the place as it needs: nothing
  // for customers, the company for recipes, company and branch for stock.
  expect(previewPath('/dashboard?tab=clients', place)).toBe('/dashboard?tab=customers')
  expect(previewPath('/dashboard?tab=recipes', place)).toBe('/dashboard?tab=recipes&company=padstal')
  expect(previewPath('/dashboard?tab=stock', place)).toBe(
    '/dashboard?tab=stock&company=padstal&branch=graaff-reinet',
  )
  // Without a place, a page that needs one gives way to the dashboard.
  expect(previewPath('/dashboard?tab=stock', null)).toBe('/dashboard')
  expect(previewPath('/pos', place)).toBe('/pos')
  // The entry's presence is enough, even with an empty object in it, to keep the preview away from
  // /pos.
  localStorage.setItem('terminal_locked_credentials', '{}')
  expect(previewPath('/pos', place)).toBe('/dashboard')
})

it('knows the office’s name of each page that the robot tries', () => {
  const routes = [...ROBOT_MODULES, ...VISUAL_SIMULATION_STEPS].map(({ route }) => route)
  // The dashboard is also the fallback for what previewPath can't place, so a route that ends
  // there is known only if an office tab has exactly that path.
  const isKnown = (route: string) =>
    previewPath(route, place) !== '/dashboard' || OFFICE_TABS.some(({ key }) => tabPath(key) === route)
  // Compares lists, so that a failure names the routes nobody knows.
  expect(routes.filter((route) => route !== '/dashboard' && !isKnown(route))).toEqual([])
})

it('lights a module up by its results, and leaves one without any waiting', () => {
  const results = [
    { module: 'entity_lifecycle', status: 'pass' },
    { module: 'entity_lifecycle', status: 'fail' },
    { module: 'workflow_grv', status: 'fix' },
    { module: 'workflow_po', status: 'warning' },
    { module: 'auto_fix', status: 'fail' },
  ] as const
  // Written as state, passes and tests. A fix lights grv up as passed without entering its pass
  // count, hence "pass 0/1".
  const states = Object.fromEntries(
    moduleStates(results, { activeModule: 'workflow_recipe', isOver: false }).map(
      ({ id, status, passCount, testCount }) => [id, `${status} ${passCount}/${testCount}`],
    ),
  )
  // One result may light up several modules: entity_lifecycle stands behind both createclient and
  // createcategory. The active module runs even before it has a result.
  expect(states).toMatchObject({
    createclient: 'fail 1/2',
    createcategory: 'fail 1/2',
    grv: 'pass 0/1',
    po: 'warn 0/1',
    recipe: 'running 0/0',
    void: 'waiting 0/0',
  })
})

// The tab goes by the exact status, so 'pass' leaves out the mended grv. The search ignores case
// and outer spaces and reaches into the error log.
it.each([
  [{ tab: 'pass' }, ['sale']],
  // A figure that was clicked goes before what was chosen beside the search.
  [{ tab: 'pass', card: 'fail' }, ['void']],
  [{ search: ' LEDGER ' }, ['void']],
  [{}, ['sale', 'void', 'grv']],
])('%j lists %j', (chosen, expected) => {
  const results = [
    { test_name: 'sale', status: 'pass' },
    { test_name: 'void', status: 'fail', error_log: 'No such ledger' },
    { test_name: 'grv', status: 'fix' },
  ] as RobotResult[]
  expect(shownOf(results, { ...ALL_SHOWN, ...chosen }).map(({ test_name }) => test_name)).toEqual(expected)
})
