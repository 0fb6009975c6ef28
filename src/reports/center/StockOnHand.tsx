import InventoryAnalytics from '@/inventory/stock/InventoryAnalytics'
import type { ReportPlace } from './catalogue'

export default function StockOnHand({ customerId, branchId }: ReportPlace) {
  return <InventoryAnalytics customerId={customerId} branchId={branchId || undefined} />
}
