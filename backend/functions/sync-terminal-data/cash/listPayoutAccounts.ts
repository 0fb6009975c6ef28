/*
 * Reads what a pay-out can be booked on at the caller's branch: active petty cash accounts, active
 * suppliers, and active expense accounts that are no headers. One small reader runs all three
 * queries, with the branch id as their only bound value, $1.
 */
import { z } from 'zod'
import type { Row } from '../../../../src/core/writes'
import { terminalAction } from '../action'
import { jsonRows } from '../rows'
import { BOOKS_OF_BRANCH } from './books'

/** A branch's cash stands in the book that it sells into, and in no other. */
const IN_OWN_BOOK = `is_active and book_id = (select book_id from branches where id = $1)`

/** What the cash of a drawer may pay for. */
export default terminalAction({
  fields: z.object({}),
  async run({ sql, place }) {
    // The three strings go into the SQL as text, so they must stay constants of this code and
    // never carry a request's value.
    const read = <Found>(columns: string, from: string, order: string) =>
      jsonRows<Found>(sql, `select ${columns} from ${from} order by ${order}`, [place.branchId])
    // `is distinct from` keeps expense accounts whose sub_type is null; a plain `<>` would drop
    // them.
    return {
      pettyCash: await read<Pick<Row<'petty_cash_accounts'>, 'id' | 'name' | 'current_balance'>>(
        'id, name, current_balance',
        `petty_cash_accounts where ${IN_OWN_BOOK}`,
        'name',
      ),
      suppliers: await read<Pick<Row<'fin_suppliers'>, 'id' | 'name'>>(
        'id, name',
        `fin_suppliers where is_active and book_id in (${BOOKS_OF_BRANCH})`,
        'name',
      ),
      expenses: await read<Pick<Row<'accounts'>, 'id' | 'account_code' | 'name'>>(
        'id, account_code, name',
        `accounts where account_type = 'expense' and sub_type is distinct from 'header' and ${IN_OWN_BOOK}`,
        'account_code',
      ),
    }
  },
})
