import { saveRow } from '@/core/writes'
import { z } from '@/shared/zod'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { type PosTable, tableFields, USUAL_CAPACITY } from './tables'
import { WholeField } from './WholeField'

interface TableFormProps {
  branchId: string
  tables: readonly PosTable[]
  /** Null for a new one, which stands on no floor yet. */
  table: PosTable | null
}

export function TableForm({ branchId, tables, table }: TableFormProps) {
  const form = useRecordForm({
    schema: z.object({
      ...tableFields(tables, { taken: 'Table number already exists in this branch', own: table?.id }),
      floor_section: z.string(),
    }),
    record: table ?? { capacity: USUAL_CAPACITY },
    save: saveRow('pos_tables', { branch_id: branchId }),
    success: table ? 'Table updated successfully!' : 'Table added successfully!',
    failure: table ? 'Failed to update table' : 'Failed to add table',
    refresh: ['pos_tables'],
  })
  const { control } = form
  return (
    <RecordForm
      form={form}
      title={table ? 'Edit Table' : 'Add New Table'}
      subtitle={table ? 'Update table details' : 'Create a new table for this branch'}
      saveLabel={table ? 'Update Table' : 'Add Table'}
      savingLabel={table ? 'Updating...' : 'Adding...'}
    >
      <FormField control={control} name="table_number" label="Table Number" required>
        {(field) => <Input {...field} autoComplete="off" placeholder="e.g., T1, A1, 101" />}
      </FormField>
      <FormField control={control} name="capacity" label="Capacity" required>
        {(field) => <WholeField {...field} otherwise={USUAL_CAPACITY} className="w-24" />}
      </FormField>
      <FormField control={control} name="floor_section" label="Section (Optional)">
        {(field) => <Input {...field} autoComplete="off" placeholder="e.g., Main, Patio, Bar" />}
      </FormField>
    </RecordForm>
  )
}
