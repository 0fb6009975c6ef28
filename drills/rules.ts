import type { Change, HeldRights, Row } from './heldRights'

/** Who wrote something, and what he had asked for. */
export interface Deed extends Change {
  /** Null for a till on which nobody is signed in. */
  person: string | null
  /** "update sales", or the name of a function, an action or a procedure. */
  asked: string
  held: HeldRights
  /** The ids of the sales that were paid by then. */
  sold: Set<unknown>
}

const isManager = ({ person, held }: Deed) => person !== null && held.isManager(person)
const changed = ({ was, is }: Change, column: string) => was?.[column] !== is?.[column]
const isIn = (names: string) => new RegExp(`^(${names.trim().split(/\s+/).join('|')})$`)

const givesRights = (deed: Deed) => deed.person !== null && deed.held.mayGive(deed.person, deed)
/** Only tills and managers do that: a cashier has no business with it away from his till. */
const atTill = (deed: Deed) => deed.person === null || isManager(deed)
const ownName = (column: string) => (deed: Deed) =>
  deed.person === null || !deed.is || [deed.person, null].includes(deed.is[column] as string)
const partOfSale = (deed: Deed) =>
  (!deed.is || atTill(deed)) &&
  (!deed.sold.has((deed.was ?? deed.is)!.sale_id) ||
    isManager(deed) ||
    SALES.test(deed.asked) ||
    AFTER_SALE.test(deed.asked))

const SALES = isIn('sync_sale sync_sales')
/** They ask for somebody who may, and have the money follow the sale. */
const AFTER_SALE = isIn('process-pos-refund void_sale change_payment_type')
const POINTS = isIn(
  'sync_sale sync_sales award_offline_loyalty move_offline_points register_patron process-pos-refund void_sale',
)
/** What the backend itself notes on a sale that is over. */
const NOTED = isIn('updated_at trading_date loyalty_points_earned offline_sync_status offline_synced_at')
const VOIDING = isIn('updated_at status payment_status payment_method')
const changesOnly = (deed: Deed, columns: RegExp) =>
  deed.is !== null && Object.keys(deed.is).every((column) => columns.test(column) || !changed(deed, column))

/** Who may change what there. Roads don't matter, but where one of them has checked more than the person. */
export const RULES: Record<string, (deed: Deed) => boolean> = {
  user_roles: givesRights,
  user_assignments: givesRights,
  // Whoever may dismiss somebody ends also what he couldn't give him.
  user_permissions: (deed) => givesRights(deed) || (deed.asked === 'delete-user' && !deed.is),
  sales: (deed) => {
    if (isManager(deed) || AFTER_SALE.test(deed.asked)) return true
    if (deed.sold.has(deed.was?.id)) return changesOnly(deed, NOTED)
    return deed.person === null || !deed.is || changesOnly(deed, VOIDING)
  },
  sale_items: partOfSale,
  pos_payments: partOfSale,
  order_discounts: partOfSale,
  patrons: (deed) => !changed(deed, 'loyalty_points') || isManager(deed) || POINTS.test(deed.asked),
  patron_accounts: (deed) =>
    isManager(deed) ||
    AFTER_SALE.test(deed.asked) ||
    SALES.test(deed.asked) ||
    amount(deed.is, 'balance') >= amount(deed.was, 'balance'),
  // One is only ever spent, but for refunds and what was taken off a sale; what is left over goes on under a new code.
  refund_vouchers: (deed) =>
    AFTER_SALE.test(deed.asked) ||
    SALES.test(deed.asked) ||
    deed.asked === 'give_back_voucher' ||
    (deed.was
      ? amount(deed.is, 'remaining_balance') <= amount(deed.was, 'remaining_balance')
      : deed.is!.parent_voucher_id !== null),
  drawer_payouts: atTill,
  cash_reconciliations: atTill,
  day_end_closures: atTill,
  patron_wallet_transactions: atTill,
  // A drawer may be counted again at a till until its cash is banked.
  cash_register_sessions: (deed) =>
    deed.was?.status !== 'closed' || isManager(deed) || deed.asked === 'sync_terminal_shift_close',
  terminal_shift_closures: (deed) =>
    !deed.was || isManager(deed) || deed.asked === 'sync_terminal_shift_close',
  staff_attendance: (deed) => isManager(deed) || deed.asked === 'staff_attendance',
  audit_logs: ownName('user_id'),
  voids: ownName('voided_by'),
  events: ownName('actor_user_id'),
}

const amount = (row: Row | null, column: string) => Number(row?.[column] ?? 0)
