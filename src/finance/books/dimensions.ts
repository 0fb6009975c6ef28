import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import type { Row } from '@/core/writes'
import { z } from '@/shared/zod'

export const classesOf = (bookId: string) => ({
  queryKey: ['finance_classes', bookId],
  queryFn: () =>
    readAllPages<Row<'finance_classes'>>((from, to) =>
      backendClient.from('finance_classes').select('*').eq('book_id', bookId).order('code').range(from, to),
    ),
})

export const projectsOf = (bookId: string) => ({
  queryKey: ['finance_projects', bookId],
  queryFn: () =>
    readAllPages<Row<'finance_projects'>>((from, to) =>
      backendClient.from('finance_projects').select('*').eq('book_id', bookId).order('code').range(from, to),
    ),
})

export const classSchema = z.object({
  code: z.string().check(z.trim(), z.minLength(1, 'Code and name are required')),
  name: z.string().check(z.trim(), z.minLength(1, 'Code and name are required')),
})

export const projectSchema = z.extend(classSchema, { budget_amount: z.nullable(z.number()) })
