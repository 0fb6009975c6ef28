/*
 * Opens a cash session and files the day's opening float for its till. The session has to come
 * first, because the float is stored under the trading date that `openCashSession` answers.
 */
import { z } from 'zod'
import { terminalAction } from '../action'
import { openCashSession, pastSession } from './cashSession'

export default terminalAction({
  fields: z.object({
    terminalId: z.uuid().nullish(),
    userId: z.uuid(),
    amount: z.number().nonnegative(),
    openingBalance: z.number().nonnegative().nullish(),
    tradingDate: z.iso.date(),
    clientSessionId: z.string().nullish(),
    notes: z.string().nullish(),
    ...pastSession,
  }),
  async run({ sql, fields, place }) {
    const { notes, amount, ...session } = fields
    // The calling till wins over the one named in the request. With neither, this is null, and the
    // insert below matches no terminal and writes no float.
    const terminalId = place.terminalId ?? fields.terminalId ?? null
    // An opening balance of 0 is kept; only a missing one is replaced by `amount`.
    const opened = await openCashSession(sql, place, {
      ...session,
      terminalId,
      openingBalance: fields.openingBalance ?? amount,
    })
    // The first float of the day stays: the day end adds it up.
    await sql.query(
      `insert into terminal_floats (branch_id, terminal_id, trading_date, opening_float, notes)
       select branch_id, id, $2, $3, $4 from terminals
       where id = $1 and branch_id = $5
         and not exists (select from terminal_floats where terminal_id = $1 and trading_date = $2)`,
      [terminalId, opened.tradingDate, amount, notes ?? null, place.branchId],
    )
    return opened
  },
})
