/*
 * Sends read requests to the shop's sample tables and compares the replies, covering filters,
 * select lists, embedding, paging and procedures. Most cases are rows of a table: `answers` takes
 * a name, a function that builds the query and the expected data, and `refuses` takes an expected
 * status and error instead. The cases share one shop, so the expected ids hold only while no case
 * changes its rows.
 */
import { describe, expect, it } from 'vitest'
import { type Answered, answers, openShop, refuses } from './shop/shop'

const shop = openShop()

describe('filters', () => {
  // Each call builds a fresh query, since filters added to a shared one would pile up. `leaves`
  // adds the order by id, because a database promises none without it.
  const products = () => shop.all.from('products').select('id')
  /** Which products a filter leaves. */
  const leaves = (
    name: string,
    narrow: (query: ReturnType<typeof products>) => unknown,
    ids: number[],
  ): Answered => [
    name,
    () => (narrow(products()) as ReturnType<typeof products>).order('id'),
    ids.map((id) => ({ id })),
  ]
  // Chained filters must all hold: `^[RC]` matches Rooibos tea and Coffee, black, then `TEA$`
  // keeps product 1. Product 4 has no category, so it is distinct from 1, where a plain `neq`
  // would drop it. Product 1 is valid during `[1,5)`, whose open end touches `[5,9)` without
  // overlap: strictly left and adjacent at once. In the last case `in` finds 3 and 4, the tags 1
  // and the JSON 2; the commas inside braces must not split the `or`.
  answers([
    leaves('eq', (q) => q.eq('name', 'Pie (beef)'), [3]),
    leaves('eq takes quotes and backslashes as they are', (q) => q.eq('name', 'Say "hi" \\ bar'), [4]),
    leaves('neq', (q) => q.neq('id', 1), [2, 3, 4]),
    leaves('gt and lte', (q) => q.gt('price', 3).lte('price', 25), [1, 2]),
    leaves('gte and lt', (q) => q.gte('price', '12.50').lt('price', 40.1), [1, 2]),
    leaves('like with * or %', (q) => q.like('name', 'Coffee*').like('name', '%black'), [2]),
    leaves('ilike', (q) => q.ilike('name', '%TEA%'), [1]),
    leaves('like any', (q) => q.likeAnyOf('name', ['Pie%', 'Roo%']), [1, 3]),
    leaves('ilike all', (q) => q.ilikeAllOf('name', ['%e%', '%(BEEF)%']), [3]),
    leaves('match and imatch', (q) => q.regexMatch('name', '^[RC]').regexIMatch('name', 'TEA$'), [1]),
    leaves('eq any', (q) => q.filter('id', 'eq(any)', '{1,4}'), [1, 4]),
    leaves('is null', (q) => q.is('category_id', null), [4]),
    leaves('not is null', (q) => q.not('category_id', 'is', null), [1, 2, 3]),
    leaves('isdistinct counts null as a value', (q) => q.isDistinct('category_id', 1), [3, 4]),
    leaves(
      'in with commas and brackets in a value',
      (q) => q.in('name', ['Coffee, black', 'Pie (beef)']),
      [2, 3],
    ),
    leaves('in with nothing finds nothing', (q) => q.in('id', []), []),
    leaves('not in', (q) => q.notIn('id', [1, 2]), [3, 4]),
    leaves(
      'cs, cd and ov on lists',
      (q) => q.contains('tags', ['hot']).overlaps('tags', ['local', 'x']),
      [1],
    ),
    leaves('cd on lists', (q) => q.containedBy('tags', ['hot']), [2, 3]),
    leaves('cs on JSON', (q) => q.contains('attributes', { origin: { farm: 'Cederberg' } }), [1]),
    leaves('sl', (q) => q.rangeLt('valid_during', '[5,9)'), [1]),
    leaves('sr', (q) => q.rangeGt('valid_during', '[1,5)'), [2, 4]),
    leaves('nxl', (q) => q.rangeGte('valid_during', '[5,9)'), [2, 4]),
    leaves('nxr', (q) => q.rangeLte('valid_during', '[5,9)'), [1, 2]),
    leaves('adj', (q) => q.rangeAdjacent('valid_during', '[5,9)'), [1]),
    leaves(
      'fts with a language',
      (q) => q.textSearch('description', 'cats & drink', { config: 'english' }),
      [1],
    ),
    leaves(
      'plfts',
      (q) => q.textSearch('description', 'strong rats', { type: 'plain', config: 'english' }),
      [2],
    ),
    leaves('phfts', (q) => q.textSearch('description', 'cat drinks', { type: 'phrase' }), [1]),
    leaves('wfts', (q) => q.textSearch('description', 'coffee or tea', { type: 'websearch' }), [1, 2]),
    leaves('a place inside JSON', (q) => q.eq('attributes->origin->>farm', 'Cederberg'), [1]),
    leaves('a number inside JSON', (q) => q.gt('attributes->stock', 5), [2]),
    leaves(
      'or with nested and, not and quoted values',
      (q) =>
        q.or(
          'name.eq."Coffee, black",and(price.gt.12,not.or(id.eq.2,id.eq.3)),name.eq."Say \\"hi\\" \\\\ bar"',
        ),
      [1, 2, 4],
    ),
    leaves(
      'or with in, lists and JSON',
      (q) => q.or('id.in.(3,"4"),tags.cs.{hot,local},attributes.cs.{"stock":12,"size":"small"}'),
      [1, 2, 3, 4],
    ),
  ])

  it('finds rows with hundreds of ids, also without any hit', async () => {
    // A UUID has 36 characters, so 600 of them put more than 21,600 characters into the address,
    // past the 16 kB that Node takes for headers by default. Being random, they match no product
    // name.
    const ids = Array.from({ length: 600 }, () => crypto.randomUUID())
    const { data, error } = await shop.all.from('products').select('id').in('name', ids)
    expect(error).toBeNull()
    expect(data).toEqual([])
  })
})

describe('select lists', () => {
  // `single` asks for one object, so the expectations built on it are objects and not lists. The
  // client drops blanks outside quotes before it sends the list.
  const first = (list: string) => () => shop.all.from('products').select(list).eq('id', 1).single()
  // `price::text` keeps both decimals of 12.50, which JSON shows as 12.5, and `::int` rounds to
  // 13. A path inside JSON is named after its last key, so `attributes->origin->rows->0` answers
  // as `rows`; `->` keeps the number 3, where `->>` would give text. In the CSV quotes are
  // doubled, brackets cause quoting as a comma does, and the null category of product 4 is the
  // empty end of the last line.
  answers([
    [
      'types come as the hosted service gives them',
      first('price, created_at, tags, valid_during, price_incl'),
      {
        price: 12.5,
        created_at: '2027-01-01T08:00:00+00:00',
        tags: ['hot', 'local'],
        valid_during: '[1,5)',
        price_incl: 14.38,
      },
    ],
    [
      'aliases and casts',
      first('label:name, price::text, whole:price::int'),
      { label: 'Rooibos tea', price: '12.50', whole: 13 },
    ],
    [
      'places inside JSON',
      first('attributes->>size, attributes->origin->rows->0, farm:attributes->origin->>farm'),
      { size: 'large', rows: 3, farm: 'Cederberg' },
    ],
    [
      'quoted names',
      () => shop.all.from('odd "name').select('"the key", "select", "a.b,c", r').single(),
      { 'the key': 1, select: 'x', 'a.b,c': 'y', r: 'z' },
    ],
    [
      'stripped nulls',
      () => shop.all.from('people').select('id, manager_id').eq('id', 1).stripNulls(),
      [{ id: 1 }],
    ],
    [
      'CSV',
      () => shop.all.from('products').select('id, name, category_id').gte('id', 2).order('id').csv(),
      'id,name,category_id\n2,"Coffee, black",1\n3,"Pie (beef)",2\n4,"Say ""hi"" \\ bar",',
    ],
  ])
})

// The relationship decides the shape: towards one row an embed is an object or null, towards many
// a list, perhaps empty. Lifted columns follow suit: `kind` from one category is a plain value,
// `by` from two suppliers a list.
describe('embedded rows', () => {
  const from = (table: string, list: string) => shop.all.from(table).select(list)
  // A filter on an embedded relation narrows the embedded rows, and drops the outer row where
  // `!inner` is given: sale 2 alone stays for category 2, while the outer join keeps sales 1 and 3
  // with empty lists. Empty brackets add no key but let a filter test for rows: product 3 has a
  // category and no supplier, so it meets neither half of the `or`. Among the drinks, price
  // descending gives 2, 1, and range 1 to 1 skips the first.
  answers([
    [
      'the one that a key points at',
      () => from('products', 'id, categories(name)').gte('id', 3).order('id'),
      [
        { id: 3, categories: { name: 'Food' } },
        { id: 4, categories: null },
      ],
    ],
    [
      'the many that point here, none of them an empty list',
      () => from('categories', 'name, products(id)').order('id'),
      [
        { name: 'Drinks', products: [{ id: 1 }, { id: 2 }] },
        { name: 'Food', products: [{ id: 3 }] },
        { name: 'Empty', products: [] },
      ],
    ],
    [
      'one to one',
      () => from('people', 'id, profiles(bio)').lte('id', 2).order('id'),
      [
        { id: 1, profiles: { bio: 'Runs the shop' } },
        { id: 2, profiles: null },
      ],
    ],
    [
      'through a join table, both ways',
      () => from('suppliers', 'name, products(id, suppliers(id))').eq('id', 1),
      [
        {
          name: 'Kloof',
          products: [
            { id: 1, suppliers: [{ id: 1 }, { id: 2 }] },
            { id: 2, suppliers: [{ id: 1 }] },
          ],
        },
      ],
    ],
    [
      'three levels with aliases',
      () => from('sales', 'id, lines:sale_items(quantity, what:products(name, categories(*)))').eq('id', 2),
      [
        {
          id: 2,
          lines: [{ quantity: 5, what: { name: 'Pie (beef)', categories: { id: 2, name: 'Food' } } }],
        },
      ],
    ],
    [
      'chosen by column, by key and by column alone',
      () =>
        from(
          'sales',
          'seller:people!user_id(name), waiter:people!sales_served_by(name), again:waiter_id(id), user_id(id)',
        ).eq('id', 1),
      [{ seller: { name: 'Thandi' }, waiter: { name: 'Pieter' }, again: { id: 2 }, user_id: { id: 1 } }],
    ],
    [
      'a table with itself, up by the column and down by the name',
      () => from('people', 'manager:manager_id(name), team:people(name)').in('id', [1, 2]).order('id'),
      [
        { manager: null, team: [{ name: 'Pieter' }, { name: 'Ayesha' }] },
        { manager: { name: 'Thandi' }, team: [] },
      ],
    ],
    [
      'an inner join drops rows without a match',
      () =>
        from('sales', 'id, sale_items!inner(products!inner(name))').eq('sale_items.products.category_id', 2),
      [{ id: 2, sale_items: [{ products: { name: 'Pie (beef)' } }] }],
    ],
    [
      'an outer join keeps them',
      () => from('sales', 'id, sale_items!left(id)').eq('sale_items.product_id', 3).order('id'),
      [
        { id: 1, sale_items: [] },
        { id: 2, sale_items: [{ id: 3 }] },
        { id: 3, sale_items: [] },
      ],
    ],
    [
      'rows with or without embedded rows',
      () => from('sales', 'id, sale_items()').is('sale_items', null),
      [{ id: 3 }],
    ],
    [
      'or across embedded relations',
      () =>
        from('products', 'id, categories(), suppliers()')
          .or('categories.is.null,suppliers.not.is.null')
          .order('id'),
      [{ id: 1 }, { id: 2 }, { id: 4 }],
    ],
    [
      'order, limit, offset and or among embedded rows',
      () =>
        from('categories', 'id, products(id)')
          .eq('id', 1)
          .or('id.eq.1,name.like.Coffee*', { referencedTable: 'products' })
          .order('price', { ascending: false, referencedTable: 'products' })
          .range(1, 1, { referencedTable: 'products' }),
      [{ id: 1, products: [{ id: 1 }] }],
    ],
    [
      'ordered by a column of the embedded row',
      () =>
        from('products', 'id, categories(name)')
          .order('categories(name)', { ascending: false, nullsFirst: false })
          .order('id')
          .limit(2),
      [
        { id: 3, categories: { name: 'Food' } },
        { id: 1, categories: { name: 'Drinks' } },
      ],
    ],
    [
      'counted',
      () => from('categories', 'name, products(count)').order('id').limit(1),
      [{ name: 'Drinks', products: [{ count: 2 }] }],
    ],
    [
      'lifted into the row',
      () => from('products', 'id, ...categories(kind:name), ...suppliers(by:name)').lte('id', 1),
      [{ id: 1, kind: 'Drinks', by: ['Kloof', 'Berg'] }],
    ],
    [
      'through a view, and a view on it',
      () => from('categories', 'id, cheap_products(label), cheap_labels(label)').eq('id', 1),
      [{ id: 1, cheap_products: [{ label: 'Rooibos tea' }], cheap_labels: [{ label: 'Rooibos tea' }] }],
    ],
    [
      'from a view',
      () => from('cheap_products', 'doubled, categories(name), sale_items(quantity)').eq('product_key', 1),
      [{ doubled: 25, categories: { name: 'Drinks' }, sale_items: [{ quantity: 2 }] }],
    ],
  ])
  // `sales` has two keys to `people`, so the bare name is ambiguous and the hint lists names that
  // would work. Naming the keys isn't enough while both embeds answer as `people`; aliases such as
  // `seller` and `waiter` above avoid the clash. A filter needs its relation in the select list,
  // and an order needs a relation to one row, since a list has no single value to sort by.
  refuses([
    [
      'two ways to a table',
      () => from('sales', 'people(name)'),
      300,
      {
        code: 'PGRST201',
        message: "Could not embed because more than one relationship was found for 'sales' and 'people'",
        details: [
          {
            cardinality: 'many-to-one',
            embedding: 'sales with people',
            relationship: 'sales_served_by using sales(waiter_id) and people(id)',
          },
          {
            cardinality: 'many-to-one',
            embedding: 'sales with people',
            relationship: 'sales_user_id_fkey using sales(user_id) and people(id)',
          },
        ],
        hint: "Try changing 'people' to one of the following: 'people!sales_served_by', 'people!sales_user_id_fkey'. Find the desired relationship in the 'details' key.",
      },
    ],
    [
      'a table twice under one name',
      () => from('sales', 'people!sales_served_by(name), people!sales_user_id_fkey(name)'),
      400,
      { code: '42712' },
    ],
    ['no way to a table', () => from('sales', 'categories(*)'), 400, { code: 'PGRST200' }],
    [
      'a filter on what is not embedded',
      () => from('sales', 'id').eq('sale_items.id', 1),
      400,
      { code: 'PGRST108' },
    ],
    [
      'an order by one of many',
      () => from('sales', 'id, sale_items(id)').order('sale_items(id)'),
      400,
      { code: 'PGRST118' },
    ],
  ])
})

describe('order, pages and counts', () => {
  const ids = () => shop.all.from('products').select('id')
  // Product 3 has category 2, products 1 and 2 share category 1, and 4 has null. PostgreSQL puts
  // nulls first in a descending order, so 4 leads unless `nullsFirst` is false. `range` counts
  // from 0 and includes both ends: 1 to 2 skips one row and takes two.
  answers([
    [
      'nulls last in a descending order',
      () => ids().order('category_id', { ascending: false, nullsFirst: false }).order('id'),
      [{ id: 3 }, { id: 1 }, { id: 2 }, { id: 4 }],
    ],
    [
      'nulls first by default when descending',
      () => ids().order('category_id', { ascending: false }).limit(1),
      [{ id: 4 }],
    ],
    [
      'by a place inside JSON',
      () => ids().order('attributes->stock', { nullsFirst: true }).order('id').limit(3),
      [{ id: 3 }, { id: 4 }, { id: 1 }],
    ],
    ['a page', () => ids().order('id').range(1, 2), [{ id: 2 }, { id: 3 }]],
  ])

  // The total counts the matching products before the page is cut. Fewer rows than that give 206:
  // a limit of 3, or the two rows from offset 2. No match gives 0 of 0, which is complete and so
  // 200.
  it('counts all rows whatever part of them the page holds', async () => {
    const counted = () => shop.all.from('products').select('id', { count: 'exact' })
    expect(await counted().limit(3)).toMatchObject({ count: 4, status: 206 })
    expect(await counted()).toMatchObject({ count: 4, status: 200 })
    expect(await counted().range(2, 9)).toMatchObject({ count: 4, status: 206 })
    // An offset equal to the total is still a valid, empty page; an offset of 5 among 4 rows is
    // past the end and refused.
    expect(await counted().range(4, 9)).toMatchObject({ count: 4, data: [] })
    expect(await counted().gt('id', 99)).toMatchObject({ count: 0, data: [], status: 200 })
    expect(await counted().range(5, 9)).toMatchObject({ status: 416, error: { code: 'PGRST103' } })
    // The embed chooses no columns but is inner, so product 4, which has no category, isn't
    // counted. A head request brings the count in its headers.
    expect(
      await shop.all.from('products').select('id, categories!inner()', { count: 'exact', head: true }),
    ).toMatchObject({ count: 3, data: null, error: null })
  })

  it('never sends more than a thousand rows, and tells how many there are', async () => {
    // The procedure yields 1500 rows. The limit of 1000 cuts the reply but not the count, so a
    // client can tell that rows are left.
    const { data, count } = await shop.all
      .rpc('numbered', { up_to: 1500 }, { count: 'exact' })
      .select('n')
      .order('n')
    expect(data).toHaveLength(1000)
    expect(count).toBe(1500)
  })

  // `maybeSingle` accepts no row, as for id 9, but four rows are an error. `single` refuses none
  // as well, and its details give the number found.
  it('answers one row, at most one row, or says how many there were', async () => {
    expect(await ids().eq('id', 9).maybeSingle()).toMatchObject({ data: null, error: null })
    expect(await ids().eq('id', 1).maybeSingle()).toMatchObject({ data: { id: 1 } })
    expect(await ids().maybeSingle()).toMatchObject({ data: null, error: { code: 'PGRST116' } })
    expect(await ids().eq('id', 9).single()).toMatchObject({
      status: 406,
      error: {
        code: 'PGRST116',
        message: 'Cannot coerce the result to a single JSON object',
        details: 'The result contains 0 rows',
      },
    })
  })
})

describe('procedures', () => {
  const call = (name: string, args?: object, options?: { get?: boolean }) => shop.all.rpc(name, args, options)
  // `add` with `a` alone gives 11, so the default of its other argument is 10. By GET, `data`
  // travels as text and must come back as an object, not a string. Procedures that return rows
  // take filters like a table, and by GET both share the address: `lowest=10` is an argument,
  // `id=eq.2` a filter.
  answers([
    ['a value, with a default argument', () => call('add', { a: 1 }), 11],
    ['by GET', () => call('add', { a: 1, b: 2 }, { get: true }), 3],
    ['no arguments', () => call('hello'), 'hello'],
    ['nothing', () => call('nothing'), null],
    ['a null', () => call('empty_value'), null],
    [
      'JSON and lists',
      () => call('echo', { data: { a: [1, null] }, list: [1, 2] }),
      { data: { a: [1, null] }, list: [1, 2] },
    ],
    [
      'JSON and lists by GET',
      () => call('echo', { data: '{"a":1}', list: [1, 2] }, { get: true }),
      { data: { a: 1 }, list: [1, 2] },
    ],
    ['any number of words', () => call('join_words', { words: ['a', 'b'] }), 'a b'],
    ['many values', () => call('numbers', { up_to: 3 }), [1, 2, 3]],
    [
      'one row',
      () => call('first_product').select('id, categories(name)'),
      { id: 1, categories: { name: 'Drinks' } },
    ],
    [
      'a table of its own',
      () => call('branch_totals').order('branch'),
      [
        { branch: 'Cape Town', sales: 1 },
        { branch: 'Durban', sales: 2 },
      ],
    ],
    [
      'rows, filtered, ordered, selected and embedded',
      () =>
        call('products_over', { lowest: 10 })
          .select('id, categories(name)')
          .lt('price', 41)
          .order('id', { ascending: false })
          .limit(1),
      [{ id: 3, categories: { name: 'Food' } }],
    ],
    [
      'rows filtered by GET',
      () => call('products_over', { lowest: 10 }, { get: true }).select('id').eq('id', 2),
      [{ id: 2 }],
    ],
  ])
  // The names of the arguments choose the procedure, so the extra `c` leaves no `add` that fits,
  // while `a` alone fits more than one `total`. A call by GET runs in a read-only transaction,
  // where a change fails. A raised error keeps its code, message, details and hint; with `PT402`
  // the digits become the status.
  refuses([
    [
      'an unknown one',
      () => call('ad', { a: 1 }),
      404,
      {
        code: 'PGRST202',
        message: 'Could not find the function public.ad(a) in the schema cache',
        hint: 'Perhaps you meant to call the function public.add',
      },
    ],
    ['an unknown argument', () => call('add', { a: 1, c: 1 }), 404, { code: 'PGRST202' }],
    ['overloads that both fit', () => call('total', { a: 1 }), 300, { code: 'PGRST203' }],
    ['a change by GET', () => call('add_category', { label: 'x' }, { get: true }), 405, { code: '25006' }],
    [
      'what a function raises',
      () => call('fail_with', { code: 'P0001' }),
      400,
      { code: 'P0001', message: 'No more tea', details: 'Sold out', hint: 'Try coffee' },
    ],
    ['a status that a function picks', () => call('fail_with', { code: 'PT402' }), 402, { code: 'PT402' }],
  ])
})
