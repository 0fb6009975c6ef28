import { count } from '@/shared/officeText'
import { State } from '@/ui/figures/State'
import { Facts } from '@/ui/page/Facts'
import { Section } from '@/ui/page/Section'
import type { RestoreReport } from './backups'

export function ReportFacts({ report }: { report: RestoreReport }) {
  const { dryRun, totalRestored, tablesProcessed, tablesWithErrors, membersBack, details } = report
  // What couldn't come back stands first.
  const tables = Object.entries(details).sort(([, one], [, other]) => other.errors.length - one.errors.length)
  return (
    <div className="grid gap-4">
      <Facts
        facts={[
          { label: dryRun ? 'Records to Restore' : 'Records Restored', value: count(totalRestored) },
          { label: 'Tables Processed', value: count(tablesProcessed) },
          {
            label: 'Errors',
            value: <State needs={tablesWithErrors > 0 ? 'now' : undefined}>{count(tablesWithErrors)}</State>,
          },
          { label: dryRun ? 'Members Who Would Return' : 'Members Who Returned', value: count(membersBack) },
        ]}
      />
      {tables.length > 0 && (
        <Section title="Tables">
          <ul className="divide-y divide-hairline">
            {tables.map(([table, { restored, attempted, errors }]) => (
              <li key={table} className="py-1.5">
                <div className="flex justify-between gap-4">
                  <span className="wrap-anywhere font-mono text-xs leading-5">{table}</span>
                  <span className="tabular-nums">
                    {count(restored)}/{count(attempted)}
                  </span>
                </div>
                {errors.map((error) => (
                  <p key={error} className="wrap-anywhere text-destructive text-xs">
                    {error}
                  </p>
                ))}
              </li>
            ))}
          </ul>
        </Section>
      )}
    </div>
  )
}
