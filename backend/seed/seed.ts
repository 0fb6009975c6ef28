import { hashPassword } from '../auth/passwords'
import type { Sql } from '../db/database'
import { seedCatalogue } from './catalogue'
import { seedCompanies } from './company'
import { seedFloor } from './floor'
import { DEMO_PASSWORD } from './password'
import { seedPeople } from './people'
import { seedTerminals } from './terminals'
import { seedSuppliers } from './trade'

/** Fills an empty database with the demonstration companies and what the platform needs at first. */
export async function seed(sql: Sql): Promise<void> {
  // One hash for all: each takes a tenth of a second on purpose.
  const passwordHash = await hashPassword(DEMO_PASSWORD)
  await seedCompanies(sql)
  await seedTerminals(sql, passwordHash)
  await seedPeople(sql, passwordHash)
  await seedSuppliers(sql)
  await seedFloor(sql)
  await seedCatalogue(sql)
}
