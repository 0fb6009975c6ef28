/*
 * Renders a button for each step that STEPS lists under the order's current status, or nothing for
 * somebody who may not manage goods received. A click goes through take, which asks first where
 * the step has a consequence, and then saves the new status.
 */
import type { ComponentProps } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useAuth } from '@/core/session/AuthProvider'
import { useMayManage } from '@/frame/permissions/useMayManage'
import { Button } from '@/ui/Button'
import { confirm } from '@/ui/layers/confirm'
import { useSave } from '@/ui/record/useSave'
import { STEPS, type StatusStep, setOrderStatus } from './purchaseOrders'

type OrderStepsProps = ComponentProps<typeof Button> & {
  order: { id: string; po_number: string | null; status: string }
}

/** What can be done next with an order, for who may. */
export function OrderSteps({ order, ...look }: OrderStepsProps) {
  const { tenantId = '' } = usePortalContext().context
  const { mayManage } = useMayManage('edit_goods_received', tenantId)
  const { user } = useAuth()
  // The current status goes along with the new one, so setOrderStatus knows which change is meant.
  const { mutate, isPending } = useSave(
    (to: string) => setOrderStatus(order.id, order.status, to, user?.id),
    {
      success: 'Status updated',
      refresh: ['purchase_orders', 'outstanding_on_order'],
    },
  )
  // A step without a consequence is saved at once; otherwise a refusal in the dialog ends it here.
  async function take({ to, label, consequence }: StatusStep) {
    const agreed =
      !consequence ||
      (await confirm({ title: `${label}: ${order.po_number}?`, consequence, action: label, cancel: 'Back' }))
    if (agreed) mutate(to)
  }
  // This return has to stay below the hooks, which must run in the same order on every render.
  if (!mayManage) return null
  return STEPS[order.status]?.map((step) => (
    <Button
      key={step.to}
      disabled={isPending}
      onClick={() => take(step)}
      {...look}
      variant={step.to === 'cancelled' ? 'ghost' : look.variant}
    >
      {step.label}
    </Button>
  ))
}
