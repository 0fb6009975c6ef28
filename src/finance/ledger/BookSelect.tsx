import { Select } from '@/ui/fields/Select'
import { bookLabel, type KeptBook } from './books'

interface BookSelectProps {
  books: readonly KeptBook[]
  bookId: string | undefined
  onChoose: (id: string) => void
}

export function BookSelect({ books, bookId, onChoose }: BookSelectProps) {
  return (
    <Select
      aria-label="Accounting book"
      className="w-60 max-sm:w-32"
      placeholder="Select accounting book"
      options={books.map((book) => ({ value: book.id, label: bookLabel(book) }))}
      value={bookId}
      onValueChange={onChoose}
    />
  )
}
