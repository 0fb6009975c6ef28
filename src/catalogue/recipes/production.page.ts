/*
 * Registers two pages under one key, told apart by portal: a branch gets ProductionPage and a
 * customer RecipesPage, with their own titles and search words but the same menu option.
 */
import { BookOpen } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default [
  officePage({
    key: 'production',
    title: 'Recipe Builder (View)',
    icon: BookOpen,
    portals: ['branch'],
    menuOption: 'ops.production',
    words: 'ingredients bom cost manufacturing production batches',
    load: () => import('./ProductionPage'),
  }),
  officePage({
    key: 'production',
    title: 'Recipe Builder',
    icon: BookOpen,
    portals: ['customer'],
    menuOption: 'ops.production',
    words: 'ingredients bom cost manufacture',
    load: () => import('./RecipesPage'),
  }),
]
