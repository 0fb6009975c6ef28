import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { count, day } from '@/shared/officeText'
import { sastDateString } from '@/shared/tradingDay'
import { z } from '@/shared/zod'
import { Button } from '@/ui/Button'
import { DateField } from '@/ui/fields/DateField'
import { FormField } from '@/ui/fields/Form'
import { Alert } from '@/ui/page/Alert'
import { LoadError } from '@/ui/page/LoadError'
import { FormDialog } from '@/ui/record/FormDialog'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { billingStart, neverCharged, setBillingStart } from './companySubscriptions'

/** Says from which day on companies are charged by the clock, and whom that leaves out. */
export function BillingStart() {
  const { data: from, error, refetch } = useQuery(billingStart)
  const { data: left = 0 } = useQuery(neverCharged)
  const [isEditing, setEditing] = useState(false)
  if (error) return <LoadError what="The first day of billing" error={error} onRetry={refetch} />
  if (from === undefined) return null
  return (
    <>
      {from === null ? (
        <Alert
          variant="warning"
          title="Nobody is charged yet"
          actions={
            <Button size="sm" onClick={() => setEditing(true)}>
              Set the first day
            </Button>
          }
        >
          Name the day from which on bills are made and collected. What falls due before that day is never
          collected.
        </Alert>
      ) : (
        <div className="flex flex-wrap items-center gap-x-3 gap-y-1 text-muted-foreground">
          <p>
            Companies are charged from {day(from)} on.
            {left > 0 && ` Due before that, and never charged: ${count(left)}. Give them another day.`}
          </p>
          <Button size="sm" variant="outline" onClick={() => setEditing(true)}>
            Change
          </Button>
        </div>
      )}
      <FormDialog open={isEditing} onClose={() => setEditing(false)}>
        <BillingStartForm from={from} />
      </FormDialog>
    </>
  )
}

const schema = z.object({
  billing_from: z
    .string()
    .check(
      z.refine(
        (from) => !from || from >= sastDateString(),
        'Choose today or later: what is past would be collected',
      ),
    ),
})

function BillingStartForm({ from }: { from: string | null }) {
  const form = useRecordForm({
    schema,
    record: { id: 'platform', billing_from: from },
    save: ({ values }) => setBillingStart(values.billing_from || null),
    success: 'First day of billing saved',
    refresh: ['platform_settings', 'company_subscriptions'],
  })
  return (
    <RecordForm
      form={form}
      title="First day of billing"
      subtitle="What falls due before that day is never collected. Without a day, nobody is charged."
    >
      <FormField control={form.control} name="billing_from" label="Charge what falls due from">
        {(field) => <DateField {...field} />}
      </FormField>
    </RecordForm>
  )
}
