import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { z } from '@/shared/zod'
import { nameField } from './fields'

const readMealTypes = (tenantId: string) =>
  readAllPages((from, to) =>
    backendClient
      .from('meal_types')
      .select('id, name, is_main_meal, reverse_ratio, is_active')
      .eq('tenant_id', tenantId)
      .order('sort_order')
      .order('id')
      .range(from, to),
  )

export type MealType = Awaited<ReturnType<typeof readMealTypes>>[number]

export const mealTypesQuery = (tenantId: string) => ({
  queryKey: ['meal_types', tenantId, 'page'],
  queryFn: () => readMealTypes(tenantId),
})

export const mealTypeSchema = z.object({
  name: nameField,
  is_main_meal: z.boolean(),
  reverse_ratio: z.boolean(),
})

export const NEW_MEAL_TYPE = { name: '', is_main_meal: false, reverse_ratio: false }
