/*
 * What a terminal asks of the backend in its own name, and what it gets: `sync-terminal-data` and the functions
 * beside it. Types only. The till and the server functions are both written against them, and a backend may be a
 * release older than its tills: fields are added, never renamed.
 */
import type { Row } from '@/core/writes'
import type { OfflineSaleRecord } from '@/pos/sale/offlineSale'
import type { SaleSyncPayload } from '@/pos/sale/saleRows'

/** How a terminal says who it is, whoever is signed in on it. */
export interface TerminalIdentity {
  terminalId: string
  branchId?: string | null
  customerId?: string | null
  deviceId: string
}

/**
 * What every request of `sync-terminal-data` carries. Without an identity the person who is signed in must have
 * rights at the branch; a device that names one must be trusted, whoever is signed in on it.
 */
export interface TerminalRequest {
  branchId?: string | null
  customerId?: string | null
  terminalAuth?: TerminalIdentity | null
}

/**
 * A refusal comes with status 200, `ok` false, an `error` to show and, where the till can act on it, a `code`.
 * Only an unknown device gets status 403 and the words "not trusted", a missing sign-in 401.
 */
export type RefusalCode =
  /** The request itself is at fault. Sent again it fails again: somebody must look at it. */
  | 'INVALID'
  /** Belongs to another branch or company than the terminal. */
  | 'OTHER_BRANCH'
  /** Another till was faster. The same request will pass in a moment and doesn't count as an attempt. */
  | 'BUSY'
  /** The open order that this sale pays was paid or voided on another till. */
  | 'ORDER_SETTLED'
  /** The account or wallet is missing, blocked or closed. */
  | 'NOT_ACTIVE'
  | 'OVER_LIMIT'
  | 'INSUFFICIENT_FUNDS'
  /** The voucher is unknown, used up or expired. */
  | 'VOUCHER_SPENT'
  /** The held order is on another till's screen, or was paid there. */
  | 'TAKEN'
  /** The backend has no such held order: it was removed, or has not arrived yet. */
  | 'NOT_HELD'
  /** The terminal is a kiosk, and this is for tills. */
  | 'NOT_FOR_KIOSKS'
  /** The server is older than this action. */
  | 'UNKNOWN_ACTION'
  /** The database's own code for a number that exists already, such as a member's phone number. */
  | '23505'
  /** A wrong PIN, and a PIN pad that is locked after too many of them. */
  | '1003'
  | '1004'

export interface Refused {
  ok: false
  error: string
  code?: RefusalCode
}

export interface SyncedSale {
  ok: true
  saleId: string
  client_sale_id: string
  order_number: string | null
  invoice_number: string | null
  /** The backend held the whole sale already; nothing was written. */
  duplicate: boolean
  /** The sale stands, but its lines, total and payments don't agree, or a serial unit was sold twice. */
  warning: string | null
  /** What the sale has added to a stamp card, or all that the member has spent now. Null for points. */
  loyalty?: { stamps: number; collected: number; required: number | null } | { spent: number } | null
}

/** A sale as the till makes it, or as it waits in the queue. The queue's own fields are not looked at. */
export type SaleItem = SaleSyncPayload &
  Partial<Pick<OfflineSaleRecord, 'loyalty'>> & { discarded?: DiscardedSale | null }

/** That a sale was given up before it was sent, and who allowed it. It arrives as voided. */
export interface DiscardedSale {
  /** Of the audit entry, which is written once. */
  id: string
  at: string
  staffId: string | null
  managerId: string | null
  managerName: string | null
  /** None when the device judged his PIN. */
  approvalId: string | null
}

type CachedSale = Pick<
  Row<'sales'>,
  | 'id'
  | 'branch_id'
  | 'terminal_id'
  | 'order_number'
  | 'invoice_number'
  | 'total_amount'
  | 'subtotal'
  | 'tax_amount'
  | 'payment_method'
  | 'payment_status'
  | 'created_at'
  | 'updated_at'
  | 'table_number'
  | 'customer_name'
  | 'user_id'
  | 'waiter_id'
  | 'discount_amount'
  | 'tip_amount'
  | 'loyalty_points_earned'
  | 'loyalty_points_redeemed'
  | 'loyalty_discount_amount'
  | 'client_sale_id'
  | 'effective_trading_date'
  | 'is_historical_capture'
  | 'offline_sync_status'
>

export interface SalesHistory {
  sales: CachedSale[]
  saleItems: Row<'sale_items'>[]
  paymentLegs: Pick<Row<'pos_payments'>, 'id' | 'sale_id' | 'payment_method' | 'amount'>[]
  payouts: Row<'drawer_payouts'>[]
  sessions: Row<'cash_register_sessions'>[]
  closures: Row<'day_end_closures'>[]
  reconciliations: (Row<'cash_reconciliations'> & { branch_id: string })[]
  floats: Row<'terminal_floats'>[]
  /**
   * More was changed than one reply holds: ask again with this as `sinceISO`. Null at the end. The time is the
   * backend's own, so that a device whose clock is wrong misses nothing.
   */
  nextSinceISO: string | null
  /** Where the next pull may begin, some minutes before the newest change that this reply holds. */
  cursorISO: string | null
  /** The backend's own time, from which a device learns by how much its clock is wrong. */
  nowISO?: string
}

export interface SessionClosing {
  closed_at: string
  closing_balance?: number | null
  expected_balance?: number | null
  variance?: number | null
}

export interface CashUpItem {
  client_recon_id: string
  user_id: string | null
  created_at?: string | null
  reconciliation: Partial<Omit<Row<'cash_reconciliations'>, 'session_id'>> & {
    /** Also the id that the device gave a session opened offline. */
    session_id?: string | null
  }
  counts: { denomination: number; quantity: number; subtotal?: number; count_type?: string | null }[]
}

export interface DrawerPayout {
  p_terminal_id: string | null
  p_branch_id: string
  p_trading_date: string
  p_kind: string
  p_amount: number
  p_reason: string | null
  p_reference: string | null
  p_supplier_id: string | null
  p_petty_cash_account_id: string | null
  p_expense_account_id: string | null
  p_banking_destination: string | null
  p_banking_bag_number: string | null
  p_manager_approval_id: string | null
  p_client_payout_id: string | null
}

/** An order parked at the till, under the id that its device gave it. */
export interface HeldOrderItem {
  id: string
  customer_name?: string | null
  order_type?: string | null
  table_id?: string | null
  cart_data: object[]
  held_by?: string | null
  held_at: string
}

export type TillClient = Pick<
  Row<'fin_customers'>,
  | 'id'
  | 'name'
  | 'phone'
  | 'email'
  | 'client_code'
  | 'credit_limit'
  | 'credit_status'
  | 'is_on_hold'
  | 'price_level_id'
>

export interface PriceLevel
  extends Pick<Row<'price_levels'>, 'id' | 'name' | 'default_discount_percent' | 'is_active'> {
  /** By product, with VAT. */
  prices: Record<string, number>
}

/** As `LocalShiftClosure` keeps it. */
export interface ShiftClosureItem {
  client_closure_id: string
  branch_id: string
  terminal_id?: string | null
  terminal_label?: string | null
  trading_date: string
  shift_number?: number | null
  shift_label?: string | null
  closed_by?: string | null
  closed_by_name?: string | null
  closed_at: string
  opening_float?: number | null
  cash_counted?: number | null
  cash_expected?: number | null
  cash_variance?: number | null
  card_counted?: number | null
  card_expected?: number | null
  card_variance?: number | null
  total_revenue?: number | null
  transaction_count?: number | null
  drawer_payouts_total?: number | null
  notes?: string | null
  offline_committed?: boolean | null
}

/** A time in which a till captures the sales of a past day. */
export interface CaptureSession {
  client_session_id: string
  branch_id: string
  terminal_id?: string | null
  effective_trading_date: string
  activated_by?: string | null
  activated_by_name?: string | null
  activated_at_iso: string
  expires_at_iso: string
  reason?: string | null
  sales_count?: number
  sales_total?: number
  ended_at_iso?: string | null
  end_reason?: string | null
}

/** A print job that the page which got it must print now, or say that it could not. */
export interface TakenPrintJob {
  id: string
  job_type: string | null
  /** The bytes of the printer's commands, with each NUL as two 0x1F. */
  payload: string
  printer: Row<'branch_printers'>
  /** An earlier attempt may have reached the paper. */
  mayBeCopy: boolean
}

export interface PrintQueueReply {
  job: TakenPrintJob | null
  /** When the page should ask again for jobs of its own; null when it has none left. */
  waitMs: number | null
}

export interface StaffMember {
  id: string
  full_name: string | null
  waiter_code: string
  phone: string | null
  phone_mfa_verified_at: string | null
}

export interface Attendance {
  id: string
  full_name: string | null
  clock_in: string
  clock_out: string | null
  status: 'clocked_in' | 'clocked_out'
}

export interface StaffOnShift {
  id: string
  full_name: string | null
  avatar_url: string | null
  clock_in: string
}

/** What came of a code at the clock. */
export type ClockResult =
  | { outcome: 'unknown_code' }
  | { outcome: 'not_clocked_in'; name: string }
  | { outcome: 'clocked_in' | 'already_clocked_in'; name: string; at: string }
  | { outcome: 'clocked_out'; name: string; hours: number }

/** Each action of `sync-terminal-data`: its fields beside those of `TerminalRequest`, and its reply. */
export interface TerminalActions {
  generate_numbers: {
    fields: { effectiveTradingDate?: string | null }
    reply: { order_number: string | null; invoice_number: string | null }
  }
  /** Writes a sale whole or not at all, and completes what an attempt on any road has begun. */
  sync_sale: {
    fields: { terminalId?: string | null; item: SaleItem }
    reply: Omit<SyncedSale, 'ok'> & { sale: Row<'sales'> }
  }
  /** The same for up to 50 queued sales, each by itself, answered in their order. */
  sync_sales: {
    fields: { items: SaleItem[] }
    reply: { results: (SyncedSale | (Refused & { client_sale_id: string }))[] }
  }
  award_offline_loyalty: {
    fields: {
      saleId: string
      patronId: string
      points: number
      description?: string | null
      createdBy?: string | null
    }
    reply: { newBalance: number }
  }
  /** Points that wait on a device by themselves. Those that a sale earns need it to have arrived. */
  move_offline_points: {
    fields: {
      entryId: string
      patronId: string
      kind: 'earn' | 'redeem'
      points: number
      description?: string | null
      saleClientId?: string | null
    }
    reply: { newBalance: number }
  }
  charge_patron_account: {
    fields: {
      accountId: string
      amount: number
      clientChargeId: string
      saleClientId?: string | null
      description?: string | null
      createdBy?: string | null
    }
    /** A refusal over the limit also has `balance` and `creditLimit`. */
    reply: { newBalance: number; duplicate: boolean }
  }
  charge_patron_wallet: {
    fields: {
      patronId: string
      amount: number
      clientChargeId: string
      saleClientId?: string | null
      terminalId?: string | null
    }
    /** A refusal for lack of money also has `balance`. */
    reply: {
      authorizationId: string
      transactionId: string
      amount: number
      newBalance: number
      authorizedAt: string
      duplicate: boolean
    }
  }
  get_patron_wallet_balance: {
    fields: { patronId: string }
    reply: {
      wallet: {
        id: string
        status: string
        balance: number
        memberName: string | null
        memberPhone: string | null
      } | null
    }
  }
  /** What the branch has sold in the last 30 days, most first. */
  fetch_best_sellers: { fields: object; reply: { products: { product_id: string; quantity: number }[] } }
  /** The debtors of the company: those whose name, phone, code or e-mail holds the text, or the first of all. */
  lookup_clients: { fields: { text: string }; reply: { clients: TillClient[] } }
  /** What somebody buys on: his account, what he owes as a client, and his price list. */
  get_patron_terms: {
    fields: { patronId?: string | null; clientId?: string | null; priceLevelId?: string | null }
    reply: {
      account: Pick<
        Row<'patron_accounts'>,
        'id' | 'account_number' | 'balance' | 'credit_limit' | 'status'
      > | null
      outstanding: number | null
      priceLevel: PriceLevel | null
    }
  }
  lookup_patrons: { fields: { phone: string }; reply: { patrons: Row<'patrons'>[] } }
  /** A refusal with the code "23505" also has the `patron` who holds the number. */
  register_patron: {
    fields: { name: string; phone: string; email?: string | null }
    reply: { patron: Row<'patrons'> }
  }
  lookup_refund_voucher: { fields: { code: string }; reply: { voucher: Row<'refund_vouchers'> } }
  redeem_refund_voucher: {
    fields: {
      voucherId: string
      redemptionId: string
      amountToApply: number
      redeemedBy?: string | null
      createRemainder?: boolean
      saleId?: string | null
      patronId?: string | null
      saleClientId?: string | null
    }
    reply: {
      amountApplied: number
      remainingAfter: number
      duplicate: boolean
      remainderVoucher: Row<'refund_vouchers'> | null
    }
  }
  check_refund_permission: {
    fields: { userId: string }
    reply: { allowed: boolean; reason: string | null }
  }
  /** Whether somebody who works at the branch holds a right there. */
  check_staff_permission: { fields: { userId: string; permission: string }; reply: { allowed: boolean } }
  /** The member of staff with this code, for terminals on which nobody is signed in. */
  lookup_waiter_by_code: { fields: { code: string }; reply: { staff: StaffMember | null } }

  open_terminal_float: {
    fields: {
      terminalId?: string | null
      userId: string
      amount: number
      openingBalance?: number | null
      tradingDate: string
      clientSessionId?: string | null
      notes?: string | null
      /** When it was opened, for one that waited on the device. It stands beside whatever was open before. */
      openedAt?: string | null
      /** For one that was closed before it could be sent. Without it, all that follow would join it. */
      closing?: SessionClosing | null
    }
    reply: { sessionId: string; openedAt: string; openingBalance: number; existing: boolean }
  }
  sync_cash_reconciliation: {
    fields: { terminalId?: string | null; item: CashUpItem }
    reply: { reconciliationId: string; duplicate: boolean }
  }
  /** As the procedure `pos_register_drawer_payout`, for terminals on which nobody is signed in. */
  register_drawer_payout: { fields: { payout: DrawerPayout }; reply: { payout: Row<'drawer_payouts'> } }
  sync_terminal_shift_close: {
    fields: { item: ShiftClosureItem }
    /** `suppressed`: a manager has cleared this Z-read since; the terminal drops its copy. */
    reply: { duplicate: boolean; suppressed?: boolean }
  }
  /** Taken back or removed, an order is in no list any more, whichever attempt to hold it arrives last. */
  sync_held_order: { fields: { order: HeldOrderItem; recalled: boolean }; reply: object }
  /**
   * Takes an order out of the branch's list. `recalledAt` is made before the first attempt, to the microsecond: by it
   * a till that got no answer is known again, and every other one refused.
   */
  recall_held_order: {
    fields: { id: string; recalledAt: string }
    reply: { order: Row<'held_orders'> }
  }
  notify_cashup_confirmation: {
    fields: {
      terminalId?: string | null
      reconciliationId: string
      userId?: string | null
      payload: {
        total_cash_sales?: number | null
        total_card_sales?: number | null
        expected_cash?: number | null
        cash_in_drawer?: number | null
        card_counted?: number | null
        variance?: number | null
      }
    }
    reply: object
  }
  record_trading_day_override: {
    fields: {
      override: {
        branch_id: string
        terminal_id?: string | null
        trading_date: string
        opened_by?: string | null
        manager_user_id?: string | null
        reason?: string | null
      }
      approval?: ManagerApproval | null
    }
    reply: object
  }
  /** Clocks a member of staff in or out, when a code is given, and lists the branch's last shifts and who is there. */
  staff_attendance: {
    fields: { clock?: { code: string; direction: 'in' | 'out' } }
    reply: { result: ClockResult | null; recent: Attendance[]; onShift: StaffOnShift[] }
  }
  sync_hdc_session_start: { fields: { session: CaptureSession }; reply: object }
  sync_hdc_session_end: { fields: { session: CaptureSession }; reply: object }

  /** Everything of the branch that was changed since then. */
  pull_sales_delta: { fields: { sinceISO: string }; reply: SalesHistory }
  /** The completed sales of a time, or all that were rung up in it, with their lines and payments. */
  pull_cashup_window: {
    fields: { windowStartIso: string; windowEndIso: string; anyStatus?: boolean }
    reply: SalesHistory
  }
  fetch_pos_catalog: {
    /** The `version` of the last reply, from who still has all of it. */
    fields: { knownVersion?: string | null }
    reply: {
      version?: string
      /** It is still that version: every list is empty. */
      unchanged?: boolean
      branchProducts: Row<'branch_products'>[]
      products: Row<'products'>[]
      variants: Row<'product_variants'>[]
      departments: Row<'department_groups'>[]
      modifierCatalog: {
        productModifierGroups: Row<'product_modifier_groups'>[]
        modifierGroups: Row<'modifier_groups'>[]
        modifierItems: Row<'modifier_items'>[]
        branchModifierGroups: Row<'branch_modifier_groups'>[]
        branchModifierItems: Row<'branch_modifier_items'>[]
      }
    }
  }
  /**
   * All rows of a table that the terminal may see; `tradingDate` is for those that have a row for each day,
   * `productId` narrows the serial units in stock to those of one product.
   */
  fetch_tenant_table: {
    fields: { table: string; tradingDate?: string | null; productId?: string | null }
    reply: { rows: Record<string, unknown>[] }
  }
  fetch_rows_by_ids: {
    fields: { table: string; ids: string[] }
    reply: { rows: Record<string, unknown>[] }
  }
  /** Keeps a job, and gives the page the printer's next one if it can print now. A repeat is recognised. */
  queue_print_job: {
    fields: {
      job: { id: string; printerId: string; jobType: string; payload: string }
      pageId: string
      take: boolean
    }
    reply: PrintQueueReply
  }
  /** Begins again with a job that failed or waits, on another printer where one is named. */
  requeue_print_job: {
    fields: { jobId: string; printerId?: string | null; pageId: string }
    reply: { printerId: string }
  }
  /** Says how the page's jobs ended, and gives it the next one that is due on any of these printers. */
  next_print_job: {
    fields: {
      pageId: string
      printerIds: string[]
      printed: string[]
      failed?: { jobId: string; error: string; mayHavePrinted: boolean } | null
    }
    /**
     * `movedTo`: the printer that takes over jobs which failed for good on their own. `gaveUp`: "Printer: what is
     * wrong with it", where none takes over.
     */
    reply: PrintQueueReply & { movedTo: string | null; gaveUp?: string[] }
  }
  list_branch_printers: {
    fields: { printerTypes?: string[] | null }
    reply: { printers: Row<'branch_printers'>[] }
  }

  /** Opens a ticket for support, or adds to the one that this terminal has open under the same subject. */
  raise_alert_ticket: {
    fields: {
      /** For who has no terminal's identity. */
      terminalId?: string | null
      ticketNumber: string
      subject: string
      description: string
      priority: 'low' | 'medium' | 'high' | 'urgent' | 'critical'
    }
    reply: { ticketNumber: string; repeated: boolean }
  }
  /** The entry says whether the backend knows of the manager who allowed the action. */
  write_till_audit: {
    fields: {
      id?: string
      actionType: string
      staffId?: string | null
      /** Whom it is about; else it is about the till. */
      patronId?: string | null
      details: Record<string, unknown>
      approval?: (ManagerApproval & { permission: string | null }) | null
    }
    reply: object
  }
}

export type TerminalActionName = keyof TerminalActions
export type ActionFields<Name extends TerminalActionName> = TerminalActions[Name]['fields']
export type ActionReply<Name extends TerminalActionName> = TerminalActions[Name]['reply'] & { ok: true }

/**
 * One member of staff in the reply of `terminal-offline-roster`. The code itself never comes to a device: it holds
 * the result of PBKDF2 with SHA-256 over the code in UTF-8, 32 bytes in lower-case hex. Colleagues share a salt
 * where they can, so a till that keeps what it derived for each salt derives a typed code once, not once for each.
 */
export interface RosterEntry {
  id: string
  full_name: string
  /** 16 bytes in hex. */
  waiter_code_salt: string
  waiter_code_verifier: string
  waiter_code_iterations: number
  phone: string | null
  phone_mfa_verified_at: string | null
  roles: string[]
  /** Those that count at a till. */
  manager_permissions: string[]
}

export interface OfflineRosterRequest extends TerminalIdentity {}
export interface OfflineRosterReply {
  ok: true
  waiters: RosterEntry[]
}

export interface ManagerOverrideRequest extends TerminalRequest {
  pin: string
  /** The right that guards the action. Whoever holds it may allow it, and every manager. Without it only managers. */
  permission?: string | null
}

/** Goes with the action that it allows. The backend takes it once, at the same terminal. */
export interface ManagerApproval {
  managerId: string
  approvalId: string
}

export interface ManagerOverrideReply {
  ok: true
  userId: string
  fullName: string | null
  waiterCode: string
  level: 'Admin' | 'Customer Admin' | 'Branch Manager' | 'Manager'
  roles: string[]
  managerPermissions: string[]
  /** His word for one action, good for a few minutes. */
  approvalId: string
}

export interface OpenCashSessionRequest {
  branchId: string
  terminalId?: string | null
  userId: string
  openingBalance: number
  clientSessionId?: string | null
  /** As for `open_terminal_float`. */
  openedAt?: string | null
  closing?: SessionClosing | null
}

export type OpenCashSessionReply = ActionReply<'open_terminal_float'>
