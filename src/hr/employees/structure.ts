/*
 * Checks and reads what employees are sorted into: departments, positions and cost centres. The
 * schemas are for the forms, and the queries give each list of a tenant with a key to store it
 * under. Rows out of use are read too and carry `is_active`, so whoever offers a choice has to
 * filter them.
 */
import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { z } from '@/shared/zod'

const text = () => z.string().check(z.trim())
const needed = () => text().check(z.minLength(1))

/** The field by which a department, position or cost centre is taken out of use. */
export const ACTIVE_FIELD = {
  name: 'is_active',
  label: 'Active',
  hint: 'Otherwise it is no longer offered for employees.',
} as const

export const departmentSchema = z.object({ name: needed(), code: text(), is_active: z.boolean() })

/**
 * The level may be an empty string, which the equity figures count as unskilled.
 */
export const positionSchema = z.object({
  title: needed(),
  occupational_level: z.string(),
  is_active: z.boolean(),
})

/** Salary ranges are for who pays. */
export const paidPositionSchema = z.extend(positionSchema, {
  min_salary: z.nullable(z.number().check(z.minimum(0))),
  max_salary: z.nullable(z.number().check(z.minimum(0))),
})

/**
 * The code is trimmed, must not be empty and is put in capitals, so ' adm1 ' becomes 'ADM1' and
 * two spellings don't make two codes.
 */
export const costCentreSchema = z.object({
  code: needed().check(z.toUpperCase()),
  name: needed(),
  gl_account_code: text(),
  is_active: z.boolean(),
})

/**
 * Names may be equal, so the id settles the order and no row is lost or doubled between pages. The
 * same holds for the two lists below.
 */
export const departmentsOf = (tenantId: string) => ({
  queryKey: ['hr_departments', tenantId],
  queryFn: () =>
    readAllPages((from, to) =>
      backendClient
        .from('hr_departments')
        .select('id, name, code, branch_id, is_active')
        .eq('tenant_id', tenantId)
        .order('name')
        .order('id')
        .range(from, to),
    ),
})

/**
 * The salary range is asked for whoever reads, unlike in the forms, where only paidPositionSchema
 * has it.
 */
export const positionsOf = (tenantId: string) => ({
  queryKey: ['hr_positions', tenantId],
  queryFn: () =>
    readAllPages((from, to) =>
      backendClient
        .from('hr_positions')
        .select('id, title, occupational_level, min_salary, max_salary, is_active')
        .eq('tenant_id', tenantId)
        .order('title')
        .order('id')
        .range(from, to),
    ),
})

export const costCentresOf = (tenantId: string) => ({
  queryKey: ['hr_cost_centres', tenantId],
  queryFn: () =>
    readAllPages((from, to) =>
      backendClient
        .from('hr_cost_centres')
        .select('id, code, name, gl_account_code, branch_id, is_active')
        .eq('tenant_id', tenantId)
        .order('code')
        .order('id')
        .range(from, to),
    ),
})
