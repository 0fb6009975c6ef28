/*
 * Reads token and PIN from the address; the key gives another token a fresh screen.
 */
import { useParams, useSearchParams } from 'react-router'
import { RemoteCountScreen } from './RemoteCountScreen'

export default function RemoteCountPage() {
  const { token = '' } = useParams()
  const [query] = useSearchParams()
  return <RemoteCountScreen key={token} token={token} pin={query.get('pin') ?? ''} />
}
