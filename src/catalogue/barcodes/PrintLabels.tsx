import { useQuery } from '@tanstack/react-query'
import { useMemo, useState } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { CheckList } from '@/ui/fields/CheckList'
import { Field } from '@/ui/fields/Field'
import { Select } from '@/ui/fields/Select'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { notify } from '@/ui/layers/toast'
import { LoadError } from '@/ui/page/LoadError'
import { Skeleton } from '@/ui/page/Skeleton'
import { printLabelSheet } from './labelSheet'
import { type LabelTemplate, labelledProducts } from './labels'

interface PrintLabelsProps {
  open: boolean
  onClose: () => void
  templates: readonly LabelTemplate[]
  templateId: string
  onTemplate: (id: string) => void
}

/** One label for each chosen product. What was chosen stays for the next sheet. */
export function PrintLabels({ open, onClose, templates, templateId, onTemplate }: PrintLabelsProps) {
  const { context } = usePortalContext()
  const [chosen, setChosen] = useState<ReadonlySet<string>>(new Set())
  const { data: products, error, refetch } = useQuery({ ...labelledProducts(context), enabled: open })
  const options = useMemo(
    () =>
      products?.map(({ id, name, sku, price }) => ({
        value: id,
        label: name,
        detail: sku ?? '',
        note: money(price),
      })),
    [products],
  )
  const printed = products?.filter(({ id }) => chosen.has(id)) ?? []
  const template = templates.find(({ id }) => id === templateId)

  function toggle(id: string) {
    const next = new Set(chosen)
    if (!next.delete(id)) next.add(id)
    setChosen(next)
  }

  function print() {
    if (!template) return
    if (printLabelSheet(template, printed)) notify.success(`Printing ${printed.length} labels`)
    else notify.error('The browser has blocked the window with the labels. Allow pop-ups, then print again.')
  }

  return (
    <Dialog open={open} onOpenChange={(next) => next || onClose()}>
      <DialogContent aria-describedby={undefined}>
        <DialogHeader>
          <DialogTitle>Print Labels</DialogTitle>
        </DialogHeader>
        <DialogBody className="grid gap-4">
          <Field label="Label Template">
            {(aria) => (
              <Select
                {...aria}
                placeholder="Select template"
                value={templateId}
                onValueChange={onTemplate}
                options={templates.map(({ id, name }) => ({ value: id, label: name || 'Unnamed' }))}
              />
            )}
          </Field>
          <div className="grid gap-1.5">
            <p className="text-muted-foreground text-xs">Select Products ({printed.length} selected)</p>
            {error && !products && <LoadError what="The products" error={error} onRetry={refetch} />}
            {!products && !error && <Skeleton className="h-80" />}
            {options && (
              <CheckList
                options={options}
                isTicked={(id) => chosen.has(id)}
                onToggle={({ value }) => toggle(value)}
                searchLabel="Search products"
              />
            )}
          </div>
        </DialogBody>
        <DialogFooter>
          <Button variant="outline" onClick={onClose}>
            Cancel
          </Button>
          <Button disabled={!template || printed.length === 0} onClick={print}>
            Print {printed.length} Labels
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
