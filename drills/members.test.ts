/*
 * Plays several trading days of two clubs against one backend and compares what it stored with
 * what the drill knows. Within a day, stores, members, leavers and a campaign run at the same
 * time; the days follow one another. What is expected is kept beside the database, in the club
 * objects that change along the way and in the letters that `campaign` collects. At the end `play`
 * brings every till online and settles what is left, and only then are the two sides compared.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { addDays, sastDateString, type TradingDate } from '@/shared/tradingDay'
import { type Backend, startServerBackend, startTestBackend } from '../backend/testing'
import { runTimedJob } from '../backend/timedJobs'
import { type Club, openClub, sellToMembers, serveMembers, settleLeavers } from './club'
import { clubFaults, clubSums } from './clubSums'
import type { Store } from './company'
import { fork, type Random, randomFrom } from './random'
import { isLong, MOST_MS, seedsToPlay } from './settings'
import { closeDay, payOut, send, settleLateSales, takeBack, trade, voidCountedSale } from './tillDays'

/*
 * Members of two companies buy with points, stamps, wallets, accounts and vouchers, order in their app, agree to hear of
 * offers or no longer do, and some want to be forgotten. One till is mostly offline, answers are lost, and the office
 * serves the same members meanwhile. In the end each rand is where its member left it, and in the books.
 */
const SEEDS = seedsToPlay(2)
const DAYS = isLong ? 4 : 2
/** Of each office, for each day. */
const TASKS = isLong ? 12 : 6

let backend: Backend
beforeAll(async () => {
  backend = await (process.env.DATABASE_URL ? startServerBackend() : startTestBackend())
})
afterAll(() => backend.close())

const rows = async <Found = Record<string, unknown>>(text: string, ...params: unknown[]) =>
  (await backend.context.db.query<Found>(text, params)).rows

/**
 * The tills trade and send before the office voids, takes back and closes. Late sales are settled
 * last and, like the closing, on some days not at all, which leaves work for the end of `play`.
 */
async function runStore(club: Club, store: Store, random: Random, day: TradingDate): Promise<void> {
  const { office } = club
  for (const [at, till] of store.tills.entries()) {
    // The second till of the only store that has one.
    till.isOnline = random.chance(at === 1 ? 0.3 : 0.9)
    if (till.isOnline) await rows('update terminals set last_activity = now() where id = $1', till.id)
    trade(till, store, random, day, { sell: sellToMembers(backend, club), longestPause: 150, payOut })
  }
  await Promise.all(store.tills.map((till) => send(till, fork(random))))
  for (let brought = random.upTo(3); brought > 0; brought--)
    await voidCountedSale(backend, office, store, random)
  for (let brought = random.upTo(9); brought > 0; brought--) await takeBack(backend, office, store, random)
  if (random.chance(0.9)) await closeDay(office, store, random, day)
  if (random.chance(0.7)) await settleLateSales(backend, office, store, random)
}

interface Letter {
  title: string
  to: string
}

/** Members change their minds until the minute in which a campaign is due, and two servers send it. */
async function campaign(clubs: Club[], random: Random, letters: Letter[]): Promise<void> {
  for (const club of clubs) {
    for (const member of club.members) {
      for (let words = random.upTo(3); words > 0; words--) {
        // The last word counts, so `agrees` is overwritten while the table gets a row for each
        // change. A member who draws no words keeps the earlier answer.
        member.agrees = random.chance(0.6)
        await rows(
          `insert into internal.member_consents (patron_id, kind, is_given, version, source)
           values ($1, 'marketing', $2, '1', 'app')`,
          member.id,
          member.agrees,
        )
      }
    }
    const title = `Campaign ${random.upTo(2 ** 31)}`
    await rows(
      `insert into internal.push_campaigns (customer_id, title, body, status, scheduled_at)
       values ($1, $2, 'Two for one', 'scheduled', now())`,
      club.id,
      title,
    )
    // Who should hear is fixed before delivery, from the last answers. Somebody who has asked to
    // be forgotten is left out even if he agreed.
    const heard = club.members.filter(({ agrees, leaving }) => agrees && !leaving)
    letters.push(...heard.map(({ token }) => ({ title, to: token })))
  }
  const deliver = () =>
    runTimedJob(backend.context.db, { procedure: 'internal.send_due_campaign', everyMinutes: 1 })
  // Two runs at once must still send a letter once: `letters` holds one per member and campaign,
  // so a doubled one fails the comparison.
  await Promise.all([deliver(), deliver()])
}

async function leave(club: Club, random: Random): Promise<void> {
  const member = random.pick(club.members)
  // A member asks only once, so `leaving` keeps the id of that request.
  if (member.leaving) return
  const [request] = await rows<{ id: string }>(
    `insert into patron_deletion_requests (customer_id, patron_id, estimated_completion_at) values ($1, $2, now())
     returning id`,
    club.id,
    member.id,
  )
  member.leaving = request!.id
}

async function play(random: Random) {
  const clubs = [
    // One with a book of its own.
    await openClub(backend, 'points_per_rand', [0, 2]),
    await openClub(backend, 'stamp_card', [1]),
  ]
  const letters: Letter[] = []
  const today = sastDateString()
  // With two days these are the day before yesterday and yesterday; today isn't played.
  const days = Array.from({ length: DAYS }, (_, at) => addDays(today, at - DAYS))
  for (const club of clubs) await serveMembers(club, random, TASKS)
  for (const day of days) {
    // Done before the parallel part, since `campaign` reads `leaving` and could expect the wrong
    // letters if somebody asked meanwhile.
    for (const club of clubs) await leave(club, random)
    // Tasks that run side by side draw from forks of their own, as draws from one shared source
    // would depend on whose answer came first.
    await Promise.all([
      campaign(clubs, fork(random), letters),
      ...clubs.flatMap((club) => [
        ...club.stores.map((store) => runStore(club, store, fork(random), day)),
        serveMembers(club, fork(random), TASKS),
        settleLeavers(backend, club, fork(random)),
      ]),
    ])
  }
  for (const club of clubs) {
    for (const store of club.stores) {
      for (const till of store.tills) {
        till.isOnline = true
        await rows('update terminals set last_activity = now() where id = $1', till.id)
        await send(till, random)
      }
      // This waits until all tills of the store have sent what they held, and leavers are settled
      // once all stores of the club are done.
      await settleLateSales(backend, club.office, store, random)
    }
    await settleLeavers(backend, club, random)
  }
  return { clubs, letters }
}

it.each(SEEDS)(
  'members find each point and rand where they left it (seed %i)',
  async (seed) => {
    const { clubs, letters } = await play(randomFrom(seed))
    for (const club of clubs) {
      expect(await clubFaults(backend, club)).toEqual([])
      const { stored, known } = await clubSums(backend, club)
      expect(stored).toEqual(known)
    }
    // The seeds share one backend, so only letters to the members of this run are read.
    const sent = await rows<Letter>(
      `select subject as title, recipient as to from internal.outbox where kind = 'push' and recipient = any ($1)`,
      clubs.flatMap(({ members }) => members.map(({ token }) => token)),
    )
    // The order of sending doesn't matter but the number does: sorting keeps duplicates, so a
    // letter sent twice fails like a lost one.
    const sorted = (list: Letter[]) => list.map(({ title, to }) => `${title} to ${to}`).sort()
    expect(sorted(sent)).toEqual(sorted(letters))
  },
  MOST_MS,
)
