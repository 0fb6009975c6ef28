import { expect, it, vi } from 'vitest'
import { startServerBackend, startTestBackend } from '../backend/testing'
import { expectAgreement } from './month/agreement'
import { beginAt, type Day, dayAfter, monthOf, SERVER_CLOCK } from './month/calendar'
import { addMember, openCompany } from './month/company'
import { endMonth, expectNoFindings, readClosed } from './month/monthEnd'
import { playMonth } from './month/play'
import { expectReceipts } from './month/receipts'
import { expectReports } from './month/reports'
import { randomFrom } from './random'
import { isLong, MOST_MS, seedsToPlay } from './settings'

/*
 * The first month of a company, from its sign-up: a shop and a restaurant with four tills buy, sell on all tenders, take goods
 * back, count, waste, send goods to each other, supply clients on invoices and pay suppliers. A till has no line for two days,
 * a day end is forgotten, a cashier goes. Then the bookkeeper takes the bank's statement to the books, hands in the VAT return
 * and closes the month, and the day after customers come back. Beside it somebody keeps books of his own (`month/books.ts`).
 * All that the system says anywhere has to agree with them.
 */
vi.mock('@/core/backendClient', async () => (await import('./month/desk')).desk)

const SEEDS = seedsToPlay(1)
const DAYS = Number(process.env.DAYS ?? 6)

it.each(SEEDS)(
  "says the same in all places at the end of a company's month (seed %i)",
  async (seed) => {
    const [first, end] = monthOf(seed)
    const last: Day = isLong ? end : dayAfter(first, DAYS - 1)
    beginAt(first)
    const backend = await (process.env[SERVER_CLOCK] ? startServerBackend() : startTestBackend())
    try {
      const company = await openCompany(backend, { Shop: 15, Kitchen: seed % 3 === 0 ? 0 : 15 })
      const month = await playMonth(company, await addMember(backend, company), first, last, randomFrom(seed))
      await endMonth(company, month, first, last)
      await expectNoFindings(company, first, last)
      await expectAgreement(company, month, first, last)
      await expectReports(company, month, first, last)
      await expectReceipts(month)

      const closed = await readClosed(company, first, last)
      const next = dayAfter(last)
      if (next.endsWith('-03-01')) month.books.endYear()
      await month.lateDay(next)
      expect(await readClosed(company, first, last)).toEqual(closed)
      await expectAgreement(company, month, first, next)
    } finally {
      await backend.close()
    }
  },
  MOST_MS,
)
