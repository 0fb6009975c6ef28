import type { ComponentType } from 'react'
import type { BookProps } from './ledger/books'

export interface FinanceSection {
  /** The section is at `/dashboard?tab=finance&sub=<sub>`. */
  sub: string
  label: string
  /** Loads the module whose default export is the section. */
  load: () => Promise<{ default: ComponentType<BookProps> }>
}

/** In the order of their tabs. */
export const FINANCE_SECTIONS: readonly FinanceSection[] = [
  { sub: 'coa', label: 'Chart of Accounts', load: () => import('./books/ChartOfAccounts') },
  { sub: 'journals', label: 'Journals', load: () => import('./journals/JournalList') },
  { sub: 'reports', label: 'Reports', load: () => import('./statements/FinancialReportsPage') },
  { sub: 'banking', label: 'Banking', load: () => import('./banking/BankingPanel') },
  { sub: 'expenses', label: 'Expenses', load: () => import('./expenses/ExpenseClaimsPanel') },
  { sub: 'petty-cash', label: 'Petty Cash', load: () => import('./petty-cash/PettyCashPanel') },
  {
    sub: 'debtors',
    label: 'Debtors',
    load: () => import('./debtors/DebtorsPanel').then(({ DebtorsPanel }) => ({ default: DebtorsPanel })),
  },
  {
    sub: 'creditors',
    label: 'Creditors',
    load: () =>
      import('./creditors/CreditorsPanel').then(({ CreditorsPanel }) => ({ default: CreditorsPanel })),
  },
  {
    sub: 'credit-notes',
    label: 'Credit Notes',
    load: () =>
      import('./debtors/CreditNotesPanel').then(({ CreditNotesPanel }) => ({ default: CreditNotesPanel })),
  },
  { sub: 'vat', label: 'VAT Returns', load: () => import('./vat/VatReturnsPage') },
  { sub: 'fixed-assets', label: 'Fixed Assets', load: () => import('./assets/FixedAssetsPanel') },
  { sub: 'budgets', label: 'Budgets', load: () => import('./budgets/BudgetsPanel') },
  { sub: 'recurring', label: 'Recurring', load: () => import('./journals/RecurringJournals') },
  { sub: 'periods', label: 'Periods', load: () => import('./periods/FiscalPeriodsPanel') },
  { sub: 'classes', label: 'Classes & Projects', load: () => import('./books/ClassesAndProjects') },
  { sub: 'fx', label: 'FX Rates', load: () => import('./books/ExchangeRateList') },
  {
    sub: 'tie-out',
    label: 'GL ↔ POS Tie-Out',
    load: () =>
      import('./checks/PosGlTieOutPanel').then(({ PosGlTieOutPanel }) => ({ default: PosGlTieOutPanel })),
  },
  {
    sub: 'reconcile',
    label: 'Reconciliation',
    load: () =>
      import('./checks/GlReconciliationDashboard').then(({ GlReconciliationDashboard }) => ({
        default: GlReconciliationDashboard,
      })),
  },
  {
    sub: 'finance-audit',
    label: 'Finance Audit Log',
    load: () =>
      import('./checks/FinanceAuditLogPanel').then(({ FinanceAuditLogPanel }) => ({
        default: FinanceAuditLogPanel,
      })),
  },
  {
    sub: 'audit',
    label: 'Audit',
    load: () =>
      import('./checks/LedgerAuditPanel').then(({ LedgerAuditPanel }) => ({ default: LedgerAuditPanel })),
  },
  {
    sub: 'forensic-audit',
    label: 'Forensic Audit',
    load: () =>
      import('./checks/ForensicAuditPanel').then(({ ForensicAuditPanel }) => ({
        default: ForensicAuditPanel,
      })),
  },
]
