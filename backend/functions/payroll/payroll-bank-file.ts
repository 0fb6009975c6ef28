import { z } from 'zod'
import { serverFunction } from '../runtime/define'
import { answerOf } from './answerOf'

export interface BankPayment {
  employee_number: string
  employee_name: string
  bank_name: string | null
  branch_code: string | null
  account_number: string
  account_type: string | null
  amount: number
  reference: string
}

interface Reply {
  run_number: string
  rows: BankPayment[]
  /** Who is paid by bank and has no account on record. */
  missing: string[]
  /** When somebody took payments of this run before, and who. */
  taken_at: string | null
  taken_by: string | null
}

/** The payments that the bank has not been given yet; `again` asks for all of them, for a file that was lost. */
export default serverFunction({
  access: 'signed-in',
  input: z.object({ pay_run_id: z.uuid(), again: z.boolean().default(false) }),
  run: ({ sql, input }) =>
    answerOf<Reply>(sql, 'select internal.take_bank_file($1, $2) as reply', [input.pay_run_id, input.again]),
})
