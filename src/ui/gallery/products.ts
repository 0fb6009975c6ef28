export type Product = {
  id: string
  name: string
  code: string
  department: string
  price: number
  cost: number
  vat: 'Standard' | 'Zero-rated'
  onHand: number | null
  soldThisMonth: number
}

export const MAKERS = [
  'Karoo Kitchen',
  'Table Bay',
  'Highveld',
  'Ouma Sarie',
  'Umhlanga Foods',
  'Soweto Select',
  'Bo-Kaap',
  'Sundays River',
  'Drakensberg',
  'Bushveld',
  'Overberg',
  'Garden Route',
]

/** Name, sizes, price of the first size with VAT, and whether the law taxes it at nothing. */
const GOODS: Record<string, [name: string, sizes: string, price: number, zeroRated?: boolean][]> = {
  Bakery: [
    ['Brown bread', '600 g,700 g,800 g', 16.99, true],
    ['White bread', '600 g,700 g,800 g', 18.49],
    ['Buttermilk rusks', '450 g,500 g,1 kg', 49.99],
    ['Vetkoek', 'single,4 pack,6 pack,12 pack', 8.5],
    ['Milk tart', 'slice,medium,large', 32],
    ['Koeksisters', '2 pack,6 pack,12 pack', 22.5],
    ['Roosterkoek', 'single,4 pack,6 pack', 12],
    ['Hot cross buns', '4 pack,6 pack,12 pack', 34.99],
  ],
  Butchery: [
    ['Traditional boerewors', '500 g,800 g,1 kg,2 kg,5 kg', 64.99],
    ['Beef biltong', '100 g,250 g,500 g,1 kg', 54.9],
    ['Chilli bites', '100 g,250 g,500 g', 49.9],
    ['Droëwors', '100 g,250 g,500 g', 47.5],
    ['Lamb loin chops', '400 g,800 g,1 kg', 119.99],
    ['Beef mince', '500 g,1 kg,2 kg,5 kg', 69.99],
    ['Chicken braai pack', '1 kg,2 kg,5 kg', 74.99],
    ['Beef potjie pieces', '500 g,1 kg,2 kg', 62.99],
    ['Sosaties', '4 pack,6 pack,12 pack', 84.99],
    ['Pork rashers', '500 g,1 kg', 72.99],
  ],
  Dairy: [
    ['Full cream milk', '500 ml,1 L,2 L,6 x 1 L', 12.99, true],
    ['Low fat milk', '500 ml,1 L,2 L,6 x 1 L', 12.99, true],
    ['Amasi', '500 ml,1 L,2 L', 14.99, true],
    ['Eggs', '6,12,18,30', 24.99, true],
    ['Gouda', '250 g,400 g,800 g', 59.99],
    ['Salted butter', '250 g,500 g', 52.99],
    ['Double cream yoghurt', '175 g,500 g,1 kg', 15.49],
  ],
  'Dry goods': [
    ['Maize meal', '1 kg,2.5 kg,5 kg,10 kg,12.5 kg,25 kg', 17.99, true],
    ['Samp', '1 kg,2.5 kg,5 kg', 18.99, true],
    ['Dried sugar beans', '500 g,1 kg,2 kg', 29.99, true],
    ['Rice', '1 kg,2 kg,5 kg,10 kg', 24.99, true],
    ['Lentils', '500 g,1 kg', 27.99, true],
    ['Cake flour', '1 kg,2.5 kg,5 kg,12.5 kg', 19.99],
    ['White sugar', '500 g,1 kg,2.5 kg,5 kg', 15.99],
    ['Peach chutney', '250 ml,470 ml,1 L', 28.99],
    ['Braai salt', '200 g,500 g,1 kg', 24.99],
    ['Pilchards in tomato', '155 g,215 g,400 g', 14.99, true],
    ['Mild atchar', '380 g,780 g,2 kg', 27.99],
    ['Sunflower oil', '500 ml,750 ml,2 L,5 L', 26.99, true],
  ],
  'Fruit and vegetables': [
    ['Potatoes', '1 kg,2 kg,7 kg,10 kg', 19.99, true],
    ['Onions', '1 kg,2 kg,7 kg,10 kg', 17.99, true],
    ['Butternut', 'single,3 pack,7 kg', 14.99, true],
    ['Avocados', 'single,4 pack,tray of 12', 12.99, true],
    ['Naartjies', '1 kg,2 kg,7 kg', 22.99, true],
    ['Morogo', 'bunch,3 bunches', 11.99, true],
    ['Spinach', '200 g,400 g', 16.99, true],
    ['Tomatoes', '500 g,1 kg,6 kg', 15.99, true],
  ],
  'Hot drinks': [
    ['Rooibos tea', '20 bags,40 bags,80 bags,160 bags', 22.99],
    ['Honeybush tea', '20 bags,40 bags', 34.99],
    ['Coffee beans', '250 g,500 g,1 kg', 109.99],
    ['Moer coffee', '250 g,500 g', 64.99],
    ['Flat white', 'short,regular,tall', 34],
    ['Red cappuccino', 'short,regular,tall', 36],
  ],
  'Cold drinks': [
    ['Ginger beer', '330 ml,500 ml,1 L,2 L', 13.99],
    ['Still water', '330 ml,500 ml,1.5 L,5 L', 8.99],
    ['Sparkling apple juice', '330 ml,750 ml,4 x 330 ml', 18.99],
    ['Guava juice', '200 ml,1 L,2 L', 9.99],
    ['Iced tea, peach', '330 ml,500 ml,1.5 L', 15.99],
    ['Cream soda', '300 ml,500 ml,2 L', 11.99],
  ],
  Household: [
    ['Braai charcoal', '2 kg,4 kg,10 kg', 39.99],
    ['Firelighters', '12,24,48', 16.99],
    ['Dishwashing liquid', '400 ml,750 ml,1.5 L', 24.99],
    ['Candles', '6 pack,12 pack', 21.99],
    ['Washing powder', '500 g,1 kg,2 kg,5 kg', 27.99],
    ['Bin bags', '10,20,50', 19.99],
  ],
}

/** Always the same figures, so that two screenshots or two measurements can be compared. */
function steadyRandom(seed: number) {
  let state = seed
  return () => {
    state = (state * 48_271) % 2_147_483_647
    return state / 2_147_483_647
  }
}

export function makeProducts(count: number): Product[] {
  const random = steadyRandom(7)
  const goods = Object.entries(GOODS).flatMap(([department, list]) =>
    list.flatMap(([name, sizes, price, zeroRated]) =>
      sizes.split(',').map((size, step) => ({
        department,
        name: `${name} ${size}`,
        price: price * (1 + step * 0.85),
        zeroRated,
      })),
    ),
  )
  return Array.from({ length: count }, (_, index) => {
    const good = goods[(index * 37) % goods.length]!
    const maker = MAKERS[Math.floor(index / goods.length) % MAKERS.length]!
    const range = Math.floor(index / goods.length / MAKERS.length)
    const price = Math.round(good.price * (0.85 + random() * 0.4) * 10) / 10 - 0.01
    return {
      id: `product-${index + 1}`,
      name: `${maker} ${good.name}${range > 0 ? `, range ${range + 1}` : ''}`,
      code: String(6_001_000_000_000 + Math.floor(random() * 999_999_999)),
      department: good.department,
      price,
      cost: Math.round(price * (0.55 + random() * 0.2) * 100) / 100,
      vat: good.zeroRated ? 'Zero-rated' : 'Standard',
      onHand: random() < 0.04 ? null : Math.floor(random() * 240) - 2,
      soldThisMonth: Math.floor(random() ** 3 * 900),
    }
  })
}
