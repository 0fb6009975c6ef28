/*
 * Offers a book's expense accounts for selection, by name with the code as detail.
 */
import { useQuery } from '@tanstack/react-query'
import { SearchSelect, type SearchSelectProps } from '@/ui/fields/SearchSelect'
import { expenseAccountsOf } from '../ledger/accounts'

type ExpenseAccountSelectProps = Omit<SearchSelectProps<string>, 'options'> & { bookId: string }

export function ExpenseAccountSelect({ bookId, ...props }: ExpenseAccountSelectProps) {
  // The list is empty until the accounts arrive or if reading fails; a placeholder passed by the
  // caller hides the failure text.
  const { data: accounts = [], error } = useQuery(expenseAccountsOf(bookId))
  return (
    <SearchSelect
      placeholder={error ? 'The accounts could not be read' : 'Select account'}
      {...props}
      options={accounts.map(({ id, account_code, name }) => ({
        value: id,
        label: name,
        detail: account_code,
      }))}
    />
  )
}
