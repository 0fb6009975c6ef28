import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { deleteRow, type Row, saveRow } from '@/core/writes'
import { money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { State } from '@/ui/figures/State'
import { Section } from '@/ui/page/Section'
import { TabbedSections } from '@/ui/page/TabbedSections'
import { FormDialog } from '@/ui/record/FormDialog'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { useSave } from '@/ui/record/useSave'
import type { BookProps } from '../ledger/books'
import { classesOf, classSchema, projectSchema, projectsOf } from './dimensions'

export default function ClassesAndProjects({ bookId }: BookProps) {
  return (
    <Section
      title="Classes & Projects"
      note="Tag journal lines with a class (department, segment) or project to track P&L by dimension."
    >
      <TabbedSections
        tabs={[
          { value: 'classes', label: 'Classes', content: <Classes bookId={bookId} /> },
          { value: 'projects', label: 'Projects', content: <Projects bookId={bookId} /> },
        ]}
      />
    </Section>
  )
}

const CODE_AND_NAME: DataColumn<{ id: string; code: string; name: string }>[] = [
  { key: 'code', header: 'Code', width: 140, searchable: true },
  { key: 'name', header: 'Name', searchable: true },
]

const PROJECT_COLUMNS: DataColumn<Row<'finance_projects'>>[] = [
  { key: 'code', header: 'Code', width: 140, searchable: true },
  { key: 'name', header: 'Name', searchable: true },
  {
    key: 'status',
    header: 'Status',
    width: 110,
    hideOnPhone: true,
    cell: ({ status }) => <State>{status.toUpperCase()}</State>,
  },
  {
    key: 'budget_amount',
    header: 'Budget',
    width: 140,
    numeric: true,
    cell: ({ budget_amount }) => money(budget_amount),
  },
]

function Classes({ bookId }: { bookId: string }) {
  const { data, error, refetch } = useQuery(classesOf(bookId))
  const deleting = useDeleting('finance_classes')
  return (
    <DataTable
      label="Classes"
      name="classes"
      rows={data}
      error={error}
      onRetry={refetch}
      columns={CODE_AND_NAME}
      rowMenu={({ id }) => [{ label: 'Delete', destructive: true, onSelect: () => deleting.mutate(id) }]}
      empty={{ title: 'No classes yet.' }}
      actions={
        <Adding label="Add Class">
          <ClassForm bookId={bookId} />
        </Adding>
      }
    />
  )
}

function Projects({ bookId }: { bookId: string }) {
  const { data, error, refetch } = useQuery(projectsOf(bookId))
  const deleting = useDeleting('finance_projects')
  return (
    <DataTable
      label="Projects"
      name="projects"
      rows={data}
      error={error}
      onRetry={refetch}
      columns={PROJECT_COLUMNS}
      rowMenu={({ id }) => [{ label: 'Delete', destructive: true, onSelect: () => deleting.mutate(id) }]}
      empty={{ title: 'No projects yet.' }}
      actions={
        <Adding label="Add Project">
          <ProjectForm bookId={bookId} />
        </Adding>
      }
    />
  )
}

/** What journal lines are tagged with stays, or they would lose it. */
const useDeleting = (table: 'finance_classes' | 'finance_projects') =>
  useSave((id: string) => deleteRow(table, id), { success: 'Deleted', refresh: [table, 'finance_classes'] })

function Adding({ label, children }: { label: string; children: ReactNode }) {
  const [isOpen, setOpen] = useState(false)
  return (
    <>
      <Button size="sm" onClick={() => setOpen(true)}>
        <Plus />
        {label}
      </Button>
      <FormDialog open={isOpen} onClose={() => setOpen(false)}>
        {children}
      </FormDialog>
    </>
  )
}

function ClassForm({ bookId }: { bookId: string }) {
  const form = useRecordForm({
    schema: classSchema,
    record: {},
    save: saveRow('finance_classes', { book_id: bookId }),
    success: 'Class added',
    refresh: ['finance_classes'],
  })
  return (
    <RecordForm form={form} title="Add Class" saveLabel="Add">
      <FormField control={form.control} name="code" label="Code" required>
        {(field) => <Input {...field} autoComplete="off" />}
      </FormField>
      <FormField control={form.control} name="name" label="Name" required>
        {(field) => <Input {...field} autoComplete="off" placeholder="Name (e.g. Front of House)" />}
      </FormField>
    </RecordForm>
  )
}

function ProjectForm({ bookId }: { bookId: string }) {
  const form = useRecordForm({
    schema: projectSchema,
    record: {},
    save: saveRow('finance_projects', { book_id: bookId }),
    success: 'Project added',
    // The tags that a journal offers hang on the first.
    refresh: ['finance_classes', 'finance_projects'],
  })
  return (
    <RecordForm form={form} title="Add Project" saveLabel="Add">
      <FormField control={form.control} name="code" label="Code" required>
        {(field) => <Input {...field} autoComplete="off" />}
      </FormField>
      <FormField control={form.control} name="name" label="Project name" required>
        {(field) => <Input {...field} autoComplete="off" />}
      </FormField>
      <FormField control={form.control} name="budget_amount" label="Budget (R)">
        {(field) => <NumberField {...field} min={0} />}
      </FormField>
    </RecordForm>
  )
}
