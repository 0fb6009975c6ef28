/*
 * Shows an order's status as words, marking only partially_received as needing attention soon.
 */
import { State } from '@/ui/figures/State'

const NEEDS: Record<string, 'soon'> = { partially_received: 'soon' }

export const OrderStatus = ({ status }: { status: string }) => (
  <State needs={NEEDS[status]}>{status.replaceAll('_', ' ')}</State>
)
