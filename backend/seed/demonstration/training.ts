/*
 * Sets up the training company beside the seeded one: opens it, runs all filling steps for a
 * restaurant in one go, and gives the till of its first branch a login.
 */
import type { Sql } from '../../db/database'
import { DEMO_TENANT_ID } from '../company'
import { DEMO_PASSWORD } from '../password'
import { idOf } from '../rows'
import { openDemonstration, readDemonstration } from './company'
import { fillingSteps, leadTo } from './steps'

export const TRAINING_TENANT_ID = idOf('Tillora Demo', 'training')

/** The first till of the company in which the seeded one trains. */
export const TRAINING_TILL = {
  username: 'demo-t1',
  password: DEMO_PASSWORD,
  kind: 'pos',
  branch: 'Demo Waterfront',
}

export async function seedTraining(sql: Sql, passwordHash: string): Promise<void> {
  await openDemonstration(sql, DEMO_TENANT_ID, 'restaurant', TRAINING_TENANT_ID)
  for (const step of fillingSteps('restaurant')) {
    // Read again before each step, so that a step sees what the ones before it have written.
    const demonstration = await readDemonstration(sql, TRAINING_TENANT_ID)
    // The body is empty because the condition does the work: a step that answers true runs again
    // at once.
    while (await step.run(sql, demonstration));
  }
  // Comes after the filling, so that the seeded company is not led to a half-filled one.
  await leadTo(sql, DEMO_TENANT_ID, TRAINING_TENANT_ID)
  // The update hands the terminal's id to the insert, so the name and the credentials are set
  // together. The hash must be that of the password in TRAINING_TILL.
  await sql.query(
    `with till as (
       update terminals set username = $2
       where branch_id = (select id from branches where customer_id = $1 order by created_at limit 1) returning id
     )
     insert into internal.terminal_credentials (terminal_id, password_hash) select id, $3 from till`,
    [TRAINING_TENANT_ID, TRAINING_TILL.username, passwordHash],
  )
}
