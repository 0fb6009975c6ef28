import { PageHeader } from '@/ui/PageHeader'
import ProductionBatches from './ProductionBatches'
export default function ProductionPage() {
  return (
    <>
      <PageHeader title="Production Management" />
      <ProductionBatches />
    </>
  )
}
