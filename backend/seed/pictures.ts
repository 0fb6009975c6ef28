import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Sql } from '../db/database'
import { SEEDED_FILES } from '../storage/files'
import { describeContent } from '../storage/objects'
import { SEEDED_SIGN_INS } from './people'
import { idOf, insertRows } from './rows'

const BUCKET = 'product-images'
/** An uploaded picture never changes: a new one gets a name of its own. */
const A_YEAR = 'max-age=31536000'

/** Best sellers of the restaurant and of the shop, and the files of their pictures. */
const PICTURES: Record<string, string> = {
  Cappuccino: 'cappuccino.webp',
  'Red cappuccino': 'red-cappuccino.webp',
  'Hot chocolate': 'hot-chocolate.webp',
  Espresso: 'espresso.webp',
  'Classic beef burger': 'classic-beef-burger.webp',
  'Margherita pizza': 'margherita-pizza.webp',
  'Greek salad': 'greek-salad.webp',
  'Fish and chips': 'fish-and-chips.webp',
  'Honey 500 g': 'honey.webp',
  'Grapes 500 g': 'grapes.webp',
  'Avocados 4': 'avocados.webp',
  'Eggs large 18': 'eggs.webp',
  'Brown bread 700 g': 'bread.webp',
  'Full cream milk 2 l': 'milk.webp',
  'Corned meat 300 g': 'corned-meat.webp',
  'Corn flakes 500 g': 'corn-flakes.webp',
  'Melktert whole': 'melktert.webp',
  'Gouda 400 g': 'gouda.webp',
}

/** Without a host: nobody knows yet at which address this backend will answer. */
export function pictureOf(product: string): string | undefined {
  const file = PICTURES[product]
  return file && `/storage/v1/object/public/${BUCKET}/${file}`
}

/** As if the company's administrator had uploaded them. */
export async function seedPictures(sql: Sql): Promise<void> {
  const owner = SEEDED_SIGN_INS[0]!.id
  await insertRows(
    sql,
    'storage.objects',
    Object.values(PICTURES).map((file) => ({
      id: idOf('picture', file),
      bucket_id: BUCKET,
      name: file,
      owner,
      owner_id: owner,
      version: file,
      metadata: describeContent(readFileSync(join(SEEDED_FILES, file)), 'image/webp', A_YEAR),
    })),
  )
}
