import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { money } from '@/shared/officeText'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { SearchSelect } from '@/ui/fields/SearchSelect'
import { State } from '@/ui/figures/State'
import type { LineColumn } from '@/ui/record/FormLines'
import { accountLabel, chartOf, isHeading } from '../ledger/accounts'
import { type JournalLine, totalsOf } from './journalLines'
import { type LineTags, NO_TAGS } from './lineTags'

/** An entry's lines as `FormLines` shows them. Without tags, only accounts and amounts are asked for. */
export function useLineColumns(bookId: string, tags: LineTags = NO_TAGS): LineColumn<JournalLine>[] {
  const { data: accounts } = useQuery(chartOf(bookId))
  return useMemo(() => {
    const { taxCodes, classes, projects } = tags
    const offered = (accounts ?? []).filter((account) => !isHeading(account))
    const columns: (LineColumn<JournalLine> | false)[] = [
      choice(
        'account_id',
        'Account',
        offered.map((account) => [account.id, accountLabel(account)]),
      ),
      {
        name: 'description',
        label: 'Description',
        width: 150,
        field: (field) => <Input {...field} autoComplete="off" placeholder="Line note" />,
      },
      taxCodes.length > 0 &&
        choice(
          'tax_code',
          'Tax Code',
          [
            ['', 'N/A'],
            ...taxCodes.map(({ code, rate }): Choice => [code, `${code} (${rate}%)`, ON_VAT_RETURN[code]]),
          ],
          105,
        ),
      classes.length > 0 && choice('class_id', 'Class', named(classes), 110),
      projects.length > 0 && choice('project_id', 'Project', named(projects), 110),
      amount('debit', 'Debit (R)'),
      amount('credit', 'Credit (R)'),
    ]
    return columns.filter((column) => column !== false)
  }, [accounts, tags])
}

/** The difference must go before an entry can be saved. */
export function LineTotals({ lines }: { lines: readonly Pick<JournalLine, 'debit' | 'credit'>[] }) {
  const { debit, credit, difference } = totalsOf(lines)
  return (
    <p className="flex flex-wrap items-baseline justify-end gap-x-6 gap-y-1 tabular-nums">
      <span className="font-semibold">Totals</span>
      <span>Debit {money(debit)}</span>
      <span>Credit {money(credit)}</span>
      <State needs={difference ? 'now' : undefined}>
        {difference ? `Difference: ${money(difference)}` : '✓ Balanced'}
      </State>
    </p>
  )
}

type Choice = readonly [value: string, label: string, detail?: string]

/** What lines with a code are to the VAT return: a purchase at the standard rate is no STD. */
const ON_VAT_RETURN: Partial<Record<string, string>> = {
  STD: 'Sales',
  ZER: 'Zero-rated sales',
  EXM: 'Exempt sales',
  INP: 'Purchases',
  CAP: 'Capital goods',
}

const named = (tags: readonly { id: string; code: string; name: string }[]): Choice[] => [
  ['', 'None'],
  ...tags.map(({ id, code, name }) => [id, `${code} ${name}`] as const),
]

const choice = (
  name: 'account_id' | 'tax_code' | 'class_id' | 'project_id',
  label: string,
  choices: readonly Choice[],
  width?: number,
): LineColumn<JournalLine> => ({
  name,
  label,
  width,
  field: (field) => (
    <SearchSelect {...field} options={choices.map(([value, label, detail]) => ({ value, label, detail }))} />
  ),
})

const amount = (name: 'debit' | 'credit', label: string): LineColumn<JournalLine> => ({
  name,
  label,
  width: 110,
  numeric: true,
  field: (field) => <NumberField {...field} min={0} />,
})
