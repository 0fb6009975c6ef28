/*
 * Plays the clerks of a book: `keepBook` draws tasks and carries them out one by one, while
 * `openClosing` shuts fiscal periods and VAT returns. Many calls go through `askAgain`, which may
 * repeat them, so document ids are made before the call and a repeat names the same document.
 * Several clerks may share a book, so some tasks accept that another was faster or that a day was
 * shut. The trial balance read at a closing is kept in `closed`, to be compared with a later
 * reading.
 */
import { randomUUID } from 'node:crypto'
import { expect } from 'vitest'
import { roundCents } from '@/shared/money'
import { addDays, type TradingDate } from '@/shared/tradingDay'
import { asker } from '../backend/functions/sync-terminal-data/fixtures'
import type { Backend, Client } from '../backend/testing'
import { readSums } from './bookSums'
import type { Store } from './company'
import type { Random } from './random'

/** Somebody hears no answer, or presses twice. */
export async function askAgain<Answer>(random: Random, ask: () => PromiseLike<Answer>) {
  // Gives one to three answers: a second call may run beside the first, and another may follow
  // once they are done. An id made inside `ask` would turn a repeat into a new document.
  const answers = await Promise.all(random.chance(0.3) ? [ask(), ask()] : [ask()])
  if (random.chance(0.2)) answers.push(await ask())
  return answers
}

/** Who works for a book, each with his own luck: they all do so at the same time, in an order that nobody draws. */
export async function keepBook(
  person: Client,
  stores: Store[],
  random: Random,
  days: readonly TradingDate[],
  acts: number,
  say: (deed: string) => void,
): Promise<void> {
  // There must be at least one store, and all must share a book, since it is taken from the first.
  const { book } = stores[0]!
  const day = () => random.pick(days)
  const amount = () => (100 + random.upTo(100_000)) / 100
  const insist = <Answer>(ask: () => PromiseLike<Answer>) => askAgain(random, ask)
  const sales = (body: Record<string, unknown>) =>
    insist(async () => {
      // After an HTTP failure the response is in `error.context`. Its body goes into the
      // comparison, so a failed drill shows what the function said.
      const { data, error } = await person.functions.invoke('sales-documents', { body })
      expect(error ? await error.context.json() : data).toMatchObject({ ok: true })
    })

  const tasks = {
    async invoice() {
      const id = randomUUID()
      // A draw of 0 keeps both lines, a draw of 1 just the loaves without VAT.
      const lines = [
        { description: 'Catering', quantity: 1 + random.upTo(5), unit_price_excl: amount(), vat_rate: 15 },
        { description: 'Loaves', quantity: 1 + random.upTo(5), unit_price_excl: 18.99, vat_rate: 0 },
      ].slice(random.upTo(2))
      const header = {
        invoiceId: id,
        bookId: book.id,
        clientId: random.pick(book.clients),
        invoiceDate: day(),
      }
      const branchId = random.pick(stores).tenant.branchId
      await sales({
        action: 'invoice',
        ...header,
        branchId,
        lines: lines.map((line) => ({ ...line, discount_percent: 0 })),
      })
      if (random.chance(0.3)) await sales({ action: 'void', document: 'invoice', id, reason: 'Mistake' })
    },
    // Though allocated to no invoice, the money lowers what clients owe: `balancesOf` subtracts
    // payments without regard to allocations.
    receive: () =>
      sales({
        action: 'receive_money',
        paymentId: randomUUID(),
        bookId: book.id,
        clientId: random.pick(book.clients),
        amount: amount(),
        method: random.pick(['cash', 'eft', 'card']),
        date: day(),
        allocations: [],
      }),
    async buy() {
      const { tenant, cola, bread } = random.pick(stores)
      const ask = asker(person, { branchId: tenant.branchId })
      const grvId = randomUUID()
      const lines = [cola, bread].map((productId) => ({
        id: randomUUID(),
        productId,
        name: 'Goods',
        quantity: 1 + random.upTo(50),
        unitCost: (500 + random.upTo(500)) / 100,
      }))
      const voucher = { id: grvId, number: grvId, supplierId: book.supplier, lines }
      expect(await ask('save_goods_in', voucher)).toMatchObject({ ok: true })
      await insist(() => ask('receive_goods', { grvId, captured: lines.map(({ id }) => ({ lineId: id })) }))
    },
    async bill() {
      const { data } = await person
        .rpc('uninvoiced_deliveries', { _supplier_id: book.supplier })
        .throwOnError()
      const deliveries = data.filter(() => random.chance(0.7))
      // Deliveries of 120.50 and 80 with 24.45 on top make 224.95, VAT of 33.74 and a total of
      // 258.69. The extra amount gives the invoice a worth even when no delivery was picked.
      const net = roundCents(
        deliveries.reduce((sum, delivery) => sum + Number(delivery.amount), 0) + amount(),
      )
      const vat = roundCents(net * 0.15)
      const invoice = {
        id: randomUUID(),
        book_id: book.id,
        supplier_id: book.supplier,
        invoice_date: day(),
        total_cost: roundCents(net + vat),
        vat_amount: vat,
      }
      const captured = await insist(() =>
        person.rpc('record_purchase_invoice', {
          _invoice: invoice,
          _deliveries: deliveries.map(({ id }) => id),
          _expense_account_id: book.accounts[random.pick(['6800', '1180'])]!,
        }),
      )
      // A success has no error and passes by the words put in its place. A refusal passes if a
      // delivery was invoiced since the list was read; other errors fail.
      for (const { error } of captured)
        expect(error?.message ?? 'invoiced meanwhile').toMatch(/invoiced.* meanwhile/)
    },
    // Not repeated: no id is sent, so a second insert would be a second payment.
    paySupplier: () =>
      person
        .from('creditor_payments')
        .insert({
          book_id: book.id,
          supplier_id: book.supplier,
          amount: amount(),
          method: random.pick(['EFT', 'Cash']),
          payment_date: day(),
        })
        .throwOnError(),
    // Noon at +02:00 is 10:00 in UTC, so the day is the same in both.
    spend: () =>
      person
        .from('petty_cash_transactions')
        .insert({
          petty_cash_account_id: book.box,
          transaction_date: `${day()}T12:00:00+02:00`,
          amount: 1 + random.upTo(50),
          transaction_type: random.pick(['expense', 'expense', 'replenishment']),
        })
        .throwOnError(),
    async claim() {
      const id = randomUUID()
      const paid = amount()
      // The VAT is part of the amount: 115 paid holds 115 * 15 / 115 = 15. In `bill` it comes on
      // top.
      const claim = {
        id,
        book_id: book.id,
        amount: paid,
        vat_amount: roundCents((paid * 15) / 115),
        expense_date: day(),
      }
      await person
        .from('expense_claims')
        .insert({ ...claim, account_id: book.accounts['6600'] })
        .throwOnError()
      const settle = (_status: string, _reason?: string) =>
        insist(() => person.rpc('settle_expense_claim', { _claim_id: id, _status, _reason }).throwOnError())
      await settle('approved')
      // The bank lists approved claims alone, so one rejected before its next statement does not
      // appear there.
      if (random.chance(0.3)) await settle('rejected', 'Private')
    },
    async journal() {
      const id = randomUUID()
      const worth = amount()
      const tax_code = random.pick(['INP', null])
      const vat = tax_code ? roundCents(worth * 0.15) : 0
      // The lines add up to 0: a worth of 200 and VAT of 30 stand against -230. Errors are not
      // thrown, since `openClosing` may have shut the day.
      const answers = await insist(() =>
        person.rpc('post_journal', {
          _book_id: book.id,
          _entry: { id, entry_date: day(), description: 'Cleaning' },
          _lines: [
            { account: '6800', amount: worth, tax_code },
            { account: '1400', amount: vat, tax_code },
            { account: '2300', amount: -worth - vat },
          ],
        }),
      )
      if (answers[0]!.error) {
        expect(answers[0]!.error.message).toMatch(/is closed|is finalised/)
        // A refused entry was not booked, so there is nothing to reverse.
        return
      }
      if (random.chance(0.5)) return
      const undone = await insist(() =>
        person.rpc('reverse_journal', { _entry_id: id, _reason: 'Twice' }).throwOnError(),
      )
      // However often it is asked, the answer must be the same one, as an entry may be reversed
      // just once.
      expect(new Set(undone.map(({ data }) => data)).size).toBe(1)
    },
    /** Two press "Run" while the rent is due. */
    async rent() {
      // Repeats send the date read before the first call. With a fresh one, a repeat could ask for
      // the following week's rent.
      const { id: _id, next_run_date } = (
        await person
          .from('recurring_journals')
          .select('id, next_run_date')
          .eq('book_id', book.id)
          .single()
          .throwOnError()
      ).data
      await insist(() => person.rpc('run_recurring_journal', { _id, _seen: next_run_date }).throwOnError())
    },
    /** Registers an asset and takes a month off all of them, or sells this one. */
    async depreciate() {
      const id = randomUUID()
      const asset = {
        id,
        book_id: book.id,
        name: 'Oven',
        purchase_cost: 1000 + amount(),
        useful_life_months: 7,
      }
      await person.from('fixed_assets').insert(asset).throwOnError()
      const month = `2026-${10 + random.upTo(3)}-28`
      await insist(() =>
        person.rpc('fn_run_depreciation', { p_book_id: book.id, p_period_end_date: month }).throwOnError(),
      )
      if (random.chance(0.5)) return
      // Once disposed of, the asset drops out of the depreciation summed by `balancesOf`, and its
      // price becomes a line of the bank.
      const sale = { _asset_id: id, _amount: amount(), _date: day() }
      await insist(() => person.rpc('dispose_asset', sale).throwOnError())
    },
  }
  for (let act = 0; act < acts; act++) {
    const name = random.pick(Object.keys(tasks) as (keyof typeof tasks)[])
    // Told before it runs, so that the story includes a task that fails.
    say(name)
    await tasks[name]()
  }
}

/** A period that was closed, with its trial balance at that moment. */
interface Closed {
  start_date: string
  end_date: string
  sums: Awaited<ReturnType<typeof readSums>>
}

/** Shuts the days of a book behind it, while everybody goes on posting into them. */
export async function openClosing(
  backend: Backend,
  office: Client,
  book: string,
  days: readonly TradingDate[],
) {
  const closed: Closed[] = []
  const open: { id: string; start_date: TradingDate; end_date: TradingDate }[] = []
  for (let at = 0; at < days.length; at += 2) {
    // Four days give two periods of two days. With an odd number of days the last period reaches
    // one day past the list.
    const period = { id: randomUUID(), start_date: days[at]!, end_date: addDays(days[at]!, 1) }
    open.push(period)
    await office
      .from('fiscal_periods')
      .insert({ ...period, book_id: book, name: `Days from ${period.start_date}` })
      .throwOnError()
  }
  let returnsFrom = days[0]!
  /** Opened again to be corrected. */
  let returned: string | null = null

  const finalise = (_id: string) =>
    Promise.all([0, 1].map(() => office.rpc('finalise_vat_return', { _id }).throwOnError()))

  return {
    closed,
    async closePeriod(day: TradingDate) {
      // Closes one period at most, the oldest, and none that ends after `day`.
      if (!open[0] || open[0].end_date > day) return
      // Taken off the list before anything is awaited, so calls that overlap cannot close the same
      // period.
      const { id, ...period } = open.shift()!
      await office.from('fiscal_periods').update({ is_closed: true }).eq('id', id).throwOnError()
      // Read after the update, or an entry that came in just before the closing could be missing
      // from the sums.
      closed.push({ ...period, sums: await readSums(backend, book, period) })
    },
    /** What was opened again first, then all that has no return yet. */
    async returnVat(day: TradingDate, random?: Random) {
      if (returned) await finalise(returned)
      returned = null
      if (returnsFrom > day) return
      const _id = randomUUID()
      const period = { _id, _book_id: book, _from: returnsFrom, _to: day }
      await office.rpc('create_vat_return', period).throwOnError()
      // The next return starts a day later, without gap or overlap, because a tagged entry must
      // lie in exactly one finalised return.
      returnsFrom = addDays(day, 1)
      await finalise(_id)
      // Without `random` the return stays finalised, as the last call of a drill needs.
      if (!random?.chance(0.3)) return
      await office.rpc('reopen_vat_return', { _id }).throwOnError()
      returned = _id
    },
  }
}
