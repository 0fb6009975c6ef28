import { type ReactNode, useMemo } from 'react'
import { count } from '@/shared/officeText'
import { Alert } from '@/ui/Alert'
import { Figure, FigureRow } from '@/ui/Figure'
import { Section } from '@/ui/Section'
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
        <FigureRow>
          <Figure label="Will create" value={count(figures.create)} note="new records" />
          <Figure label="Will update" value={count(figures.update)} note="existing records" />
          <Figure label="Will skip" value={count(figures.skip)} note="left as they are" />
          <Figure label="Invalid" value={count(figures.invalid)} note="not imported" />
        </FigureRow>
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
