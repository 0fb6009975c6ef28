/*
 * Joins the payment dialog to the till: what is owed and the patron's means are read from the
 * sale, and the cashier's choice goes to submitPayment. Two lookups decide which further tenders
 * the dialog is told to offer.
 */
import { useQuery } from '@tanstack/react-query'
import { backendClient } from '@/core/backendClient'
import { selectWithProxyFallback } from '@/terminal/terminalProxy'
import { submitPayment } from '../completion/submitPayment'
import { PaymentDialog } from '../payment/PaymentDialog'
import { useTill, useTillCart, useTillDialog, useTillState } from './useTill'

export function Payment() {
  const till = useTill()
  const { open, onOpenChange } = useTillDialog('payment')
  const { totals, chargedTender } = useTillCart(open)
  const patronAccount = useTillState(({ sale }) => sale.patronAccount)
  const patronWallet = useTillState(({ sale }) => sale.patronWallet)
  return (
    <PaymentDialog
      open={open}
      onOpenChange={onOpenChange}
      total={totals.total}
      onComplete={(choice) => submitPayment(till, choice)}
      patronAccount={patronAccount}
      patronWallet={patronWallet}
      chargedTender={chargedTender}
      zapperEnabled={useTender('zapper_config')}
      yocoEnabled={useTender('yoco_config')}
    />
  )
}

/** Whether the company takes payments this way. */
function useTender(table: 'zapper_config' | 'yoco_config'): boolean {
  const session = useTillState(({ place }) => place.session)
  const { customer_id: tenantId, branch_id: branchId } = session ?? {}
  // Waits for both ids, which is what makes the non-null assertions in queryFn hold. With an
  // infinite staleTime, an answer once cached does not go stale by itself. The key for
  // zapper_config begins with zapper-config.
  const { data } = useQuery({
    queryKey: [table.replace('_', '-'), tenantId],
    queryFn: () =>
      selectWithProxyFallback(table, branchId!, () =>
        backendClient.from(table).select('*').eq('tenant_id', tenantId!).eq('is_active', true).limit(1),
      ),
    enabled: Boolean(tenantId && branchId),
    staleTime: Number.POSITIVE_INFINITY,
  })
  // While loading, after a failure without data, or with no active row, this is 0 > 0, so the
  // tender stays off.
  return (data?.length ?? 0) > 0
}
