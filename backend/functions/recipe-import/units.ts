/** A unit as recipes write it, and the one in which stock of such goods is counted. */
interface Unit {
  unit: string
  stockUnit: 'kg' | 'litre' | 'each' | 'pack' | 'case'
  /** How many of them are one stock unit. */
  inStockUnit: number
}

const unitsOf = (
  stockUnit: Unit['stockUnit'],
  units: Record<string, [inStockUnit: number, spellings: string]>,
) =>
  Object.entries(units).flatMap(([unit, [inStockUnit, spellings]]) =>
    [unit, ...spellings.split(' ')].map((name): [string, Unit] => [name, { unit, stockUnit, inStockUnit }]),
  )

const UNITS = new Map<string, Unit>([
  ...unitsOf('kg', {
    kg: [1, 'kgs kilo kilos kilogram kilograms'],
    g: [1000, 'gr gm gms gram grams'],
    mg: [1_000_000, 'milligram milligrams'],
    lb: [1 / 0.453592, 'lbs pound pounds'],
    oz: [1 / 0.0283495, 'ounce ounces'],
  }),
  ...unitsOf('litre', {
    l: [1, 'lt ltr ltrs liter liters litre litres'],
    ml: [1000, 'mls millilitre millilitres milliliter milliliters'],
    cup: [1000 / 240, 'cups'],
    tbsp: [1000 / 15, 'tablespoon tablespoons'],
    tsp: [1000 / 5, 'teaspoon teaspoons'],
  }),
  ...unitsOf('pack', { pack: [1, 'packs packet packets pkt pk'] }),
  ...unitsOf('case', { case: [1, 'cases box boxes carton cartons ctn'] }),
])

const PIECE: Unit = { unit: 'each', stockUnit: 'each', inStockUnit: 1 }

/** Slices, tins, bunches and what else is counted are pieces. */
export const unitCalled = (text: string): Unit =>
  UNITS.get(text.trim().toLowerCase().replace(/\.$/, '')) ?? PIECE

/** The finer unit of recipes and how many of them one stock unit yields, as a product's card has them. */
export const YIELDS = {
  kg: ['g', 1000],
  litre: ['ml', 1000],
  each: ['each', 1],
  pack: ['each', 1],
  case: ['each', 1],
} as const
