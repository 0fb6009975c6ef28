import type { Sql } from '../db/database'
import { DEMO_BOOK_ID, DEMO_TENANT_ID } from './company'
import { GROUPS } from './departments'
import { idOf, insertRows } from './rows'

export const supplierIdOf = (name: string) => idOf('supplier', name)

export async function seedSuppliers(sql: Sql): Promise<void> {
  const names = [...new Set([...GROUPS.values()].flatMap(({ supplier }) => supplier ?? []))]
  await insertRows(
    sql,
    'fin_suppliers',
    names.map((name, index) => ({
      id: supplierIdOf(name),
      tenant_id: DEMO_TENANT_ID,
      book_id: DEMO_BOOK_ID,
      name,
      contact_person: 'Accounts',
      email: `${name.toLowerCase().replaceAll(' ', '.')}@suppliers.test`,
      phone: `+27110000${String(100 + index)}`,
      city: /Cape|Bay|Atlantic/.test(name) ? 'Cape Town' : 'Pretoria',
      country: 'South Africa',
      account_number: `TIL${String(index + 1).padStart(3, '0')}`,
    })),
  )
}
