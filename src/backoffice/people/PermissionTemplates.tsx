import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { deleteRow, saveRow } from '@/core/writes'
import { ROLE_TEMPLATES } from '@/frame/permissions/permissionCatalogue'
import { runsCompany } from '@/frame/permissions/rightsWatch'
import { useOwnRights } from '@/frame/permissions/useOwnRights'
import { z } from '@/shared/zod'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { Badge } from '@/ui/figures/Badge'
import { PageHeader } from '@/ui/page/PageHeader'
import { Section } from '@/ui/page/Section'
import { FormDialog } from '@/ui/record/FormDialog'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { useSave } from '@/ui/record/useSave'
import { PermissionGroups } from './PermissionGroups'
import { templatesOf } from './people'

interface Template {
  /** A new one has none yet. */
  id?: string
  name: string
  description: string | null
  permissions: readonly string[]
}
type Stored = Template & { id: string }

const LISTS = ['permission_templates']
const EMPTY: Template = { name: '', description: '', permissions: [] }

const COLUMNS: DataColumn<Stored>[] = [
  { key: 'name', header: 'Name', searchable: true },
  {
    key: 'description',
    header: 'Description',
    hideOnPhone: true,
    cell: ({ description }) => description || '—',
  },
  {
    key: 'permissions',
    header: 'Permissions',
    numeric: true,
    width: 120,
    value: ({ permissions }) => permissions.length,
  },
]

export default function PermissionTemplatesPage() {
  const { tenantId } = usePortalContext().context
  return tenantId ? <TemplatesOf tenantId={tenantId} /> : null
}

function TemplatesOf({ tenantId }: { tenantId: string }) {
  const { data: rights } = useOwnRights()
  const mayManage = rights != null && runsCompany(rights, tenantId)
  const { data: templates, error, refetch } = useQuery(templatesOf(tenantId))
  const [opened, open] = useState<Template | null>(null)
  const deletion = useSave(({ id }: Stored) => deleteRow('permission_templates', id), {
    success: 'Template deleted',
    refresh: LISTS,
  })
  return (
    <>
      <PageHeader
        title="Permission Templates"
        subtitle={
          <span className="max-sm:hidden">
            Create reusable role templates to quickly assign permissions to users
          </span>
        }
        actions={
          mayManage && (
            <Button onClick={() => open(EMPTY)}>
              <Plus /> New Template
            </Button>
          )
        }
      />
      <Section title="System Defaults (Read Only)">
        <div className="grid grid-cols-[repeat(auto-fill,minmax(min(100%,14rem),1fr))] gap-3">
          {Object.entries(ROLE_TEMPLATES).map(([key, template]) => (
            <button
              key={key}
              type="button"
              disabled={!mayManage}
              onClick={() => open({ ...template })}
              className="focus-ring grid justify-items-start gap-1 rounded-md border px-4 py-3 text-left enabled:hover:bg-muted"
            >
              <span className="font-medium">{template.name}</span>
              <span className="text-muted-foreground">{template.permissions.length} permissions</span>
              {mayManage && <Badge variant="outline">Click to clone</Badge>}
            </button>
          ))}
        </div>
      </Section>
      <Section title="Custom Templates">
        <DataTable
          label="Custom Templates"
          rows={templates}
          error={error}
          onRetry={refetch}
          columns={COLUMNS}
          onRowClick={mayManage ? open : undefined}
          rowMenu={(template) =>
            mayManage
              ? [
                  { label: 'Edit', onSelect: () => open(template) },
                  {
                    label: 'Copy',
                    onSelect: () => open({ ...template, id: undefined, name: `${template.name} (Copy)` }),
                  },
                  { label: 'Delete', onSelect: () => deletion.mutate(template), destructive: true },
                ]
              : []
          }
          empty={{ title: 'No custom templates yet. Create one or clone a default.' }}
        />
      </Section>
      <FormDialog open={opened !== null} onClose={() => open(null)} refresh={LISTS} className="sm:max-w-2xl">
        {opened && <TemplateForm template={opened} tenantId={tenantId} />}
      </FormDialog>
    </>
  )
}

const schema = z.object({ name: z.string(), description: z.string(), permissions: z.array(z.string()) })

function TemplateForm({ template, tenantId }: { template: Template; tenantId: string }) {
  const isNew = !template.id
  const form = useRecordForm({
    schema,
    record: { ...template, permissions: [...template.permissions] },
    save: saveRow('permission_templates', { tenant_id: tenantId }),
    success: isNew ? 'Template created' : 'Template updated',
  })
  const { control } = form
  const permissions = form.watch('permissions')
  return (
    <RecordForm
      form={form}
      title={isNew ? 'New Template' : 'Edit Template'}
      saveLabel={isNew ? 'Create' : 'Update'}
      incomplete={!form.watch('name')}
    >
      <FormField control={control} name="name" label="Name" required>
        {(field) => <Input {...field} placeholder="e.g. Cashier" />}
      </FormField>
      <FormField control={control} name="description" label="Description">
        {(field) => <Input {...field} placeholder="What this role can do" />}
      </FormField>
      <div>
        <p className="mb-1 text-muted-foreground tabular-nums">{permissions.length} permissions selected</p>
        <PermissionGroups
          permissions={permissions}
          onChange={(next) => form.setValue('permissions', next, { shouldDirty: true })}
        />
      </div>
    </RecordForm>
  )
}
