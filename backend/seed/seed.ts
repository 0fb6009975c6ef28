/*
 * Calls the seeders one after another on a single connection, in an order that lets each build on
 * rows written before it. Companies, tills, people and the catalogue come first, then the trade of
 * past days, and then what follows from that trade, such as journals and commissions. The password
 * hash and the history are made once here and handed to the steps that need them.
 */
import { hashPassword } from '../auth/passwords'
import type { Sql } from '../db/database'
import { seedAppPayments } from './appPayments'
import { seedAppReview } from './appReview'
import { seedAudits } from './audits'
import { seedCatalogue } from './catalogue'
import { seedCompanies } from './company'
import { seedConsents } from './consents'
import { seedAttendance, seedCashUps, seedDayEnds, seedJournals } from './dayEnds'
import { seedTraining } from './demonstration/training'
import { seedFloor } from './floor'
import { seedGunShop } from './gunShop'
import { makeHistory } from './history'
import { seedMemberApp } from './memberApp'
import { seedMenus } from './menus'
import { seedModifiers } from './modifiers'
import { seedNeighbour } from './neighbour'
import { seedOpenOrders } from './openOrders'
import { seedOperations } from './operations'
import { DEMO_PASSWORD } from './password'
import { seedPatrons, settlePatrons } from './patrons'
import { seedPayroll } from './payroll'
import { seedPeople } from './people'
import { seedPictures } from './pictures'
import { seedDeployment, seedReleases, seedSubscriptions } from './platform'
import { seedPriceLevels } from './priceLevels'
import { seedRecipesAndPacks } from './recipes'
import { seedSales } from './sales'
import { seedCommissions, seedStaffRecords } from './staffRecords'
import { seedOpeningStock, seedStockHistory } from './stock'
import { seedTerminals } from './terminals'
import { seedSuppliers, seedTrade } from './trade'

/** Fills an empty database with what the platform needs at first and with the demonstration companies. */
export async function seed(sql: Sql): Promise<void> {
  // One hash for all: each takes a tenth of a second on purpose.
  const passwordHash = await hashPassword(DEMO_PASSWORD)
  // From here to the history the steps lay down what trade refers to: a sale names its branch,
  // till, member of staff and products by id.
  await seedDeployment(sql)
  await seedReleases(sql)
  await seedCompanies(sql)
  await seedTerminals(sql, passwordHash)
  await seedPeople(sql, passwordHash)
  await seedSubscriptions(sql)
  await seedSuppliers(sql)
  await seedFloor(sql)
  await seedCatalogue(sql)
  await seedPictures(sql)
  await seedModifiers(sql)
  await seedRecipesAndPacks(sql)
  await seedMenus(sql)
  await seedPriceLevels(sql)
  await seedPatrons(sql)
  await seedMemberApp(sql)
  await seedOpeningStock(sql)
  await seedNeighbour(sql)

  // Cash-ups, sales and day ends all receive this one history, so that their figures describe the
  // same sales.
  const history = makeHistory()
  await seedCashUps(sql, history.sales)
  // Also numbers the sales at its end, so it covers only those that exist by then.
  await seedSales(sql, history)
  await seedAppPayments(sql)
  await seedStockHistory(sql)
  await settlePatrons(sql)
  await seedDayEnds(sql, history.sales)
  await seedAttendance(sql)
  await seedStaffRecords(sql)
  await seedTrade(sql)
  await seedJournals(sql)
  // Has to follow the journals, because paying out a commission settles tips that they have
  // recorded as owed.
  await seedCommissions(sql)
  await seedPayroll(sql)
  await seedOperations(sql)
  await seedAudits(sql)
  await seedOpenOrders(sql)
  await seedGunShop(sql)
  await seedAppReview(sql)
  await seedConsents(sql)
  // Gets the same hash as the other tills, so one password opens them all.
  await seedTraining(sql, passwordHash)
}
