/*
 * Tests the storage routes through the real client library against a running backend with a
 * temporary data folder. One backend and its files are shared by all tests, so order matters: some
 * count files on disk, and later ones build on earlier uploads. Three clients act throughout:
 * `ours` for the owner of the folder, `neighbours` for another signed-in person, and `visitors`
 * for nobody signed in.
 */
import { mkdtempSync, readdirSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { SupabaseClient } from '@supabase/supabase-js'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { SEEDED_SIGN_INS } from '../seed/people'
import { type Backend, clientFor, newPerson, type Person, startTestBackend } from '../testing'

/**
 * Made while the module loads, because both the backend and `filesOnDisk` need the path.
 */
const folder = mkdtempSync(join(tmpdir(), 'storage-'))
let backend: Backend
let anna: Person
let ours: SupabaseClient['storage']
let neighbours: SupabaseClient['storage']
let visitors: SupabaseClient['storage']

beforeAll(async () => {
  backend = await startTestBackend({ dataDir: folder })
  // The two buckets differ on purpose: `shelf` is public, takes 1000 bytes at most and only images
  // or HTML, while `drawer` is private and takes anything. The policy lets signed-in people reach
  // only names whose first folder is their own id. It has no `with check`, so Postgres applies
  // `using` to new rows as well.
  await backend.context.db.exec(`
    insert into storage.buckets (id, name, public, file_size_limit, allowed_mime_types) values
      ('shelf', 'shelf', true, 1000, '{image/*,text/html}'), ('drawer', 'drawer', false, null, null);
    create policy own_folder on storage.objects to authenticated
      using (bucket_id in ('shelf', 'drawer') and (storage.foldername(name))[1] = auth.uid()::text);
  `)
  anna = await newPerson(backend, 'cashier')
  ours = (await clientFor(backend, anna)).storage
  neighbours = (await clientFor(backend, await newPerson(backend, 'cashier'))).storage
  visitors = (await clientFor(backend)).storage
})
// The backend is closed first, as it works in the folder that is then deleted.
afterAll(async () => {
  await backend.close()
  rmSync(folder, { recursive: true, force: true })
})

/**
 * Only the declared type is that of a picture; the content is plain text, which makes it easy to
 * compare.
 */
const png = (text: string) => new Blob([text], { type: 'image/png' })
const text = (file: { data: Blob | null }) => file.data?.text()
/**
 * Looks through all levels and leaves out directories, so an empty one doesn't count.
 */
const filesOnDisk = () =>
  readdirSync(join(folder, 'files'), { recursive: true, withFileTypes: true }).filter((entry) =>
    entry.isFile(),
  )

describe('uploads', () => {
  it('keep type and cache time, replace a file only when asked, and leave no file behind', async () => {
    const name = `${anna.id}/logo.png`
    const first = await ours.from('shelf').upload(name, png('first'), { cacheControl: '60' })
    expect(first.data).toMatchObject({ path: name, fullPath: `shelf/${name}` })
    // Without `upsert` a taken name is refused, and the content written for this attempt has to be
    // removed again.
    const again = await ours.from('shelf').upload(name, png('second'))
    expect(again.error).toMatchObject({ statusCode: '409', message: 'The resource already exists' })
    expect((await ours.from('shelf').upload(name, png('third'), { upsert: true })).error).toBeNull()
    // A `Buffer` is sent as the plain body and not as a form, so this takes the other branch of
    // `readUpload`, and PUT overwrites without being asked.
    const raw = await ours.from('shelf').update(name, Buffer.from('fourth'), { contentType: 'image/webp' })
    expect(raw.error).toBeNull()

    // Asking for a width makes the client choose the render address, which still answers with the
    // whole file.
    const { publicUrl } = ours.from('shelf').getPublicUrl(name, { transform: { width: 96 } }).data
    expect(publicUrl).toContain('/render/image/public/')
    const picture = await fetch(publicUrl, { headers: { origin: 'https://elsewhere.example' } })
    expect(await picture.text()).toBe('fourth')
    expect(picture.headers.get('content-type')).toBe('image/webp')
    // The last write decides: its default replaced the 60 seconds given with the first upload.
    expect(picture.headers.get('cache-control')).toBe('max-age=3600')
    // Without it a receipt logo taints the canvas that it is drawn on.
    expect(picture.headers.get('access-control-allow-origin')).toBe('*')
    // Of four contents written, one was refused and two were replaced, so one is left. The count
    // covers the whole folder, so this test has to run before the ones that upload more.
    expect(filesOnDisk()).toHaveLength(1)
  })

  // Each row holds a name, a call and the expected message. The calls are wrapped in functions
  // because `ours` and `anna` have no value yet when the table is built. The large file has 1001
  // bytes, one above the limit. The `%2F` name fails either way: decoded it has `..` steps, and
  // undecoded `%` is not an allowed character.
  it.each([
    [
      "a neighbour's folder",
      () => neighbours.from('shelf').upload(`${anna.id}/x.png`, png('x')),
      /row-level security/,
    ],
    [
      'nobody signed in',
      () => visitors.from('shelf').upload(`${anna.id}/x.png`, png('x')),
      /row-level security/,
    ],
    [
      'a file that is too large',
      () => ours.from('shelf').upload(`${anna.id}/x.png`, png('x'.repeat(1001))),
      /maximum/,
    ],
    [
      'another type',
      () => ours.from('shelf').upload(`${anna.id}/x.txt`, 'x'),
      /text\/plain is not supported/,
    ],
    ['an unknown bucket', () => ours.from('attic').upload(`${anna.id}/x.png`, png('x')), /Bucket not found/],
    [
      'a step out of the folder',
      () => ours.from('drawer').upload(`${anna.id}/..%2F..%2Fkeys.json`, 'x'),
      /Invalid key/,
    ],
    [
      'a move out of the folder',
      () => ours.from('shelf').move(`${anna.id}/logo.png`, `${anna.id}/../x.png`),
      /Invalid key/,
    ],
  ])('refuse %s', async (_, upload, reason) => {
    // Row-level security refuses only at the insert, when the content is already on disk, so an
    // equal count shows that it was cleaned up.
    const before = filesOnDisk().length
    expect((await upload()).error?.message).toMatch(reason)
    expect(filesOnDisk()).toHaveLength(before)
  })

  it('never run as one of our own pages', async () => {
    const name = `${anna.id}/page.html`
    // `shelf` allows HTML, so the upload succeeds and it is the headers of the answer that have to
    // contain the page.
    await ours.from('shelf').upload(name, new Blob(['<script>1</script>'], { type: 'text/html' }))
    const { headers } = await fetch(ours.from('shelf').getPublicUrl(name).data.publicUrl)
    expect(headers.get('content-security-policy')).toBe('sandbox')
    expect(headers.get('x-content-type-options')).toBe('nosniff')
  })
})

describe('a private bucket', () => {
  // Functions, because `anna` is set only in the outer `beforeAll`, after this block has been
  // read.
  const names = ['2026/b.pdf', '2026/a.pdf', 'c.txt'].map((name) => (id: string) => `${id}/${name}`)
  let paths: string[]
  beforeAll(async () => {
    paths = names.map((name) => name(anna.id))
    // `drawer` has no list of types, so plain text is accepted under a `.pdf` name; the stored
    // type comes from the upload, not from the ending.
    for (const path of paths)
      await ours.from('drawer').upload(path, `content of ${path}`, { contentType: 'text/plain' })
  })

  it('opens its files to their owner only, and lists folders and files', async () => {
    expect(await text(await ours.from('drawer').download(paths[0]!))).toBe(`content of ${paths[0]}`)
    expect((await neighbours.from('drawer').download(paths[0]!)).error).toMatchObject({
      message: 'Object not found',
    })
    // The client builds a public address without asking the backend, so getting one proves
    // nothing; fetching it has to fail.
    expect((await fetch(ours.from('drawer').getPublicUrl(paths[0]!).data.publicUrl)).ok).toBe(false)

    const listed = await ours.from('drawer').list(anna.id)
    // Two files lie in `2026`, but the folder is listed once and without an id.
    expect(listed.data?.map(({ name, id }) => [name, id !== null])).toEqual([
      ['2026', false],
      ['c.txt', true],
    ])
    const newest = await ours
      .from('drawer')
      .list(`${anna.id}/2026`, { limit: 1, sortBy: { column: 'name', order: 'desc' } })
    expect(newest.data).toMatchObject([{ name: 'b.pdf', metadata: { mimetype: 'text/plain' } }])
    // Row rules filter the list, so a neighbour sees an empty folder and no error.
    expect((await neighbours.from('drawer').list(anna.id)).data).toEqual([])
  })

  it('gives links that open one file until they expire', async () => {
    // The unknown name gets an error of its own in fourth place, while the other three are still
    // signed.
    const { data } = await ours
      .from('drawer')
      .createSignedUrls([...paths, 'nothing'], 60, { download: 'bill.txt' })
    expect(data?.map(({ error }) => error === null)).toEqual([true, true, true, false])
    const link = data![0]!.signedUrl!
    // Both ends of a range count, so 0-6 is seven bytes: the word `content`.
    const opened = await fetch(link, { headers: { range: 'bytes=0-6' } })
    expect([opened.status, await opened.text()]).toEqual([206, 'content'])
    expect(opened.headers.get('content-disposition')).toBe("attachment; filename*=UTF-8''bill.txt")

    expect((await neighbours.from('drawer').createSignedUrl(paths[0]!, 60)).error?.message).toBe(
      'Object not found',
    )
    // Signed by the same backend, but without the `url` claim that names a file.
    const signIn = await backend.context.signToken({ sub: anna.id, role: 'authenticated' }, 60)
    const short = (await ours.from('drawer').createSignedUrl(paths[0]!, 1)).data!.signedUrl
    // Waits a little longer than the one second for which `short` is valid.
    await new Promise((passed) => setTimeout(passed, 1100))
    // Each entry changes one thing about a working link. In the first, the path names `a.pdf`
    // while the token still names `b.pdf`.
    const refused = {
      'another file': link.replace('b.pdf', 'a.pdf'),
      'a forged token': link.replace(/token=[^&]+/, (token) => `${token.slice(0, -5)}AAAAA`),
      'a sign-in token': link.replace(/token=[^&]+/, `token=${signIn}`),
      'no token': link.replace(/\?.*/, ''),
      'an expired link': short,
    }
    for (const [what, address] of Object.entries(refused)) {
      // The second argument names the failing case, which a bare false would not.
      expect((await fetch(address)).ok, what).toBe(false)
    }
  })

  it('copies, moves and removes files of their owner only', async () => {
    const drawer = ours.from('drawer')
    // Takes the third path, `c.txt`, which is removed at the end of this test.
    const [, , source] = paths as [string, string, string]
    const copy = `${anna.id}/copy.txt`
    const moved = `${anna.id}/moved.txt`
    expect((await drawer.copy(source, copy)).data).toEqual({ path: `drawer/${copy}` })
    // Copying and moving onto a taken name are both refused; neither replaces a file.
    expect((await drawer.copy(source, copy)).error).toMatchObject({ statusCode: '409' })
    expect((await drawer.move(copy, source)).error).toMatchObject({ statusCode: '409' })
    expect((await drawer.move(copy, moved)).error).toBeNull()
    // To a neighbour the file doesn't exist: a move answers that it wasn't found, and a removal
    // answers with an empty list.
    expect((await neighbours.from('drawer').move(moved, copy)).error?.message).toBe('Object not found')
    expect((await neighbours.from('drawer').remove([moved])).data).toEqual([])
    expect(await text(await drawer.download(moved))).toBe(`content of ${source}`)

    const before = filesOnDisk().length
    // The unknown name is passed over. The copy had content of its own, so removing it and its
    // source takes two files off the disk.
    expect((await drawer.remove([moved, source, 'nothing'])).data).toHaveLength(2)
    expect((await drawer.download(moved)).error).not.toBeNull()
    expect(filesOnDisk()).toHaveLength(before - 2)
  })
})

it("serves the pictures that the demonstration company's products name, and their copies", async () => {
  const { db } = backend.context
  const { rows } = await db.query<{ image_url: string }>(
    // Those of the company that it trains in come with the application.
    `select image_url from products where image_url like '/storage/%'`,
  )
  const pictures = await Promise.all(rows.map(({ image_url }) => fetch(backend.url + image_url)))
  // Without any rows the next check would pass on an empty list.
  expect(pictures.length).toBeGreaterThan(0)
  expect(pictures.filter(({ ok }) => !ok)).toEqual([])

  const owner = await clientFor(backend, SEEDED_SIGN_INS[0])
  const bucket = owner.storage.from('product-images')
  // The last step of the address is the object's name in the bucket.
  const original = rows[0]!.image_url.split('/').at(-1)!
  expect((await bucket.copy(original, 'copy.webp')).error).toBeNull()
  const { data: copy } = await bucket.download('copy.webp')
  // Only `ok` was read from the first answer so far, so its body can still be read here, which
  // works just once.
  expect(await copy!.arrayBuffer()).toEqual(await pictures[0]!.arrayBuffer())
})
