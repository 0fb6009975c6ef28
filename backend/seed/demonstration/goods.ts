/*
 * Holds the fixed assortment from which demonstration companies are built: departments with their
 * goods, and a plan for each type of business that names the departments it sells. planOf joins
 * the two, turning the names in a plan into the departments themselves. Stations, suppliers,
 * ingredients and prices are all derived from this data, so a change here reaches every business
 * type that shares the department.
 */
import type { DemoBusinessType } from '../../../src/shared/businessTypes'

/**
 * The optional fields decide what gets created: a station sends the goods to a kitchen or bar, a
 * supplier is opened under its name, and a recipe links the goods to ingredients.
 */
export interface Department {
  /**
   * Used for both the product category and the department on the till.
   */
  name: string
  colour: string
  icon: string
  /** What is left of the price without VAT after the cost, in per cent. */
  margin: number
  /** Usually on the shelf; dishes are made to order from what they need. */
  stock?: number
  /**
   * Matched by exact name when products are added, so departments that share a supplier must spell
   * it alike.
   */
  supplier?: string
  /**
   * Also gives the goods a preparation time of ten minutes. 'Bar' becomes a station of type bar,
   * and any other name one of type hot.
   */
  station?: 'Kitchen' | 'Bar'
  mealType?: string
  /** What one of them takes from the store room. */
  recipe?: [ingredient: string, quantity: number][]
  /** Name, price with VAT and picture. */
  goods: [name: string, price: number, picture: string][]
}

/**
 * Defaults that a department spreads before its own fields. The const assertion keeps 'Kitchen' as
 * a literal type; widened to string, it would no longer fit the station of a Department. There is
 * no stock figure, as these dishes are made to order.
 */
const KITCHEN = { icon: 'ChefHat', margin: 66, station: 'Kitchen', mealType: 'main' } as const
/**
 * With a margin of 72 per cent, a cappuccino at 35 costs 35 / 1.15 * 0.28 = 8.52.
 */
const BARISTA = { icon: 'Coffee', margin: 72, station: 'Bar', mealType: 'beverage' } as const
/**
 * These goods have stock and a supplier but no station, so selling them involves no kitchen.
 */
const SHELF = { icon: 'ShoppingBag', margin: 28, stock: 60, supplier: 'Jacaranda Wholesale' } as const
const BAKED = { icon: 'Croissant', margin: 55, stock: 60, supplier: 'Protea Mills' } as const
/**
 * Drinks that come from stock: they count as beverages like those of the bar, but have no station
 * and no preparation time.
 */
const CELLAR = {
  icon: 'Wine',
  margin: 52,
  stock: 72,
  supplier: 'Agulhas Beverages',
  mealType: 'beverage',
} as const

/**
 * The spread stands first in each entry so that the fields after it win: salads turn the meal type
 * 'main' into 'starter', and clothing raises the margin from 28 to 48. A recipe holds for all
 * goods of its department, and its ingredients must be spelled as in INGREDIENTS. The order of the
 * goods sets their sku and button position, so new ones belong at the end. Checking with
 * satisfies, rather than declaring the type, keeps the exact keys for DepartmentName.
 */
const DEPARTMENTS = {
  breakfast: {
    ...KITCHEN,
    name: 'Breakfast',
    colour: 'hsl(38 92% 50%)',
    recipe: [['Eggs', 2]],
    goods: [
      ['Farmhouse breakfast', 109, 'egg'],
      ['Eggs benedict', 98, 'egg'],
      ['Avocado toast', 85, 'bread'],
      ['Cheese omelette', 79, 'egg'],
      ['Breakfast wrap', 75, 'wrap'],
    ],
  },
  burgers: {
    ...KITCHEN,
    name: 'Burgers',
    colour: 'hsl(25 95% 53%)',
    recipe: [
      ['Burger buns', 1],
      ['Beef patties', 1],
    ],
    goods: [
      ['Classic burger', 95, 'burger'],
      ['Cheese burger', 105, 'burger'],
      ['Bacon burger', 119, 'burger'],
      ['Double burger', 139, 'burger'],
      ['Mushroom burger', 115, 'burger'],
    ],
  },
  grill: {
    ...KITCHEN,
    name: 'Grill',
    colour: 'hsl(0 74% 45%)',
    goods: [
      ['Sirloin 300 g', 189, 'steak'],
      ['Rump 300 g', 179, 'steak'],
      ['Lamb chops', 215, 'steak'],
      ['Half peri-peri chicken', 139, 'chicken'],
      ['Boerewors and pap', 99, 'steak'],
    ],
  },
  salads: {
    ...KITCHEN,
    name: 'Salads',
    colour: 'hsl(142 60% 36%)',
    mealType: 'starter',
    goods: [
      ['Greek salad', 89, 'salad'],
      ['Chicken salad', 105, 'salad'],
      ['Beetroot and feta salad', 92, 'salad'],
    ],
  },
  pizza: {
    ...KITCHEN,
    name: 'Pizza',
    colour: 'hsl(12 80% 50%)',
    goods: [
      ['Margherita pizza', 99, 'pizza'],
      ['Mushroom pizza', 115, 'pizza'],
      ['Biltong pizza', 139, 'pizza'],
    ],
  },
  sides: {
    ...KITCHEN,
    name: 'Sides',
    colour: 'hsl(45 90% 45%)',
    mealType: 'side',
    recipe: [['Potatoes', 1]],
    goods: [
      ['Chips', 35, 'chips'],
      ['Large chips', 49, 'chips'],
      ['Onion rings', 39, 'chips'],
    ],
  },
  desserts: {
    ...KITCHEN,
    name: 'Desserts',
    colour: 'hsl(330 65% 50%)',
    mealType: 'dessert',
    goods: [
      ['Malva pudding', 65, 'cake'],
      ['Cheesecake slice', 69, 'cake'],
      ['Ice cream and sauce', 49, 'icecream'],
    ],
  },
  lightMeals: {
    ...KITCHEN,
    name: 'Light meals',
    colour: 'hsl(160 55% 38%)',
    goods: [
      ['Toasted cheese and tomato', 59, 'bread'],
      ['Chicken mayonnaise sandwich', 69, 'bread'],
      ['Quiche and salad', 89, 'pie'],
      ['Soup of the day', 65, 'salad'],
    ],
  },
  combos: {
    ...KITCHEN,
    name: 'Combo meals',
    colour: 'hsl(0 84% 52%)',
    recipe: [
      ['Burger buns', 1],
      ['Potatoes', 1],
    ],
    goods: [
      ['Burger, chips and drink', 119, 'combo'],
      ['Chicken burger, chips and drink', 115, 'combo'],
      ['Family box', 299, 'combo'],
      ["Children's box", 69, 'combo'],
    ],
  },
  chicken: {
    ...KITCHEN,
    name: 'Chicken',
    colour: 'hsl(30 85% 45%)',
    goods: [
      ['Two pieces of chicken', 59, 'chicken'],
      ['Four pieces of chicken', 99, 'chicken'],
      ['Eight wings', 89, 'chicken'],
      ['Chicken wrap', 79, 'wrap'],
    ],
  },
  street: {
    ...KITCHEN,
    name: 'Street food',
    colour: 'hsl(20 90% 48%)',
    recipe: [['Rolls', 1]],
    goods: [
      ['Boerewors roll', 55, 'hotdog'],
      ['Gatsby', 95, 'wrap'],
      ['Bunny chow', 85, 'bread'],
      ['Loaded chips', 65, 'chips'],
      ['Pulled beef taco', 69, 'wrap'],
    ],
  },
  barSnacks: {
    ...KITCHEN,
    name: 'Bar snacks',
    colour: 'hsl(25 80% 45%)',
    mealType: 'starter',
    goods: [
      ['Biltong bowl', 75, 'steak'],
      ['Spicy wings', 89, 'chicken'],
      ['Nachos', 95, 'chips'],
      ['Chips and dip', 49, 'chips'],
    ],
  },
  coffee: {
    ...BARISTA,
    name: 'Coffee',
    colour: 'hsl(30 50% 35%)',
    recipe: [['Coffee pods', 1]],
    goods: [
      ['Espresso', 25, 'coffee'],
      ['Americano', 29, 'coffee'],
      ['Cappuccino', 35, 'coffee'],
      ['Flat white', 36, 'coffee'],
      ['Latte', 38, 'coffee'],
    ],
  },
  tea: {
    ...BARISTA,
    name: 'Tea',
    colour: 'hsl(20 60% 45%)',
    goods: [
      ['Rooibos tea', 26, 'tea'],
      ['Five roses tea', 26, 'tea'],
      ['Chai latte', 42, 'tea'],
    ],
  },
  shakes: {
    ...BARISTA,
    name: 'Milkshakes',
    colour: 'hsl(340 70% 60%)',
    goods: [
      ['Chocolate milkshake', 49, 'shake'],
      ['Strawberry milkshake', 49, 'shake'],
      ['Vanilla milkshake', 45, 'shake'],
    ],
  },
  cocktails: {
    ...BARISTA,
    name: 'Cocktails',
    colour: 'hsl(280 68% 50%)',
    goods: [
      ['Mojito', 89, 'cocktail'],
      ['Strawberry daiquiri', 92, 'cocktail'],
      ['Old fashioned', 95, 'cocktail'],
      ['Virgin colada', 65, 'cocktail'],
    ],
  },
  drinks: {
    ...CELLAR,
    name: 'Cold drinks',
    colour: 'hsl(190 80% 38%)',
    icon: 'CupSoda',
    goods: [
      ['Cola 330 ml', 24, 'can'],
      ['Lemonade 330 ml', 24, 'can'],
      ['Still water 500 ml', 20, 'water'],
      ['Sparkling water 500 ml', 22, 'water'],
      ['Orange juice', 32, 'water'],
    ],
  },
  beer: {
    ...CELLAR,
    name: 'Beer and cider',
    colour: 'hsl(43 90% 42%)',
    goods: [
      ['Lager 330 ml', 35, 'beer'],
      ['Craft ale 440 ml', 55, 'beer'],
      ['Dry cider 330 ml', 38, 'beer'],
      ['Alcohol-free lager', 35, 'beer'],
    ],
  },
  wine: {
    ...CELLAR,
    name: 'Wine',
    colour: 'hsl(345 60% 35%)',
    goods: [
      ['Chenin blanc, glass', 55, 'wine'],
      ['Pinotage, glass', 60, 'wine'],
      ['Merlot, bottle', 195, 'wine'],
    ],
  },
  bread: {
    ...BAKED,
    name: 'Bread and rolls',
    colour: 'hsl(35 70% 42%)',
    goods: [
      ['White loaf', 22, 'bread'],
      ['Wholewheat loaf', 28, 'bread'],
      ['Sourdough', 55, 'bread'],
      ['Six rolls', 24, 'bread'],
    ],
  },
  pastries: {
    ...BAKED,
    name: 'Pastries and pies',
    colour: 'hsl(28 85% 48%)',
    goods: [
      ['Croissant', 28, 'croissant'],
      ['Pain au chocolat', 34, 'croissant'],
      ['Koeksister', 18, 'croissant'],
      ['Steak pie', 38, 'pie'],
      ['Chicken pie', 36, 'pie'],
    ],
  },
  cakes: {
    ...BAKED,
    name: 'Cakes',
    colour: 'hsl(330 65% 50%)',
    stock: 30,
    goods: [
      ['Carrot cake slice', 48, 'cake'],
      ['Chocolate cake slice', 48, 'cake'],
      ['Milk tart', 120, 'pie'],
      ['Birthday cake', 395, 'cake'],
    ],
  },
  groceries: {
    ...SHELF,
    name: 'Groceries',
    colour: 'hsl(217 80% 50%)',
    goods: [
      ['Honey 500 g', 79, 'jar'],
      ['Peanut butter 400 g', 45, 'jar'],
      ['Apricot jam 450 g', 38, 'jar'],
      ['Apples 1.5 kg', 34, 'apple'],
      ['Potato crisps 120 g', 22, 'chips'],
    ],
  },
  household: {
    ...SHELF,
    name: 'Household',
    colour: 'hsl(215 20% 40%)',
    icon: 'SprayCan',
    goods: [
      ['Dishwashing liquid', 39, 'soap'],
      ['Hand soap', 32, 'soap'],
      ['All-purpose cleaner', 36, 'soap'],
    ],
  },
  clothing: {
    ...SHELF,
    name: 'Clothing',
    colour: 'hsl(160 45% 38%)',
    margin: 48,
    goods: [
      ['T-shirt', 149, 'shirt'],
      ['Long-sleeved shirt', 249, 'shirt'],
      ['Apron', 129, 'shirt'],
    ],
  },
  gifts: {
    ...SHELF,
    name: 'Stationery and gifts',
    colour: 'hsl(270 45% 50%)',
    margin: 45,
    goods: [
      ['Notebook A5', 59, 'notebook'],
      ['Gift box', 189, 'gift'],
      ['Gift wrap', 25, 'gift'],
      ['Greeting card', 32, 'notebook'],
    ],
  },
} satisfies Record<string, Department>

/**
 * Derived from the keys above, so a misspelt department in a plan fails to compile.
 */
type DepartmentName = keyof typeof DEPARTMENTS

interface Plan {
  /**
   * One store is opened for each name, in this order. The position ends up in the store's code,
   * and the first is where training begins.
   */
  stores: string[]
  /** Tables to sit at. */
  tables: number
  /**
   * Names instead of the departments themselves, so that several plans can share one definition.
   */
  departments: DepartmentName[]
}

/**
 * The Record type demands a plan for every business type, so adding a type without one doesn't
 * compile. What else a business gets follows from its departments: 'retail' lists none with a
 * station or recipe and therefore has neither kitchen stations nor ingredients, while 'bar' needs
 * burger buns and patties because it sells burgers.
 */
const PLANS: Record<DemoBusinessType, Plan> = {
  restaurant: {
    stores: ['Demo Waterfront', 'Demo Garden Street'],
    tables: 10,
    departments: [
      'burgers',
      'grill',
      'salads',
      'pizza',
      'sides',
      'desserts',
      'coffee',
      'drinks',
      'beer',
      'wine',
    ],
  },
  cafe: {
    stores: ['Demo Café Central', 'Demo Café Park'],
    tables: 8,
    departments: ['coffee', 'tea', 'shakes', 'breakfast', 'lightMeals', 'pastries', 'cakes', 'drinks'],
  },
  bar: {
    stores: ['Demo Taproom', 'Demo Rooftop Bar'],
    tables: 10,
    departments: ['beer', 'wine', 'cocktails', 'barSnacks', 'burgers', 'drinks'],
  },
  qsr: {
    stores: ['Demo Drive-through', 'Demo Food Court'],
    tables: 0,
    departments: ['combos', 'burgers', 'chicken', 'sides', 'shakes', 'drinks'],
  },
  bakery: {
    stores: ['Demo Bakery', 'Demo Bakery Market'],
    tables: 0,
    departments: ['bread', 'pastries', 'cakes', 'coffee', 'drinks'],
  },
  food_truck: {
    stores: ['Demo Food Truck'],
    tables: 0,
    departments: ['street', 'sides', 'drinks', 'coffee'],
  },
  franchise: {
    stores: ['Demo Franchise North', 'Demo Franchise South', 'Demo Franchise Coast'],
    tables: 0,
    departments: ['combos', 'burgers', 'chicken', 'sides', 'desserts', 'drinks'],
  },
  retail: {
    stores: ['Demo Main Street', 'Demo Mall'],
    tables: 0,
    departments: ['groceries', 'household', 'clothing', 'gifts', 'drinks'],
  },
  other: {
    stores: ['Demo Store', 'Demo Second Store'],
    tables: 0,
    departments: ['gifts', 'clothing', 'household', 'drinks'],
  },
}

/**
 * Copies the plan but not the departments, which are the same objects for every caller and must
 * not be changed. For 'bakery' it returns two stores, 0 tables and five departments. The return
 * type Department lets callers read optional fields such as recipe on each of them, including
 * those that don't set it.
 */
export const planOf = (type: DemoBusinessType) => ({
  ...PLANS[type],
  departments: PLANS[type].departments.map((name): Department => DEPARTMENTS[name]),
})

/** Cost of one, without VAT. */
export const INGREDIENTS: Record<string, number> = {
  Eggs: 2.9,
  'Burger buns': 3.2,
  'Beef patties': 19,
  Potatoes: 4.1,
  Rolls: 2.6,
  'Coffee pods': 5.4,
}
/**
 * Far more than the 30 to 72 of the goods on the shelf, since one dish can take several: at two
 * eggs each, 240 last for 120 breakfasts.
 */
export const INGREDIENT_STOCK = 240
/**
 * Opened as a supplier for every business, even one that needs no ingredients. The ingredients
 * find it again by this name.
 */
export const INGREDIENT_SUPPLIER = 'Baobab Provisions'
