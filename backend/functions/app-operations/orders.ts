/*
 * Lists a company's orders from the members' app a page at a time, with the sum of their totals
 * and the choices for the page's filters. Both queries take the company as $1 and the branches in
 * scope as $2, where null means all of them. The condition on branches is repeated in each
 * subquery, so a caller limited to some stores sees neither orders nor filter choices of others.
 */
import { jsonRows } from '../sync-terminal-data/rows'
import { centreAction } from './action'
import { anywhereIn, pageFields, readPage } from './pages'

interface AppOrder {
  id: string
  branch_id: string
  branch_name: string
  order_number: string
  state: string
  payment_state: string
  /**
   * An order without a total is read as 0, and missing texts as empty ones.
   */
  total: number
  promised_at: string | null
  /** When it was promised for or, without that, placed. */
  wanted_at: string
  created_at: string
  tillora_sale_id: string | null
  sale_handoff_status: string | null
}

/**
 * Taken from all orders in scope and not from the page, so a filter in use doesn't remove the
 * other choices.
 */
interface Choices {
  branches: { id: string; name: string }[]
  states: string[]
  payments: string[]
  /** How many there are, whatever is searched for. */
  all: number
}

/** Every order of the members' app, and whether it has reached a till. */
export default centreAction({
  right: 'manage_patron_app_orders',
  openToFranchisees: true,
  fields: pageFields,
  async run({ sql, scope, fields }) {
    // The branches are passed as $2, after the company that readPage puts first. Sorting goes by
    // the columns named here.
    const { rows, total, sum } = await readPage<AppOrder>(
      sql,
      scope,
      {
        rows: `select placed.id, branch_id, branches.name as branch_name, coalesce(order_number, '') as order_number, state,
            coalesce(payment_state, '') as payment_state, coalesce(total, 0) as total, promised_at,
            coalesce(promised_at, placed.created_at) as wanted_at, placed.created_at, tillora_sale_id, sale_handoff_status
          from patron_app_orders as placed join branches on branches.id = branch_id
          where placed.customer_id = $1 and ($2::uuid[] is null or branch_id = any ($2))`,
        params: [scope.branchIds],
        columns: [
          'branch_id',
          'branch_name',
          'order_number',
          'state',
          'payment_state',
          'total',
          'wanted_at',
          'created_at',
        ],
        search: anywhereIn(`concat_ws(' ', order_number, branch_name, state, payment_state)`),
        summed: 'total',
      },
      fields,
    )
    // Empty states are left out, as they would make a blank choice.
    const [choices] = await jsonRows<Choices>(
      sql,
      `select
         (select coalesce(json_agg(json_build_object('id', id, 'name', name) order by name, id), '[]') from branches
          where customer_id = $1 and ($2::uuid[] is null or id = any ($2))) as branches,
         array(select distinct state from patron_app_orders
          where customer_id = $1 and ($2::uuid[] is null or branch_id = any ($2)) and state <> '' order by 1) as states,
         array(select distinct payment_state from patron_app_orders
          where customer_id = $1 and ($2::uuid[] is null or branch_id = any ($2)) and payment_state <> '' order by 1) as payments,
         (select count(*)::int from patron_app_orders
          where customer_id = $1 and ($2::uuid[] is null or branch_id = any ($2))) as "all"`,
      [scope.customerId, scope.branchIds],
    )
    // The second query has no from clause of its own, so its one row is there even without orders.
    return { orders: rows, total, sum, ...choices! }
  },
})
