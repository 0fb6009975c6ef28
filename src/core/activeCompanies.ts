import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'

/** The companies among which somebody may choose, by name. Demonstrations are reached through the company that trains there. */
export const activeCompanies = {
  queryKey: ['customers', 'choices'],
  queryFn: () =>
    readAllPages((from, to) =>
      backendClient
        .from('customers')
        .select('id, name')
        .eq('is_active', true)
        .eq('is_demo', false)
        .order('name')
        .order('id')
        .range(from, to),
    ),
}
