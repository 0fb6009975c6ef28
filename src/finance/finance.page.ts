import { Wallet } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'
import { keepsSomeBook } from './ledger/keptByUser'

export default [
  officePage({
    key: 'finance',
    title: 'Finance',
    icon: Wallet,
    portals: ['branch', 'customer'],
    words: 'accounting ledger vat bank journals',
    right: 'manage_finance',
    serves: keepsSomeBook,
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
