/*
 * Describes the seeded range of goods as data. A department holds defaults for its groups, and a
 * group states just its name, its code and what differs. The table is then flattened into a map
 * from group name to complete group, which other code can read without knowing about the defaults.
 * Since the name is the key, it must be unique across all departments, not just within one.
 */
import { RESTAURANT, type SeededBranch, SHOP } from './company'
import { idOf } from './rows'

/**
 * The finished form, as found in GROUPS, with the department's defaults filled in.
 */
export interface ProductGroup {
  name: string
  department: string
  /** Begins the SKU of each product. */
  code: string
  /** What is left of the price without VAT after the cost, in per cent. */
  margin: number
  /** Usually on the shelf; null where the branch keeps no stock, as of dishes. */
  stock: number | null
  soldAt: SeededBranch[]
  supplier?: string
  station?: string
  mealType?: string
  /** Drinks from the shop's shelf cost more at a table. */
  servedFactor?: number
}

interface Department {
  name: string
  colour: string
  icon: string
  /**
   * Name and code are required; whatever else a group states replaces the default of its
   * department.
   */
  groups: (Partial<ProductGroup> & Pick<ProductGroup, 'name' | 'code'>)[]
  /**
   * Has to supply all required fields except the three that come from the group and the department
   * themselves. That is what makes each merged group complete, however little the group says.
   */
  all: Omit<ProductGroup, 'name' | 'code' | 'department'>
  hidden?: boolean
}

/**
 * A margin of 68 means that a dish sold at 100 without VAT costs 32. Spreading these defaults
 * copies references, so the groups built from them share one `soldAt` array, and changing it in
 * place would change it for all of them.
 */
const kitchen = { margin: 68, stock: null, soldAt: [RESTAURANT] }
/**
 * Groceries takes these as they are; Household keeps just the branch and sets its own margin,
 * stock and supplier.
 */
const shelf = { margin: 24, stock: 40, soldAt: [SHOP], supplier: 'Gauteng Grocers Wholesale' }
/**
 * The one set of defaults sold in both branches, which is why it alone has a `servedFactor`.
 */
const drinks = {
  margin: 32,
  stock: 120,
  soldAt: [SHOP, RESTAURANT],
  supplier: 'Atlantic Beverages',
  servedFactor: 2,
  mealType: 'beverage',
}

/**
 * Values are settled in layers. Beer and cider gets no stock from `kitchen`, a margin of 55 from
 * its department, and a stock of 90 with a supplier from its own entry, so it is counted although
 * its department's default is not. No code occurs twice, which keeps the SKUs of different groups
 * apart; a new group needs a code of its own.
 */
export const DEPARTMENTS: Department[] = [
  {
    name: 'Kitchen',
    colour: 'hsl(25 95% 53%)',
    icon: 'ChefHat',
    all: { ...kitchen, station: 'Hot kitchen', mealType: 'main' },
    groups: [
      { name: 'Breakfast', code: 'BRK' },
      { name: 'Starters', code: 'STA', mealType: 'starter', station: 'Cold kitchen' },
      { name: 'Salads', code: 'SAL', mealType: 'starter', station: 'Cold kitchen' },
      { name: 'Burgers', code: 'BUR' },
      { name: 'Grill', code: 'GRI' },
      { name: 'Classics', code: 'CLA' },
      { name: 'Pizza and pasta', code: 'PIZ' },
      { name: 'Sides', code: 'SID', mealType: 'side' },
      { name: 'Children', code: 'KID' },
      { name: 'Desserts', code: 'DES', mealType: 'dessert', station: 'Cold kitchen' },
    ],
  },
  {
    name: 'Barista',
    colour: 'hsl(30 50% 35%)',
    icon: 'Coffee',
    all: { ...kitchen, margin: 74, station: 'Bar', mealType: 'beverage' },
    groups: [
      { name: 'Coffee', code: 'COF' },
      { name: 'Tea', code: 'TEA' },
      { name: 'Milkshakes', code: 'SHK' },
    ],
  },
  {
    name: 'Bar',
    colour: 'hsl(280 68% 60%)',
    icon: 'Wine',
    all: { ...kitchen, margin: 55, station: 'Bar', mealType: 'beverage' },
    groups: [
      { name: 'Beer and cider', code: 'BEE', stock: 90, supplier: 'Atlantic Beverages' },
      { name: 'Wine and spirits', code: 'WIN', stock: 60, supplier: 'Atlantic Beverages' },
    ],
  },
  {
    name: 'Cold drinks',
    colour: 'hsl(190 80% 42%)',
    icon: 'CupSoda',
    all: drinks,
    groups: [
      { name: 'Soft drinks', code: 'SOF' },
      { name: 'Water and juice', code: 'WAT' },
    ],
  },
  {
    name: 'Butchery',
    colour: 'hsl(0 84% 60%)',
    icon: 'Beef',
    all: { margin: 28, stock: 35, soldAt: [SHOP], supplier: 'Highveld Meat Wholesalers' },
    groups: [
      { name: 'Beef', code: 'MBE' },
      { name: 'Lamb and pork', code: 'MLP' },
      { name: 'Chicken', code: 'MCH' },
      { name: 'Braai and biltong', code: 'MBB', margin: 36 },
    ],
  },
  {
    name: 'Bakery',
    colour: 'hsl(38 92% 50%)',
    icon: 'Croissant',
    all: { margin: 42, stock: 30, soldAt: [SHOP], supplier: 'Hatfield Bakers' },
    groups: [
      { name: 'Bread and rolls', code: 'BRE' },
      { name: 'Cakes and pastries', code: 'CAK' },
      { name: 'Pies', code: 'PIE' },
    ],
  },
  {
    name: 'Fresh',
    colour: 'hsl(142 76% 36%)',
    icon: 'Apple',
    all: { margin: 30, stock: 45, soldAt: [SHOP], supplier: 'Tshwane Fresh Produce' },
    groups: [
      { name: 'Vegetables', code: 'VEG' },
      { name: 'Fruit', code: 'FRU' },
      { name: 'Milk', code: 'MIL', margin: 16, stock: 80, supplier: 'Karoo Dairy' },
      { name: 'Eggs and cheese', code: 'EGG', margin: 20, supplier: 'Karoo Dairy' },
    ],
  },
  {
    name: 'Groceries',
    colour: 'hsl(217 91% 60%)',
    icon: 'ShoppingBag',
    all: shelf,
    groups: [
      { name: 'Staples', code: 'STP', margin: 14, stock: 70 },
      { name: 'Tins and pulses', code: 'TIN' },
      { name: 'Sauces and spreads', code: 'SAU' },
      { name: 'Cereals', code: 'CER' },
      { name: 'Hot drinks', code: 'HOT' },
      { name: 'Snacks', code: 'SNA', margin: 32 },
      { name: 'Sweets', code: 'SWE', margin: 35, stock: 90 },
    ],
  },
  {
    name: 'Household',
    colour: 'hsl(215 20% 40%)',
    icon: 'SprayCan',
    all: { ...shelf, margin: 27, stock: 25, supplier: 'Homeware Distributors' },
    groups: [
      { name: 'Cleaning', code: 'CLE' },
      { name: 'Toiletries', code: 'TOI' },
      { name: 'Baby and pets', code: 'BAB' },
      { name: 'Braai and outdoor', code: 'OUT' },
      { name: 'Power and light', code: 'POW', margin: 33, stock: 12 },
    ],
  },
  {
    name: 'Stores',
    colour: 'hsl(0 0% 15%)',
    icon: 'Package',
    // Counted and used by recipes, never sold by itself.
    hidden: true,
    all: { margin: 10, stock: 60, soldAt: [RESTAURANT], supplier: 'Table Bay Provisions' },
    groups: [{ name: 'Ingredients', code: 'ING' }],
  },
]

/**
 * The later spread wins: Milk starts from the margin of 30 and stock of 45 of its department and
 * ends with its own 16 and 80. A Map keeps the last of two equal keys without complaint, so a
 * repeated group name would silently replace the earlier group.
 */
export const GROUPS = new Map(
  DEPARTMENTS.flatMap(({ name: department, all, groups }) =>
    groups.map((group): [string, ProductGroup] => [group.name, { ...all, ...group, department }]),
  ),
)

/**
 * The id depends on the exact spelling of the name. Changing a supplier's name in one group above
 * and not in the others makes it a different supplier.
 */
export const supplierIdOf = (name: string) => idOf('supplier', name)
