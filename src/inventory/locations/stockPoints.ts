import { backendClient } from '@/core/backendClient'
import type { Place } from '@/core/place'
import { deleteRow, type Row, saveRow } from '@/core/writes'
import { z } from '@/shared/zod'

export const STOCK_POINT_TYPES = [
  { value: 'front_stock', label: 'Front Stock (Bar/Counter)' },
  { value: 'back_stock', label: 'Back Stock (Storeroom)' },
  { value: 'kitchen', label: 'Kitchen' },
  { value: 'freezer', label: 'Freezer/Cold Room' },
]

export type StockPoint = Row<'stock_points'>

export const stockPointsQuery = (branchId: string) => ({
  queryKey: ['stock_points', branchId],
  queryFn: async () => {
    const { data } = await backendClient
      .from('stock_points')
      .select()
      .eq('branch_id', branchId)
      .order('name')
      .throwOnError()
    return data
  },
})

export const stockPointSchema = z.object({ name: z.string(), location_type: z.string() })

export const addStockPoint = ({ tenantId, branchId }: Pick<Place, 'tenantId' | 'branchId'>) =>
  saveRow('stock_points', { tenant_id: tenantId, branch_id: branchId })

export const removeStockPoint = (id: string) => deleteRow('stock_points', id)
