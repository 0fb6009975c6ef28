import { SearchSelect } from '@/ui/fields/SearchSelect'
import type { useSales } from './useSales'

const EVERYBODY = 'everybody'

/** Whose sales are listed. */
export function SellerChoice({ sales }: { sales: ReturnType<typeof useSales> }) {
  return (
    <SearchSelect
      aria-label="Cashier"
      className="h-control-sm w-48"
      options={[
        { value: EVERYBODY, label: 'All cashiers' },
        ...sales.sellers.map(({ id, name }) => ({ value: id, label: name })),
      ]}
      value={sales.person || EVERYBODY}
      onValueChange={(id) => sales.choosePerson(id === EVERYBODY ? '' : id)}
    />
  )
}
