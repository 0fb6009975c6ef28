import { useQuery } from '@tanstack/react-query'
import { useMemo, useState } from 'react'
import { DepartmentFilter } from '@/catalogue/products/DepartmentFilter'
import { departmentChoices } from '@/catalogue/products/productLookups'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useMayManage } from '@/frame/permissions/useMayManage'
import { DataTable } from '@/ui/dataTable/DataTable'
import { notify } from '@/ui/layers/toast'
import { PageHeader } from '@/ui/page/PageHeader'
import InventoryAnalytics from './InventoryAnalytics'
import { MissingStock } from './MissingStock'
import { exportStockCsv, loadBranchStock, missingStock, STOCK_LEVELS, type StockScope } from './stock'
import { stockColumns } from './stockColumns'
import { useShelfNews } from './useShelfNews'
import { useStockCreation } from './useStockCreation'

const STATUS = [
  { key: 'stock_level', label: 'Status', kind: 'choice', asButtons: 'All', options: STOCK_LEVELS },
] as const

export default function StockManagementPanel() {
  const { context, isDemoMode } = usePortalContext()
  const { tenantId, branchId } = context
  const scope = useMemo(
    (): StockScope => ({ tenantId, branchId, isDemoMode }),
    [tenantId, branchId, isDemoMode],
  )
  const [departmentId, setDepartmentId] = useState('')
  const { data: departments = [] } = useQuery({
    ...departmentChoices(tenantId ?? ''),
    enabled: Boolean(tenantId),
  })
  const { mayManage } = useMayManage('change_qty', tenantId ?? '')
  const creation = useStockCreation(scope)
  const { news, tell } = useShelfNews(branchId)
  const source = useMemo(
    () => loadBranchStock(scope, departments, departmentId),
    [scope, departments, departmentId],
  )
  const columns = useMemo(
    () => stockColumns({ news, isEditable: mayManage, onSaved: tell, hasBranches: !branchId }),
    [news, mayManage, tell, branchId],
  )
  const { data: gaps } = useQuery(missingStock(scope))
  const canBegin = Boolean(tenantId) && mayManage

  function begin() {
    if (gaps?.products === 0)
      notify.error('No products', { description: 'Add products first before initializing stock.' })
    else if (!branchId && gaps?.branches === 0)
      notify.error('No branches', { description: 'No accessible branches found.' })
    else if (!creation.isPending) creation.mutate()
  }

  return (
    <>
      <PageHeader title="Stock" />
      <InventoryAnalytics key={branchId ?? tenantId} branchId={branchId} customerId={tenantId} folded />
      <MissingStock scope={scope} creation={mayManage ? creation : null} />
      <DataTable
        label="Stock records"
        source={source}
        columns={columns}
        filters={STATUS}
        defaultSort={{ key: 'quantity', direction: 'asc' }}
        searchPlaceholder="Search by SKU or product name..."
        toolbar={
          <DepartmentFilter departments={departments} chosen={departmentId} onChoose={setDepartmentId} />
        }
        file={exportStockCsv}
        countsFile
        empty={
          departmentId
            ? { title: 'No stock records match your filters.' }
            : {
                title: 'No stock records found.',
                description: canBegin
                  ? 'Click below to initialize stock for all your products and branches.'
                  : 'Stock will be created automatically when products are assigned to branches.',
                action: canBegin
                  ? {
                      label: creation.isPending ? 'Initializing...' : 'Initialize Stock Levels',
                      onClick: begin,
                    }
                  : undefined,
              }
        }
      />
    </>
  )
}
