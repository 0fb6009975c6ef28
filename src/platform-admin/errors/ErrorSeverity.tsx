import { titled } from '@/shared/capitals'
import { State } from '@/ui/figures/State'

const NEEDS: Record<string, 'now' | 'soon'> = { critical: 'now', high: 'now', medium: 'soon' }

/** Once it is resolved, nobody is needed any more. */
export const ErrorSeverity = ({ severity, is_resolved }: { severity: string; is_resolved: boolean }) => (
  <State needs={is_resolved ? undefined : NEEDS[severity]}>{titled(severity)}</State>
)
