import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import type { Category } from '@/backoffice/academy/academy'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { FormDialog } from '@/ui/record/FormDialog'
import { everyCategory } from './academyAdmin'
import { CategoryForm } from './CategoryForm'

const COLUMNS: DataColumn<Category>[] = [
  { key: 'name', header: 'Name', width: 240 },
  { key: 'description', header: 'Description', hideOnPhone: true },
  {
    key: 'levels',
    header: 'Portal Levels',
    value: ({ portal_levels }) => portal_levels.join(', '),
    width: 210,
    hideOnPhone: 'entirely',
  },
]

export function CategoryTable() {
  const { data: categories, error, refetch } = useQuery(everyCategory)
  const [edited, edit] = useState<Category | 'new' | null>(null)
  return (
    <>
      <DataTable
        label="Categories"
        name="categories"
        rows={categories}
        error={error}
        onRetry={refetch}
        columns={COLUMNS}
        actions={
          <Button size="sm" onClick={() => edit('new')}>
            New Category
          </Button>
        }
        empty={{ title: 'No categories yet', action: { label: 'New Category', onClick: () => edit('new') } }}
        onRowClick={edit}
      />
      <FormDialog open={edited !== null} onClose={() => edit(null)}>
        <CategoryForm category={edited === 'new' ? undefined : (edited ?? undefined)} />
      </FormDialog>
    </>
  )
}
