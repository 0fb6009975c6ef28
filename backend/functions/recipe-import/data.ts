/*
 * Describes what a recipe import has to send, and how its names are matched. The schema checks the
 * shape of the request, and its type is what the writers of locations and menu take. They compare
 * names by nameKey and drop repeats with firstByKey, so that spelling variants of one name end up
 * as one row.
 */
import { z } from 'zod'

const price = z.number().optional()

export const importRequest = z.object({
  tenant_id: z.uuid(),
  branch_id: z.uuid().nullish(),
  ingredients: z.array(z.object({ name: z.string(), uom: z.string(), cost: z.number() })),
  menu_items: z.array(
    z.object({
      category: z.string(),
      name: z.string(),
      description: z.string().optional(),
      meal_label: z.string().optional(),
      only_label: z.string().optional(),
      meal_price: price,
      only_price: price,
      delivery_meal_price: price,
      delivery_only_price: price,
      lines: z.array(
        z.object({
          variant: z.string(),
          ingredient: z.string(),
          uom: z.string(),
          qty: z.number(),
          unit_cost: z.number(),
        }),
      ),
    }),
  ),
  modifier_items: z.array(z.object({ group: z.string(), name: z.string(), price: z.number() })),
  categories: z.array(z.string()),
  locations: z.array(
    z.object({
      name: z.string(),
      code: z.string(),
      kind: z.string(),
      is_default_sales: z.boolean(),
      is_default_grv: z.boolean(),
    }),
  ),
  review_warnings: z.array(z.unknown()).default([]),
  update_existing_costs: z.boolean(),
  create_delivery_price_level: z.boolean(),
  file_name: z.string(),
})

/**
 * The type after parsing: review_warnings is an array here even if the request left it out.
 */
export type ImportRequest = z.output<typeof importRequest>

export interface ImportFault {
  context: string
  message: string
}

/** How names are compared: as people read them. */
export const nameKey = (name: string) => name.trim().replace(/\s+/g, ' ').toLowerCase()

/** The first of each key. */
export function firstByKey<Row>(rows: Iterable<Row>, keyOf: (row: Row) => string): Map<string, Row> {
  // A Map keeps the order of insertion, so the values come out in the order of the rows. Of "Beef
  // Patty" and "beef patty ", both keyed "beef patty", the first stays.
  const found = new Map<string, Row>()
  for (const row of rows) if (!found.has(keyOf(row))) found.set(keyOf(row), row)
  return found
}
