import { z } from '@/shared/zod'

const amount = z.nullable(z.number().check(z.minimum(0, 'Amounts cannot be negative')))

export const lineSchema = z
  .object({
    id: z.string(),
    account_id: z.string().check(z.minLength(1, 'Account is required')),
    description: z.string(),
    tax_code: z.string(),
    class_id: z.string(),
    project_id: z.string(),
    debit: amount,
    credit: amount,
  })
  .check(
    z.refine(({ debit, credit }) => debit || credit, {
      path: ['debit'],
      error: 'Must have a debit or credit amount',
    }),
    z.refine(({ debit, credit }) => !(debit && credit), {
      path: ['credit'],
      error: 'Cannot have both debit and credit',
    }),
  )

export type JournalLine = z.output<typeof lineSchema>

export const EMPTY_LINE: Omit<JournalLine, 'id'> = {
  account_id: '',
  description: '',
  tax_code: '',
  class_id: '',
  project_id: '',
  debit: null,
  credit: null,
}

/** In whole cents: sums of rand are off by what a computer can't write down. */
const centsOf = (amounts: readonly (number | null)[]) =>
  amounts.reduce<number>((sum, each) => sum + Math.round((each ?? 0) * 100), 0)

export function totalsOf(lines: readonly Pick<JournalLine, 'debit' | 'credit'>[]) {
  const debit = centsOf(lines.map((line) => line.debit))
  const credit = centsOf(lines.map((line) => line.credit))
  return { debit: debit / 100, credit: credit / 100, difference: Math.abs(debit - credit) / 100 }
}

export const linesSchema = z.array(lineSchema).check(
  z.refine((lines) => lines.length >= 2, 'A journal entry must have at least 2 lines'),
  z.refine((lines) => totalsOf(lines).difference === 0, 'Debits must equal credits'),
)
