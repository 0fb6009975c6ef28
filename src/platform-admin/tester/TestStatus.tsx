import { titled } from '@/shared/capitals'
import { State } from '@/ui/figures/State'

const NEEDS: Record<string, 'now' | 'soon'> = { fail: 'now', warning: 'soon' }

export const TestStatus = ({ status }: { status: string | null }) => (
  <State needs={NEEDS[status ?? '']}>{titled(status)}</State>
)
