/** In cents and with VAT; costs are without it, each for the unit in which it is sold. */
interface Goods {
  price: number
  cost: number
  unit: 'each' | 'kg' | 'l'
  vat: 0 | 15
  /** What leaves the shelf for one of it, in the words of the cook. */
  recipe?: [ingredient: GoodsName, quantity: number, unit: string][]
}

export type GoodsName = 'Cola' | 'Bread' | 'Mince' | 'Bun' | 'Milk' | 'Beans' | 'Burger' | 'Coffee'

export const GOODS: Record<GoodsName, Goods> = {
  Cola: { price: 1800, cost: 950, unit: 'each', vat: 15 },
  Bread: { price: 1899, cost: 1210, unit: 'each', vat: 0 },
  Mince: { price: 12990, cost: 8125, unit: 'kg', vat: 15 },
  Bun: { price: 650, cost: 275, unit: 'each', vat: 15 },
  Milk: { price: 2150, cost: 1399, unit: 'l', vat: 0 },
  Beans: { price: 38900, cost: 21000, unit: 'kg', vat: 15 },
  Burger: {
    price: 8990,
    cost: 0,
    unit: 'each',
    vat: 15,
    recipe: [
      ['Bun', 1, 'each'],
      ['Mince', 150, 'g'],
    ],
  },
  Coffee: {
    price: 3600,
    cost: 0,
    unit: 'each',
    vat: 15,
    recipe: [
      ['Beans', 18, 'g'],
      ['Milk', 120, 'ml'],
    ],
  },
}
export const goodsNames = Object.keys(GOODS) as GoodsName[]

export type StoreName = 'Shop' | 'Kitchen'
export const storeNames: StoreName[] = ['Shop', 'Kitchen']

/** Where a store asks something else than the company. */
export const ownPrices: Record<StoreName, Partial<Record<GoodsName, number>>> = {
  Shop: { Coffee: 3200 },
  Kitchen: { Cola: 2550, Burger: 10450 },
}

/** What everybody reads on the price tags. */
export type Prices = Record<StoreName, Record<GoodsName, number>>

export const firstPrices = () =>
  Object.fromEntries(
    storeNames.map((store) => [
      store,
      Object.fromEntries(goodsNames.map((name) => [name, ownPrices[store][name] ?? GOODS[name].price])),
    ]),
  ) as Prices
