/*
 * Opens a company with members who hold an app profile and an account, lets them buy at tills, and
 * settles with those who leave. openClub makes the club that the other functions share.
 * sellToMembers only queues work on a till, so the server hears of a sale when that queue runs,
 * while serveMembers pays, loads and gives from the office. settleLeavers pays out whoever has a
 * request to be forgotten and then runs the job that forgets them. All along, done adds up what
 * people remember, for later comparison with what the database has stored.
 */
import { randomUUID } from 'node:crypto'
import { expect } from 'vitest'
import { roundCents } from '@/shared/money'
import { openShop } from '../backend/functions/sync-terminal-data/fixtures'
import type { SaleItem } from '../backend/functions/sync-terminal-data/sales/syncSale'
import { type Backend, type Client, clientFor, takeWallets } from '../backend/testing'
import { runTimedJob } from '../backend/timedJobs'
import { askAgain } from './bookkeeping'
import { chargeClient, fillBasket, openCompany, type Part, type Store, saleOf } from './company'
import { fork, type Random } from './random'
import type { Shift, Shop, Till } from './tillDays'

/**
 * The ids are those of rows made in openClub. The name stays here even after the database has
 * dropped it, which is how clubFaults can look for remains of it.
 */
export interface Member {
  id: string
  name: string
  profileId: string
  accountId: string
  /** Of his phone. */
  token: string
  agrees: boolean
  /** Of his request to be forgotten. */
  leaving: string | null
}

/** A company with its members, and what was done for them so far. */
export interface Club {
  id: string
  office: Client
  stores: Store[]
  members: Member[]
  /**
   * Decides whether a sale earns points or stamps, and under which of the two clubSums counts what
   * the office gives by hand.
   */
  program: 'points_per_rand' | 'stamp_card'
  /** What everybody agrees on who was there. */
  done: { loaded: number; paid: number; given: number; stamps: number }
}

const MEMBERS = 5

/**
 * Counts through all clubs of the process and starts again with none of them, so two members never
 * share a phone number.
 */
let names = 0

/**
 * The numbers in stores are places in the list of the company's stores: [0, 2] takes the first and
 * the third.
 */
export async function openClub(backend: Backend, program: Club['program'], stores: number[]): Promise<Club> {
  const rows = async <Row>(text: string, ...params: unknown[]) =>
    (await backend.context.db.query<Row>(text, params)).rows
  const shop = await openShop(backend)
  const { id, people } = shop.tenant
  const office = await clientFor(backend, people.customer_admin)
  const company = await openCompany(backend, office, shop)
  await takeWallets(backend, shop.tenant)
  await rows('update customer_app_settings set marketing_push_enabled = true where customer_id = $1', id)
  // A stamp card is full at 7 stamps. The number is stored under either program.
  await rows(
    'insert into loyalty_settings (customer_id, program_type, stamp_target_count) values ($1, $2, 7)',
    id,
    program,
  )
  const members: Member[] = []
  for (let at = 0; at < MEMBERS; at++) {
    const name = `Member${++names}of${id.slice(0, 8)}`
    const token = randomUUID()
    const phone = `+2782${String(names).padStart(7, '0')}`
    // One statement makes all four rows, so a member is there as a whole or not at all. PostgreSQL
    // carries out the insert into app_devices too, although the final select never reads from it.
    // The token also serves as the account number.
    const [ids] = await rows<Pick<Member, 'id' | 'profileId' | 'accountId'>>(
      `with member as (insert into patrons (customer_id, name, phone_number) values ($1, $2, $3) returning id),
         profile as (
           insert into patron_app_profiles (customer_id, patron_id, full_name, phone)
           select $1, id, $2, $3 from member returning id),
         device as (insert into internal.app_devices (profile_id, token) select id, $4 from profile),
         account as (
           insert into patron_accounts (customer_id, patron_id, account_number, credit_limit)
           select $1, id, $4, 1500 from member returning id)
       select member.id, profile.id as "profileId", account.id as "accountId" from member, profile, account`,
      id,
      name,
      phone,
      token,
    )
    // The database must give back exactly the three columns named in Pick, since they are spread
    // into the member as they come.
    members.push({ ...ids!, name, token, agrees: false, leaving: null })
  }
  return {
    ...{ id, office, members, program },
    stores: stores.map((at) => company.stores[at]!),
    done: { loaded: 0, paid: 0, given: 0, stamps: 0 },
  }
}

/**
 * What a sale is to exercise, not yet how it is paid: "order" and "client" are turned into a real
 * payment method further down.
 */
type Tender = 'cash' | 'card' | 'account' | 'wallet' | 'voucher' | 'order' | 'client'

/** What members do at tills, and clients of the books beside them. */
export const sellToMembers =
  (backend: Backend, { id: tenantId, members, office, program, done }: Club) =>
  (till: Till, shop: Shop, shift: Shift, random: Random, created_at: string): void => {
    // Everything up to the queueing happens at once and draws from random. What runs later in the
    // queue draws from luck, so its timing does not disturb the draws that are made here.
    const member = random.pick(members)
    const luck = fork(random)
    const basket = fillBasket(shop, random)
    const { total } = basket
    // Repeated entries are weights. A till that is online picks from 14 for a member who stays: 4
    // wallet, 3 order, 2 voucher, 2 account, and one each of cash, card and client. For one who
    // leaves there are 11. Offline, only the first four are left, as the others need an answer
    // from the server before the sale is complete.
    const offline: Tender[] = ['cash', 'card', 'account', 'client']
    const online: Tender[] = ['account', 'wallet', 'wallet', 'wallet', 'wallet', 'voucher', 'voucher']
    // Whoever leaves has no app any more.
    if (!member.leaving) online.push('order', 'order', 'order')
    const tender = random.pick(till.isOnline ? [...offline, ...online] : offline)
    const client = tender === 'client' ? random.pick((shop as Store).book.clients) : null
    const isPaidInApp = tender === 'order' && random.chance(0.5)
    // An order from the app that was not paid there is paid in cash at the till, and a client buys
    // on account. The other tenders are payment methods already.
    const method = { order: 'cash', client: 'account' }[tender as string] ?? tender
    // One stamp for each unit sold: lines of 2 and 3 give 5. With points it stays 0, and the sale
    // then earns one point for each whole unit of money, 87 for a total of 87.50.
    const stamps =
      program === 'stamp_card' ? basket.lines.reduce((sum, { quantity }) => sum + quantity, 0) : 0
    // Made once and then changed in place by the steps below, so it must be uploaded only after
    // they have ended. The sale of a client bears his id as the patron and earns nothing.
    const item: SaleItem = {
      ...saleOf(till, shop, basket, [{ payment_method: method, amount: total }], {
        cash_session_id: shift.sessionId,
        created_at,
        patron_id: client ?? member.id,
        customer_name: client ? null : member.name,
      }),
      loyalty: client
        ? null
        : {
            patron_id: member.id,
            settings: null,
            program_type: program,
            points_to_award: stamps ? 0 : Math.floor(total),
            stamps,
            description: null,
          },
    }
    const { client_sale_id: saleClientId } = item
    // Replaces the payments and keeps the method of the sale in step with them. Parts of 0 are
    // dropped: 120 with a voucher of 50 becomes 50 and 70 and is "split", while a voucher that
    // covers everything leaves a single payment by voucher. At least one part must be above 0.
    const payBy = (...parts: Part[]) => {
      item.pos_payments = parts
        .filter(({ amount }) => amount > 0)
        .map((part) => ({ id: randomUUID(), ...part }))
      item.sale.payment_method = item.pos_payments.length > 1 ? 'split' : item.pos_payments[0]!.payment_method
    }

    // Takes the money before the sale is uploaded. The id of the charge comes from that of the
    // sale, so asking again names the same charge and not a second one.
    async function charge() {
      const ask = () =>
        tender === 'wallet'
          ? till.ask('charge_patron_wallet', {
              patronId: member.id,
              amount: total,
              clientChargeId: `wal_${saleClientId}`,
              saleClientId,
            })
          : till.ask('charge_patron_account', {
              accountId: member.accountId,
              amount: total,
              clientChargeId: `chg_${saleClientId}`,
              saleClientId,
            })
      // When the cashier takes a card although the charge went through, the sale carries no
      // payment from the wallet or account. The sums in clubSums then agree only if that charge
      // has not been left standing.
      const [answer] = await askAgain(luck, ask)
      // Some cashiers hear nothing, and take a card.
      if (!answer!.ok || luck.chance(0.15)) payBy({ payment_method: 'card', amount: total })
    }

    // Starts with a card for the whole total, so each early return below leaves a sale that is
    // fully paid.
    async function spendVoucher() {
      payBy({ payment_method: 'card', amount: total })
      const { rows } = await backend.context.db.query<{ code: string }>(
        `select voucher_code as code from refund_vouchers
         where tenant_id = $1 and status = 'active' and remaining_balance > 0 order by created_at, id`,
        [tenantId],
      )
      if (rows.length === 0) return
      const { voucher } = await till.ask('lookup_refund_voucher', luck.pick(rows))
      if (!voucher) return
      // Never more than the sale costs nor than the voucher still holds. The id of the redemption
      // is made before the first try, so that every repeat carries the same one.
      const amount = Math.min(total, voucher.remaining_balance)
      const redemptionId = randomUUID()
      const redemption = { voucherId: voucher.id, redemptionId, amountToApply: amount, createRemainder: true }
      const [answer] = await askAgain(luck, () => till.ask('redeem_refund_voucher', redemption))
      // Another till was faster.
      if (!answer!.ok) return
      // Ties the redemption to the sale, which is uploaded afterwards.
      item.redemption_ids = [redemptionId]
      payBy(
        { payment_method: 'voucher', amount },
        { payment_method: 'card', amount: roundCents(total - amount) },
      )
    }

    // Puts the order straight into the database as the app's, with the lines of the same basket,
    // and has the office answer it. An accepted order passes its sale on to the item, so the till
    // finishes that sale. A declined one passes on nothing, and the till uploads a sale of its
    // own.
    async function orderInApp() {
      const orderId = randomUUID()
      await backend.context.db.query(
        `with ordered as (
           insert into external_orders (
             id, customer_id, branch_id, order_number, source, payment_state, total, patron_id, customer_display_name)
           values ($1, $2, $3, $9, 'customer_app', $4, $5, $6, $7))
         insert into external_order_items (external_order_id, sku, name, quantity, line_total)
         select $1, sku, name, quantity, subtotal
         from jsonb_to_recordset($8) as line(product_id uuid, quantity numeric, subtotal numeric)
         join products on products.id = product_id`,
        [
          orderId,
          tenantId,
          shop.tenant.branchId,
          isPaidInApp ? 'paid' : 'unpaid',
          total,
          member.id,
          member.name,
          JSON.stringify(basket.lines),
          `APP-${orderId.slice(0, 8)}`,
        ],
      )
      // Then he buys the same at the till.
      const isDeclined = !isPaidInApp && luck.chance(0.5)
      // An order that was paid in the app is never declined here. The request id is fixed before
      // asking, so repeats are the same request.
      const body = {
        orderId,
        action: isDeclined ? 'decline' : 'accept',
        requestId: randomUUID(),
        branchId: shop.tenant.branchId,
        allowed: {},
      }
      const [answer] = await askAgain(luck, async () => {
        // A refusal by the function arrives as an error with the response in its context. Its body
        // is read as well, so the expectation below shows the reason.
        const { data, error } = await office.functions.invoke('external-order-action', { body })
        return error ? error.context.json() : data
      })
      expect(answer).toMatchObject({ ok: true })
      if (!isDeclined) item.open_sale_id = answer.saleId
    }

    // Counted when the goods are sold, not when the upload succeeds, because the drawer holds the
    // cash from then on. What was paid in the app is no sale of this till.
    if (!isPaidInApp) {
      shift.sales++
      if (method === 'cash') shift.cash += total
      done.stamps += client ? 0 : stamps
    }
    // The queue may call the task again after a failed upload. Charges, vouchers and orders must
    // not be repeated then, so from the second time on only the finished item is sent.
    let isReady = false
    till.waiting.push(async () => {
      if (!isReady) {
        // An account is charged beforehand in only half of the cases online. Otherwise the
        // uploaded sale alone tells the server of the debt.
        if (tender === 'wallet' || (tender === 'account' && till.isOnline && luck.chance(0.5))) await charge()
        if (tender === 'voucher') await spendVoucher()
        if (tender === 'order') await orderInApp()
        isReady = true
      }
      // Nothing is left to upload for an order paid in the app, and the answer lets the queue go
      // on.
      return isPaidInApp ? { ok: true } : till.ask('sync_sale', { item })
    })
    // Queued behind the sale that it belongs to.
    if (client) till.waiting.push(() => chargeClient(till, client, item))
  }

/** What the office does for members while they buy. */
export async function serveMembers(club: Club, random: Random, acts: number): Promise<void> {
  const { id, office, members, stores, done } = club
  // Each task makes its ids before it asks, and adds to done once after the answers, however often
  // it was asked. Amounts are drawn in cents: 100 + 2345 becomes 24.45.
  const tasks = {
    async pay(member: Member) {
      const _amount = (100 + random.upTo(20_000)) / 100
      const payment = { _id: randomUUID(), _account_id: member.accountId, _amount, _method: 'eft' }
      const _branch_id = random.pick(stores).tenant.branchId
      await askAgain(random, () =>
        office.rpc('record_account_payment', { ...payment, _branch_id }).throwOnError(),
      )
      done.paid += _amount
    },
    async load(member: Member) {
      // Whoever wants to leave gets no new credit, so his wallet can be emptied for good. The act
      // still counts as one.
      if (member.leaving) return
      const _amount = (100 + random.upTo(50_000)) / 100
      const credit = {
        _customer_id: id,
        _profile_id: member.profileId,
        _amount,
        _reason: 'Loaded by hand',
        _idempotency_key: randomUUID(),
        ...(random.chance(0.5) && { _reference: 'EFT' }),
      }
      await askAgain(random, () => office.rpc('admin_load_patron_wallet_credit', credit).throwOnError())
      done.loaded += _amount
    },
    async give(member: Member) {
      const p_points = 1 + random.upTo(5)
      const present = {
        p_patron_id: member.id,
        p_points,
        p_transaction_type: 'adjust',
        p_description: 'Sorry for the wait',
        p_id: randomUUID(),
      }
      await askAgain(random, () => office.rpc('add_loyalty_points', present).throwOnError())
      done.given += p_points
    },
  }
  for (let act = 0; act < acts; act++) {
    // One act after the other. Half of them load a wallet, a quarter pay and a quarter give.
    await random.pick([tasks.pay, tasks.load, tasks.load, tasks.give])(random.pick(members))
  }
}

/** Pays out who wants to be forgotten, while two servers look for those who can be. */
export async function settleLeavers(backend: Backend, club: Club, random: Random): Promise<void> {
  const { id, office, members, stores, done } = club
  for (const { leaving, accountId } of members) {
    if (!leaving) continue
    const body = { action: 'issue_wallet_settlement_voucher', customerId: id, deletionRequestId: leaving }
    // Every answer is looked at, not just the first. A refusal is fine only when the wallet was
    // empty, which is also what a repeated request may find.
    for (const { data } of await askAgain(random, () =>
      office.functions.invoke('app-operations', { body }),
    )) {
      if (!data.ok) expect(data.error).toMatch('nothing in this wallet')
    }
    const { rows } = await backend.context.db.query<{ balance: number }>(
      'select balance::float from patron_accounts where id = $1',
      [accountId],
    )
    // Read only now, so that it includes all that was bought before. Above 0 the member owes
    // money, and he pays exactly that; at 0 or below there is nothing to collect.
    const _amount = rows[0]!.balance
    if (_amount <= 0) continue
    const payment = { _id: randomUUID(), _account_id: accountId, _amount, _method: 'cash' }
    const _branch_id = stores[0]!.tenant.branchId
    await askAgain(random, () =>
      office.rpc('record_account_payment', { ...payment, _branch_id }).throwOnError(),
    )
    done.paid += _amount
  }
  // 40P01 is PostgreSQL's code for a deadlock, in which one side is rolled back and may simply
  // start again. Any other error ends the drill.
  const forget = (): Promise<void> =>
    runTimedJob(backend.context.db, { procedure: 'internal.forget_member', everyMinutes: 60 }).catch(
      (error) => {
        // The office has discarded a till's sales at that moment. The next round tries again.
        if (error.code !== '40P01') throw error
        return forget()
      },
    )
  await Promise.all([forget(), forget()])
}
