import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useMemo, useState } from 'react'
import { findBarcodeOwner } from '@/catalogue/barcodes/barcodeOwner'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { Button } from '@/ui/Button'
import { DataTable } from '@/ui/dataTable/DataTable'
import { BarcodeScanInput } from '@/ui/fields/BarcodeScanInput'
import { notify } from '@/ui/layers/toast'
import { DepartmentFilter } from './DepartmentFilter'
import { inDepartment } from './departmentTree'
import { productColumns } from './productColumns'
import { departmentChoices } from './productLookups'
import { type ProductListRow, readProductList } from './products'
import { UnlistedProducts } from './UnlistedProducts'
import { useProductRemoval } from './useProductRemoval'
import { findVariantName } from './variants/productVariants'

interface ProductListProps {
  /** For whoever may look at the products and change none. */
  closed: boolean
  onOpen: (id: string) => void
  onVariants: (id: string) => void
  onAdd: () => void
}

export function ProductList({ closed, onOpen, onVariants, onAdd }: ProductListProps) {
  const { context } = usePortalContext()
  const { tenantId = '', branchId } = context
  const [departmentId, setDepartmentId] = useState('')
  const { data: departments = [] } = useQuery(departmentChoices(tenantId))
  const { data, error, refetch } = useQuery({
    queryKey: ['products', tenantId, branchId, 'list'],
    queryFn: () => readProductList(context),
  })
  const remove = useProductRemoval(branchId)
  const rows = useMemo(
    () => data && inDepartment(data, departments, departmentId),
    [data, departments, departmentId],
  )

  const columns = useMemo(() => productColumns(Boolean(branchId)), [branchId])

  async function find(code: string) {
    const productId =
      data?.find(({ barcode }) => barcode === code)?.id ?? (await findBarcodeOwner(tenantId, code))?.productId
    const found = data?.find(({ id }) => id === productId)
    if (!found) return notify.error(`Product not found for barcode: ${code}`)
    const variant = found.barcode === code ? null : await findVariantName(found.id, code)
    notify.success(variant ? `Found variant: ${variant}` : `Found product: ${found.name}`)
    onOpen(found.id)
  }

  const menuOf = (product: ProductListRow) => [
    { label: closed ? 'View Variants' : 'Manage Variants', onSelect: () => onVariants(product.id) },
    { label: closed ? 'View Product' : 'Edit Product', onSelect: () => onOpen(product.id) },
    !closed && { label: 'Delete Product', onSelect: () => remove(product), destructive: true },
  ]

  return (
    <>
      {!closed && <UnlistedProducts tenantId={tenantId} />}
      <DataTable
        title="Products Management"
        underTabs
        label="Products"
        rows={rows}
        error={error}
        onRetry={refetch}
        columns={columns}
        countText={(count) => `Showing ${count} products`}
        searchPlaceholder="Search by name, SKU, description..."
        onRowClick={({ id }) => onOpen(id)}
        rowMenu={menuOf}
        toolbar={
          <>
            <BarcodeScanInput
              compact
              onScan={(code) => void find(code).catch((error: unknown) => notify.error(error))}
            />
            <DepartmentFilter departments={departments} chosen={departmentId} onChoose={setDepartmentId} />
          </>
        }
        actions={
          <Button size="sm" disabled={closed} onClick={onAdd}>
            <Plus />
            <span>
              Add<span className="max-sm:sr-only"> Product</span>
            </span>
          </Button>
        }
        empty={
          departmentId
            ? { title: 'No products in this department.' }
            : {
                title: 'No products found.',
                description: branchId
                  ? 'Add Product takes over one that the company sells elsewhere, by its SKU, or makes a new one.'
                  : 'Create your first product to get started, or have a photo of your menu read under Menu Import.',
              }
        }
      />
    </>
  )
}
