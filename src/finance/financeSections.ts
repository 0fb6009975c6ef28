import type { ComponentType } from 'react'
import type { MenuTabGroup } from '@/ui/page/MenuTabs'
import type { BookProps } from './ledger/books'
import { STATEMENT_TABS } from './statements/statementTabs'

export interface FinanceSection {
  /** The section is at `/dashboard?tab=finance&sub=<sub>`. */
  sub: string
  label: string
  /** The tab that opens a menu with it. */
  under?: string
  /** Loads the module whose default export is the section. */
  load: () => Promise<{ default: ComponentType<BookProps> }>
}

/** In the order of their tabs. Those that belong together share one, or the page would begin below three lines of them. */
export const FINANCE_SECTIONS: readonly FinanceSection[] = [
  { sub: 'coa', label: 'Chart of Accounts', load: () => import('./books/ChartOfAccounts') },
  { sub: 'journals', label: 'Journals', load: () => import('./journals/JournalList') },
  {
    sub: 'reports',
    label: 'Reports',
    load: () =>
      import('./statements/FinancialReportsPage').then(({ FinancialReports }) => ({
        default: FinancialReports,
      })),
  },
  { sub: 'banking', label: 'Banking', load: () => import('./banking/BankingPanel') },
  {
    sub: 'expenses',
    label: 'Expenses',
    under: 'Banking',
    load: () => import('./expenses/ExpenseClaimsPanel'),
  },
  {
    sub: 'petty-cash',
    label: 'Petty Cash',
    under: 'Banking',
    load: () => import('./petty-cash/PettyCashPanel'),
  },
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
    under: 'Debtors',
    load: () =>
      import('./debtors/CreditNotesPanel').then(({ CreditNotesPanel }) => ({ default: CreditNotesPanel })),
  },
  { sub: 'vat', label: 'VAT Returns', load: () => import('./vat/VatReturnsPage') },
  {
    sub: 'fixed-assets',
    label: 'Fixed Assets',
    under: 'Chart of Accounts',
    load: () => import('./assets/FixedAssetsPanel'),
  },
  {
    sub: 'budgets',
    label: 'Budgets',
    under: 'Chart of Accounts',
    load: () => import('./budgets/BudgetsPanel'),
  },
  {
    sub: 'recurring',
    label: 'Recurring',
    under: 'Journals',
    load: () => import('./journals/RecurringJournals'),
  },
  { sub: 'periods', label: 'Periods', under: 'Journals', load: () => import('./periods/FiscalPeriodsPanel') },
  {
    sub: 'classes',
    label: 'Classes & Projects',
    under: 'Chart of Accounts',
    load: () => import('./books/ClassesAndProjects'),
  },
  {
    sub: 'fx',
    label: 'FX Rates',
    under: 'Chart of Accounts',
    load: () => import('./books/ExchangeRateList'),
  },
  {
    sub: 'tie-out',
    label: 'GL ↔ POS Tie-Out',
    under: 'Audit',
    load: () =>
      import('./checks/PosGlTieOutPanel').then(({ PosGlTieOutPanel }) => ({ default: PosGlTieOutPanel })),
  },
  {
    sub: 'reconcile',
    label: 'Reconciliation',
    under: 'Audit',
    load: () =>
      import('./checks/GlReconciliationDashboard').then(({ GlReconciliationDashboard }) => ({
        default: GlReconciliationDashboard,
      })),
  },
  {
    sub: 'finance-audit',
    label: 'Finance Audit Log',
    under: 'Audit',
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
    under: 'Audit',
    load: () =>
      import('./checks/ForensicAuditPanel').then(({ ForensicAuditPanel }) => ({
        default: ForensicAuditPanel,
      })),
  },
]

const tabOf = ({ under, label }: FinanceSection) => under ?? label

/** The tabs, and what their menus hold; each value is the rest of the address. */
export const FINANCE_TABS: readonly MenuTabGroup[] = [...new Set(FINANCE_SECTIONS.map(tabOf))].map(
  (label) => ({
    label,
    tabs: FINANCE_SECTIONS.filter((section) => tabOf(section) === label).flatMap(({ sub, label }) =>
      sub === 'reports'
        ? STATEMENT_TABS.map((tab) => ({ value: `sub=reports&statement=${tab.value}`, label: tab.label }))
        : { value: `sub=${sub}`, label },
    ),
  }),
)
