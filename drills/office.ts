/*
 * Gives a drill an office user: a device with one tab, signed in as the given person, in which
 * products can be imported from CSV lines. The import runs through the application's own modules,
 * from reading the file to committing the batch. The collision check and the commit go through
 * untilDone, so a request lost on the way doesn't end the import.
 */
import { newId } from '@/shared/ids'
import { type Backend, clientFor, type Person, type Tenant } from '../backend/testing'
import { type Device, type Fate, newDevice, type Tab } from './device'
import type { Random } from './random'

const load = async () => ({
  ...(await import('@/catalogue/barcodes/barcodeOwner')),
  ...(await import('@/catalogue/import/columns')),
  ...(await import('@/catalogue/import/csvFile')),
  ...(await import('@/catalogue/import/importBatches')),
  ...(await import('@/catalogue/import/importEntities')),
  ...(await import('@/catalogue/products/products')),
})

type Modules = Awaited<ReturnType<typeof load>>
type ImportBatch = Awaited<ReturnType<Modules['commitImportBatch']>>

export interface Office {
  device: Device
  run: Tab['run']
  tab: Tab & Modules
  /** Takes the file through all steps of the page, and goes on after each failure. */
  importProducts: (lines: readonly string[]) => Promise<ImportBatch>
}

/** Somebody at a desk, with a device and a line of his own. */
export async function openOffice(
  backend: Backend,
  { id: tenantId }: Tenant,
  person: Person,
): Promise<Office> {
  const device = newDevice(backend)
  const tab = await device.openTab(load)
  const { data } = await (await clientFor(backend, person)).auth.getSession()
  await tab.run(() => tab.client.backendClient.auth.setSession(data.session!))
  const target = { entity: 'products', tenantId, branchId: null } as const

  const importProducts = async (lines: readonly string[]) => {
    const text = ['Legacy ID,SKU,Name,Base price incl VAT,Barcode', ...lines].join('\n')
    const file = await tab.readCsvFile(new File([text], 'products.csv'))
    const { fields } = tab.CSV_IMPORT_ENTITIES.products
    const read = await tab.validateImportRows(file, tab.autoMapImportHeaders(file.headers, fields), fields)
    const rows = await untilDone(() => tab.checkImportCollisions(target, read, 'overwrite'))
    // Made once, outside the retries, so each try commits the same batch id. With newId inside, a
    // try that landed without its answer being heard would be followed by a different batch.
    const plan = { ...target, id: newId(), userId: person.id, fileName: file.name, rows }
    return untilDone(() => tab.commitImportBatch(plan, () => {}))
  }
  return { device, tab, run: tab.run, importProducts: (lines) => tab.run(() => importProducts(lines)) }
}

/** One that loses a request here and there. */
export const lossyLine = (random: Random) => (): Fate =>
  random.chance(0.2) ? random.pick(['cut', 'unheard', 'late'] as const) : 'answered'

const MOST_TRIES = 100

/**
 * Tries again at once after a failure, whatever the error is, and lets the error of the hundredth
 * try through.
 */
async function untilDone<Result>(work: () => Promise<Result>): Promise<Result> {
  for (let tries = 1; ; tries++) {
    try {
      return await work()
    } catch (error) {
      if (tries === MOST_TRIES) throw error
    }
  }
}
