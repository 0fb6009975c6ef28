import type { ComponentType } from 'react'

export interface BillingSection {
  /** The section is at `/dashboard?tab=billing&sub=<sub>`. */
  sub: string
  label: string
  /** Loads the module whose default export is the section. */
  load: () => Promise<{ default: ComponentType }>
}

/** In the order of their tabs. */
export const BILLING_SECTIONS: readonly BillingSection[] = [
  { sub: 'plans', label: 'Plans & Packages', load: () => import('./plans/PlanList') },
  { sub: 'subscriptions', label: 'Subscriptions', load: () => import('./agreements/AgreementList') },
  {
    sub: 'tenant-subs',
    label: 'Tenant Subscriptions',
    load: () => import('./companies/CompanySubscriptionList'),
  },
  { sub: 'invoicing', label: 'Invoicing & Debtors', load: () => import('./invoices/InvoicesAndDebtors') },
  { sub: 'failed', label: 'Failed Charges', load: () => import('./payments/FailedCharges') },
  { sub: 'payments', label: 'Payment History', load: () => import('./payments/PaymentHistory') },
]
