import { State } from '@/ui/figures/State'

interface InUse {
  is_active: boolean | null
}

const wordFor = ({ is_active }: InUse) => (is_active ? 'Active' : 'Inactive')

/** Whether people still work with what the row says. */
export const ACTIVE_COLUMN = {
  key: 'is_active',
  header: 'Status',
  width: 100,
  hideOnPhone: true,
  value: wordFor,
  cell: (row: InUse) => <State>{wordFor(row)}</State>,
}
