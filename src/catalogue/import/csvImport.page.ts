import { Database } from 'lucide-react'
import { officePage } from '@/backoffice/tabs/officePage'

export default [
  officePage({
    key: 'csv-import',
    title: 'Import Module',
    icon: Database,
    portals: ['branch', 'customer'],
    words: 'upload spreadsheet excel products',
  }),
  officePage({
    key: 'import-module',
    title: 'Import Module',
    icon: Database,
    portals: ['branch', 'customer'],
    words: 'upload spreadsheet excel products',
  }),
]
