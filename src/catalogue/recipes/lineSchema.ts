import { z } from '@/shared/zod'

/** What a cook says of a line, when it is added and later. */
export const lineSchema = z.object({
  quantity: z.number('Enter a quantity').check(z.minimum(0, 'Enter 0 or more')),
  unit: z.string(),
  waste_factor: z.nullable(z.number().check(z.minimum(0, 'Enter 0 or more'))),
  notes: z.string().check(z.trim()),
})
