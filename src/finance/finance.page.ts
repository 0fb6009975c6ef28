import { Wallet } from 'lucide-react'
import { officePage } from '@/backoffice/tabs/officePage'

export default [
  officePage({
    key: 'finance',
    title: 'Finance',
    icon: Wallet,
    portals: ['branch', 'customer'],
    words: 'accounting ledger vat bank journals',
  }),
  officePage({
    key: 'finance',
    title: 'Finance',
    icon: Wallet,
    portals: ['admin'],
    words: 'accounting ledger vat bank journals',
    props: ({ tab }) => ({ activeTab: tab }),
  }),
]
