import { useNavigate } from 'react-router'
import { useTabLink } from '@/frame/navigation/useNavigation'

/** Gives what opens a client's card; nothing where that page can't be opened. */
export function useClientCard(): ((clientId: string) => void) | undefined {
  const navigate = useNavigate()
  const path = useTabLink()('clients')
  return path ? (clientId) => void navigate(`${path}&client=${clientId}`) : undefined
}
