import { Tag } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'meal-types',
  title: 'Meal Types',
  icon: Tag,
  portals: ['branch', 'customer'],
  menuOption: 'catalogue.meal_types',
  words: 'breakfast lunch dinner',
  load: () => import('./MealTypesPage'),
})
