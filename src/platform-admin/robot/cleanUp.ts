/*
 * Removes the robot's seeded data in two calls to the same server function: a dry run to see what
 * there is, then the real one. Between them it stops if nothing was found, if something is still
 * referenced or if the user declines.
 */
import { callServerFunction } from '@/core/serverFunctions'
import { counted } from '@/shared/counted'
import { failureText } from '@/shared/failures/failures'
import { confirm } from '@/ui/layers/confirm'
import { notify } from '@/ui/layers/toast'

const REFUSAL_MS = 8_000

/** Looks first at what the robot has left behind, asks, and takes it away. Says itself how it went. */
export async function cleanUp(): Promise<void> {
  // Both calls and the question lie inside, so a failure ends in a message and the caller has
  // nothing to catch.
  try {
    const found = await callServerFunction('cleanup-robot-data', { dryRun: true })
    const { companies, products, suppliers } = found
    if (companies.length + products.length + suppliers.length === 0) {
      notify.info('No ROBOT- seeded data found.')
      return
    }
    // A single holder is enough to stop the whole cleanup, before the user is even asked.
    const holders = Object.entries(found.blockedByHistory)
    if (holders.length > 0) {
      const names = holders.map(([name, count]) => `${name} (${count})`).join(', ')
      notify.error(`Refusing to delete — referenced by: ${names}`, { duration: REFUSAL_MS })
      return
    }
    const isAgreed = await confirm({
      title: `Delete ${companies.length} ROBOT- ${companies.length === 1 ? 'company' : 'companies'}, with ${counted(products.length, 'product')} and ${counted(suppliers.length, 'supplier')}?`,
      consequence:
        'This will cascade through pricing, branch stock, recipes, modifiers and barcodes. Real production SKUs will not be touched.',
      action: 'Delete',
      destructive: true,
    })
    if (!isAgreed) return
    const { deleted } = await callServerFunction('cleanup-robot-data', { dryRun: false })
    const counts = Object.values(deleted)
    // Counts of 3 and 2 read as 5 rows across 2 tables.
    const rows = counts.reduce((sum, count) => sum + count, 0)
    notify.success(`Cleanup complete — removed ${rows} row(s) across ${counts.length} table(s).`)
  } catch (error) {
    notify.error(`Cleanup failed: ${failureText(error)}`)
  }
}
