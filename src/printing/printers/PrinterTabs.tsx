import { useNavigate, useSearchParams } from 'react-router'
import { tabPath } from '@/frame/tabs/officePage'
import { SegmentedToggle } from '@/ui/fields/SegmentedToggle'

const PAGES = [
  { value: 'printers', label: 'Printer Setup' },
  { value: 'receipt-designer', label: 'Receipt Designer' },
  { value: 'document-designer', label: 'Documents' },
]

/** On top of each page about printers. */
export function PrinterTabs() {
  const [query] = useSearchParams()
  const navigate = useNavigate()
  return (
    <SegmentedToggle
      options={PAGES}
      value={query.get('tab') ?? ''}
      onChange={(key) => void navigate(tabPath(key))}
    />
  )
}
