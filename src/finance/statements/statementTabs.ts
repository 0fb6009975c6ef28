/** What is reported of a book, in its order. The open one stands in the address as `statement`. */
export const STATEMENT_TABS = [
  { value: 'trial-balance', label: 'Trial Balance' },
  { value: 'income-statement', label: 'Income Statement' },
  { value: 'balance-sheet', label: 'Balance Sheet' },
  { value: 'cash-flow', label: 'Cash Flow' },
  { value: 'forecast', label: 'Forecast' },
  { value: 'inventory', label: 'Inventory' },
  { value: 'by-dimension', label: 'By Class/Project' },
  { value: 'budget', label: 'Budget vs Actual' },
] as const

export type StatementTab = (typeof STATEMENT_TABS)[number]

export const openStatement = (params: URLSearchParams): StatementTab =>
  STATEMENT_TABS.find(({ value }) => value === params.get('statement')) ?? STATEMENT_TABS[0]
