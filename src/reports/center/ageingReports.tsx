import { CreditorsPanel } from '@/finance/creditors/CreditorsPanel'
import { DebtorsPanel } from '@/finance/debtors/DebtorsPanel'
import type { BookProps } from '@/finance/ledger/books'

export const AgedReceivables = (book: BookProps) => <DebtorsPanel {...book} firstTab="aging" />

export const AgedPayables = (book: BookProps) => <CreditorsPanel {...book} firstTab="aging" />
