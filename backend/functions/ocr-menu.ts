/*
 * Answers an uploaded menu with departments, products and modifier groups. The caller's right to
 * keep products is checked first, then the kind of file, and only then is the AI call noted and
 * the constant menu returned. The parts point to each other by name, not by id: products name
 * their department and sub-department, and modifier groups name the products they apply to.
 */
import { z } from 'zod'
import { mustKeepProducts } from './catalogue/productKeepers'
import { noteAiCall } from './runtime/aiCalls'
import { Refusal, serverFunction } from './runtime/define'

interface Menu {
  departments: { name: string; sub_departments?: { name: string }[] }[]
  products: MenuProduct[]
  modifier_groups: {
    name: string
    is_required?: boolean
    max_select?: number
    options: { name: string; price_adjustment?: number }[]
    applies_to?: string[]
  }[]
}

/**
 * Only name and price are sure to be there; a reader may find no description, code or department.
 */
interface MenuProduct {
  sku?: string
  name: string
  description?: string
  /** In rand, with VAT. */
  price: number
  department?: string
  sub_department?: string
  /** The reader was not sure of this line. */
  uncertain?: boolean
}

/** How the base64 of a JPEG, PNG, WEBP, GIF and PDF begins. */
const READABLE = /^(\/9j\/|iVBORw0K|UklGR|R0lGOD|JVBERi0)/

/** A local start has no reader: it finds the same menu on every photo. */
export default serverFunction({
  access: 'signed-in',
  input: z.object({
    imageBase64: z.string().min(1, 'The file is empty'),
    mimeType: z.string(),
    tenant_id: z.union([z.uuid(), z.literal('')]).nullish(),
  }),
  // An empty tenant_id is treated like a missing one when the right is checked: both become null.
  async run(call): Promise<Menu> {
    await mustKeepProducts(call, call.input.tenant_id || null)
    // The first characters of the data decide, and the mimeType sent along isn't consulted. The
    // pattern is anchored at the start, so a string that still has its "data:" prefix is refused.
    if (!READABLE.test(call.input.imageBase64)) {
      throw new Refusal(
        'No menu could be read in this file. Take a sharp photo of it, or save it as JPG or PDF.',
      )
    }
    // Comes after the check, so a file of an unreadable kind isn't noted as a call.
    await noteAiCall(call, 'ocr-menu', call.input.tenant_id)
    return MENU
  },
})

/**
 * Stamps both names on each product, and they win over any that the product brings, because they
 * are spread last. "Smash burger" comes out under "Mains" and "Burgers". It must stand above MENU,
 * which calls it while the module loads.
 */
const dishes = (department: string, sub_department: string, ...products: MenuProduct[]) =>
  products.map((product) => ({ ...product, department, sub_department }))

/**
 * Names are the only links here, so a renamed dish or department must be changed wherever it is
 * repeated: "Rump steak 300 g" stands among the products and again in applies_to. The first
 * modifier group demands exactly one choice; the second isn't marked as required and allows up to
 * three.
 */
const MENU: Menu = {
  departments: [
    { name: 'Breakfast', sub_departments: [{ name: 'Eggs' }] },
    { name: 'Mains', sub_departments: [{ name: 'Burgers' }, { name: 'From the grill' }] },
    { name: 'Drinks', sub_departments: [{ name: 'Hot drinks' }] },
  ],
  products: [
    ...dishes(
      'Breakfast',
      'Eggs',
      { name: 'Farmhouse breakfast', description: 'Two eggs, bacon, boerewors and toast', price: 95 },
      { name: 'Spinach omelette', description: 'With feta and mushrooms', price: 82.5 },
    ),
    ...dishes(
      'Mains',
      'Burgers',
      { name: 'Smash burger', description: 'Beef, cheddar and pickles', price: 115 },
      { name: 'Peri-peri chicken burger', price: 109.9 },
    ),
    ...dishes(
      'Mains',
      'From the grill',
      { name: 'Rump steak 300 g', description: 'With chips or salad', price: 189 },
      { name: 'Karoo lamb chops', price: 215, uncertain: true },
    ),
    ...dishes('Drinks', 'Hot drinks', { name: 'Flat white', price: 36 }, { name: 'Rooibos tea', price: 28 }),
  ],
  modifier_groups: [
    {
      name: 'How would you like it done?',
      is_required: true,
      max_select: 1,
      options: [{ name: 'Rare' }, { name: 'Medium' }, { name: 'Well done' }],
      applies_to: ['Rump steak 300 g', 'Karoo lamb chops'],
    },
    {
      name: 'Burger extras',
      max_select: 3,
      options: [
        { name: 'Extra cheese', price_adjustment: 15 },
        { name: 'Bacon', price_adjustment: 22.5 },
        { name: 'Avocado', price_adjustment: 25 },
      ],
      applies_to: ['Smash burger', 'Peri-peri chicken burger'],
    },
  ],
}
