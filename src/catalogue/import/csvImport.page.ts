import { Database } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

// Both keys keep the page open when the user goes from one to the other.
const load = () => import('./ImportModulePage')

export default [
  officePage({
    key: 'csv-import',
    title: 'Import Module',
    icon: Database,
    portals: ['branch', 'customer'],
    words: 'upload spreadsheet excel products recipes',
    load,
  }),
  officePage({
    key: 'import-module',
    title: 'Import Module',
    icon: Database,
    portals: ['branch', 'customer'],
    words: 'upload spreadsheet excel products recipes',
    load,
  }),
]
