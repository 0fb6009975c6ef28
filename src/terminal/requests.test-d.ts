import { callServerFunction } from '@/core/serverFunctions'
import { askForBranch } from '@/device/terminalProxy'

/** Compiled and never run: `npm run check` fails as soon as pages and tills could send or read just anything. */
export async function wrongRequests() {
  // @ts-expect-error no function has this name
  await callServerFunction('create-till', {})
  // @ts-expect-error the branch is called `branchId`
  await callServerFunction('create-terminal', { branch: 'b' })
  const { terminal } = await callServerFunction('create-terminal', { branchId: 'b' })
  // @ts-expect-error a new terminal comes without its id
  terminal.id

  // @ts-expect-error a phone number is a text
  await askForBranch('lookup_patrons', 'b', null, { phone: 27 })
  const { results } = await askForBranch('sync_sales', 'b', null, { items: [] })
  // @ts-expect-error only a sale that was written has an id
  results[0]?.saleId
}
