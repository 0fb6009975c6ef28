/*
 * Sends reads and writes to a shop's REST interface, most through a Supabase-style client and some
 * as raw HTTP, and checks the rows, statuses and error codes that come back. The tables given to
 * answers pair a request with the data expected, and those given to refuses pair it with a status
 * and the expected error fields. One shop serves the whole file, so rows written by one case can
 * be met by later ones and the order of cases matters. After the ordinary writes come access
 * rights, malformed input, and changes to the schema while the server runs.
 */
import { describe, expect, it } from 'vitest'
import { answers, openShop, refuses } from './shop/shop'

const shop = openShop()

describe('inserts', () => {
  const categories = () => shop.all.from('categories')
  // The ids 20, 12, 17 are out of order on purpose, so a sorted answer would fail. With
  // defaultToNull false a missing column takes its default: product 52 gets the price 9.5, while
  // product 51 keeps the 1 it was sent. An id given by hand does not move the identity counter, so
  // the person after 90 gets 4. The long price is sent as a string and read back through a cast to
  // text, so it is never turned into a JavaScript number on the way.
  answers([
    [
      'many rows come back in the order sent',
      () =>
        categories()
          .insert([20, 12, 17].map((id) => ({ id, name: `c${id}` })))
          .select('id'),
      [{ id: 20 }, { id: 12 }, { id: 17 }],
    ],
    [
      'one row with what it belongs to',
      () =>
        shop.all
          .from('products')
          .insert({ id: 50, name: 'Water', category_id: 1 })
          .select('price, categories(name)')
          .single(),
      { price: 9.5, categories: { name: 'Drinks' } },
    ],
    [
      'a missing column is null, or its default when asked',
      () =>
        shop.all
          .from('products')
          .insert(
            [
              { id: 51, name: 'a', price: 1 },
              { id: 52, name: 'b' },
            ],
            { defaultToNull: false },
          )
          .select('id, price, created_at, category_id'),
      [51, 52].map((id) => ({
        id,
        price: id === 51 ? 1 : 9.5,
        created_at: '2027-01-01T08:00:00+00:00',
        category_id: null,
      })),
    ],
    [
      'identity columns count on under missing=default',
      () =>
        shop.all
          .from('people')
          .insert([{ id: 90, name: 'a' }, { name: 'b' }], { defaultToNull: false })
          .select('id'),
      [{ id: 90 }, { id: 4 }],
    ],
    ['nothing at all', () => categories().insert([]).select(), []],
    [
      'an empty row takes every default',
      () => shop.all.from('sales').insert({}).select('branch, payment').single(),
      { branch: 'Cape Town', payment: null },
    ],
    ['without asking for rows', () => categories().insert({ id: 60, name: 'x' }), null],
    [
      'long numbers keep their digits',
      () =>
        shop.all
          .from('products')
          .insert({ id: 53, name: 'n', price: '12345678.91', attributes: { big: 1.5 } })
          .select('price::text, attributes')
          .single(),
      { price: '12345678.91', attributes: { big: 1.5 } },
    ],
    [
      'a procedure after which nothing changed',
      () => shop.all.from('categories').select('id').eq('name', 'rolled back'),
      [],
    ],
  ])
  // Five-character codes are Postgres's own, and those starting with PGRST come from the REST
  // layer. A clash with existing data, such as a duplicate key or a missing reference, gives 409,
  // while a bad value, a null or a failed check gives 400. An unknown column is also 400, but an
  // unknown table is 404 and comes with a hint at the nearest name.
  refuses([
    [
      'a duplicate',
      () => categories().insert({ id: 1, name: 'x' }),
      409,
      {
        code: '23505',
        message: 'duplicate key value violates unique constraint "categories_pkey"',
        details: 'Key (id)=(1) already exists.',
      },
    ],
    [
      'a missing reference',
      () => shop.all.from('sale_items').insert({ sale_id: 999, product_id: 1 }),
      409,
      { code: '23503' },
    ],
    ['a forbidden null', () => categories().insert({ id: 70 }), 400, { code: '23502' }],
    ['a failed check', () => shop.all.from('sales').insert({ note: 'bad' }), 400, { code: '23514' }],
    ['an unreadable value', () => shop.all.from('sales').insert({ user_id: 'x' }), 400, { code: '22P02' }],
    [
      'an unknown column',
      () => categories().insert({ id: 71, nam: 'x' }),
      400,
      {
        code: 'PGRST204',
        message: "Could not find the 'nam' column of 'categories' in the schema cache",
      },
    ],
    [
      'an unknown table',
      () => shop.all.from('categorys').insert({ id: 1 }),
      404,
      {
        code: 'PGRST205',
        message: "Could not find the table 'public.categorys' in the schema cache",
        hint: "Perhaps you meant the table 'public.categories'",
      },
    ],
  ])
})

it('names a new row in the headers when asked for those only', async () => {
  const token = await shop.server.token({ role: 'service_role' })
  // Sent by hand, because the answer to check lies in the raw headers and the empty body.
  const response = await fetch(`${shop.server.url}/rest/v1/product_suppliers`, {
    method: 'POST',
    body: '{"product_id":3,"supplier_id":2}',
    headers: { authorization: `Bearer ${token}`, prefer: 'return=headers-only' },
  })
  expect(response.status).toBe(201)
  // The location holds one filter for each of the two columns that were sent, so it can be used as
  // a query that finds the new row.
  expect(response.headers.get('location')).toBe('/product_suppliers?product_id=eq.3&supplier_id=eq.2')
  expect(await response.text()).toBe('')
})

describe('upserts', () => {
  // With no onConflict the primary key decides whether a row is merged or added. A merge writes
  // only the columns that were sent: person 1 is found by email and gets a new name, but the
  // secret_code stays a1. With ignoreDuplicates the existing row is neither changed nor returned,
  // so of the ids 1 and 31 only 31 comes back.
  answers([
    [
      'merge by the primary key',
      () =>
        shop.all
          .from('categories')
          .upsert([
            { id: 3, name: 'Merged' },
            { id: 30, name: 'New' },
          ])
          .select(),
      [
        { id: 3, name: 'Merged' },
        { id: 30, name: 'New' },
      ],
    ],
    [
      'merge by named columns, leaving the others',
      () =>
        shop.all
          .from('people')
          .upsert({ name: 'T.', email: 'thandi@example.com' }, { onConflict: 'email' })
          .select('id, name, secret_code'),
      [{ id: 1, name: 'T.', secret_code: 'a1' }],
    ],
    [
      'ignore what exists',
      () =>
        shop.all
          .from('categories')
          .upsert(
            [
              { id: 1, name: 'x' },
              { id: 31, name: 'y' },
            ],
            { ignoreDuplicates: true },
          )
          .select('id'),
      [{ id: 31 }],
    ],
  ])
  // Merging needs a unique key on the named columns. The column name exists but has no such key,
  // so Postgres itself refuses with 42P10, whereas nme is no column at all and is refused as
  // PGRST204.
  refuses([
    [
      'columns without a unique key',
      () => shop.all.from('people').upsert({ name: 'x' }, { onConflict: 'name' }),
      400,
      { code: '42P10' },
    ],
    [
      'unknown columns',
      () => shop.all.from('people').upsert({ name: 'x' }, { onConflict: 'nme' }),
      400,
      { code: 'PGRST204' },
    ],
  ])
})

describe('updates and deletes', () => {
  const stock = () => shop.all.from('suppliers')
  // These cases build on each other: the delete at the end finds suppliers 5 and 6 that the first
  // case inserted. An update with no columns to set answers with an empty list even though it
  // names supplier 5.
  answers([
    [
      'only the rows that match, given back as they are now',
      async () => {
        // All three rows are named old, but only 6 and 7 pass the filter on id, so 5 must stay out
        // of the answer.
        await stock().insert([5, 6, 7].map((id) => ({ id, name: 'old' })))
        // The filter looks at the name before the change and the answer shows the name after it.
        // Filtering the changed rows by old once more would lose them all.
        return stock()
          .update({ name: 'new' })
          .eq('name', 'old')
          .gt('id', 5)
          .select()
          .order('id', { ascending: false })
      },
      [
        { id: 7, name: 'new' },
        { id: 6, name: 'new' },
      ],
    ],
    ['no row, no answer', () => stock().update({ name: 'x' }).eq('id', 99).select(), []],
    ['nothing to set', () => stock().update({}).eq('id', 5).select(), []],
    [
      'a delete with what it took along',
      () => stock().delete().in('id', [5, 6]).select('id, products(id)').order('id'),
      [
        { id: 5, products: [] },
        { id: 6, products: [] },
      ],
    ],
  ])
  // A delete must carry a filter, and a limit does not count as a safeguard: the request is turned
  // down instead of deleting every supplier with an id above 0. Code 428C9 is Postgres refusing a
  // value for a generated column.
  refuses([
    [
      'a whole table by a forgotten filter',
      () => stock().delete(),
      400,
      { code: '21000', message: 'DELETE requires a WHERE clause' },
    ],
    [
      'a limit that would not protect the rest',
      () => stock().delete().gt('id', 0).limit(1),
      400,
      { code: 'PGRST100' },
    ],
    [
      'a column that computes itself',
      () => shop.all.from('products').update({ price_incl: 1 }).eq('id', 1),
      400,
      { code: '428C9' },
    ],
  ])

  it('counts changed rows, and undoes a change that hits too many', async () => {
    // Two rows share a name, so each delete below hits one more than maxAffected(1) or single()
    // allows.
    await stock().insert([
      { id: 21, name: 'many' },
      { id: 22, name: 'many' },
    ])
    const refused = await stock().delete().eq('name', 'many').maxAffected(1)
    expect(refused).toMatchObject({
      status: 400,
      error: { code: 'PGRST124', details: 'The query affects 2 rows' },
    })
    // Asking for a single row fails with 406 when two come back, and this refusal must undo the
    // delete as well.
    const notOne = await stock().delete().eq('name', 'many').select().single()
    expect(notOne).toMatchObject({ status: 406, error: { code: 'PGRST116' } })
    // The count of 2 proves that both refused deletes left the rows in place. Without a select
    // there is no body, hence status 204 and null data.
    expect(await stock().delete({ count: 'exact' }).eq('name', 'many')).toMatchObject({
      count: 2,
      status: 204,
      data: null,
    })
  })
})

describe('rights', () => {
  const sales = () => shop.person.from('sales')
  // An embedded row that the caller may not see becomes null, and the outer row is still returned.
  // The update of secret_code succeeds because it asks back only for the id: the same person is
  // refused below when selecting secret_code.
  answers([
    [
      'row rules see the claims of the caller',
      () => sales().select('id').order('id'),
      [{ id: 1 }, { id: 2 }],
    ],
    [
      'and hold for embedded rows',
      () => shop.stranger.from('sale_items').select('id, sales(id)').eq('id', 1),
      [{ id: 1, sales: null }],
    ],
    [
      'a row may be written by who may not read all of it',
      () => shop.person.from('people').update({ secret_code: 'new' }).eq('id', 3).select('id'),
      [{ id: 3 }],
    ],
  ])
  // The same Postgres code 42501 becomes 403 for a caller who is signed in and 401 for one who is
  // not. Adding an x to a good token spoils its signature, so it is refused before any table is
  // read. The table users is reachable neither by naming the schema auth, which gives 406, nor
  // without it, which gives 404.
  refuses([
    [
      'a row that the rules forbid',
      () => sales().insert({ user_id: 2 }),
      403,
      {
        code: '42501',
        message: 'new row violates row-level security policy for table "sales"',
      },
    ],
    [
      'the same, not signed in',
      () => shop.stranger.from('sales').insert({ user_id: 2 }),
      401,
      { code: '42501' },
    ],
    [
      'a column out of reach',
      () => shop.person.from('people').select('secret_code'),
      403,
      {
        code: '42501',
        message: 'permission denied for table people',
      },
    ],
    [
      'a forged token',
      async () =>
        shop
          .clientWith(`${await shop.server.token({ role: 'service_role' })}x`)
          .from('people')
          .select(),
      401,
      { code: 'PGRST301' },
    ],
    ['another schema', () => shop.all.schema('auth').from('users').select(), 406, { code: 'PGRST106' }],
    ['a table outside the schema', () => shop.all.from('users').select(), 404, { code: 'PGRST205' }],
  ])
})

describe('hostile and broken requests', () => {
  // These texts try to break out of SQL quoting, carry a NUL, or are empty. The names __proto__
  // and constructor exist on ordinary JavaScript objects, so a lookup in a plain object would find
  // them although no such column exists.
  const BAD_NAMES = [
    'x"; drop table people; --',
    "x'; drop table people; --",
    'id) from people; --',
    '\0',
    '__proto__',
    'constructor',
    '',
    '💥',
    '"',
    '\\',
  ]

  // Sends raw requests, so that a path can hold text the client library would encode or reject.
  // The headers passed in come last and so can replace the defaults. The body is returned as text,
  // because not each answer has to be JSON.
  async function send(method: string, path: string, body?: string, headers: Record<string, string> = {}) {
    const token = await shop.server.token({ role: 'service_role' })
    const response = await fetch(`${shop.server.url}/rest/v1/${path}`, {
      method,
      body,
      headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json', ...headers },
    })
    return { status: response.status, body: await response.text() }
  }

  // Puts each name in the places where a request can hold an identifier: columns, casts, embeds,
  // hints, JSON paths, filters, operators, orders, table and function names, and the keys of a
  // body.
  it.each(BAD_NAMES)('names are only names: %j', async (bad) => {
    const name = encodeURIComponent(bad)
    // JSON quoting wraps the name in double quotes and escapes what is inside, so the quoted form
    // gets past the first parsing step more often than the bare one.
    const quoted = encodeURIComponent(JSON.stringify(bad))
    // The brackets around the key matter: they make __proto__ a real property that is written to
    // the JSON, where a plain __proto__ key would set the prototype and vanish.
    const json = JSON.stringify({ [bad]: 1 })
    // Fifteen requests for each of the two spellings and five more make 35 for each name. An empty
    // name would turn the path into the root, so none takes its place there.
    const replies = [
      ...[name, quoted].flatMap((text) => [
        send('GET', `people?select=${text}`),
        send('GET', `people?select=id::${text}`),
        send('GET', `people?select=${text}(id)`),
        send('GET', `people?select=people!${text}(id)`),
        send('GET', `people?select=secret_code->>${text}.x`),
        send('GET', `people?${text}=eq.1`),
        send('GET', `people?${text}.id=eq.1`),
        send('GET', `people?or=(${text}.eq.1)`),
        send('GET', `people?order=${text}`),
        send('GET', `people?order=id.${text}`),
        send('GET', `people?id=${text}.1`),
        send('GET', `people?id=fts(${text}).1`),
        send('GET', `people?limit=${text}x`),
        send('POST', `people?columns=${text}`, '{}'),
        send('POST', `people?on_conflict=${text}`, '{"name":"x"}', { prefer: 'resolution=merge-duplicates' }),
      ]),
      send('GET', `${name || 'none'}?select=id`),
      send('GET', `rpc/${name || 'none'}`),
      send('POST', 'people', json),
      send('PATCH', 'people?id=eq.0', json),
      send('POST', 'rpc/add', json),
    ]
    for (const { status, body } of await Promise.all(replies)) {
      // Either refused with a reason, or harmless: an alias, or an empty name that selects nothing.
      if (status >= 400)
        expect(JSON.parse(body)).toMatchObject({ message: expect.any(String), code: expect.any(String) })
      // Also holds for the answers that succeeded. A status of 500 or more would mean that the
      // server failed on the text instead of judging it.
      expect(status).toBeLessThan(500)
    }
  })

  it.each(BAD_NAMES)('values are only values: %j', async (bad) => {
    const column = () => shop.all.from('people').select('id')
    // The filter on id -1 is needed where a pattern can match everything: for the empty name the
    // ilike pattern is two stars and the regular expression is empty, and both fit any person. The
    // second value in the list adds a comma and a bracket, which would end the list early if it
    // were not quoted.
    const replies = [
      await column().eq('name', bad),
      await column().in('name', [bad, `${bad},x)`]),
      await column()
        .or(`name.eq.${JSON.stringify(bad)},name.ilike.${JSON.stringify(`*${bad}*`)}`)
        .eq('id', -1),
      await column().eq(`secret_code->>${JSON.stringify(bad)}`, bad),
      await column().regexMatch('name', bad).eq('id', -1),
    ]
    for (const { data, error, status } of replies) {
      expect(status).toBeLessThan(500)
      // An error is allowed, since a lone backslash, for instance, is no valid regular expression.
      // Without an error, no row may have matched.
      if (!error) expect(data).toEqual([])
    }
    const { data } = await shop.all.from('people').insert({ name: bad }).select('id, name').single()
    // Postgres can't store a NUL; everything else comes back unchanged.
    expect(data?.name).toBe(bad === '\0' ? undefined : bad)
    // Removes the row again, so that this round leaves no extra person behind. When the insert was
    // refused there is no data and nothing to remove.
    if (data) await shop.all.from('people').delete().eq('id', data.id)
  })

  // Each row gives a name, method, path, body and status. Most are 400, but a negative limit is
  // 416, a wrong verb 405, a longer path 404 and a large body 413. The large body has 10,485,760
  // letters plus 11 characters of JSON around them, so it ends just past 10 MB. The list of 3000
  // embeds is an array inside a template string, which joins it with commas.
  it.each<[string, string, string, string | undefined, number]>([
    ['a value without an operator', 'GET', 'people?id=1', undefined, 400],
    ['an open bracket', 'GET', 'people?select=id,people(', undefined, 400],
    ['an open quote', 'GET', 'people?select="id', undefined, 400],
    ['an empty or', 'GET', 'people?or=()', undefined, 400],
    ['an unknown truth', 'GET', 'people?id=is.maybe', undefined, 400],
    ['a negative limit', 'GET', 'people?limit=-1', undefined, 416],
    ['a sum, which the hosted service refuses', 'GET', 'products?select=price.sum()', undefined, 400],
    ['broken JSON', 'POST', 'people', '{"name":', 400],
    ['no body', 'POST', 'people', '', 400],
    ['a body that is no row', 'POST', 'people', '[1]', 400],
    [
      'rows with differing keys and no list of columns',
      'POST',
      'people',
      '[{"name":"a"},{"email":"b"}]',
      400,
    ],
    ['another verb', 'PUT', 'people?id=eq.1', '{}', 405],
    ['another path', 'GET', 'people/1', undefined, 404],
    ['a body over 10 MB', 'POST', 'people', JSON.stringify({ name: 'x'.repeat(10 * 1024 * 1024) }), 413],
    [
      'JSON a hundred thousand levels deep',
      'POST',
      'products',
      `{"attributes":${'['.repeat(1e5)}${']'.repeat(1e5)}}`,
      400,
    ],
    [
      'deeply nested conditions',
      'GET',
      `people?or=${'(and'.repeat(2000)}(id.eq.1)${')'.repeat(2000)}`,
      undefined,
      400,
    ],
    [
      'deeply nested embeds',
      'GET',
      `people?select=${'people('.repeat(2000)}id${')'.repeat(2000)}`,
      undefined,
      400,
    ],
    [
      'thousands of embeds',
      'GET',
      `people?select=${Array.from({ length: 3000 }, (_, i) => `a${i}:people(id)`)}`,
      undefined,
      400,
    ],
  ])('%s is refused in clear words', async (_, method, path, text, expected) => {
    const { status, body } = await send(method, path, text)
    expect(status).toBe(expected)
    // Each refusal must be JSON with a code and a message, also those for a wrong path, a wrong
    // verb or a body that is too large.
    expect(JSON.parse(body)).toMatchObject({ code: expect.any(String), message: expect.any(String) })
  })

  it('takes millions of escapes in a text, and answers at its root', async () => {
    // In JSON each newline is written as two characters, so four million of them make a body of
    // about eight million, still below the limit of 10 MB.
    const row = JSON.stringify({ id: 81, name: '\n'.repeat(4e6) })
    expect(await send('POST', 'categories', row)).toMatchObject({ status: 201 })
    expect(await send('GET', '')).toMatchObject({ status: 200 })
  })

  // The counterpart to the refusals above: 50 levels of embeds or conditions and 490 levels of
  // JSON are accepted, where 2000 and a hundred thousand are not. Lowering a limit under these
  // figures breaks this test.
  it('nests as deep as it says, and stands after all of this', async () => {
    const embeds = `people?select=${'people('.repeat(50)}id${')'.repeat(50)}&id=eq.1`
    expect((await send('GET', embeds)).status).toBe(200)
    expect(
      (await send('GET', `people?${'not.'}and=${'(and'.repeat(50)}(id.eq.1)${')'.repeat(50)}`)).status,
    ).toBe(200)
    expect(
      (
        await send(
          'POST',
          'products',
          `{"id":80,"name":"deep","attributes":${'['.repeat(490)}${']'.repeat(490)}}`,
        )
      ).status,
    ).toBe(201)
    // People 1 to 3 must still be there after all the hostile names and values, which shows that
    // no drop or stray delete got through.
    const { data } = await shop.all.from('people').select('id').lte('id', 3).order('id')
    expect(data).toEqual([{ id: 1 }, { id: 2 }, { id: 3 }])
  })
})

describe('a schema that changes', () => {
  // The tables are changed directly in the database, not through the REST server, so the server
  // has to notice each change by itself before the next request.
  it('knows new tables, columns and keys, and forgets old ones, without a restart', async () => {
    const { all, server } = shop
    expect(await all.from('later').select()).toMatchObject({ status: 404 })
    await server.db.exec('create table later (id int primary key, category_id int references categories)')
    // Embedding categories works only if the new foreign key is known too, not just the new table.
    expect(await all.from('later').select('id, categories(name)')).toMatchObject({ data: [] })
    await server.db.exec('alter table later rename column id to code')
    // Writing and then ordering by the new name shows that the renamed column is known to inserts
    // and reads alike.
    expect(await all.from('later').insert({ code: 1 }).select('code')).toMatchObject({ data: [{ code: 1 }] })
    expect(await all.from('later').select('code').order('code')).toMatchObject({ data: [{ code: 1 }] })
    await server.db.exec('drop table later')
    expect(await all.from('later').select('code')).toMatchObject({ status: 404, error: { code: 'PGRST205' } })
  })
})
