/*
 * Lets the user pick which kind of data to import, and offers the files that help to prepare it.
 * The component keeps no state: the chosen entity comes in, a tab reports another through
 * onChoose, and the description, links and notice are looked up anew for whatever entity comes
 * back. FileLink draws the links as buttons.
 */
import { Download, FileText } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button } from '@/ui/Button'
import { Alert } from '@/ui/page/Alert'
import { Section } from '@/ui/page/Section'
import { Tabs, TabsList, TabsTrigger } from '@/ui/page/Tabs'
import { CSV_IMPORT_ENTITIES, IMPORT_ORDER, type ImportEntity } from './importEntities'
import { GUIDE_PATH } from './importGuidance'

interface ChooseEntityProps {
  entity: ImportEntity
  onChoose: (entity: ImportEntity) => void
}

export function ChooseEntity({ entity, onChoose }: ChooseEntityProps) {
  // The lookup needs a key of CSV_IMPORT_ENTITIES. The tabs report plain text that is merely cast,
  // so the values in IMPORT_ORDER must be such keys.
  const { description, templatePath, samplePath, needsBranch } = CSV_IMPORT_ENTITIES[entity]
  return (
    <Section
      title="Choose what to import"
      note="Run one entity at a time, in this order: Categories → Products → Patrons → Sales → Sale Items."
    >
      <Tabs value={entity} onValueChange={(value) => onChoose(value as ImportEntity)}>
        <TabsList aria-label="What to import">
          {IMPORT_ORDER.map(({ value, label }) => (
            <TabsTrigger key={value} value={value}>
              {label}
            </TabsTrigger>
          ))}
        </TabsList>
      </Tabs>
      <div className="mt-3 flex flex-wrap items-center gap-x-4 gap-y-2">
        <p className="min-w-60 flex-1 text-muted-foreground">{description}</p>
        <div className="flex flex-wrap gap-2">
          <FileLink to={templatePath} isDownload>
            <Download /> Template
          </FileLink>
          <FileLink to={samplePath} isDownload>
            <Download /> Sample
          </FileLink>
          <FileLink to={GUIDE_PATH}>
            <FileText /> Guide PDF
          </FileLink>
        </div>
      </div>
      {needsBranch && (
        <Alert className="mt-3">
          <p>
            Imported as <strong>read-only historical</strong> — excluded from live stock, GL, and loyalty
            accrual. Shown with a Legacy badge.
          </p>
        </Alert>
      )}
    </Section>
  )
}

interface FileLinkProps {
  to: string
  /** Else it opens in a tab of its own. */
  isDownload?: boolean
  children: ReactNode
}

/**
 * With asChild the button lends its looks to the anchor, which stays a real link. An empty
 * download attribute leaves the file's name to the browser; noreferrer also keeps the new tab from
 * reaching this page through window.opener.
 */
export function FileLink({ to, isDownload, children }: FileLinkProps) {
  return (
    <Button asChild size="sm" variant="outline">
      <a href={to} {...(isDownload ? { download: '' } : { target: '_blank', rel: 'noreferrer' })}>
        {children}
      </a>
    </Button>
  )
}
