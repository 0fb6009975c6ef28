import { Download, FileText } from 'lucide-react'
import { Fragment } from 'react'
import { cn } from '@/ui/cn'
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from '@/ui/dataTable/Table'
import { Section } from '@/ui/page/Section'
import { FileLink } from './ChooseEntity'
import { CSV_IMPORT_ENTITIES } from './importEntities'
import { GUIDE_PATH, IMPORT_TEMPLATE_FILES, templatePath } from './importGuidance'

export function ImportTemplates() {
  return (
    <div className="grid grid-cols-1 gap-4">
      <Section
        title="Download templates & samples"
        note="Empty templates with the required headers, plus a complete sample dataset you can study."
      >
        <div className="grid gap-4 pt-2">
          <div className="grid gap-2">
            <h3 className="text-muted-foreground text-xs">Step-by-step guide</h3>
            <div>
              <FileLink to={GUIDE_PATH}>
                <FileText /> Open PDF guide (1 page)
              </FileLink>
            </div>
          </div>
          <Downloads title="Empty templates" kind="template" />
          <Downloads title="Sample dataset" kind="sample" />
          <p className="text-muted-foreground text-xs">
            Need everything at once? Download each file from the lists above — they total well under 1
            {'\u00a0'}
            MB and unzip into a single folder you can hand to the client.
          </p>
        </div>
      </Section>
      <Section title="Required headers per file">
        <Table>
          <TableHeader>
            <TableRow>
              <TableHead>File</TableHead>
              <TableHead>Required headers</TableHead>
            </TableRow>
          </TableHeader>
          <TableBody>
            {Object.values(CSV_IMPORT_ENTITIES).map(({ entity, fields }) => (
              <TableRow key={entity}>
                <TableCell className="whitespace-nowrap align-baseline">{entity}.csv</TableCell>
                <TableCell>
                  {fields.map(({ key, required }) => (
                    <Fragment key={key}>
                      <span className={cn(required ? 'font-bold' : 'text-muted-foreground')}>{key}</span>
                      {', '}
                    </Fragment>
                  ))}
                </TableCell>
              </TableRow>
            ))}
          </TableBody>
        </Table>
        <p className="pt-2 text-muted-foreground text-xs">
          <strong>Bold</strong> = required · muted = optional
        </p>
      </Section>
    </div>
  )
}

function Downloads({ title, kind }: { title: string; kind: 'template' | 'sample' }) {
  return (
    <div className="grid gap-2">
      <h3 className="text-muted-foreground text-xs">{title}</h3>
      <div className="flex flex-wrap gap-2">
        {IMPORT_TEMPLATE_FILES.filter((file) => file.kind === kind).map((file) => (
          <FileLink key={file.name} to={templatePath(file)} isDownload>
            <Download /> {file.label}
          </FileLink>
        ))}
      </div>
    </div>
  )
}
