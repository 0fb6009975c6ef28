/*
 * Turns the photo or PDF of a menu into lists of departments, products and modifier groups, which
 * it returns without saving them. In ask the caller's right and the type of the file are checked
 * before a model is sought, then the model's answer is parsed by READ_MENU and tidied. Where no
 * model is set up, one known sample photo still gets a fixed menu, recognised by its digest. That
 * menu carries a note, and by this note run knows that no AI call has to be recorded.
 */
import { z } from 'zod'
import {
  askModel,
  noModel,
  readableType,
  readFlag,
  readList,
  readNumber,
  readText,
} from '../assistant/askModel'
import { modelOf } from '../assistant/model'
import { isSample, SAMPLE_NOTE } from '../assistant/samplePhoto'
import { noteAiCall } from '../runtime/aiCalls'
import { Refusal, serverFunction } from '../runtime/define'
import { mustKeepProducts } from './productKeepers'

/**
 * The lists hang together by name alone, as nothing here has an id yet: a product names its
 * department, and applies_to names products. Whoever changes a name on one side has to change it
 * on the other.
 */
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
  /** What the reader has to know about it. */
  note?: string
}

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

/** 10 MB, in base64. */
const LONGEST_FILE = 14_000_000
const NOTHING_READ = 'No menu could be read in this file. Take a sharp photo of it, or save it as JPG or PDF.'

/**
 * A missing or null name becomes an empty string instead of failing the whole answer. Products,
 * departments and groups left without a name are filtered out in ask. A name of more than 300
 * characters still fails.
 */
const name = z.preprocess((value) => value ?? '', z.string().trim().max(300))

const READ_MENU = z.object({
  departments: readList(z.object({ name, sub_departments: readList(z.object({ name })) })),
  products: readList(
    z.object({
      sku: readText,
      name,
      description: readText,
      price: readNumber,
      department: readText,
      sub_department: readText,
      uncertain: readFlag,
    }),
  ),
  modifier_groups: readList(
    z.object({
      name,
      is_required: readFlag,
      max_select: readNumber,
      options: readList(z.object({ name, price_adjustment: readNumber })),
      applies_to: readList(z.string()),
    }),
  ),
})

/**
 * The field names here have to match those in READ_MENU, which parses the answer. A backslash at
 * the end of a line joins it to the next, so the model sees no break there.
 */
const INSTRUCTIONS = `You read the menu of a restaurant or shop in South Africa. List only what stands on it, in its own words and \
order; never add or guess a dish or a price. The object has three lists:
- departments: { name, sub_departments: [{ name }] }, the headings of the menu.
- products: { sku, name, description, price, department, sub_department, uncertain }. price is a number in rand as printed; \
department and sub_department repeat names of the first list; uncertain is true where you can't read the line for sure. A dish with \
several sizes is one product a size, or one product with a choice of sizes.
- modifier_groups: { name, is_required, max_select, options: [{ name, price_adjustment }], applies_to }, the choices and extras that \
the menu names; applies_to lists the names of the products that they are for.
Leave out what the menu doesn't say. If it is no menu, all three lists are empty.`

/** `backend/seed/pictures/menu.jpg` */
const SAMPLE_DIGEST = '57b4a18b738211de5e076987442c8da21859598144df9c2723989e49ce4e1dfd'

/** Reads the photo of a menu, or its PDF. */
export default serverFunction({
  access: 'signed-in',
  input: z.object({
    imageBase64: z.string().min(1, 'The file is empty').max(LONGEST_FILE, 'File too large. Maximum 10MB.'),
    mimeType: z.string(),
    tenant_id: z.union([z.uuid(), z.literal('')]).nullish(),
  }),
  async ask({ input, setting, inTransaction }): Promise<Menu> {
    // The schema lets an empty tenant_id through, but the query in mustKeepProducts casts it to
    // uuid, which fails on an empty string. As null it asks instead whether the caller keeps
    // products for any company at all.
    await inTransaction((call) => mustKeepProducts(call, input.tenant_id || null))
    const { imageBase64: base64 } = input
    if (!readableType(base64)) throw new Refusal(NOTHING_READ)
    const model = modelOf(setting)
    if (!model) {
      // Looked at only where no model is set up; with one, the sample photo is read like any other
      // file. The spread makes a new object, so the note never lands on SAMPLE itself.
      if (await isSample(base64, SAMPLE_DIGEST)) return { ...SAMPLE, note: SAMPLE_NOTE }
      throw noModel('menus can’t be read')
    }
    const read = await askModel(model, {
      instructions: INSTRUCTIONS,
      text: 'Read this menu.',
      file: base64,
      answer: READ_MENU,
    })
    // Departments or modifier groups alone don't make a menu: without one named product the file
    // is refused, as is a file for which the model returns three empty lists.
    const products = read.products.filter((product) => product.name)
    if (products.length === 0) throw new Refusal(NOTHING_READ)
    // A product without a price is kept at 0 and marked uncertain, so that somebody looks at it.
    // For example { name: 'Soup' } becomes price 0 with uncertain true, while a price of 45 that
    // was read clearly stays 45 and uncertain only if the model said so.
    return {
      departments: read.departments.filter((department) => department.name),
      modifier_groups: read.modifier_groups.filter((group) => group.name),
      products: products.map(({ price, uncertain, ...product }) => ({
        ...product,
        price: price ?? 0,
        uncertain: uncertain || price === undefined,
      })),
    }
  },
  async run(call): Promise<Menu> {
    const menu = call.answer as Menu
    if (!menu.note) await noteAiCall(call, 'ocr-menu', call.input.tenant_id)
    return menu
  },
})

/**
 * Has to stand above SAMPLE, which calls it while the module loads. The two headings are spread in
 * last, so they win over any that a product brings itself.
 */
const dishes = (department: string, sub_department: string, ...products: MenuProduct[]) =>
  products.map((product) => ({ ...product, department, sub_department }))

/**
 * Follows the rules of a menu that was read: headings match the departments list and applies_to
 * repeats product names letter for letter. The lamb chops are uncertain so that the sample shows
 * such a line too.
 */
const SAMPLE: Menu = {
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
