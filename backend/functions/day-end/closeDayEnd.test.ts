/*
 * Lets two managers close the same day while another sale is rung, in four rounds with a new shop
 * each. Both send the figures of one shared reading, so the backend has to settle which closure
 * stands, or refuse both because the sale changed the day. The checks then add up the money: what
 * the closure holds and what is marked late must give both sales, with one banking journal.
 * `closeBy` reads the shared `shop`, so it may be called only once the round has opened it.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import type { ActionReply } from '../../../src/device/terminalProxy'
import { openBook } from '../../schema/openSchema'
import { type Backend, clientFor, newPerson, startServerBackend } from '../../testing'
import { asker, newSale, openShop, type Shop } from '../sync-terminal-data/fixtures'

/**
 * The date at UTC+2: at 23:00 UTC on 5 March this gives 6 March, where the plain UTC date would
 * still be the 5th.
 */
const TODAY = new Date(Date.now() + 2 * 3_600_000).toISOString().slice(0, 10)

// The embedded database has one connection, and shows no race.
describe.runIf(process.env.DATABASE_URL)('two who close a day in the same second', () => {
  let backend: Backend
  let shop: Shop
  beforeAll(async () => {
    backend = await startServerBackend()
  })
  afterAll(() => backend.close())

  const rows = async <Row = Record<string, unknown>>(text: string, ...params: unknown[]) =>
    (await backend.context.db.query<Row>(text, params)).rows

  // Signs the person in beforehand, so that the returned function has only the closing itself left
  // to do in the race. It sends the figures it is given and reads none.
  async function closeBy(person: Parameters<typeof clientFor>[1] & { id: string }) {
    const { branchId } = shop.tenant
    const client = await clientFor(backend, person)
    const ask = asker(client, { branchId })
    return async (state: ActionReply<'read_day_end'>) => {
      const { sales, cash } = state.figures
      const closure = {
        branch_id: branchId,
        trading_date: state.tradingDate,
        closed_by: person.id,
        closed_at: new Date().toISOString(),
        client_closure_id: randomUUID(),
        total_revenue: sales.total,
        transaction_count: sales.sales_count,
        cash_counted: cash.counted,
      }
      const { data } = await client.functions.invoke('close-day-end', {
        body: { closure, live: { clockOutStaff: true } },
      })
      // Reads the day again, for another try after `CHANGED`.
      return { ...data, again: () => ask('read_day_end', {}) }
    }
  }

  it('leave one closure and one journal, and no sale between them', async () => {
    for (let round = 0; round < 4; round++) {
      shop = await openShop(backend)
      const { id: tenantId, branchId, terminalId, people } = shop.tenant
      await openBook(backend.context.db, tenantId, branchId)
      const opened = await shop.ask('open_terminal_float', {
        terminalId,
        userId: people.cashier.id,
        amount: 500,
        tradingDate: TODAY,
      })
      const sell = () => shop.ask('sync_sale', { item: newSale(shop, { cash_session_id: opened.sessionId }) })
      await sell()
      // The drawer is counted with the first sale only: 500 float and 38 taken make 538. The
      // second sale comes after this count, on the same session.
      await shop.ask('sync_terminal_shift_close', {
        item: {
          client_closure_id: randomUUID(),
          branch_id: branchId,
          trading_date: TODAY,
          closed_at: new Date().toISOString(),
          cash_session_id: opened.sessionId,
          opening_float: 500,
          cash_expected: 538,
          cash_counted: 538,
        },
      })
      const managers = [
        people.branch_manager,
        await newPerson(backend, 'branch_manager', { tenantId, branchId }),
      ]
      const [one, other] = [await closeBy(managers[0]!), await closeBy(managers[1]!)]
      const state = await asker(await clientFor(backend, managers[0]!), { branchId })('read_day_end', {})
      // The first reply belongs to the sale and is dropped.
      const [, ...replies] = await Promise.all([sell(), one(state), other(state)])

      const won = replies.filter(({ ok }) => ok)
      // The sale that is rung meanwhile may come before the figures are compared.
      const codes = replies.flatMap(({ code }) => code ?? [])
      // Two winners would leave no codes and fail here too, as the list would be empty.
      expect(codes).toEqual(won.length === 1 ? ['CLOSED'] : ['CHANGED', 'CHANGED'])
      if (won.length === 0) expect(await one(await replies[0].again())).toMatchObject({ ok: true })
      const [closure] = await rows<{ total: number; late: number; banked: number }>(
        `select total_revenue as total,
           (select coalesce(sum(total_amount), 0) from sales
            where branch_id = $1 and (created_at > closed_at or id in (
              select sale_id from late_sales_reconciliation_queue where status = 'awaiting_review'))) as late,
           (select count(*) from journal_entries where branch_id = $1 and source_module = 'cash_banking') as banked
         from day_end_closures where branch_id = $1`,
        branchId,
      )
      // Each sale is 38. If the second one got into the closure this is 76 + 0, if it came too
      // late 38 + 38.
      expect([closure!.total + closure!.late, closure!.banked]).toEqual([76, 1])
    }
  })
})
