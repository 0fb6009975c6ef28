/*
 * Runs the functions that put a model to work, from reading photos to refreshing articles, against
 * a test backend and a local model whose next answer the tests set themselves. The backend, the
 * tenant and the two clients are started once and shared. Calls go through a client, and the tests
 * check what comes back, in places also what the model was sent and what the database then holds.
 * A switch decides whether the settings name the model, so that one test can try the functions
 * unconnected.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeEach, expect, it, vi } from 'vitest'
import { startStandInModel } from '../../standInModel'
import { clientFor, newPerson, newTenant, startTestBackend } from '../../testing'

const model = await startStandInModel()
const backend = await startTestBackend()
const tenant = await newTenant(backend)
const manager = await clientFor(backend, tenant.people.branch_manager)
const operator = await clientFor(backend, await newPerson(backend, 'global_admin'))
afterAll(async () => {
  model.close()
  await backend.close()
})

/**
 * Taken before the spy is set, since a lookup inside the mock would call the mock again without
 * end.
 */
const own = backend.context.setting
let isConnected = true
// The model's settings win while it is connected. Any other name, and every name once
// `isConnected` is false, falls through to the backend's own setting.
vi.spyOn(backend.context, 'setting').mockImplementation(
  (name) => (isConnected && (model.settings as Record<string, string>)[name]) || own(name),
)
// The test of the sample photos turns the switch off, so it is turned on again before each test.
beforeEach(() => {
  isConnected = true
  vi.spyOn(console, 'error').mockImplementation(() => {})
})

const pictures = join(import.meta.dirname, '../../seed/pictures')
const photo = (file: string) => readFileSync(join(pictures, file)).toString('base64')
const jpeg = { mimeType: 'image/jpeg', tenant_id: tenant.id }
/**
 * Gives back only `data`, so a refusal is seen here as an `error` field in the body and not as a
 * thrown error.
 */
const ask = async (client: typeof manager, name: string, body: object) =>
  (await client.functions.invoke(name, { body })).data
const rowsOf = async (text: string) => (await backend.context.db.query<Record<string, unknown>>(text)).rows

it('reads what stands on the photo of a menu, however the model writes it', async () => {
  // The JSON stands in a fence after a line of prose and must still be found. "R 1,085.50" becomes
  // 1085.5, the null groups become an empty list, Soup without a price gets 0 and is marked
  // uncertain, and the product with an empty name is dropped.
  model.answers(
    () => `Here it is:
\`\`\`json
{"departments": [{"name": "Pies"}], "modifier_groups": null, "products": [
  {"name": "Bobotie pie", "price": "R 1,085.50", "sku": null, "department": "Pies"}, {"name": "Soup"}, {"name": ""}]}
\`\`\``,
  )
  const menu = await ask(manager, 'ocr-menu', { ...jpeg, imageBase64: photo('menu.jpg') })
  expect(menu).toEqual({
    departments: [{ name: 'Pies', sub_departments: [] }],
    modifier_groups: [],
    products: [
      { name: 'Bobotie pie', price: 1085.5, department: 'Pies', uncertain: false },
      { name: 'Soup', price: 0, uncertain: true },
    ],
  })
  // The picture travels in the last message, as a data URL that carries the type given in the
  // request.
  expect(model.asked[0]!.messages.at(-1)!.content).toContainEqual({
    type: 'image_url',
    image_url: { url: expect.stringMatching(/^data:image\/jpeg;base64,\/9j\//) },
  })
  model.answers(() => ({ products: [] }))
  expect(await ask(manager, 'ocr-menu', { ...jpeg, imageBase64: photo('menu.jpg') })).toMatchObject({
    error: expect.stringContaining('No menu could be read'),
  })
})

it('asks nobody for pay before it knows that the caller may', async () => {
  model.answers(() => ({}))
  const waiter = await clientFor(backend, tenant.people.waiter)
  const body = { ...jpeg, imageBase64: photo('menu.jpg') }
  for (const name of ['ocr-menu', 'ocr-grv']) {
    expect(await ask(waiter, name, body)).toMatchObject({ error: expect.stringContaining('no right') })
  }
  // The refusal alone would not prove that nothing was paid for. This also needs `asked` to be
  // free of the calls made by the test before.
  expect(model.asked).toEqual([])
})

it('finds the counts of a sheet among the lines of the stocktake, each once', async () => {
  const row = (line_no: unknown, written: unknown, confidence: string) => ({
    line_no,
    counted_value_expression: written,
    confidence,
  })
  model.answers(() => ({
    rows: [row('2', 12, 'high'), row(2, '9', 'high'), row(7, '1', 'high'), row(1, '3+4', '?')],
  }))
  const items = [1, 2].map((line_no) => ({ line_no, product_name: `Product ${line_no}` }))
  const sheet = { ...jpeg, imageBase64: photo('count-sheet.jpg'), items }
  expect((await ask(manager, 'stocktake-ocr-count', sheet)).rows).toEqual([
    row(2, '12', 'high'),
    row(1, '3+4', 'low'),
  ])
})

it('knows its own sample photos without a model, says so, and reads no other', async () => {
  // With the switch off this relies on the backend's own settings naming no model.
  isConnected = false
  const items = [{ line_no: 4, product_name: 'Washing powder', sku: 'POW-006' }]
  // A sample is known by the digest of its bytes, so a picture saved anew is no longer recognised
  // even if it looks the same. The type sent along doesn't matter: the delivery note is a PNG and
  // goes out as a JPEG.
  const samples = {
    'ocr-menu': photo('menu.jpg'),
    'ocr-grv': photo('../../functions/goods-in/delivery-note.png'),
    'stocktake-ocr-count': photo('count-sheet.jpg'),
  }
  for (const [name, imageBase64] of Object.entries(samples)) {
    const note = expect.stringContaining('This is the sample photo.')
    expect(await ask(manager, name, { ...jpeg, items, imageBase64 })).toMatchObject({ note })
    const other = { ...jpeg, items, imageBase64: '/9j/AAAA' }
    expect(await ask(manager, name, other)).toMatchObject({ error: expect.stringContaining('No AI model') })
  }
})

it('keeps a review of what the database knows, and what kept it from one', async () => {
  const issue = { title: 'Slow search', severity: 'high', category: 'speed', location: 'rpc/search' }
  // The category 'speed' is not kept: the result has 'logic' in its place, while the title stays
  // as it was.
  const report = { status: 'fail', summary: 'One issue.', issues: [issue], coverage: { tested: ['Search'] } }
  await backend.context.db.query(
    `insert into error_logs (error_type, error_message, occurrences) values ('LATE', 'thandi@example.co.za waits for "Rump"', 7)`,
  )
  model.answers(() => report)
  const run = { testScope: 'all', testType: 'all', manual: true }
  const { results } = await ask(operator, 'ai-tester', run)
  expect(results).toMatchObject({ issues: [{ title: 'Slow search', category: 'logic' }] })
  expect(await rowsOf('select test_scope, status, results from ai_test_results')).toEqual([
    { test_scope: 'all', status: 'fail', results },
  ])
  // The logged message held an address and a quoted word. Both must reach the model only as "…",
  // with the words between them intact.
  const told = JSON.stringify(model.asked[0]!.messages)
  expect(told).toContain('… waits for …')
  expect(told).toContain('access.')

  // A bare number makes the model fail with that status, and each of the two has to come back as
  // an error type of its own.
  for (const [status, errorType] of [
    [402, 'PAYMENT_REQUIRED'],
    [429, 'RATE_LIMIT'],
  ] as const) {
    model.answers(() => status)
    expect(await ask(operator, 'ai-tester', run)).toMatchObject({ ok: false, errorType })
  }
})

it('rewrites articles without losing their pictures, and adds each missing one once', async () => {
  // The order by id matters: the batch of two at offset 0 has to meet these same articles, the one
  // with the picture first.
  const [shown, plain] = await rowsOf('select id, slug, content from academy_articles order by id limit 2')
  const picture = '![Screenshot](/till.png)'
  await backend.context.db.query('update academy_articles set content = content || $2 where id = $1', [
    shown!.id,
    picture,
  ])
  const content = 'Open the page, and do what it says. '.repeat(4)
  // The new text has no picture, so the first article is reported as an error and keeps its old
  // content, while the second takes the text, trimmed of its last space.
  model.answers(() => ({ summary: 'How it is done.', content }))
  const first = await ask(operator, 'academy-bulk-refresh', { batch_size: 2, offset: 0 })
  expect(first).toMatchObject({
    done: false,
    next_offset: 2,
    results: [{ status: 'error' }, { status: 'ok' }],
  })
  expect(
    await rowsOf(
      `select content from academy_articles where id in ('${shown!.id}', '${plain!.id}') order by id`,
    ),
  ).toEqual([{ content: shown!.content + picture }, { content: content.trim() }])

  // Run twice on purpose: the first run creates whatever is missing in a single batch, and the
  // second finds the first of them there already.
  const add = () => ask(operator, 'academy-add-missing', { batch_size: 10, offset: 0 })
  const added = await add()
  expect(new Set(added.results.map(({ status }: { status: string }) => status))).toEqual(new Set(['created']))
  expect(added).toMatchObject({ done: true, next_offset: null, total: added.results.length })
  expect((await add()).results[0]).toMatchObject({ status: 'exists' })
})
