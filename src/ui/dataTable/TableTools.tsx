import { Download, Ellipsis, Printer } from 'lucide-react'
import { count } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { ColumnItems } from '@/ui/dataTable/ColumnItems'
import type { DataColumn } from '@/ui/dataTable/columns'
import type { FoundRows } from '@/ui/dataTable/foundRows'
import { readForUser } from '@/ui/dataTable/readForUser'
import { type ListFormat, saveList } from '@/ui/dataTable/saveList'
import { type TableFile, tableCsv } from '@/ui/dataTable/tableFile'
import type { ColumnChoice } from '@/ui/dataTable/useColumnChoice'
import { Menu, MenuContent, MenuItem, MenuSeparator, MenuTrigger } from '@/ui/layers/Menu'

type TableToolsProps<Row> = {
  label: string
  found: FoundRows<Row>
  columns: readonly DataColumn<Row>[]
  choice: ColumnChoice
  print: (rows: readonly Row[]) => void
  /** In a page's heading there is room for the export beside the menu. */
  wide?: boolean
  printsInWords?: boolean
  file?: TableFile<Row> | false
  countsFile?: boolean
}

const fileName = (label: string) => `${label.toLowerCase().replace(/[^\p{L}\p{N}]+/gu, '-')}.csv`

export function TableTools<Row>(props: TableToolsProps<Row>) {
  const { label, found, columns, choice, print, wide, printsInWords, file } = props
  const shown = columns.filter(({ key }) => !choice.isHidden(key))

  async function exportRows(format: ListFormat) {
    const rows = await readForUser(found, label)
    if (!rows) return
    await saveList(file ? file(rows) : { name: fileName(label), csv: tableCsv(shown, rows) }, format)
  }
  async function printRows() {
    const rows = await readForUser(found, label)
    if (rows) print(rows)
  }

  return (
    <>
      {(file || (wide && file !== false)) && (
        <Button
          variant="outline"
          size={wide ? undefined : 'sm'}
          className="max-sm:hidden"
          disabled={file ? !found.rows?.length : !found.rows}
          onClick={() => exportRows('csv')}
        >
          <Download /> {file ? 'Export CSV' : 'Export'}
          {props.countsFile && ` (${count(found.count ?? 0)})`}
        </Button>
      )}
      {printsInWords && (
        <Button
          variant="outline"
          size={wide ? undefined : 'sm'}
          className="max-sm:hidden"
          disabled={!found.rows}
          onClick={printRows}
        >
          <Printer /> Print
        </Button>
      )}
      <Menu>
        <MenuTrigger asChild>
          <Button
            variant={wide ? 'outline' : 'ghost'}
            size={wide ? 'icon' : 'sm'}
            aria-label={`More for ${label}`}
            className={wide ? undefined : 'px-2 text-muted-foreground'}
          >
            <Ellipsis />
          </Button>
        </MenuTrigger>
        <MenuContent align="end">
          {file !== false && (
            <>
              <MenuItem
                className={wide || file ? 'sm:hidden' : undefined}
                disabled={!found.rows}
                onSelect={() => exportRows('csv')}
              >
                Export
              </MenuItem>
              <MenuItem disabled={!found.rows} onSelect={() => exportRows('xlsx')}>
                Export Excel
              </MenuItem>
              <MenuItem
                className={printsInWords ? 'sm:hidden' : undefined}
                disabled={!found.rows}
                onSelect={printRows}
              >
                Print
              </MenuItem>
              <MenuSeparator />
            </>
          )}
          {/* The first column says which row it is. */}
          <ColumnItems
            columns={columns.slice(1).map(({ key, header }) => ({ key, label: header }))}
            choice={choice}
          />
        </MenuContent>
      </Menu>
    </>
  )
}
