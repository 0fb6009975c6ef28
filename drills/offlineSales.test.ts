/*
 * Drills the offline sales queue of a till against a test backend. Each drill opens a shop and a
 * till, keeps sales through the queue while something goes wrong with the line, the local store,
 * the clock or a window, then uploads until the queue is empty and checks that the sales have
 * arrived. The tests share the backend, but each till gets a shop of its own. Choices are drawn
 * from the seed, so the order of the draws is part of a drill: an extra one changes those after
 * it.
 */
import { openDB } from 'idb'
import { afterAll, beforeAll, describe, it } from 'vitest'
import type { QueuedSale } from '@/device/queue/queueRecords'
import { type Backend, clientFor, startTestBackend } from '../backend/testing'
import { expectAllArrived } from './arrived'
import { type Device, type Fate, newDevice, type Tab } from './device'
import { type Random, randomFrom } from './random'
import { hushApplication, seedsToPlay } from './settings'
import { openShop, ringUp, type Shop } from './shop'

/*
 * What tills in the field are known to fail at. Each drill draws its events from a seed, which stands in the name
 * of the test: `npm run drill -- --seed 4711` plays them again.
 */
const SEEDS = seedsToPlay(3)

let backend: Backend
beforeAll(async () => {
  backend = await startTestBackend()
  hushApplication()
})
afterAll(() => backend.close())

/** Who the backend may take the till for. */
const STANDINGS = [
  'nobody signed in',
  'a manager signed in',
  'a manager signed in, the device unknown',
] as const

interface Till {
  shop: Shop
  device: Device
  tab: Tab
  random: Random
  sell: (count: number, tab?: Tab) => Promise<void>
}

/**
 * The order matters: the terminal's session and trust are in local storage before the tab opens,
 * while the manager can sign in only through the client of an open tab. beforeItOpens runs in
 * between, for what must be there before the application starts.
 */
async function openTill(seed: number, beforeItOpens = async () => {}): Promise<Till> {
  const random = randomFrom(seed)
  const shop = await openShop(backend)
  const device = newDevice(backend, { hasLocks: random.chance(0.8) })
  const standing = random.pick(STANDINGS)
  await signIn(shop, device, standing)
  await beforeItOpens()
  const tab = await device.openTab()
  if (standing !== 'nobody signed in') await signInManager(shop, tab)
  return {
    shop,
    device,
    tab,
    random,
    async sell(count, at = tab) {
      for (let sold = 0; sold < count; sold++) {
        await at.run(() => at.queue.keepOfflineSale(ringUp(shop, random)))
      }
    },
  }
}

async function signIn({ tenant }: Shop, _device: Device, standing: (typeof STANDINGS)[number]) {
  const { id: customerId, branchId, terminalId } = tenant
  const session = { terminal_id: terminalId, branch_id: branchId, customer_id: customerId, kind: 'pos' }
  localStorage.setItem('terminal_session', JSON.stringify(session))
  // The session above is written for all standings. For the unknown device neither the browser's
  // trust record nor the backend's row is made; otherwise the two must name the same deviceId.
  if (standing === STANDINGS[2]) return
  const deviceId = `device-${terminalId}`
  const trust = { v: 2, deviceId, terminalId, branchId, customerId, issuedAt: new Date().toISOString() }
  localStorage.setItem('terminal_device_trust', JSON.stringify(trust))
  await backend.context.db.query(
    'insert into terminal_trusted_devices (terminal_id, branch_id, device_id) values ($1, $2, $3)',
    [terminalId, branchId, deviceId],
  )
}

async function signInManager({ tenant }: Shop, tab: Tab) {
  const manager = await clientFor(backend, tenant.people.branch_manager)
  const { data } = await manager.auth.getSession()
  const { error } = await tab.run(() => tab.client.backendClient.auth.setSession(data.session!))
  if (error) throw error
}

/** Uploads until nothing is left, as the monitor does whenever there is a line. */
async function drainUntilEmpty({ device, tab }: Till) {
  // Each round is one upload and one count of what is left. The limit turns a queue that never
  // empties into an error instead of a hanging test.
  for (let round = 0; round < 100; round++) {
    await tab.run(() => tab.drain.drainAll())
    const { total } = await tab.run(() => tab.queue.getOfflineSyncSummary())
    if (total === 0) {
      await device.settle()
      return
    }
  }
  const left = await tab.run(() => tab.store.offlineStorage.getAll<QueuedSale>('pending_sales'))
  // A set, so that a reason shared by many sales is told once.
  const reasons = new Set(left.map(({ status, last_error }) => `${status}: ${last_error}`))
  throw new Error(`${left.length} sales never arrived. ${[...reasons].join('; ')}`)
}

const lossy = (random: Random, lost: number) => (): Fate =>
  random.chance(lost) ? random.pick(['cut', 'unheard', 'late'] as const) : 'answered'

describe.each(SEEDS)(
  'after every drill each sale is there once, whole, with its money, points and stock (seed %i)',
  (seed) => {
    it('two tabs of one terminal come back online and both upload the same queue', async () => {
      const till = await openTill(seed)
      const { device, tab, random, shop } = till
      // Offline while both tabs sell, so that the sales are still queued when the two uploads
      // start together.
      device.onLine = false
      await till.sell(3 + random.upTo(10))
      const other = await device.openTab()
      await till.sell(random.upTo(4), other)
      device.onLine = true
      if (random.chance(0.5)) device.line = lossy(random, 0.2)
      const uploads = [tab.run(() => tab.drain.drainAll()), other.run(() => other.drain.drainAll())]
      if (device.hasLocks && random.chance(0.5)) {
        // Somebody closes one of the windows in the middle of it.
        const begun = device.requests
        const { line } = device
        // With begun at 10 and a draw of 2 the window closes as request 13 is made. The added 1
        // keeps request 10 from being the one.
        const closesAt = begun + 1 + random.upTo(3)
        device.line = (request) => {
          if (request.at === closesAt) other.kill()
          return line(request)
        }
        // The upload of the closed window may never end, so it must not be waited for.
        uploads.pop()
      }
      await Promise.all(uploads)
      device.line = () => 'answered'
      await drainUntilEmpty(till)
      await expectAllArrived(backend, shop)
    })

    it('the line drops after each request in turn', async () => {
      const till = await openTill(seed)
      const { device, random, shop, tab } = till
      for (let kept = 0; kept < 12; kept++) {
        await till.sell(1 + random.upTo(2))
        const begun = device.requests
        const last = random.pick(['cut', 'unheard', 'late'] as const)
        // With begun at 10 and kept at 3, requests 10 to 12 are answered, 13 meets the drawn fate,
        // and whatever follows is cut. The next round lets one more through, so the break wanders
        // along the upload.
        device.line = ({ at }) => (at < begun + kept ? 'answered' : at === begun + kept ? last : 'cut')
        await tab.run(() => tab.drain.drainAll())
        device.line = () => 'answered'
      }
      await drainUntilEmpty(till)
      await expectAllArrived(backend, shop)
    })

    it('requests time out that did land, and the retry follows', async () => {
      const till = await openTill(seed)
      const { device, random, shop } = till
      await till.sell(5 + random.upTo(20))
      // The line stays like this while the queue is drained, so the retries have to succeed under
      // the same conditions.
      device.line = () => (random.chance(0.5) ? 'late' : 'answered')
      await drainUntilEmpty(till)
      await expectAllArrived(backend, shop)
    })

    it('the local store is damaged, full, or of a newer version', async () => {
      const random = randomFrom(seed)
      const till = await openTill(seed, async () => {
        // IndexedDB refuses to open a database at a lower version than the stored one. It is
        // closed at once, since only the version left behind matters here.
        if (random.chance(0.5)) (await openDB('tillora_offline', 9 + random.upTo(5))).close()
      })
      const { device, shop } = till
      for (let round = 0; round < 6; round++) {
        device.store = random.pick(['works', 'full', 'broken'] as const)
        await till.sell(1 + random.upTo(4))
        if (random.chance(0.5)) await till.tab.run(() => till.tab.drain.drainAll())
      }
      // A disk gets room again only once something has been sent: it must not wait for that.
      if (device.store === 'full') {
        // One upload has to do: the store is still full when the check follows.
        await till.tab.run(() => till.tab.drain.drainAll())
        await expectAllArrived(backend, shop)
      }
      device.store = 'works'
      await drainUntilEmpty(till)
      await expectAllArrived(backend, shop)
    })

    it("the device's clock is two hours wrong", async () => {
      const till = await openTill(seed)
      const { device, random, shop } = till
      const twoHours = 2 * 3_600_000
      for (let round = 0; round < 4; round++) {
        // The last offset drawn also holds during the final upload.
        device.clockOffsetMs = random.pick([-twoHours, 0, twoHours])
        await till.sell(1 + random.upTo(4))
        if (random.chance(0.5)) await till.tab.run(() => till.tab.drain.drainAll())
      }
      await drainUntilEmpty(till)
      await expectAllArrived(backend, shop)
    })

    it('three days without a line, then an evening with a bad one', async () => {
      // Once in full: it takes longer than all the others together.
      const count = seed === SEEDS[0] ? 2000 : 100
      const till = await openTill(seed)
      const { device, random, shop } = till
      const threeDays = 3 * 86_400_000
      device.onLine = false
      for (let sold = 0; sold < count; sold++) {
        // The clock moves evenly from three days ago towards now: with a count of 100 it is 72
        // hours back when sold is 0, and 36 hours back when sold is 50.
        device.clockOffsetMs = -threeDays * (1 - sold / count)
        await till.sell(1)
      }
      device.clockOffsetMs = 0
      device.onLine = true
      device.line = lossy(random, 0.3)
      await drainUntilEmpty(till)
      await expectAllArrived(backend, shop)
    }, 240_000)
  },
)
