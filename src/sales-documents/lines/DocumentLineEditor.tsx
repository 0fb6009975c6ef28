import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useCallback, useMemo, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { type Control, type FieldPathByValue, type FieldValues, useController } from 'react-hook-form'
import { figure, money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { LookupField } from '@/ui/fields/LookupField'
import { NumberField, type NumberFieldProps } from '@/ui/fields/NumberField'
import { Select } from '@/ui/fields/Select'
import { type LineColumn, Lines } from '@/ui/record/Lines'
import { type DocumentLine, newDocumentLine, writtenLines } from './documentLines'
import { chargesVatQuery, readAvailable, type SalesTerms, searchGoods } from './goods'
import { LinePicks } from './LinePicks'
import { computeDocumentTotals, computeLineTotals } from './lineTotals'

interface DocumentLineEditorProps {
  lines: readonly DocumentLine[]
  /** Gets the whole list after every change. */
  onChange: (lines: DocumentLine[]) => void
  tenantId: string
  /** Whose stock, prices and serial units are shown. */
  branchId?: string | null
  /** The client's. */
  priceLevelId?: string | null
  allowSerials?: boolean
  /** The client who brings these goods back: his serial units are offered, and not the branch's. */
  returnedBy?: string
  readOnly?: boolean
  showTopAddButtons?: boolean
  showBottomAddButtons?: boolean
}

const VAT_RATES = [
  { value: '15', label: '15%' },
  { value: '0', label: '0%' },
]
const NO_VAT = VAT_RATES.slice(1)

/** The lines of a sales document, and what they come to. Prices are without VAT. */
export function DocumentLineEditor(props: DocumentLineEditorProps) {
  const { tenantId, branchId = null, priceLevelId = null, allowSerials = false, readOnly = false } = props
  const { showTopAddButtons = true, showBottomAddButtons = true, returnedBy } = props
  const { data: chargesVat = true } = useQuery({
    ...chargesVatQuery(tenantId, branchId),
    enabled: Boolean(tenantId),
  })
  // A line that was begun before this was known has VAT on it.
  const lines = chargesVat ? props.lines : props.lines.map((line) => ({ ...line, vat_rate: 0 }))
  const list = useRef<HTMLDivElement>(null)
  const available = useAvailable(branchId, lines)
  const columns = useMemo(
    () => columnsFor({ tenantId, branchId, priceLevelId }, chargesVat, available),
    [tenantId, branchId, priceLevelId, chargesVat, available],
  )

  const picksOf = useCallback(
    (line: DocumentLine, change: (changes: Partial<DocumentLine>) => void) =>
      isTracked(line) && (
        <LinePicks
          line={line}
          tenantId={tenantId}
          branchId={branchId}
          allowSerials={allowSerials}
          readOnly={readOnly}
          returnedBy={returnedBy}
          onChange={change}
        />
      ),
    [tenantId, branchId, allowSerials, readOnly, returnedBy],
  )

  function add(line?: Partial<DocumentLine>) {
    flushSync(() => props.onChange([...lines, newDocumentLine({ vat_rate: chargesVat ? 15 : 0, ...line })]))
    const rows = list.current?.querySelectorAll<HTMLElement>(':scope > [role=group]')
    rows?.[rows.length - 1]?.querySelector('input')?.focus()
  }
  const addButtons = (
    <div className="flex flex-wrap gap-2">
      <Button size="sm" variant="outline" onClick={() => add()}>
        <Plus />
        Add product
      </Button>
      <Button size="sm" variant="outline" onClick={() => add({ description: 'Free-text item' })}>
        <Plus />
        Add free-text
      </Button>
    </div>
  )
  return (
    <fieldset disabled={readOnly} className="min-w-0">
      {!readOnly && (
        <div className="flex flex-wrap items-center justify-between gap-2">
          <h3 className="font-semibold">
            Line items <span className="font-normal text-muted-foreground">(prices are VAT-exclusive)</span>
          </h3>
          {showTopAddButtons && addButtons}
        </div>
      )}
      <Lines
        ref={list}
        lines={lines}
        onChange={props.onChange}
        columns={columns}
        onEnd={() => add()}
        under={picksOf}
      >
        {lines.length === 0 && (
          <p className="border-hairline border-b py-4 text-muted-foreground">
            No lines yet. Add a product or a free-text line.
          </p>
        )}
      </Lines>
      <div className="mt-3 flex flex-wrap items-start justify-between gap-4">
        {!readOnly && showBottomAddButtons && addButtons}
        <DocumentTotals lines={lines} />
      </div>
    </fieldset>
  )
}

const isTracked = ({ tracking_mode = 'none', unit_ids = [] }: DocumentLine) =>
  tracking_mode !== 'none' || unit_ids.length > 0

/** Only what is written counts: a line without a description isn't. */
function DocumentTotals({ lines }: { lines: readonly DocumentLine[] }) {
  const totals = computeDocumentTotals(writtenLines(lines))
  return (
    <dl className="ml-auto grid w-full grid-cols-[1fr_auto] gap-x-8 gap-y-1 tabular-nums sm:w-72 [&>dd]:text-right">
      <dt>Subtotal (excl)</dt>
      <dd>{money(totals.excl)}</dd>
      <dt>VAT</dt>
      <dd>{money(totals.vat)}</dd>
      <dt className="font-semibold">Total (incl)</dt>
      <dd className="font-semibold">{money(totals.incl)}</dd>
    </dl>
  )
}

/** By product. Those that aren't known yet aren't in it. */
function useAvailable(branchId: string | null, lines: readonly DocumentLine[]) {
  const productIds = [...new Set(lines.flatMap(({ product_id }) => product_id ?? []))].sort()
  const { data } = useQuery({
    queryKey: ['branch_stock', 'available', branchId, productIds],
    queryFn: () => readAvailable(branchId, productIds),
    enabled: productIds.length > 0,
    placeholderData: keepPreviousData,
  })
  return data
}

interface AmountFieldProps extends Omit<NumberFieldProps, 'value' | 'onValueChange'> {
  value: number
  onValueChange: (value: number) => void
}

/** An empty field counts as 0 and stays empty while somebody types. */
function AmountField({ value, onValueChange, onBlur, ...props }: AmountFieldProps) {
  const [isEmpty, setEmpty] = useState(false)
  return (
    <NumberField
      {...props}
      value={isEmpty && value === 0 ? null : value}
      onValueChange={(next) => {
        setEmpty(next === null)
        onValueChange(next ?? 0)
      }}
      onBlur={(event) => {
        setEmpty(false)
        onBlur?.(event)
      }}
    />
  )
}

const columnsFor = (
  terms: SalesTerms,
  chargesVat: boolean,
  available: ReadonlyMap<string, number> | undefined,
): LineColumn<DocumentLine>[] => [
  {
    name: 'description',
    label: 'Description',
    field: ({ value, onValueChange: _, ...field }, _line, change) => (
      <LookupField
        {...field}
        placeholder="Type to search products, or free-text…"
        nothingFound="No matching products — press Enter to keep as free-text."
        shown={value}
        onText={(description) => change({ description, product_id: null })}
        queryKey={['products', 'goods', terms, chargesVat]}
        search={async (text) => {
          const goods = await searchGoods(terms, chargesVat, text)
          return goods.map(({ product, available, line }) => ({
            value: product.id,
            label: product.name,
            under: [
              product.sku,
              product.brand,
              product.tracking_mode !== 'none' && product.tracking_mode,
              `Stock: ${figure(available)}`,
            ]
              .filter(Boolean)
              .join(' · '),
            detail: money(line.unit_price_excl),
            line,
          }))
        }}
        onChoose={(option) => option && change(option.line)}
      />
    ),
  },
  {
    label: 'Stock',
    width: 48,
    numeric: true,
    text: ({ product_id }) => (product_id && available ? figure(available.get(product_id) ?? 0) : '—'),
  },
  {
    name: 'quantity',
    label: 'Qty',
    width: 64,
    numeric: true,
    field: (field) => <AmountField {...field} min={0} decimals={3} trimZeros />,
  },
  {
    name: 'unit_price_excl',
    label: 'Unit excl',
    width: 84,
    numeric: true,
    field: (field) => <AmountField {...field} min={0} />,
  },
  {
    name: 'discount_percent',
    label: 'Disc %',
    width: 56,
    numeric: true,
    field: (field) => <AmountField {...field} min={0} max={100} trimZeros />,
  },
  {
    name: 'vat_rate',
    label: 'VAT %',
    width: 64,
    field: ({ value, onValueChange, ...field }) => (
      <Select
        {...field}
        data-passed
        className="sm:not-hover:not-focus-visible:border-transparent sm:bg-transparent"
        options={chargesVat ? VAT_RATES : NO_VAT}
        value={String(value)}
        onValueChange={(rate) => onValueChange(Number(rate))}
      />
    ),
  },
  { label: 'Total excl', width: 96, numeric: true, text: (line) => money(computeLineTotals(line).excl) },
]

interface FormDocumentLinesProps<Values extends FieldValues>
  extends Omit<DocumentLineEditorProps, 'lines' | 'onChange'> {
  control: Control<Values>
  name: FieldPathByValue<Values, readonly { id: string }[]>
}

/** The same in a form whose schema holds them as `documentLinesSchema`. */
export function FormDocumentLines<Values extends FieldValues>({
  control,
  name,
  ...editor
}: FormDocumentLinesProps<Values>) {
  const { field, fieldState } = useController({ control, name })
  const { error } = fieldState
  return (
    <div>
      <DocumentLineEditor {...editor} lines={field.value as DocumentLine[]} onChange={field.onChange} />
      {error && (
        <p role="alert" className="mt-1.5 text-destructive text-xs">
          {error.message}
        </p>
      )}
    </div>
  )
}
