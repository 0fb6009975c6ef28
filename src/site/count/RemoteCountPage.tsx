import { useParams, useSearchParams } from 'react-router'
import { RemoteCount } from './RemoteCount'

export default function RemoteCountPage() {
  const { token = '' } = useParams()
  const [query] = useSearchParams()
  return <RemoteCount key={token} token={token} pin={query.get('pin') ?? ''} />
}
