/*
 * Shows a company's name as a link that opens its privacy page at a given section, handing over
 * the company's id and name as the place to open.
 */
import { useOpenAt } from '@/frame/place/usePlaceInAddress'
import { tabPath } from '@/frame/tabs/officePage'
import { Button } from '@/ui/Button'

interface CompanyLinkProps {
  tenant_id: string
  company: { name: string } | null
  section: string
}

/** Leads to all that is kept of the company. */
export function CompanyLink({ tenant_id, company, section }: CompanyLinkProps) {
  const openAt = useOpenAt()
  return (
    <Button
      variant="link"
      className="h-auto min-w-0 justify-start p-0"
      onClick={(event) => {
        // Keeps the click from the table row around it, which would open the breach as well.
        event.stopPropagation()
        // The section is joined with &, so tabPath has to give an address that already has a
        // query.
        openAt(`${tabPath('popia')}&section=${section}`, {
          type: 'customer',
          tenantId: tenant_id,
          tenantName: company?.name,
        })
      }}
    >
      <span className="truncate">{company?.name}</span>
    </Button>
  )
}
