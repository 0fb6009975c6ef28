import { type ReactNode, useMemo } from 'react'
import { count } from '@/shared/officeText'
import { StatCard, StatRow } from '@/ui/figures/StatCard'
import { Alert } from '@/ui/page/Alert'
import { Section } from '@/ui/page/Section'
import { ImportRows } from './ImportRows'
import { type CheckedRow, faultsOf, type ImportFigures } from './importBatches'

interface ImportPreviewProps {
  rows: readonly CheckedRow[]
  figures: ImportFigures
  isHistory?: boolean
  /** The way on stands above the rows, of which there may be thousands. */
  children: ReactNode
}

/** What the import will come to, and the rows that it leaves out. */
export function ImportPreview({ rows, figures, isHistory, children }: ImportPreviewProps) {
  const invalid = useMemo(
    () =>
      rows.flatMap((row) => {
        const errors = faultsOf(row)
        return errors.length > 0 ? [{ ...row, errors }] : []
      }),
    [rows],
  )
  return (
    <Section title="Dry-run preview" note="Nothing has been written yet. Review and commit.">
      <div className="my-4">
        <StatRow>
          <StatCard label="Will create" value={count(figures.create)} sub="new records" />
          <StatCard label="Will update" value={count(figures.update)} sub="existing records" />
          <StatCard label="Will skip" value={count(figures.skip)} sub="left as they are" />
          <StatCard label="Invalid" value={count(figures.invalid)} sub="not imported" />
        </StatRow>
      </div>
      {isHistory && (
        <Alert className="mb-4">
          <p>
            These records will be written with <code>is_historical = true</code> and excluded from live stock,
            GL, and loyalty.
          </p>
        </Alert>
      )}
      {children}
      {invalid.length > 0 && <ImportRows label="Rows that are not imported" rows={invalid} />}
    </Section>
  )
}
