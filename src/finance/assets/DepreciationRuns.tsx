import { useQuery } from '@tanstack/react-query'
import { endOfMonth } from 'date-fns'
import { useState } from 'react'
import { count, day, money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { DateField } from '@/ui/fields/DateField'
import { dateToDay } from '@/ui/fields/dateText'
import { Field } from '@/ui/fields/Field'
import { Menu, MenuContent, MenuTrigger } from '@/ui/layers/Menu'
import { MenuItems } from '@/ui/layers/menuActions'
import { Section } from '@/ui/page/Section'
import { FormDialog } from '@/ui/record/FormDialog'
import { useSave } from '@/ui/record/useSave'
import { useOpenEntry } from '../ledger/ledgerLinks'
import { ReasonForm } from '../ledger/ReasonForm'
import {
  assetsText,
  type DepreciationRun,
  depreciationRunsOf,
  reverseDepreciation,
  runDepreciation,
} from './fixedAssets'

const REFRESH = ['depreciation_runs', 'fixed_assets', 'journal_entries', 'accounts']

export function DepreciationRuns({ bookId }: { bookId: string }) {
  const [periodEnd, setPeriodEnd] = useState(() => dateToDay(endOfMonth(new Date())))
  const [takenBack, takeBack] = useState<DepreciationRun | null>(null)
  const openEntry = useOpenEntry()
  const { data: runs = [] } = useQuery(depreciationRunsOf(bookId))
  const running = useSave(runDepreciation(bookId), {
    success: ({ assets_depreciated, total_depreciation }) =>
      `Depreciation posted: ${assetsText(assets_depreciated)}, ${money(total_depreciation)}`,
    refresh: REFRESH,
  })
  return (
    <Section
      title="Run Monthly Depreciation"
      note="Posts straight-line depreciation: Dr Depreciation Expense (6900), Cr Accumulated Depreciation (1190). One run per month."
    >
      <div className="flex flex-wrap items-end gap-2">
        <Field label="Period end date" className="w-44">
          {(field) => <DateField {...field} value={periodEnd} onValueChange={setPeriodEnd} />}
        </Field>
        <Button disabled={running.isPending || !periodEnd} onClick={() => running.mutate(periodEnd)}>
          {running.isPending ? 'Posting...' : 'Run Depreciation'}
        </Button>
      </div>
      {runs.length > 0 && (
        <div className="mt-4 flex flex-wrap items-center gap-2">
          <span className="text-muted-foreground">Recent runs</span>
          {runs.map((run) => (
            <Menu key={run.id}>
              <MenuTrigger asChild>
                <Button variant="outline" size="sm" className="font-normal tabular-nums">
                  {day(run.period_end_date)}: {count(run.assets_count)} × {money(run.total_depreciation)}
                </Button>
              </MenuTrigger>
              <MenuContent>
                <MenuItems
                  actions={[
                    { label: 'Open journal entry', onSelect: () => openEntry(run.id) },
                    { label: 'Take back', destructive: true, onSelect: () => takeBack(run) },
                  ]}
                />
              </MenuContent>
            </Menu>
          ))}
        </div>
      )}
      <FormDialog open={takenBack !== null} onClose={() => takeBack(null)}>
        {takenBack && (
          <ReasonForm
            title={`Take back the run of ${day(takenBack.period_end_date)}`}
            consequence={`Its ${money(takenBack.total_depreciation)} is reversed, and the month can be run again.`}
            action="Take Back"
            success="Depreciation taken back"
            refresh={REFRESH}
            save={(reason) => reverseDepreciation(takenBack.id, reason)}
          />
        )}
      </FormDialog>
    </Section>
  )
}
