import type { Database, Sql } from '../../db/database'
import { bookkeeping } from './bookkeeping'
import { clients } from './clients'
import { faultyDay } from './faultyDay'
import { goodsUnderWay } from './goodsUnderWay'
import { headOffice } from './headOffice'
import { houseRules } from './houseRules'
import { operatorsDesk } from './operatorsDesk'
import { ordersToBring } from './ordersToBring'
import { plans } from './plans'
import { restaurantsDay } from './restaurantsDay'
import { sellOnAccount } from './sellOnAccount'

/**
 * What lies on the desks of the demonstration company: papers and plans that are under way, so that no list is empty. Each chapter
 * is told once in the life of a database, in a transaction of its own; a later release may add some.
 */
const CHAPTERS: Record<string, (sql: Sql) => Promise<void>> = {
  'sold on account': sellOnAccount,
  'goods under way': goodsUnderWay,
  plans,
  'house rules': houseRules,
  'a faulty day': faultyDay,
  "the operator's desk": operatorsDesk,
  'orders to bring': ordersToBring,
  "the restaurant's day": restaurantsDay,
  'head office': headOffice,
  bookkeeping,
  clients,
}

export async function tellStory(db: Database): Promise<void> {
  for (const [name, chapter] of Object.entries(CHAPTERS)) {
    await db.transaction(async (sql) => {
      const { affected } = await sql.query(
        'update internal.deployment set told = told || $1::text where $1::text <> all (told)',
        [name],
      )
      if (affected > 0) await chapter(sql)
    })
  }
}
