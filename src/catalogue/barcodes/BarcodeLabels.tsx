import { useQuery } from '@tanstack/react-query'
import { Plus, Tag } from 'lucide-react'
import { useState } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useMayManage } from '@/frame/permissions/useMayManage'
import { NoticeCard } from '@/frame/tabs/NoticeCard'
import { figure } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { EmptyState } from '@/ui/page/EmptyState'
import { LoadError } from '@/ui/page/LoadError'
import { PageHeader } from '@/ui/page/PageHeader'
import { Section } from '@/ui/page/Section'
import { Skeleton } from '@/ui/page/Skeleton'
import { FormDialog } from '@/ui/record/FormDialog'
import { LABEL_LINES, type LabelTemplate, labelTemplates } from './labels'
import { NewLabelTemplate } from './NewLabelTemplate'
import { PrintLabels } from './PrintLabels'

export default function BarcodeLabelsPage() {
  const { tenantId } = usePortalContext().context
  return tenantId ? (
    <LabelsOf tenantId={tenantId} />
  ) : (
    <NoticeCard icon={Tag} title="Barcode Labels" text="Select a company to print labels." />
  )
}

function LabelsOf({ tenantId }: { tenantId: string }) {
  const { mayManage } = useMayManage('manage_products', tenantId)
  const { data: templates, error, refetch } = useQuery(labelTemplates(tenantId))
  const [choice, choose] = useState('')
  const chosenId = choice || (templates?.length === 1 ? templates[0]!.id : '')
  const [open, setOpen] = useState<'template' | 'print' | null>(null)
  const close = () => setOpen(null)
  const isNew = templates?.length === 0
  return (
    <>
      <PageHeader
        title="Barcode Labels"
        subtitle={<span className="max-sm:hidden">Design and print product labels</span>}
        actions={
          <>
            {mayManage && (
              <Button variant={isNew ? 'default' : 'outline'} onClick={() => setOpen('template')}>
                <Plus />
                <span>
                  New<span className="max-sm:sr-only"> Template</span>
                </span>
              </Button>
            )}
            {!isNew && (
              <Button disabled={!templates} onClick={() => setOpen('print')}>
                <span>
                  Print<span className="max-sm:sr-only"> Labels</span>
                </span>
              </Button>
            )}
          </>
        }
      />
      <Section title="Label Templates">
        {error && !templates && <LoadError what="The templates" error={error} onRetry={refetch} />}
        {!templates && !error && <Skeleton className="h-24 max-w-xs" />}
        {isNew && <EmptyState icon={Tag} title="No templates yet. Create one to start printing labels." />}
        <div className="grid grid-cols-[repeat(auto-fill,minmax(15rem,1fr))] gap-3">
          {templates?.map((template) => (
            <TemplateButton
              key={template.id}
              template={template}
              isChosen={template.id === chosenId}
              onChoose={() => choose(template.id)}
            />
          ))}
        </div>
      </Section>
      <FormDialog open={open === 'template'} onClose={close}>
        <NewLabelTemplate tenantId={tenantId} />
      </FormDialog>
      <PrintLabels
        open={open === 'print'}
        onClose={close}
        templates={templates ?? []}
        templateId={chosenId}
        onTemplate={choose}
      />
    </>
  )
}

interface TemplateButtonProps {
  template: LabelTemplate
  isChosen: boolean
  onChoose: () => void
}

function TemplateButton({ template, isChosen, onChoose }: TemplateButtonProps) {
  const { name, width_mm: width, height_mm: height, label_type: type } = template
  return (
    <button
      type="button"
      aria-pressed={isChosen}
      onClick={onChoose}
      className={cn(
        'focus-ring grid gap-1 rounded-md border px-4 py-3 text-left hover:bg-muted',
        isChosen && 'border-foreground ring-1 ring-foreground',
      )}
    >
      <span className="truncate font-medium">{name || 'Unnamed'}</span>
      <span className="text-muted-foreground tabular-nums">
        {figure(width ?? 0)}mm × {figure(height ?? 0)}mm • {type}
      </span>
      <span className="text-muted-foreground text-xs">
        {LABEL_LINES.filter((line) => template[line.name])
          .map(({ tag }) => tag)
          .join(' · ')}
      </span>
    </button>
  )
}
