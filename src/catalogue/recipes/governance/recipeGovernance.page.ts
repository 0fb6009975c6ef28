/*
 * Registers Recipe Governance as a page of the customer portal; its code is imported on demand.
 */
import { BookOpen } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'recipes',
  title: 'Recipe Governance',
  icon: BookOpen,
  portals: ['customer'],
  menuOption: 'catalogue.recipes_bom',
  words: 'locked recipes standards',
  load: () => import('./RecipeGovernancePage'),
})
