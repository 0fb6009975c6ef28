import { useState } from 'react'
import { downloadCsv } from '@/shared/files'
import { count } from '@/shared/officeText'
import { addDays, sastDateString } from '@/shared/tradingDay'
import { Button } from '@/ui/Button'
import { DateField } from '@/ui/fields/DateField'
import { Field } from '@/ui/fields/Field'
import { NumberField } from '@/ui/fields/NumberField'
import { Section } from '@/ui/page/Section'
import { useSave } from '@/ui/record/useSave'
import { readPayrollSums } from '../payroll/payrollSums'
import { taxYearOf } from '../payroll/taxYear'
import { firstDayOf, lastDayOf } from './months'
import { buildIrp5Csv, buildUi19Csv } from './returnFiles'

const FIRST_TAX_YEAR = 2000
const LAST_TAX_YEAR = 2100

/** The certificates of a tax year, one for each person who was paid in it. */
export function CertificatesPanel({ tenantId }: { tenantId: string }) {
  const [year, setYear] = useState<number | null>(() => taxYearOf(sastDateString()))
  const isYear = year !== null && year >= FIRST_TAX_YEAR && year <= LAST_TAX_YEAR
  const exporting = useSave(
    async (taxYear: number) => {
      const people = await readPayrollSums(
        tenantId,
        firstDayOf(`${taxYear - 1}-03`),
        lastDayOf(`${taxYear}-02`),
      )
      downloadCsv(`IRP5_IT3A_${taxYear}.csv`, buildIrp5Csv(taxYear, people))
      return people.filter(({ payslips }) => payslips > 0).length
    },
    { success: (certificates) => `Generated ${count(certificates)} certificates` },
  )
  return (
    <Section
      title="IRP5 / IT3(a) — Annual Tax Certificates"
      note="IRP5 is issued when PAYE was withheld; IT3(a) when earnings were below the tax threshold. The export uses SARS source codes (3601, 3699, 4102, 4141, 4142, 4150)."
      className="max-w-xl"
    >
      <div className="flex flex-wrap items-end gap-2">
        <Field label="Tax Year (ending Feb)" className="w-44 max-sm:w-full">
          {(field) => (
            <NumberField
              {...field}
              decimals={0}
              min={FIRST_TAX_YEAR}
              max={LAST_TAX_YEAR}
              value={year}
              onValueChange={setYear}
            />
          )}
        </Field>
        <Button disabled={!isYear || exporting.isPending} onClick={() => exporting.mutate(year!)}>
          {exporting.isPending ? 'Exporting...' : 'Export CSV for e@syFile'}
        </Button>
      </div>
    </Section>
  )
}

const UI19_DAYS = 90

/** Everybody employed, with what he was paid between two days. */
export function UnemploymentFundPanel({ tenantId }: { tenantId: string }) {
  const [from, setFrom] = useState(() => addDays(sastDateString(), -UI19_DAYS))
  const [to, setTo] = useState(() => sastDateString())
  const exporting = useSave(
    async () => {
      const people = await readPayrollSums(tenantId, from, to)
      downloadCsv(`UI19_${from}_${to}.csv`, buildUi19Csv(people))
    },
    { success: 'UI-19 file generated' },
  )
  return (
    <Section
      title="UI-19 — UIF Declaration"
      note="All employees, with what they earned in the pay periods that ended between these days."
      className="max-w-xl"
    >
      <div className="flex flex-wrap items-end gap-2">
        <Field label="From" className="w-40 max-sm:w-full">
          {(field) => <DateField {...field} max={to} value={from} onValueChange={setFrom} />}
        </Field>
        <Field label="To" className="w-40 max-sm:w-full">
          {(field) => <DateField {...field} min={from} value={to} onValueChange={setTo} />}
        </Field>
        <Button disabled={!from || !to || exporting.isPending} onClick={() => exporting.mutate()}>
          {exporting.isPending ? 'Exporting...' : 'Export UI-19 CSV'}
        </Button>
      </div>
    </Section>
  )
}
