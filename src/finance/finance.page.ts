import { Wallet } from 'lucide-react'
import { officePage } from '@/backoffice/tabs/officePage'

export default [
  officePage({
    key: 'finance',
    title: 'Finance',
    icon: Wallet,
    portals: ['branch', 'customer'],
    words: 'accounting ledger vat bank journals',
    right: 'manage_finance',
    load: () => import('./FinancePage'),
  }),
  officePage({
    key: 'finance',
    title: 'Finance',
    icon: Wallet,
    portals: ['admin'],
    words: 'accounting ledger vat bank journals',
    load: () => import('./FinancePage'),
  }),
]
