import { usePortalContext } from '@/core/portal/PortalProvider'
import { UnlistedProducts } from '../products/UnlistedProducts'

/** What is still to do after an import: no branch sells what it has added. */
export function NewProducts({ created }: { created: number }) {
  const { tenantId } = usePortalContext().context
  if (created === 0 || !tenantId) return null
  return (
    <>
      <p>Tills sell new products as soon as head office has assigned them to their branch.</p>
      <div className="w-full text-left">
        <UnlistedProducts tenantId={tenantId} />
      </div>
    </>
  )
}
