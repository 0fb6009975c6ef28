import { useQuery, useQueryClient } from '@tanstack/react-query'
import { ScanBarcode } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { Link } from 'react-router'
import { PRODUCT_QUERIES } from '@/catalogue/products/products'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useTabLink } from '@/frame/navigation/useNavigation'
import { NoticeCard } from '@/frame/tabs/NoticeCard'
import { normalizeBarcode } from '@/shared/barcodes'
import { failureText } from '@/shared/failures/failures'
import { count, figure } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { Input } from '@/ui/fields/Input'
import { Progress } from '@/ui/figures/Progress'
import { notify } from '@/ui/layers/toast'
import { Alert } from '@/ui/page/Alert'
import { PageHeader } from '@/ui/page/PageHeader'
import { Section } from '@/ui/page/Section'
import { useStrayTyping } from '@/ui/touch/useKeptFocus'
import { AssignBarcode } from './AssignBarcode'
import { addProductBarcode, type BarcodeOwner, DuplicateBarcodeError, findBarcodeOwner } from './barcodeOwner'
import { coverageOf } from './coverage'
import { type ScanHistoryEntry, ScanList } from './ScanList'

export default function CaptureBarcodesPage() {
  const { tenantId, branchId } = usePortalContext().context
  if (!tenantId) {
    return (
      <NoticeCard icon={ScanBarcode} title="Capture Barcodes" text="Select a company to capture barcodes." />
    )
  }
  return (
    <>
      <PageHeader
        title="Capture Barcodes"
        subtitle={
          <span className="max-sm:hidden">Walk the store, scan each item, and assign it to a product</span>
        }
      />
      <Coverage tenantId={tenantId} branchId={branchId} />
      <Capture tenantId={tenantId} />
    </>
  )
}

function Coverage(place: { tenantId: string; branchId?: string }) {
  const { data: coverage } = useQuery(coverageOf(place))
  const labels = useTabLink()('labels')
  return (
    <div className="flex flex-wrap items-center gap-x-4 gap-y-1">
      <p className="tabular-nums">
        Coverage:{' '}
        {coverage
          ? `${figure(coverage.pct)}% — ${count(coverage.covered)} of ${count(coverage.total)} products`
          : '—'}
      </p>
      <Progress label="Coverage" value={coverage?.pct ?? 0} className="h-1.5 w-40 max-sm:order-last" />
      {labels && (
        <Link to={labels} className="focus-ring rounded-sm underline underline-offset-4 sm:ml-auto">
          Label designer
        </Link>
      )}
    </div>
  )
}

const KEPT_SCANS = 50

/** A code that was looked up. Without an owner it waits for a product. */
interface FoundCode {
  code: string
  owner: BarcodeOwner | null
}

function Capture({ tenantId }: { tenantId: string }) {
  const field = useRef<HTMLInputElement>(null)
  const client = useQueryClient()
  const [typed, setTyped] = useState('')
  const [found, setFound] = useState<FoundCode | null>(null)
  const [duplicate, setDuplicate] = useState('')
  const [scans, setScans] = useState<readonly ScanHistoryEntry[]>([])
  const [working, setWorking] = useState(0)
  const lastStep = useRef<Promise<unknown>>(Promise.resolve())
  useEffect(() => field.current?.focus(), [])
  useStrayTyping(field)

  /** A scanner doesn't wait for the answer to its last code: one step is taken after the other. */
  function next(step: () => Promise<unknown>) {
    setWorking((steps) => steps + 1)
    lastStep.current = lastStep.current.then(step).finally(() => setWorking((steps) => steps - 1))
  }

  const note = (barcode: string, productName: string, status: ScanHistoryEntry['status']) =>
    setScans((before) => [{ barcode, productName, status, at: Date.now() }, ...before].slice(0, KEPT_SCANS))

  async function lookUpScannedBarcode(code: string) {
    setDuplicate('')
    try {
      const owner = await findBarcodeOwner(tenantId, code)
      setFound({ code, owner })
      if (owner) note(code, owner.productName, 'known')
    } catch (error) {
      notify.error(`${code}: ${failureText(error, 'Lookup failed')}`)
      // It can be tried again with Enter, and the next scan takes its place.
      if (!field.current?.value) flushSync(() => setTyped(code))
      field.current?.select()
    }
  }

  function scan(text: string) {
    const code = normalizeBarcode(text)
    // At once: the next code is typed before this one is found.
    setTyped('')
    field.current?.focus()
    if (code) next(() => lookUpScannedBarcode(code))
  }

  function reset() {
    setFound(null)
    setDuplicate('')
    field.current?.focus()
  }

  async function saveCapturedBarcode(
    code: string,
    product: { id: string; name: string },
    packQty: number,
    label: string,
  ) {
    setDuplicate('')
    try {
      await addProductBarcode({
        tenantId,
        productId: product.id,
        barcode: code,
        packQty,
        label: label || null,
      })
      notify.success(`Barcode ${code} → ${product.name}`)
      note(code, product.name, 'assigned')
      setFound(null)
      for (const key of PRODUCT_QUERIES) void client.invalidateQueries({ queryKey: [key] })
    } catch (error) {
      if (error instanceof DuplicateBarcodeError) setDuplicate(error.message)
      notify.error(failureText(error, 'Could not save barcode'))
    }
    field.current?.focus()
  }

  return (
    <>
      <Section title="Scan" note="The cursor returns here after every save — keep scanning.">
        <div className="grid gap-3">
          <div className="flex flex-wrap gap-2">
            <Input
              ref={field}
              aria-label="Barcode"
              placeholder="Scan or type a barcode…"
              autoComplete="off"
              className="h-12 min-w-0 max-w-xl grow basis-60 font-mono max-sm:basis-full text-lg"
              value={typed}
              onValueChange={setTyped}
              onEnter={scan}
            />
            <Button variant="outline" className="h-12" disabled={!typed.trim()} onClick={() => scan(typed)}>
              Look up
            </Button>
            {found && (
              <Button variant="outline" className="h-12" onClick={reset}>
                Clear
              </Button>
            )}
          </div>
          {duplicate && (
            <Alert variant="destructive" title="Duplicate barcode — blocked">
              {duplicate}
            </Alert>
          )}
          {found?.owner && (
            <Alert title="Known barcode">
              <p>
                {found.code} belongs to <b>{found.owner.productName}</b>
                {found.owner.sku && ` (${found.owner.sku})`}.
              </p>
            </Alert>
          )}
          {found && !found.owner && (
            <AssignBarcode
              tenantId={tenantId}
              code={found.code}
              isBusy={working > 0}
              onSave={(...given) => next(() => saveCapturedBarcode(found.code, ...given))}
            />
          )}
        </div>
      </Section>
      <ScanList scans={scans} />
    </>
  )
}
