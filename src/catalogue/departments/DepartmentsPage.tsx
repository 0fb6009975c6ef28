import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { useMenuLock } from '@/catalogue/products/useMenuLock'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useMayManage } from '@/frame/permissions/useMayManage'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Field } from '@/ui/fields/Field'
import { Switch } from '@/ui/fields/Switch'
import { Badge } from '@/ui/figures/Badge'
import { confirm } from '@/ui/layers/confirm'
import { notify } from '@/ui/layers/toast'
import { EmptyState } from '@/ui/page/EmptyState'
import { LoadError } from '@/ui/page/LoadError'
import { PageHeader } from '@/ui/page/PageHeader'
import { Skeleton } from '@/ui/page/Skeleton'
import { RecordDialog } from '@/ui/record/OpenedRecord'
import { useOpenRecord } from '@/ui/record/useOpenRecord'
import { useSave } from '@/ui/record/useSave'
import { AddDepartment } from './AddDepartment'
import { AssignProducts } from './AssignProducts'
import { DepartmentCard } from './DepartmentCard'
import {
  DepartmentInUseError,
  deleteDepartment,
  departmentsQuery,
  departmentTree,
  type ListedDepartment,
  readDepartment,
  toggleDepartmentActive,
} from './departments'

export default function DepartmentsPage() {
  const { tenantId } = usePortalContext().context
  return tenantId ? <DepartmentsOf tenantId={tenantId} /> : null
}

function DepartmentsOf({ tenantId }: { tenantId: string }) {
  const { mayManage: hasRight, isAsking } = useMayManage('manage_products', tenantId)
  const mayManage = !useMenuLock(tenantId).locked && hasRight
  const { data, error, refetch } = useQuery(departmentsQuery(tenantId))
  const [showsInactive, setShowsInactive] = useState(true)
  const [parentId, setParentId] = useState('')
  const { open, openNew } = useOpenRecord()
  const actionsOf = useDepartmentActions({ onAssign: open, onAddMinor: add })
  // Without the answer about the rights the cards would grow buttons under a finger.
  const majors = data && !isAsking ? departmentTree(data, showsInactive) : undefined

  function add(parentId = '') {
    setParentId(parentId)
    openNew()
  }

  return (
    <>
      <PageHeader
        title="Departments"
        subtitle={
          <span className="max-sm:hidden">Major and minor departments are separate from categories.</span>
        }
        actions={
          (mayManage || isAsking) && (
            <Button className={cn(isAsking && 'invisible')} onClick={() => add()}>
              <Plus /> Add Department
            </Button>
          )
        }
      />
      {majors && (
        <div className="flex items-center gap-2">
          <Field label="Show inactive" inline className="mr-auto">
            {(aria) => <Switch {...aria} checked={showsInactive} onCheckedChange={setShowsInactive} />}
          </Field>
          <Badge variant="secondary">{majors.length} major</Badge>
          <Badge variant="secondary">{majors.flatMap(({ minors }) => minors).length} minor</Badge>
        </div>
      )}
      {error && !data && <LoadError what="The departments" error={error} onRetry={refetch} />}
      {!majors && !error && (
        <div role="status" className="grid gap-3">
          <span className="sr-only">Loading departments...</span>
          {['first', 'second', 'third'].map((place) => (
            <Skeleton key={place} className="h-36 rounded-lg" />
          ))}
        </div>
      )}
      {majors?.length === 0 && (
        <EmptyState
          title="No departments yet."
          description="Create your first major department to start organising stock."
          action={mayManage ? { label: 'Add Department', onClick: () => add() } : undefined}
        />
      )}
      {majors?.map((major) => (
        <DepartmentCard key={major.id} major={major} actionsOf={mayManage ? actionsOf : () => []} />
      ))}
      {mayManage && data && majors && (
        <RecordDialog
          name="department"
          queryKey={['department_groups', tenantId]}
          read={async (id) =>
            data.departments.find((department) => department.id === id) ?? readDepartment(tenantId, id)
          }
        >
          {(department) =>
            department ? (
              <AssignProducts department={department} products={data.products} />
            ) : (
              <AddDepartment tenantId={tenantId} majors={majors} parentId={parentId} />
            )
          }
        </RecordDialog>
      )}
    </>
  )
}

const REFRESHED = ['department_groups']

interface Openers {
  onAssign: (id: string) => void
  onAddMinor: (parentId: string) => void
}

function useDepartmentActions({ onAssign, onAddMinor }: Openers) {
  const activation = useSave(toggleDepartmentActive, {
    success: ({ is_active }) => (is_active ? 'Department reactivated' : 'Department deactivated'),
    failure: 'Failed to update',
    refresh: REFRESHED,
  })
  const deletion = useSave(deleteDepartment, {
    success: 'Department deleted',
    failure: 'Failed to delete',
    refresh: REFRESHED,
    onFailed(error) {
      const isInUse = error instanceof DepartmentInUseError
      if (isInUse) notify.error(error)
      return isInUse
    },
  })

  async function remove(department: ListedDepartment) {
    const isAgreed = await confirm({
      title: `Delete "${department.name}"?`,
      consequence:
        'This permanently removes the department. Products must be reassigned first, and major departments cannot be deleted while they still contain minor departments.',
      action: 'Delete',
      destructive: true,
    })
    if (isAgreed) deletion.mutate(department)
  }

  return (department: ListedDepartment) => {
    const { id, is_active: isActive, parent_id: parentId } = department
    const activate = {
      label: isActive ? 'Deactivate' : 'Reactivate',
      onSelect: () => activation.mutate(department),
      disabled: activation.isPending && activation.variables.id === id,
    }
    const assign = { label: parentId ? 'Assign' : 'Assign Products', onSelect: () => onAssign(id) }
    const addMinor = { label: 'Add Minor', onSelect: () => onAddMinor(id) }
    const del = { label: 'Delete', onSelect: () => remove(department), destructive: true }
    return parentId ? [assign, activate, del] : [activate, assign, addMinor, del]
  }
}
