import { useQuery, useQueryClient } from '@tanstack/react-query'
import { money, monthName } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { Facts } from '@/ui/page/Facts'
import { LoadError } from '@/ui/page/LoadError'
import { Section } from '@/ui/page/Section'
import { Skeleton } from '@/ui/page/Skeleton'
import { useSave } from '@/ui/record/useSave'
import { type Emp201, emp201Of, filingsOf, isSubmitted, saveEmp201 } from './filings'
import { MonthBar } from './MonthBar'
import { firstDayOf } from './months'

export interface MonthProps {
  tenantId: string
  month: string
  onMonth: (month: string) => void
}

export function Emp201Panel({ tenantId, month, onMonth }: MonthProps) {
  const client = useQueryClient()
  const asked = emp201Of(tenantId, month)
  const { data: sums, error, isFetching, refetch } = useQuery(asked)
  const { data: filings = [] } = useQuery(filingsOf(tenantId))
  const filing = filings.find(
    (each) => each.filing_type === 'EMP201' && each.period_start === firstDayOf(month),
  )
  const saving = useSave(() => saveEmp201(tenantId, month), {
    success: 'EMP201 saved as draft',
    refresh: ['hr_statutory_filings'],
    onSaved: (saved) => client.setQueryData(asked.queryKey, saved),
  })
  return (
    <Section
      title="EMP201 — Monthly Employer Declaration"
      note="From the payslips whose period ends in the month. The incentive counts once it is saved under ETI."
      className="max-w-xl"
    >
      <MonthBar month={month} onMonth={onMonth} action="Compute" isBusy={isFetching} onAction={refetch}>
        <Button
          disabled={!sums || isFetching || saving.isPending || (filing && isSubmitted(filing))}
          onClick={() => saving.mutate()}
        >
          {saving.isPending ? 'Saving...' : 'Save Draft'}
        </Button>
      </MonthBar>
      {filing && (
        <p className="mt-3 text-muted-foreground">
          {isSubmitted(filing)
            ? `The EMP201 of ${monthName(month)} is submitted. To correct it, open it again in the filing history.`
            : `A draft is saved, with ${money(filing.total_payable)} payable.`}
        </p>
      )}
      <div className="mt-4 border-t">
        {error ? (
          <LoadError what="The month's figures" error={error} onRetry={refetch} />
        ) : sums ? (
          <Sums sums={sums} />
        ) : (
          <Skeleton className="mt-2 h-52" />
        )}
      </div>
    </Section>
  )
}

function Sums({ sums }: { sums: Emp201 }) {
  const { eti_brought_in, eti_of_month, eti_left } = sums
  return (
    <>
      <Facts
        facts={[
          { label: 'PAYE', value: money(sums.paye_total) },
          { label: 'UIF (employee)', value: money(sums.uif_employee_total) },
          { label: 'UIF (employer)', value: money(sums.uif_employer_total) },
          { label: 'SDL', value: money(sums.sdl_total) },
          { label: 'ETI claimable', value: money(-sums.eti_total) },
          {
            label: 'Total payable to SARS',
            value: <strong className="font-semibold text-base">{money(sums.total_payable)}</strong>,
          },
        ]}
      />
      {eti_brought_in + eti_of_month > 0 && (
        <p className="mt-2 text-pretty text-muted-foreground text-xs">
          The incentive lowers PAYE alone. This month brings {money(eti_of_month)}, {money(eti_brought_in)}{' '}
          came from the months before, and {money(eti_left)} is left for the next one.
        </p>
      )}
    </>
  )
}
