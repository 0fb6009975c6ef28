/** The books that are kept for the branch $1: its own, and those of its franchisee or company as a whole. */
export const BOOKS_OF_BRANCH = `
  select book.id from accounting_books as book join branches on branches.id = $1
  where book.is_active and (book.branch_id = branches.id or book.id = branches.book_id
    or book.branch_id is null and (
      scope_type = 'customer' and book.customer_id = branches.customer_id
      or scope_type = 'franchisee' and book.franchisee_id = branches.franchisee_id))`
