import { type Database, isDatabaseError } from '../../db/database'
import { UnknownName } from '../errors'
import { type Catalogue, catalogueVersion, readCatalogue } from './catalogue'

/** What Postgres says of a statement that was written for tables, columns or functions as they used to be. */
const OUTDATED = ['42703', '42P01', '42883', '42704', '42804', 'XX000']

export interface CatalogueKeeper {
  /**
   * Hands the catalogue to `work`. When that fails as if a name were unknown and the schema has changed
   * meanwhile, the catalogue is read anew and `work` runs once more; its transaction was undone.
   */
  use<T>(work: (catalogue: Catalogue) => Promise<T>): Promise<T>
}

export function openCatalogue(db: Database): CatalogueKeeper {
  let current: Promise<Catalogue> | null = null

  function read(): Promise<Catalogue> {
    const reading = db.transaction(readCatalogue)
    current = reading
    reading.catch(() => {
      // The next request tries again.
      if (current === reading) current = null
    })
    return reading
  }

  return {
    async use(work) {
      const catalogue = await (current ?? read())
      try {
        return await work(catalogue)
      } catch (error) {
        const mayBeOutdated =
          error instanceof UnknownName || (isDatabaseError(error) && OUTDATED.includes(error.code))
        if (!mayBeOutdated || (await catalogueVersion(db)) === catalogue.version) throw error
        const newer = current && (await current)
        return await work(newer && newer !== catalogue ? newer : await read())
      }
    },
  }
}
