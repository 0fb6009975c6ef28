/*
 * A search field over the clients of one tenant, fed by the shared clients query. It passes its
 * other props through to the general select and supplies the options, which can also be found by
 * email, phone or VAT number.
 */
import { useQuery } from '@tanstack/react-query'
import { SearchSelect, type SearchSelectProps } from '@/ui/fields/SearchSelect'
import { clientsQuery } from './clients'

interface ClientSelectProps extends Omit<SearchSelectProps<string>, 'options'> {
  tenantId: string
  /** Also those that were switched off. */
  withInactive?: boolean
}

/** To whom a document goes. */
export function ClientSelect({
  tenantId,
  withInactive = false,
  placeholder = 'Select client…',
  ...props
}: ClientSelectProps) {
  const { data: clients = [], error, isSuccess } = useQuery(clientsQuery(tenantId))
  // An inactive client stays in the list while it is the chosen one; without that, a document
  // already made out to it would have a value that matches no option.
  return (
    <SearchSelect
      {...props}
      createsFirst={isSuccess}
      newLabel="New client"
      createsUnnamed
      searchLabel="Search clients…"
      nothingFound="No matching clients."
      placeholder={error ? 'The clients could not be read' : placeholder}
      options={clients
        .filter(({ id, is_active }) => withInactive || is_active || id === props.value)
        .map(({ id, name, client_code, email, phone, vat_number, is_on_hold }) => ({
          value: id,
          label: client_code ? `${client_code} — ${name}` : name,
          under: email || phone || vat_number || undefined,
          words: [email, phone, vat_number].filter(Boolean).join(' '),
          note: is_on_hold ? 'Hold' : undefined,
        }))}
    />
  )
}
