import { useEffect } from 'react'
import { ReportExportRegistry } from './exportRegistry'

export interface PaperFigure {
  label: string
  value: string
  note: string
}

/** A page's figures stand on paper as a table, where the element around them names its id in `data-report-table-id`. */
export function usePaperFigures(id: string, figures: readonly PaperFigure[]): string {
  const summary = JSON.stringify(figures.map(({ label, value, note }) => ({ label, value, note })))
  useEffect(() => {
    ReportExportRegistry.setTable(id, {
      columns: [
        { key: 'label', label: 'Summary' },
        { key: 'value', label: '', align: 'right' },
        { key: 'note', label: '' },
      ],
      rows: JSON.parse(summary),
    })
    return () => ReportExportRegistry.removeTable(id)
  }, [id, summary])
  return id
}
