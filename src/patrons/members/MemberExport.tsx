/*
 * Exports identifiable members once a reason has been given. The form keeps the reason, useSave
 * runs the request and reports on it, and memberCsv turns the returned rows into the text that
 * saveList writes.
 */
import { useState } from 'react'
import { toCsv } from '@/shared/csv'
import { ExportButtons } from '@/ui/dataTable/ExportButtons'
import { type ListFormat, saveList } from '@/ui/dataTable/saveList'
import { Input } from '@/ui/fields/Input'
import { Section } from '@/ui/page/Section'
import { useSave } from '@/ui/record/useSave'
import { type CentreReply, invokeAppOperations } from '../app/appOperations'

type Exported = CentreReply<'patron_export'>['rows']

/** Programs that read this file expect its first line without quotes. */
export function memberCsv(rows: Exported): string {
  // The first row decides the columns and their order for the whole file. With no rows the file is
  // just the line "id,name".
  const names = rows[0] ? (Object.keys(rows[0]) as (keyof Exported[number])[]) : ['id', 'name']
  const lines = rows.map((row) => names.map((name) => row[name as keyof typeof row]))
  // Heading and rows are written apart because only the rows get forced quotes. The rows come
  // second, so they must not bring a byte order mark into the middle of the file.
  return [
    toCsv([names]),
    ...(rows.length ? [toCsv(lines, { quotes: true, byteOrderMark: false })] : []),
  ].join('\r\n')
}

/** The one way in which members' names leave the system. */
export function MemberExport({ customerId }: { customerId: string }) {
  const [reason, setReason] = useState('')
  const exporting = useSave(
    async (format: ListFormat) => {
      const { rows } = await invokeAppOperations('patron_export', customerId, { reason })
      // The first ten characters of the ISO string are the date, in UTC.
      const name = `patrons-${new Date().toISOString().slice(0, 10)}.csv`
      await saveList({ name, csv: memberCsv(rows) }, format)
    },
    {
      success: {
        title: 'Export created',
        description: 'This identifiable export has been recorded in the audit trail.',
      },
      failure: 'Export not permitted',
      refresh: ['app-operations'],
    },
  )
  return (
    <Section
      title="Identifiable export"
      note="POPIA: reports above are aggregated. Exporting identifiable member details needs the separate export permission and is written to the audit trail with your reason."
    >
      <form
        className="flex max-w-2xl gap-2 max-sm:flex-col"
        onSubmit={(event) => {
          event.preventDefault()
          // Pressing Enter submits the form without the button, so the button's conditions are
          // checked here as well.
          if (reason.trim() && !exporting.isPending) exporting.mutate('csv')
        }}
      >
        <Input
          aria-label="Reason for this export"
          placeholder="Reason for this export (recorded)"
          maxLength={1000}
          value={reason}
          onValueChange={setReason}
        />
        <ExportButtons disabled={!reason.trim() || exporting.isPending} onExport={exporting.mutate}>
          {exporting.isPending ? 'Exporting...' : 'Export members (CSV)'}
        </ExportButtons>
      </form>
    </Section>
  )
}
