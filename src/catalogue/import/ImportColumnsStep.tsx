import type { ReactNode } from 'react'
import { Field } from '@/ui/fields/Field'
import { Select } from '@/ui/fields/Select'
import { Alert } from '@/ui/page/Alert'
import { Section } from '@/ui/page/Section'
import type { ColumnMapping, ImportField } from './columns'

interface ImportColumnsStepProps {
  title: string
  headers: readonly string[]
  fields: readonly ImportField[]
  mapping: ColumnMapping
  onChange: (mapping: ColumnMapping) => void
  /** "Back" and what comes next. */
  children: ReactNode
}

const NONE = 'none'

/** Where the user says which column of the file holds what. */
export function ImportColumnsStep(props: ImportColumnsStepProps) {
  const { title, headers, fields, mapping, onChange, children } = props
  // Any text may be a header, the empty one too.
  const options = [
    { value: NONE, label: '— none —' },
    ...[...new Set(headers)].map((header) => ({ value: `=${header}`, label: header || '(no heading)' })),
  ]

  const [doubled] = headers.flatMap((header) => {
    const [, name] = /^(.+) \(\d+\)$/.exec(header) ?? []
    return name && headers.includes(name) ? name : []
  })

  function choose(key: string, value: string) {
    const { [key]: _, ...others } = mapping
    onChange(value === NONE ? others : { ...others, [key]: value.slice(1) })
  }

  return (
    <Section title={title}>
      {Object.keys(mapping).length === 0 && (
        <Alert variant="warning" title="None of these column names is known">
          The first row of the file has to name the columns, and isn't imported. If a title stands there, or a
          record, mend the file and choose it again. Else say below which column holds what.
        </Alert>
      )}
      {doubled && (
        <Alert variant="warning" title={`Two columns are called "${doubled}"`}>
          Look below whether the right one is read.
        </Alert>
      )}
      <div className="grid gap-4 py-2 sm:grid-cols-2 lg:grid-cols-3">
        {fields.map(({ key, label = key, required, description }) => (
          <Field key={key} label={label} required={required} hint={description}>
            {(aria) => (
              <Select
                {...aria}
                className="w-full"
                placeholder="Select column"
                options={options}
                value={mapping[key] === undefined ? null : `=${mapping[key]}`}
                onValueChange={(value) => choose(key, value)}
              />
            )}
          </Field>
        ))}
      </div>
      {children}
    </Section>
  )
}
