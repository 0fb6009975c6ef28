/*
 * Guards sales documents: who may manage finances, who may act on an order, and whether a client's
 * credit allows a document. The checks answer by throwing a Refusal. Row locks taken here last
 * until the transaction of the given sql ends, so the work they protect must run in that same
 * transaction. Client rows are locked before order rows; another order of locking could deadlock.
 */
import type { CreditCheck } from '../../../src/sales-documents/credit/creditCheck'
import { describeCreditBlock } from '../../../src/sales-documents/credit/creditCheck'
import type { Sql } from '../../db/database'
import { type FunctionCall, Refusal } from '../runtime/define'

type Call = Pick<FunctionCall<unknown>, 'sql' | 'caller'>

export interface Order {
  id: string
  tenantId: string
  branchId: string | null
  clientId: string | null
  status: string
  /** Confirmed and not invoiced yet. */
  total: number
}

type Branch = string | null | undefined

export async function mayManageFinance(
  sql: Sql,
  tenantId: string,
  branchId?: Branch,
  bookId?: string | null,
): Promise<boolean> {
  // The select has no columns: a row comes back when the condition is true, and none when it is
  // false or null.
  const { rows } = await sql.query('select where internal.keeps_finances($1, $2, $3)', [
    tenantId,
    branchId ?? null,
    bookId ?? null,
  ])
  return rows.length > 0
}

export async function demandFinance(
  sql: Sql,
  tenantId: string | undefined,
  branchId?: Branch,
  bookId?: string | null,
): Promise<void> {
  // A missing tenant is refused without asking the database.
  if (!tenantId || !(await mayManageFinance(sql, tenantId, branchId, bookId)))
    throw new Refusal(
      `You have no right to manage the finances of this ${branchId ? 'branch' : 'company'}.`,
      {},
      403,
    )
}

/** The order, held for the caller, and his client before it: two people act on one order one after the other. */
export async function holdOrder(sql: Sql, orderId: string): Promise<Order> {
  // An order without a client locks nothing here and goes on. This lock mode still lets other
  // transactions insert rows that refer to the client.
  await sql.query(
    `select from fin_customers where id = (select client_id from sales_orders where id = $1) for no key update`,
    [orderId],
  )
  // The total is the difference between two sums for the client: 1500 with this order and 1100
  // without it would give 400.
  const { rows } = await sql.query<Order>(
    `select id, tenant_id as "tenantId", branch_id as "branchId", client_id as "clientId", status,
       (internal.client_ordered(client_id) - internal.client_ordered(client_id, id))::float as total
     from sales_orders
     where id = $1 and case when branch_id is null then access.is_operator() or exists (
         -- An order without a branch is head office's, and is invoiced in its books.
         select from user_assignments
         where user_id = access.caller() and customer_id = tenant_id and branch_id is null)
       else branch_id = any (access.branches()) end
     for no key update`,
    [orderId],
  )
  // An order outside the caller's reach gets the same answer as one that doesn't exist.
  if (!rows[0]) throw new Refusal('Sales order not found')
  return rows[0]
}

interface Demand {
  tenantId: string
  branchId: Branch
  clientId: string | null
  total: number
  documentType: 'sales_order' | 'tax_invoice'
  orderId?: string
  override: boolean | null | undefined
}

/** Stops a document for a client on hold or beyond his credit. Whoever overrides that is written down. */
export async function demandCredit({ sql, caller }: Call, demand: Demand): Promise<void> {
  const { tenantId, branchId, clientId, total, documentType, orderId, override } = demand
  if (!clientId) return
  // Locking the client makes a second document wait until the first is committed, so both can't
  // use the same remaining credit.
  const { rows } = await sql.query<{ check: CreditCheck }>(
    `select internal.client_credit(fin_customers, $3, $4) as check from fin_customers
     where id = $1 and tenant_id = $2 for no key update`,
    [clientId, tenantId, total, orderId ?? null],
  )
  if (!rows[0]) throw new Refusal('This client no longer exists.')
  const { check } = rows[0]
  if (check.allowed) return
  // The override matters only once credit has blocked the document. Without the finance right it
  // ends in the same refusal as no override.
  if (!override || !(await mayManageFinance(sql, tenantId, branchId)))
    throw new Refusal(describeCreditBlock(check), { code: 'CREDIT', check })
  // document_id takes the order's id, so it is null where the demand names no order.
  const { code, client_name, outstanding, credit_limit, document_total, new_balance } = check
  await sql.query(
    `insert into audit_logs (action_type, table_name, record_id, customer_id, branch_id, user_id, new_data)
     values ('credit_limit_override', 'fin_customers', $1, $2, $3, $4, $5)`,
    [
      clientId,
      tenantId,
      branchId ?? null,
      caller.userId,
      JSON.stringify({
        document_type: documentType,
        document_id: orderId ?? null,
        block_code: code,
        client_name,
        outstanding,
        credit_limit,
        document_total,
        new_balance,
      }),
    ],
  )
}
