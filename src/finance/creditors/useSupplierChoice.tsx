import { SupplierSelect } from '@/suppliers/SupplierSelect'
import { useAddress } from '@/ui/useAddress'

/** Of whom the lists of invoices and payments are: one choice for both. On a supplier's own page there is none. */
export function useSupplierChoice(tenantId: string, ownerId?: string) {
  const [params, change] = useAddress()
  const chosen = params.get('supplier') ?? ''
  return {
    supplierId: ownerId ?? chosen,
    choice: !ownerId && (
      <SupplierSelect
        aria-label="Supplier"
        className="h-control-sm w-48"
        tenantId={tenantId}
        none="All Suppliers"
        value={chosen}
        onValueChange={(id) => change((now) => (id ? now.set('supplier', id) : now.delete('supplier')))}
      />
    ),
  }
}
