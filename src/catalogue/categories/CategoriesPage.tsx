import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { deleteRow } from '@/core/writes'
import { useMayManage } from '@/frame/permissions/useMayManage'
import { count } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { ACTIVE_COLUMN } from '@/ui/dataTable/activeColumn'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { confirm } from '@/ui/layers/confirm'
import { notify } from '@/ui/layers/toast'
import { RecordDialog } from '@/ui/record/OpenedRecord'
import { useOpenRecord } from '@/ui/record/useOpenRecord'
import { useSave } from '@/ui/record/useSave'
import { PRODUCT_QUERIES } from '../products/products'
import { useMenuLock } from '../products/useMenuLock'
import { CategoryForm } from './CategoryForm'
import {
  categoriesQuery,
  countProductsIn,
  type ProductCategory,
  readCategory,
  USUAL_COLOUR,
} from './categories'

const COLUMNS: DataColumn<ProductCategory>[] = [
  {
    key: 'name',
    header: 'Name',
    searchable: true,
    cell: ({ name, color }) => (
      <span className="flex items-center gap-2">
        <span
          aria-hidden
          className="size-3.5 shrink-0 rounded-sm"
          style={{ backgroundColor: color || USUAL_COLOUR }}
        />
        {name}
      </span>
    ),
  },
  { key: 'description', header: 'Description', hideOnPhone: true },
  { ...ACTIVE_COLUMN, hideOnPhone: false },
]

/** Products carry their category's name along, and lists of products show it. */
const REFRESHED = ['product_categories', ...PRODUCT_QUERIES]

export default function CategoriesPage() {
  const { tenantId } = usePortalContext().context
  return tenantId ? <CategoriesOf tenantId={tenantId} /> : null
}

function CategoriesOf({ tenantId }: { tenantId: string }) {
  const { mayManage } = useMayManage('manage_products', tenantId)
  const { locked } = useMenuLock(tenantId)
  const { data, error, refetch } = useQuery(categoriesQuery(tenantId))
  const { open, openNew } = useOpenRecord()
  const mayChange = mayManage && !locked
  const deletion = useSave(({ id }: ProductCategory) => deleteRow('product_categories', id), {
    success: { title: 'Success', description: 'Category deleted successfully' },
    failure: { title: 'Error', description: 'Failed to delete category' },
    refresh: REFRESHED,
  })

  async function remove(category: ProductCategory) {
    try {
      const products = await countProductsIn(category.id)
      if (products === 0 || (await agreesToEmpty(category, products))) deletion.mutate(category)
    } catch (error) {
      notify.error(error)
    }
  }

  return (
    <>
      <DataTable
        title="Product Categories"
        columns={COLUMNS}
        rows={data}
        error={error}
        onRetry={refetch}
        onRowClick={mayChange ? ({ id }) => open(id) : undefined}
        rowMenu={
          mayChange
            ? (category) => [
                { label: 'Edit', onSelect: () => open(category.id) },
                { label: 'Delete', onSelect: () => remove(category), destructive: true },
              ]
            : undefined
        }
        actions={
          mayChange && (
            <Button onClick={openNew}>
              <Plus /> Add Category
            </Button>
          )
        }
        empty={{
          title: 'No categories yet.',
          description: 'Create your first category to organize products.',
          action: mayChange ? { label: 'Add Category', onClick: openNew } : undefined,
        }}
      />
      {mayChange && (
        <RecordDialog
          name="category"
          queryKey={['product_categories', tenantId]}
          read={(id) => readCategory(tenantId, id)}
        >
          {(category) => <CategoryForm tenantId={tenantId} category={category} refresh={REFRESHED} />}
        </RecordDialog>
      )}
    </>
  )
}

const agreesToEmpty = ({ name }: ProductCategory, products: number) =>
  confirm({
    title: `Delete "${name}"?`,
    consequence: `${products === 1 ? 'One product stands' : `${count(products)} products stand`} in it and will have no category.`,
    action: 'Delete',
    destructive: true,
  })
