/*
 * Sets up, mostly through the backend's own functions, the company that the drill plays with:
 * sign-up, second branch, goods, prices, a combo, staff and tills. openCompany runs the steps in a
 * fixed order, because later ones need ids or clients from earlier ones: recipes and prices refer
 * to imported products, and a manager must have a client before the tills log in. The owner's
 * client also goes into the shared desk.backendClient, through which importGoods reads. Prices are
 * kept in cents here and divided by 100 on their way to the backend. addMember comes afterwards,
 * for a company that is already open.
 */
import { randomUUID } from 'node:crypto'
import { expect } from 'vitest'
import { autoMapImportHeaders, validateImportRows } from '@/catalogue/import/columns'
import { readCsvFile } from '@/catalogue/import/csvFile'
import { checkImportCollisions, commitImportBatch } from '@/catalogue/import/importBatches'
import { CSV_IMPORT_ENTITIES } from '@/catalogue/import/importEntities'
import { ACCEPTED_DOCUMENTS } from '@/core/site/acceptedDocuments'
import type { TerminalAuth } from '@/device/terminalAuth'
import { asker } from '../../backend/functions/sync-terminal-data/fixtures'
import { type Backend, type Client, clientFor, messagesTo, takeWallets } from '../../backend/testing'
import type { Member } from './cashiers'
import { desk } from './desk'
import {
  firstPrices,
  GOODS,
  type GoodsName,
  goodsNames,
  ownPrices,
  type Prices,
  type StoreName,
  storeNames,
} from './goods'

export interface Till {
  name: string
  /**
   * Till and store point at each other, so neither can go through JSON.stringify.
   */
  store: Store
  terminalId: string
  identity: TerminalAuth
  /**
   * Bound to this till's identity and to a client of its own, so the tills of a store ask
   * separately.
   */
  ask: ReturnType<typeof asker>
  isOnline: boolean
  /** What the backend has yet to hear, in its order. */
  waiting: (() => Promise<void>)[]
}

export interface Store {
  name: StoreName
  branchId: string
  tills: Till[]
  manager: Worker
  cashiers: Worker[]
}

export interface Worker {
  id: string
  fullName: string
  code: string | null
  /**
   * Null for cashiers and waiters, who are invited without a mail address; managers and the
   * bookkeeper get one from invite, which is why their client! holds.
   */
  client: Client | null
}

export interface Company {
  id: string
  /**
   * One book serves both branches; openCompany checks this before it goes on.
   */
  bookId: string
  owner: Client
  ownerId: string
  bookkeeper: Client
  stores: Record<StoreName, Store>
  /**
   * Product ids by goods name. The name is also the SKU, which is how importGoods finds the ids
   * again.
   */
  products: Record<GoodsName, string>
  /** A burger with a cola. */
  lunch: { id: string; name: string; price: number }
  /**
   * In cents, and built anew for each company, so a price change here leaves GOODS and ownPrices
   * as they were.
   */
  prices: Prices
  /** Of each store, in per cent: a small one need not register. */
  vatRates: Record<StoreName, 0 | 15>
  vatOf: (store: StoreName, name: GoodsName) => 0 | 15
}

/**
 * Fails the test at once unless the reply says success or ok, with the function's name and body in
 * the message. For an error the reply is read from the response's own JSON, so the reason given by
 * the backend shows in the failure.
 */
const invoke = async (client: Client, name: string, body: object) => {
  const { data, error } = await client.functions.invoke(name, { body })
  const reply = error ? await error.context.json() : data
  expect(reply, `${name} ${JSON.stringify(body)}`).toSatisfy(
    ({ success, ok }) => success === true || ok === true,
  )
  return reply
}

const PASSWORD = 'koeksister-en-koffie'

/** A stranger comes to the site and leaves with a company: from there on everything is done by its people. */
export async function openCompany(backend: Backend, vatRates: Company['vatRates']): Promise<Company> {
  const visitor = await clientFor(backend)
  const { terms, popia, indemnity, cpa, marketing } = ACCEPTED_DOCUMENTS
  // A fresh address for each company, so messagesTo finds no mail meant for another one.
  const email = `${randomUUID()}@padstal.example`
  await invoke(visitor, 'direct-signup', {
    id: randomUUID(),
    full_name: 'Naledi Khumalo',
    email,
    phone: '',
    password: PASSWORD,
    business_name: 'Padstal',
    country: 'ZA',
    currency: 'ZAR',
    selected_plan: 'build',
    accepted_terms: true,
    terms_version: terms.version,
    accepted_popia: true,
    popia_version: popia.version,
    accepted_indemnity: true,
    indemnity_version: indemnity.version,
    accepted_cpa: true,
    cpa_version: cpa.version,
    marketing_consent_version: marketing.version,
  })
  // The token is what follows "confirm=" up to the first character that is neither a word
  // character nor a hyphen. It is handed in before the owner signs in with his password.
  const [mail] = await messagesTo(backend, email)
  const token = /confirm=([\w-]+)/.exec(mail!.body)![1]!
  await invoke(visitor, 'confirm-email', { token })
  const owner = await clientFor(backend)
  const { data: signedIn, error } = await owner.auth.signInWithPassword({ email, password: PASSWORD })
  expect(error).toBeNull()
  const ownerId = signedIn.user!.id
  // Must stand before importGoods, which takes no client and reads the products back through the
  // desk.
  desk.backendClient = owner

  const { data: profile } = await owner
    .from('profiles')
    .select('customer_id')
    .eq('id', ownerId)
    .single()
    .throwOnError()
  const id = profile.customer_id!
  // An update that reaches no row is no error by itself; select and single turn it into one, so
  // throwOnError notices it.
  await owner
    .from('customers')
    .update({ is_vat_registered: true, vat_number: '4123456789' })
    .eq('id', id)
    .select()
    .single()
    .throwOnError()
  const restaurantId = randomUUID()
  // A store with rate 0 is opened as not registered and without a number, to agree with what vatOf
  // says of it later.
  await invoke(owner, 'create-branch', {
    id: restaurantId,
    customerId: id,
    name: 'Padstal Kitchen',
    code: 'BR002',
    isVatRegistered: vatRates.Kitchen > 0,
    vatNumber: vatRates.Kitchen > 0 ? '4123456789' : null,
  })
  // The order by code matters, for position stands for the store from here on: the branch from the
  // sign-up is taken as Shop, BR002 as Kitchen, as in storeNames.
  const { data: branches } = await owner
    .from('branches')
    .select('id, name, book_id')
    .eq('customer_id', id)
    .order('code')
    .throwOnError()
  const bookId = branches[0]!.book_id!
  // Comparing whole arrays also proves that there are exactly two branches.
  expect(branches.map(({ book_id }) => book_id)).toEqual([bookId, bookId])

  const products = await importGoods(id, ownerId)
  await setPrices(
    owner,
    products,
    Object.fromEntries(storeNames.map((name, at) => [name, branches[at]!.id])) as never,
  )
  const lunch = await addLunch(owner, id, products)
  const stores = {} as Company['stores']
  for (const [at, name] of storeNames.entries()) {
    stores[name] = await openStore(backend, owner, id, name, branches[at]!.id, at)
  }
  const bookkeeper = await invite(backend, owner, {
    customerId: id,
    branchId: '__all__',
    role: 'customer_admin',
    fullName: 'Thabo Mokoena',
  })
  return {
    id,
    bookId,
    owner,
    ownerId,
    bookkeeper: bookkeeper.client!,
    stores,
    products,
    lunch,
    prices: firstPrices(),
    vatRates,
    // A store's 0 wins over the goods' own rate: Cola has 15 in a store at 15 and 0 in a store at
    // 0, while Bread has 0 in both.
    vatOf: (store, name) => (vatRates[store] ? GOODS[name].vat : 0),
  }
}

/**
 * The price goes into the row as it stands, without the division by 100 that prices from GOODS
 * get.
 */
async function addLunch(owner: Client, tenantId: string, products: Company['products']) {
  const lunch = { id: randomUUID(), name: 'Lunch', price: 125 }
  await owner
    .from('combos')
    .insert({ ...lunch, tenant_id: tenantId })
    .throwOnError()
  // Each group holds a single product, so the combo leaves nothing to choose. The group is
  // inserted first because its item refers to it.
  for (const name of ['Burger', 'Cola'] as const) {
    const group = { id: randomUUID(), combo_id: lunch.id, name }
    await owner.from('combo_groups').insert(group).throwOnError()
    await owner
      .from('combo_group_items')
      .insert({ group_id: group.id, product_id: products[name] })
      .throwOnError()
  }
  return lunch
}

/**
 * Goes the way of a real upload: text, file, headers, validation, collisions, commit. Since the
 * SKU is the goods name, the rows read back at the end give a map from name to id.
 */
async function importGoods(tenantId: string, userId: string): Promise<Company['products']> {
  const lines = goodsNames.map((name, at) => {
    const { price, cost, unit } = GOODS[name]
    // Cola becomes "1,Cola,Cola,18,9.5,each". Burger has cost 0, which is written as an empty
    // cell: "7,Burger,Burger,89.9,,each". Nothing is quoted, so a name must not contain a comma.
    return [at + 1, name, name, price / 100, cost / 100 || '', unit].join(',')
  })
  const text = ['Legacy ID,SKU,Name,Base price incl VAT,Cost excl VAT,Unit', ...lines].join('\n')
  const file = await readCsvFile(new File([text], 'products.csv'))
  const { fields } = CSV_IMPORT_ENTITIES.products
  const read = await validateImportRows(file, autoMapImportHeaders(file.headers, fields), fields)
  const target = { entity: 'products', tenantId, branchId: null } as const
  const rows = await checkImportCollisions(target, read, 'overwrite')
  const batch = await commitImportBatch(
    { ...target, id: randomUUID(), userId, fileName: file.name, rows },
    () => {},
  )
  // Counts the rows too, so goods that were dropped on the way show up here and not later as a
  // missing id.
  expect(batch).toMatchObject({ status: 'committed', committed_rows: goodsNames.length })
  const { data } = await desk.backendClient
    .from('products')
    .select('id, sku')
    .eq('customer_id', tenantId)
    .throwOnError()
  return Object.fromEntries(data.map(({ id, sku }) => [sku, id])) as Company['products']
}

/**
 * Tax types and recipes come first, then the products go to both branches, and only then does a
 * single branch get a price of its own.
 */
async function setPrices(owner: Client, products: Company['products'], branches: Record<StoreName, string>) {
  for (const name of goodsNames) {
    const { vat, recipe } = GOODS[name]
    if (vat === 0) {
      await owner
        .from('products')
        .update({ vat_type: 'zero' })
        .eq('id', products[name])
        .select()
        .single()
        .throwOnError()
    }
    // Quantities stay in the cook's units: a Burger takes 150 g of Mince although Mince is sold by
    // the kg. The unit goes along in the row and nothing is converted here.
    for (const [ingredient, quantity, unit] of recipe ?? []) {
      await owner
        .from('recipe_items')
        .insert({ product_id: products[name], component_id: products[ingredient], quantity, unit })
        .throwOnError()
    }
  }
  await owner
    .rpc('distribute_products', {
      _product_ids: Object.values(products),
      _branch_ids: Object.values(branches),
      _is_available: true,
    })
    .throwOnError()
  // firstPrices reads the same table, so company.prices and the backend start out equal: Coffee in
  // the Shop, for one, is 3200 cents here and 32 there.
  for (const [store, prices] of Object.entries(ownPrices)) {
    for (const [name, price] of Object.entries(prices)) {
      const change = { branch_id: branches[store as StoreName], price: price / 100 }
      await owner
        .rpc('change_listings', { _product_id: products[name as GoodsName], _changes: [change] })
        .throwOnError()
    }
  }
}

/**
 * The position of the store gives the first digit of its staff codes, 7 for the Shop and 8 for the
 * Kitchen, so no code occurs in both.
 */
async function openStore(
  backend: Backend,
  owner: Client,
  customerId: string,
  name: StoreName,
  branchId: string,
  at: number,
): Promise<Store> {
  const place = { customerId, branchId }
  const manager = await invite(backend, owner, {
    ...place,
    role: 'branch_manager',
    fullName: `Manager ${name}`,
    waiterCode: `${at + 7}904`,
  })
  const cashiers = []
  for (const number of [1, 2, 3]) {
    // In the Shop this gives 7152, 7262 and 7372, in the Kitchen 8152, 8262 and 8372, none of them
    // equal to a manager's 7904 or 8904.
    const waiterCode = `${at + 7}${number}${number + 4}2`
    const fullName = `Cashier ${number} ${name}`
    const { userId } = await invoke(owner, 'invite-staff', {
      ...place,
      role: number === 3 ? 'waiter' : 'cashier',
      fullName,
      waiterCode,
    })
    cashiers.push({ id: userId, fullName, code: waiterCode, client: null })
  }
  const store: Store = { name, branchId, manager, cashiers, tills: [] }
  // Read before another terminal is created, so the first row is the one that the branch already
  // has.
  const { data: first } = await owner.from('terminals').select('id').eq('branch_id', branchId).throwOnError()
  // The existing terminal gets a new password, as its old one isn't known here. It stays first in
  // the list and so becomes tills[0].
  const logins = [
    (await invoke(owner, 'reset-terminal-password', { terminalId: first[0]!.id })).terminal,
    (await invoke(owner, 'create-terminal', { branchId })).terminal,
  ]
  // Read again to include the new terminal; the logins are then joined to their ids by terminal
  // code.
  const { data: terminals } = await owner
    .from('terminals')
    .select('id, terminal_code')
    .eq('branch_id', branchId)
    .throwOnError()
  for (const { username, password, terminal_code } of logins) {
    const deviceId = randomUUID()
    // A manager stands beside a new device.
    await invoke(manager.client!, 'authenticate-terminal', { username, password, device_id: deviceId })
    const terminalId = terminals.find((terminal) => terminal.terminal_code === terminal_code)!.id
    // Carries the device id that was just authenticated, so what the till asks later comes from
    // that same device.
    const identity = { terminalId, branchId, customerId, deviceId }
    const ask = asker(await clientFor(backend), { terminalAuth: identity })
    store.tills.push({ name: terminal_code, store, terminalId, identity, ask, isOnline: true, waiting: [] })
  }
  return store
}

interface Invited {
  customerId: string
  branchId: string
  role: string
  fullName: string
  waiterCode?: string
}

/** Whoever works at a desk gets a mail, and chooses his password. */
async function invite(backend: Backend, owner: Client, person: Invited): Promise<Worker> {
  const email = `${randomUUID()}@padstal.example`
  const { userId } = await invoke(owner, 'invite-staff', { ...person, email })
  // Exactly one mail must have gone out. The client below is made from the user id and doesn't
  // depend on what the mail says.
  expect(await messagesTo(backend, email)).toHaveLength(1)
  const client = await clientFor(backend, { id: userId })
  return { id: userId, fullName: person.fullName, code: person.waiterCode ?? null, client }
}

/** Programme and app have no pages yet. */
export async function addMember(backend: Backend, company: Company): Promise<Member> {
  const name = 'Lerato Dlamini'
  // One statement, so the three rows are written together or not at all. Postgres carries out the
  // settings insert even though nothing selects from it.
  const { rows } = await backend.context.db.query<{ id: string; profile: string }>(
    `with settings as (insert into loyalty_settings (customer_id) values ($1)),
       member as (insert into patrons (customer_id, name, phone_number) values ($1, $2, '+27825550199') returning id)
     insert into patron_app_profiles (customer_id, patron_id) select $1, id from member
     returning patron_id as id, id as profile`,
    [company.id, name],
  )
  await takeWallets(backend, company)
  return { ...rows[0]!, name, points: 0, wallet: 0 }
}
