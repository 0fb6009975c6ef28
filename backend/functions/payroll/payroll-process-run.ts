import { z } from 'zod'
import { serverFunction } from '../runtime/define'
import { answerOf } from './answerOf'

/** What there is to say about somebody of a run: why he wasn't paid in it, or what to look at. */
export interface PayRemark {
  employee_id: string
  name: string
  text: string
  /** Of the days whose hours wait for somebody. */
  from?: string
  to?: string
}

interface Reply {
  payslip_count: number
  /** The calendar year in which the tax year ends whose tables were used. */
  tax_year: number
  totals: { gross: number; paye: number; uif: number; net: number }
  remarks: PayRemark[]
}

/** Works out the payslips of a pay run. Pressed twice, everybody keeps his one. */
export default serverFunction({
  access: 'signed-in',
  input: z.object({ pay_run_id: z.uuid() }),
  run: ({ sql, input }) =>
    answerOf<Reply>(sql, 'select internal.process_pay_run($1) as reply', [input.pay_run_id]),
})
