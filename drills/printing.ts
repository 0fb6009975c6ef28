/*
 * Plays a whole evening of printing on a simulated clock and returns what was ordered, what
 * reached paper and a log of events. Tills, disturbances and an office run side by side until
 * closing, each drawing from its own generator so that a seed fixes what each of them draws. Each
 * till pairs a tab with a tray that outlives it: a power cut kills the tab, and booting opens
 * another on the same device. After closing come pauses and last retries, and only then are the
 * tabs killed and the prints gathered.
 */
import { vi } from 'vitest'
import type { BranchPrinter } from '@/printing/branchPrinters'
import type { QzTrayService } from '@/printing/qz/qzTrayService'
import { FakeQzTray } from '@/printing/testing/fakeQzTray'
import { type LoopbackPrinter, startLoopbackPrinter } from '@/printing/testing/loopbackPrinter'
import { type Backend, TEST_PASSWORD } from '../backend/testing'
import type { Clock } from './clock'
import { type Device, newDevice, type Tab, tabId } from './device'
import { installTerminals, newDeviceFor } from './evening'
import { type Random, randomFrom } from './random'
import { openShop, type Shop } from './shop'
import { disturbLine, disturbPrinter } from './troubles'

/*
 * A kitchen's Friday night: three tills send dishes to printers that hang on each other's cables or on the network, and
 * the office begins again with what failed, moves it, cancels it and removes a printer. Paper runs out, printers fall
 * silent, lines break, tills lose their power and are given other printers.
 */

/** By the tab that runs on the device. What tabs load on demand they would share. */
const services = new Map<number, QzTrayService>()
// A getter, because the modules are shared: each access looks up the service of the tab that is
// running at that moment. doMock is not hoisted and works only on later imports, so the printing
// code is imported inside loadPrinting and not at the top.
vi.doMock('@/printing/qz/qzTrayService', () => ({
  get qzTrayService() {
    return services.get(tabId())
  },
}))
// The factory is given the loader of the original module and returns it, so slips for the network
// go through the real transport.
vi.doMock('@/printing/transports/networkPrinter', (load) => load())

/**
 * The first entry needs importActual, since a plain import of that path would give the mock above,
 * which has no QzTrayService class for serviceOf to build from.
 */
const loadPrinting = async () => ({
  ...(await vi.importActual<typeof import('@/printing/qz/qzTrayService')>('@/printing/qz/qzTrayService')),
  ...(await import('@/printing/qz/qzSigning')),
  ...(await import('@/printing/kitchen/routeKitchenTicket')),
  ...(await import('@/printing/printerChoice')),
  ...(await import('@/printing/printers/printerRemoval')),
  ...(await import('@/printing/queue/printJobs')),
  ...(await import('@/printing/queue/printQueue')),
  ...(await import('@/terminal/session/commands')),
  ...(await import('@/terminal/session/tillLine')),
})
type PrintingTab = Tab & Awaited<ReturnType<typeof loadPrinting>>

const SECOND = 1000
const MINUTE = 60 * SECOND

/** With a printer on its cable that can fail as those of the network do. */
class Tray extends FakeQzTray {
  state: LoopbackPrinter['state'] = 'ready'
  prints: string[] = []

  constructor(printer: string) {
    super()
    this.installed = [printer]
    this.defaultPrinter = printer
    // Taken before print is replaced below. The replacement would call itself if it went through
    // this.print.
    const { print } = this
    this.print = async (config, items) => {
      // The three troubles differ in what the sender learns. Out of paper fails at once and
      // nothing is printed; silent never answers and nothing is printed; hangs up never answers
      // either, although the slip is already in prints.
      if (this.state === 'out of paper') throw new Error('Out of paper')
      if (this.state === 'silent') return new Promise(() => {})
      await print(config, items)
      const { commands } = this.jobs.at(-1)!
      this.prints.push(commands)
      // It had all of it by then.
      if (this.state === 'hangs up') await new Promise(() => {})
    }
  }
}

/** Of a QZ Tray that asks for no signatures. */
function serviceOf({ QzTrayService, QzSigning }: PrintingTab, tray: Tray): QzTrayService {
  const signing = new QzSigning()
  signing.fetchCertificate = async () => ''
  signing.signRequest = async () => ''
  return new QzTrayService(async () => tray, signing)
}

export interface Night {
  shop: Shop
  /**
   * In the order they were sent, so the name of a dish is its index plus one: the third is "#3.".
   */
  dishes: string[]
  /** Each print of any printer. */
  paper: string[]
  /**
   * Lines that begin with the time on the simulated clock, as in "18:05:09 till 1 loses its
   * power".
   */
  story: string[]
}

interface PrintingTill {
  device: Device
  tray: Tray
  /**
   * Replaced by every boot. Whoever waits across a power cut has to read it from the till again,
   * for the old one stays dead.
   */
  tab: PrintingTab
  boot: () => Promise<void>
}

export async function playPrinting(
  backend: Backend,
  clock: Clock,
  seed: number,
  minutes: number,
): Promise<Night> {
  const random = randomFrom(seed)
  // A generator for each actor. With a shared one, the draws of a cook would depend on who
  // happened to wake first.
  const another = () => randomFrom(random.upTo(2 ** 31))
  const shop = await openShop(backend)
  const night: Night = { shop, dishes: [], paper: [], story: [] }
  const tell = (what: string) =>
    night.story.push(`${new Date(clock.now()).toISOString().slice(11, 19)} ${what}`)
  const tills: PrintingTill[] = []
  const { branchId } = shop.tenant
  const terminals = await installTerminals(backend, shop)
  for (const [at, { session }] of terminals.entries()) {
    const device = await newDeviceFor(session, shop, backend, clock)
    const tray = new Tray(`Kitchen ${at + 1}`)
    const till: PrintingTill = {
      device,
      tray,
      tab: null!,
      // The service has to be in the map before the tab runs anything, as the mocked module would
      // otherwise give undefined. The tray is the same after each boot, so its prints and its
      // state survive the power cut.
      async boot() {
        till.tab = await device.openTab(loadPrinting)
        services.set(till.tab.id, serviceOf(till.tab, tray))
        await till.tab.run(async () => {
          till.tab.printQueue.watch(branchId)
          till.tab.followCommands(branchId)
          till.tab.openTillLine(session)
        })
      },
    }
    tills.push(till)
  }
  const network = await startLoopbackPrinter()
  const stations = await installPrinters(backend, shop, terminals, network)
  const office = await openOffice(backend, shop, clock)

  /** As a sale does it: what a power cut kept from coming out is sent again, and says so. */
  async function send(till: PrintingTill, random: Random) {
    // Named and recorded before sending, so that a dish lost on its way is still looked for at the
    // end.
    const name = `#${night.dishes.length + 1}.`
    night.dishes.push(name)
    const items = [{ productName: name, kitchenStationId: random.pick(stations) }]
    // Only the first round is sure that nothing has been printed. If the power goes during it, the
    // second sends the same saleId with mayBeCopy set. Its pause of 30 seconds is longer than the
    // 10 that cutPower waits before it boots the till, and the tab is read anew each time.
    for (let mayBeCopy = false; ; mayBeCopy = true) {
      const { tab } = till
      const context = { branchId, saleId: name, orderNumber: `A-${night.dishes.length}`, mayBeCopy }
      const sent = tab.run(() => tab.routeKitchenTicket(items, context))
      // Ends the wait when the tab dies. An empty result counts as a power cut and leads to
      // another round.
      const result = await Promise.race([sent, tab.gone])
      tell(`till ${tills.indexOf(till) + 1} sends ${name} ${JSON.stringify(result ?? 'power cut')}`)
      if (result) return
      await clock.sleep(30 * SECOND)
    }
  }

  async function cook(till: PrintingTill, random: Random, closing: number) {
    // Asked before the pause, so a last dish may still go out after closing: a check one second
    // before it can be followed by a sleep of nearly 20.
    while (clock.now() < closing) {
      await clock.sleep(random.upTo(20 * SECOND))
      await send(till, random)
    }
  }

  async function cutPower(random: Random, closing: number) {
    for (;;) {
      await clock.sleep(random.upTo(4 * MINUTE))
      // Asked after the pause, so no cut begins after closing. There is no such check between kill
      // and boot, which means that a till cut just before closing is still started again.
      if (clock.now() > closing) return
      const till = random.pick(tills)
      till.tab.kill()
      tell(`till ${tills.indexOf(till) + 1} loses its power`)
      await clock.sleep(10 * SECOND)
      await clock.during(till.boot())
    }
  }

  /** Somebody at a till sends its slips to another printer, or to its own again, with a line or without. */
  async function chooseAnew(random: Random, closing: number) {
    for (;;) {
      await clock.sleep(random.upTo(4 * MINUTE))
      if (clock.now() > closing) return
      const { tab, tray } = random.pick(tills)
      const [name] = tray.installed as [string]
      // About three choices in ten go to the network printer, which all tills then share with the
      // bar. The others name the printer on the till's own cable.
      const chosen = random.chance(0.3)
        ? { name: 'Bar', connection_type: 'network' as const, ip_address: network.address }
        : { name, connection_type: 'qz' as const, qz_printer_name: name }
      const choice = await Promise.race([tab.run(() => tab.choosePrinter('kitchen', chosen)), tab.gone])
      tell(`the till of ${name} chooses ${chosen.name}: ${choice?.problem ?? 'done'}`)
    }
  }

  async function play() {
    for (const { boot } of tills) await clock.during(boot())
    await clock.sleep(10 * SECOND)
    // Counted from after the boots: 4 minutes give 240,000 ms on the simulated clock.
    const closing = clock.now() + minutes * MINUTE
    const until = { clock, isOpen: () => clock.now() < closing }
    // disturbPrinter gets trays and the network printer alike. The cast hides from the compiler
    // whatever a Tray lacks, so it must keep to what Tray has too, such as state.
    const printers = [network, ...tills.map(({ tray }) => tray as unknown as LoopbackPrinter)]
    // The calls of another() happen while this array is built, in the order written. An actor put
    // in between shifts the generators of all that follow, and old seeds then play another night.
    await Promise.all([
      ...tills.map((till) => cook(till, another(), closing)),
      ...tills.map(({ device }) => disturbLine(until, device, another())),
      ...printers.map((printer) => disturbPrinter(until, printer, another())),
      cutPower(another(), closing),
      chooseAnew(another(), closing),
      office.help(another(), closing, tell),
    ])
    await clock.sleep(5 * MINUTE)
    // As the connectivity monitor of each till does, which the drill leaves out.
    for (const { tab } of tills) await tab.run(() => tab.printQueue.sendWaiting())
    await clock.sleep(MINUTE)
    // Comes after the tills have sent what was waiting, so the office moves only what is still in
    // trouble by then.
    await office.retryAll(tell)
    // Leaves time for the moved slips to print, as the tabs are killed right after play ends.
    await clock.sleep(2 * MINUTE)
  }
  await clock.run(play())
  for (const { tab } of tills) tab.kill()
  office.leave()
  await network.close()
  // Not in order of time: first all slips of the network printer, then those of each tray.
  night.paper.push(...network.prints, ...tills.flatMap(({ tray }) => tray.prints))
  return night
}

/** One on each till's cable, of which one serves a station, and one on the network for another station. */
async function installPrinters(
  { context }: Backend,
  { tenant }: Shop,
  terminals: { session: { terminal_id: string } }[],
  network: LoopbackPrinter,
): Promise<(string | null)[]> {
  const { rows } = await context.db.query<{ id: string }>(
    `insert into kitchen_stations (branch_id, name) values ($1, 'Grill'), ($1, 'Bar') returning id`,
    [tenant.branchId],
  )
  // Relies on the ids coming back in the order of the values above.
  const [grill, bar] = rows.map(({ id }) => id) as [string, string]
  for (const [at, { session }] of terminals.entries()) {
    // The name is also the QZ name, and has to match the one its Tray was built with in
    // playPrinting. removePrinter finds these rows by the same prefix.
    await context.db.query(
      `insert into branch_printers (branch_id, name, printer_type, connection_type, qz_printer_name, status,
         assigned_terminal_id, assigned_station_id)
       values ($1, $2, 'kitchen', 'qz', $2, 'online', $3, $4)`,
      [tenant.branchId, `Kitchen ${at + 1}`, session.terminal_id, at === 0 ? grill : null],
    )
  }
  await context.db.query(
    `insert into branch_printers (branch_id, name, printer_type, connection_type, ip_address, status, assigned_station_id)
     values ($1, 'Bar', 'bar', 'network', $2, 'online', $3)`,
    [tenant.branchId, network.address, bar],
  )
  // The null stands for a dish without a station, which send picks as often as either of the two
  // stations.
  return [null, grill, bar]
}

/** A manager's laptop, which reaches none of the printers. */
async function openOffice(backend: Backend, { tenant }: Shop, clock: Clock) {
  const { branchId, people } = tenant
  const sql = backend.context.db
  const device = newDevice(backend, { clock })
  // No service is put in the map for this tab, so qzTrayService is undefined in it.
  const tab = await device.openTab(loadPrinting)
  const { email } = people.branch_manager
  const { error } = await clock.run(
    tab.run(() => tab.client.backendClient.auth.signInWithPassword({ email, password: TEST_PASSWORD })),
  )
  if (error) throw error

  const troubled = () => tab.run(() => tab.readPrintJobs(branchId, { troubled: true }))
  const retry = (ids: string[], printerId?: string) =>
    tab.run(() => tab.printQueue.retry(branchId, ids, printerId))

  // Each cancellation gets an approval row of its own, valid for five minutes by the database's
  // now(), and passes on its id.
  async function cancel(id: string) {
    const { rows } = await clock.during(
      sql.query<{ id: string }>(
        `insert into internal.manager_approvals (manager_id, branch_id, permission, expires_at)
         values ($1, $2, 'cancel_print_jobs', now() + interval '5 minutes') returning id`,
        [people.branch_manager.id, branchId],
      ),
    )
    const approver = {
      userId: people.branch_manager.id,
      fullName: null,
      level: null,
      approvalId: rows[0]!.id,
    }
    return tab.run(() => tab.cancelPrintJobs(branchId, [id], approver))
  }

  /** Says why it has to wait. */
  async function removePrinter(moves: boolean): Promise<string | null> {
    const { rows } = await clock.during(
      sql.query<BranchPrinter>(
        `select * from branch_printers where branch_id = $1 and name like 'Kitchen %' order by name`,
        [branchId],
      ),
    )
    // By name, the second row is Kitchen 2 and the first is Kitchen 1, which takes over the slips
    // if they are to move. After a successful removal the second row may be another printer, so
    // help must not call this again.
    const removal = { printer: rows[1]!, moveTo: moves ? rows[0]!.id : null }
    return tab.run(() =>
      tab.removePrinter(removal).then(
        () => null,
        (error: Error) => error.message,
      ),
    )
  }

  return {
    async help(random: Random, closing: number, tell: (what: string) => void) {
      // Falls within the last four minutes. In a night of 4 minutes that can be any moment of it.
      const removesAt = closing - random.upTo(4 * MINUTE)
      let isRemoved = false
      while (clock.now() < closing) {
        await clock.sleep(random.upTo(40 * SECOND))
        // A refused removal leaves isRemoved false, so the office tries again in each later round
        // until it succeeds or the shop closes.
        if (!isRemoved && clock.now() > removesAt) {
          const problem = await removePrinter(random.chance(0.7))
          isRemoved = problem === null
          tell(`the office removes Kitchen 2: ${problem ?? 'done'}`)
        }
        const jobs = await troubled()
        // With nothing in trouble this is undefined and draws nothing.
        const job = jobs[0] && random.pick(jobs)
        if (!job) continue
        // One in five rounds cancels. Of the other 80%, three in ten move a single job, which
        // makes 24%, and the remaining 56% retry all troubled jobs where they are.
        if (random.chance(0.2)) tell(`the office cancels ${await cancel(job.id)}`)
        else if (random.chance(0.3)) {
          const { rows } = await clock.during(
            sql.query<{ id: string }>('select id from branch_printers where branch_id = $1 order by name', [
              branchId,
            ]),
          )
          tell(`the office moves one ${JSON.stringify(await retry([job.id], random.pick(rows).id))}`)
        } else tell(`the office retries ${JSON.stringify(await retry(jobs.map(({ id }) => id)))}`)
      }
    },
    // Everything goes to Kitchen 1, because Kitchen 2 may have been removed during the evening.
    async retryAll(tell: (what: string) => void) {
      const jobs = await troubled()
      const { rows } = await clock.during(
        sql.query<{ id: string }>(
          `select id from branch_printers where branch_id = $1 and name = 'Kitchen 1'`,
          [branchId],
        ),
      )
      if (jobs.length === 0) return
      const ids = jobs.map(({ id }) => id)
      tell(`the office moves all that is left ${JSON.stringify(await retry(ids, rows[0]!.id))}`)
    },
    leave: () => tab.kill(),
  }
}
