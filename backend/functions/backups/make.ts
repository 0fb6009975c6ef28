/*
 * Turns ordered backups into stored files, in short runs that can stop and go on. A run claims a
 * reading under a lease, reads its tables in portions and keeps the rows as compressed drafts in
 * the database, together with the place reached. When all is read, the drafts of each job are
 * joined into one file, and the platform's file also takes in the portions of the company files of
 * the same order. The lease is checked in the transactions that store drafts or files, so a run
 * that lost its reading can't add anything.
 */
import { createHash, randomUUID } from 'node:crypto'
import type { Database, Sql } from '../../db/database'
import { type FileStore, readPart } from '../../storage/files'
import { beginning, compressed, ending, entryLine } from './file'
import { type Catalogue, type Company, readCatalogue, type SavedTable } from './tables'

export const BUCKET = 'system-backups'

/** One run of the timed job ends soon enough for the backend to be stopped in between; the next goes on. */
const RUN_MS = 4000
/** The embedded database serves nobody else while it reads: no till notices as little as this. */
const PORTION_MS = 60
/**
 * The first portion of a table is this large because nothing has been timed yet; later ones are
 * sized by `measure`, between the two limits below.
 */
const FIRST_PORTION = 200
const MOST_ROWS = 5000
const LEAST_ROWS = 10
/** Up to so many rows are found by the indexes that lead to their company; for more, the whole table is gone through. */
const LISTED_ROWS = 50_000
/** A file's portions are this large as text, so that a restore has one read within a moment. */
const PORTION_TEXT = 500_000
const BEFORE_ALL = '00000000-0000-0000-0000-000000000000'
/** After so long without a word somebody else goes on. */
const LEASE_S = 60
/** A third failure at the same place is no bad moment any more. */
const ATTEMPTS = 3

/**
 * One company's share of an order, or the platform's when `customer_id` is null. `at_table` and
 * `after_row` are the place to go on from, and `is_read` means that only files remain to be made.
 * `holder` changes with every claim, so an earlier holder no longer matches.
 */
interface Reading {
  id: string
  holder: string
  is_read: boolean
  order_id: string
  ordered_by: string | null
  name: string | null
  customer_id: string | null
  begun_at: string | null
  at_table: string | null
  after_row: string | null
}

/**
 * One file to be made from a reading. Its id becomes the id of the backup in the list and the name
 * of the file.
 */
interface Job {
  id: string
  scope: string
  branch_id: string | null
  terminal_id: string | null
}

/**
 * `at` is the row's place in its table, `row` its JSON text. `stores` and `terminal` decide which
 * jobs get it.
 */
interface SavedRow {
  at: string
  row: string
  stores: string[]
  terminal: string | null
}

/** Goes on with what was ordered. Two servers that do so at the same time take different companies. */
export async function makeBackups(db: Database, files: () => FileStore): Promise<void> {
  // The limit is looked at between portions and tables, not within them, and not while files are
  // made, so a run may last longer than this.
  const until = performance.now() + RUN_MS
  await db.query(`delete from internal.restores where touched_at < now() - interval '1 day'`)
  while (performance.now() < until) {
    const reading = await claim(db)
    if (!reading) return
    // Renews every 20 s a lease of 60 s, so one renewal that fails does no harm. Its errors can be
    // dropped because `hold` is called again before anything is stored, and throws there.
    const renewal = setInterval(() => hold(db, reading).catch(() => {}), (LEASE_S * 1000) / 3)
    try {
      // A reading that was read to its end in an earlier run goes straight to its files.
      if (reading.is_read || (await read(db, reading, until))) await finish(db, files(), reading)
    } catch (error) {
      // Until the failure is on record in the list, the error goes to the caller and ends the run;
      // the reading stays for a later one.
      if (!(await failed(db, reading, error as Error))) throw error
    } finally {
      clearInterval(renewal)
      // Gives the lease back at once, so the next run needn't wait for it to end. The holder is
      // compared so that a successor's lease is left alone.
      await db.query('update internal.backup_readings set held_until = null where id = $1 and holder = $2', [
        reading.id,
        reading.holder,
      ])
    }
  }
}

/**
 * Takes the free reading that has waited longest since it was last worked on. `skip locked` lets
 * two servers claim at once without getting the same one, and the new `holder` shuts out whoever
 * had it before. `begun_at` keeps the time of the first claim.
 */
async function claim(db: Database): Promise<Reading | undefined> {
  // The platform's own reading is the last of its order: its file joins those of the companies.
  const { rows } = await db.query<Reading>(
    `update internal.backup_readings set
       holder = gen_random_uuid(), held_until = now() + interval '${LEASE_S} s', worked_at = now(),
       begun_at = coalesce(begun_at, now())
     where id = (
       select id from internal.backup_readings r
       where (held_until is null or held_until < now()) and (customer_id is not null or not exists (
         select from internal.backup_readings other where other.order_id = r.order_id and other.customer_id is not null))
       order by coalesce(worked_at, created_at), customer_id limit 1 for update skip locked)
     returning *`,
  )
  return rows[0]
}

/** Whoever took too long has been replaced, and what he has read is read again. */
async function hold(sql: Sql, { id, holder }: Reading): Promise<void> {
  // Within a transaction this also locks the reading's row until the commit, so nobody can claim
  // it between the check and the end of the writing.
  const { affected } = await sql.query(
    `update internal.backup_readings set held_until = now() + interval '${LEASE_S} s' where id = $1 and holder = $2`,
    [id, holder],
  )
  if (affected === 0) throw new Error('Somebody else makes this backup now.')
}

/** Leaves as much time to the tills as it took. */
async function inPortions<T>(work: () => Promise<T>): Promise<{ result: T; ms: number }> {
  // Work of 40 ms is followed by a pause of 40 ms. The time given back is that of the work alone,
  // as `measure` needs it.
  const start = performance.now()
  const result = await work()
  const ms = performance.now() - start
  await new Promise((resolve) => setTimeout(resolve, ms))
  return { result, ms }
}

/** Says whether everything is read. */
async function read(db: Database, reading: Reading, until: number): Promise<boolean> {
  const { rows: jobs } = await db.query<Job>(
    'select id, scope, branch_id, terminal_id from internal.backup_jobs where reading_id = $1',
    [reading.id],
  )
  const catalogue = await readCatalogue(db)
  const company = await companyOf(db, reading.customer_id)
  const drafts = new Drafts(jobs)
  // A new reading has no `at_table`, so `findIndex` gives -1 and the reading begins at table 0.
  const from = Math.max(
    0,
    catalogue.saved.findIndex(({ name }) => name === reading.at_table),
  )
  for (const table of catalogue.saved.slice(from)) {
    if (performance.now() > until) {
      // Nothing of this table has been read, so no row is noted and the next run begins it from
      // its start.
      await drafts.store(db, reading, { at_table: table.name })
      return false
    }
    // The noted row belongs to the table where the last run stopped; later tables are read from
    // their beginning.
    const after = table.name === reading.at_table ? reading.after_row : null
    for await (const { rows, last } of portionsOf(db, catalogue, table, company, after)) {
      drafts.add(table.name, rows)
      // Without a lasting id there is no place to go on from, so such a table is neither stored
      // halfway nor stopped for the time limit.
      if (!isNumbered(table)) continue
      const isOver = performance.now() > until
      if (isOver || drafts.size > PORTION_TEXT) {
        await drafts.store(db, reading, { at_table: table.name, after_row: last })
      }
      if (isOver) return false
    }
  }
  // Stores the rest and marks the reading as read in one transaction, so files are never begun
  // from drafts that lack the last rows.
  await drafts.store(db, reading, { is_read: true })
  return true
}

async function companyOf(sql: Sql, id: string | null): Promise<Company | null> {
  if (!id) return null
  const { rows } = await sql.query<Company>(
    `select $1::uuid as id, array(select id from branches where customer_id = $1::uuid) as branches,
       array(select id from accounting_books where customer_id = $1::uuid) as books`,
    [id],
  )
  return rows[0]!
}

/** Rows keep their id; where there is none, their place does until they change, and such tables are read in one go. */
const isNumbered = ({ key }: SavedTable) =>
  key.length === 1 && key[0]!.name === 'id' && key[0]!.type === 'uuid'

async function* portionsOf(
  db: Database,
  catalogue: Catalogue,
  table: SavedTable,
  company: Company | null,
  after: string | null,
): AsyncGenerator<{ rows: SavedRow[]; last: string }> {
  // A table without a condition has nothing to save for this reading.
  const condition = catalogue.rowsOf(table.name, company)
  if (!condition) return
  const [at, type] = isNumbered(table) ? ['id', 'uuid'] : ['ctid', 'tid']
  // The condition is asked again here: rows may have changed since their places were listed, and
  // the walk through a whole table brings ids of other companies too. Columns in `table.left` are
  // taken out of the JSON.
  const rowsAt = (places: string[]) =>
    db.query<SavedRow>(
      `select ${at}::text as at, (to_jsonb(saved) - $2::text[])::text as row,
         array_remove(${catalogue.storesOf(table.name)}, null) as stores, ${catalogue.terminalOf(table.name)} as terminal
       from ${table.home} saved where ${at} = any ($1::${type}[]) and (${condition}) order by ${at}`,
      [places, table.left],
    )
  let size = FIRST_PORTION
  /** What one portion took says how large the next may be. */
  const measure = (ms: number, rows: SavedRow[]) => {
    // The sum starts at 1 so that a portion without rows doesn't divide by zero. If 200 rows took
    // 30 ms and gave about 100,000 characters, the factors are 2, about 5 and 4; the smallest
    // wins, and the next portion has 400 rows.
    const text = rows.reduce((sum, { row }) => sum + row.length, 1)
    const factor = Math.min(PORTION_MS / Math.max(ms, 1), PORTION_TEXT / text, 4)
    size = Math.min(MOST_ROWS, Math.max(LEAST_ROWS, Math.round(size * factor)))
  }

  // Only tables with ids may answer null, as only they can be walked through by id instead. For
  // the others all places are listed, however many.
  const { result: places } = await inPortions(() => placesOf(db, table.home, at!, condition, type === 'uuid'))
  if (places) {
    // Comparing as text is right for uuids, whose text sorts as they do. It would be wrong for a
    // `ctid`, but `after` is null for those tables.
    const left = after ? places.filter((place) => place > after) : places
    for (let from = 0; from < left.length; ) {
      const portion = left.slice(from, from + size)
      // Moves on by what was taken, since `size` may have changed by the next round.
      from += portion.length
      const { result, ms } = await inPortions(() => rowsAt(portion))
      measure(ms, result.rows)
      yield { rows: result.rows, last: portion.at(-1)! }
    }
    return
  }
  // Walks through the rows of all companies by id and keeps those that fit the condition.
  for (let last = after ?? BEFORE_ALL; ; ) {
    const { result, ms } = await inPortions(async () => {
      const { rows: window } = await db.query<{ id: string }>(
        `select id from ${table.home} where id > $1 order by id limit $2`,
        [last, size],
      )
      const ids = window.map(({ id }) => id)
      return { ids, rows: ids.length > 0 ? (await rowsAt(ids)).rows : [] }
    })
    if (result.ids.length === 0) return
    // The place comes from the ids looked at, not from the rows kept. A window without a fitting
    // row still moves on, and is handed over empty so that the caller can check the time.
    last = result.ids.at(-1)!
    measure(ms, result.rows)
    yield { rows: result.rows, last }
  }
}

/** Where a company's rows lie, in order; null when there are too many to list at once. */
function placesOf(
  db: Database,
  home: string,
  at: string,
  condition: string,
  isLimited: boolean,
): Promise<string[] | null> {
  // `set local` ends with the transaction, so other queries keep their usual plans.
  return db.transaction(async (sql) => {
    // From the company to its rows, and not through the rows of all companies.
    await sql.exec(
      'set local enable_seqscan = off; set local enable_hashjoin = off; set local enable_mergejoin = off',
    )
    // One row more than the limit is enough to know that there are too many: at 50,001 the case
    // gives null. No rows at all give an empty list instead, which means that there is nothing to
    // read.
    const { rows } = await sql.query<{ places: string[] | null }>(
      `select case when count(*) <= $1 then coalesce(array_agg(${at}::text order by ${at}), '{}') end as places
       from (select ${at} from ${home} saved where ${condition} ${isLimited ? 'limit $1 + 1' : ''}) found`,
      [isLimited ? LISTED_ROWS : Number.MAX_SAFE_INTEGER],
    )
    return rows[0]!.places
  })
}

/** What has been read and isn't stored yet, for each file that it goes into. */
class Drafts {
  /**
   * Characters of the rows added since the last store. A row counts once, however many jobs take
   * it.
   */
  size = 0
  /**
   * Rows by job id, then by table.
   */
  private readonly read = new Map<string, Map<string, string[]>>()

  constructor(private readonly jobs: Job[]) {}

  add(table: string, rows: SavedRow[]): void {
    for (const { row, stores, terminal } of rows) {
      this.size += row.length
      for (const job of this.jobs) {
        // A terminal's file takes the rows of that terminal, a branch's file those whose `stores`
        // name the branch, and other scopes take all that was read.
        const isIn =
          job.scope === 'terminal'
            ? job.terminal_id === terminal
            : job.scope !== 'branch' || stores.includes(job.branch_id!)
        if (!isIn) continue
        const tables = this.read.get(job.id) ?? new Map<string, string[]>()
        this.read.set(job.id, tables)
        const kept = tables.get(table)
        if (kept) kept.push(row)
        else tables.set(table, [row])
      }
    }
  }

  /** With the place at which to go on, so that nothing is read twice or never. */
  async store(
    db: Database,
    reading: Reading,
    next: Partial<Pick<Reading, 'at_table' | 'after_row' | 'is_read'>>,
  ): Promise<void> {
    // Compressed before the transaction begins, to keep that short. A job that got no rows has no
    // entry here and so gets no draft.
    const portions = await Promise.all(
      [...this.read].map(async ([job, tables]) => {
        // Every line ends with a comma, the last one too, so that drafts can be put one behind
        // another; `ending` closes the list.
        const text = [...tables].map(([table, rows]) => entryLine(table, rows)).join('')
        const counts = Object.fromEntries([...tables].map(([table, rows]) => [table, rows.length]))
        return [job, await compressed(text), JSON.stringify(counts), text.length]
      }),
    )
    await db.transaction(async (sql) => {
      for (const portion of portions) {
        await sql.query(
          'insert into internal.backup_drafts (job_id, content, counts, size) values ($1, $2, $3::jsonb, $4)',
          portion,
        )
      }
      // Throws if the lease is lost, which also takes back the drafts inserted above.
      await hold(sql, reading)
      // What `next` leaves out is reset, so an old `after_row` can't be applied to another table.
      // Progress also sets `failures` to 0: only failures without a store between them add up.
      await sql.query(
        'update internal.backup_readings set at_table = $2, after_row = $3, is_read = $4, failures = 0 where id = $1',
        [reading.id, next.at_table ?? null, next.after_row ?? null, next.is_read ?? false],
      )
    })
    this.read.clear()
    this.size = 0
  }
}

/**
 * Where a portion lies in the compressed file, in bytes, and whose rows it holds. A restore reads
 * the file by these.
 */
interface Part {
  begins: number
  length: number
  company_id: string | null
  rows: number
  begun_at: string
}

/**
 * Makes one file after another. `storeFile` deletes its job together with recording the backup, so
 * after an interruption only the files still lacking are made.
 */
async function finish(db: Database, files: FileStore, reading: Reading): Promise<void> {
  for (;;) {
    const { rows } = await db.query<Job>(
      'select id, scope, branch_id, terminal_id from internal.backup_jobs where reading_id = $1 limit 1',
      [reading.id],
    )
    if (!rows[0]) break
    await storeFile(db, files, reading, rows[0])
  }
  await db.transaction(async (sql) => {
    await sql.query('delete from internal.backup_readings where id = $1', [reading.id])
    // The platform's reading needs this list of company files, so it goes only with the last
    // reading of the order.
    await sql.query(
      `delete from internal.backup_companies where order_id = $1
         and not exists (select from internal.backup_readings where order_id = $1)`,
      [reading.order_id],
    )
  })
}

/**
 * `files.write` draws the pieces from `content` one by one, and drawing them fills `hash`,
 * `length`, `size`, `counts`, `parts` and `missing`. None of these is complete before the write
 * has ended.
 */
async function storeFile(db: Database, files: FileStore, reading: Reading, job: Job): Promise<void> {
  const parts: Part[] = []
  const counts: Record<string, number> = {}
  const missing: string[] = []
  const hash = createHash('md5')
  let size = 0
  let length = 0
  const add = (piece: Uint8Array) => {
    hash.update(piece)
    length += piece.byteLength
    return piece
  }
  const addPart = (piece: Uint8Array, company_id: string | null, tables: Record<string, number>) => {
    const rows = Object.values(tables).reduce((sum, n) => sum + n, 0)
    // Must come before `add`, which moves `length` on. After a beginning of 90 bytes, a draft of
    // 1,000 gets `begins` 90, and the next one 1,090.
    parts.push({ begins: length, length: piece.byteLength, company_id, rows, begun_at: reading.begun_at! })
    return add(piece)
  }
  const count = (tables: Record<string, number>) => {
    for (const [table, n] of Object.entries(tables)) counts[table] = (counts[table] ?? 0) + n
  }

  async function* content() {
    yield add(
      await beginning({
        scope: job.scope,
        company: reading.customer_id,
        branch: job.branch_id,
        terminal: job.terminal_id,
        begun: reading.begun_at,
      }),
    )
    // Only the positions are listed at first; the contents follow one at a time, so that a large
    // backup needn't fit into memory.
    const { rows: drafts } = await db.query<{ position: number }>(
      'select position from internal.backup_drafts where job_id = $1 order by position',
      [job.id],
    )
    for (const { position } of drafts) {
      const { rows } = await db.query<{ content: Uint8Array; counts: Record<string, number>; size: number }>(
        'select content, counts, size from internal.backup_drafts where job_id = $1 and position = $2',
        [job.id, position],
      )
      const draft = rows[0]!
      size += Number(draft.size)
      count(draft.counts)
      yield addPart(draft.content, reading.customer_id, draft.counts)
    }
    if (job.scope === 'global') yield* companies()
    // Comes last because the companies' counts have to be in it too.
    yield add(await ending(counts))
  }

  /** The portions of the companies' own files, as they are. */
  async function* companies() {
    const { rows } = await db.query<{
      id: string
      version: string | null
      name: string
      size_bytes: number
      record_counts: Record<string, number>
      /**
       * The left join keeps a backup whose stored object is gone: its `version` is null, and it is
       * named in the notes instead of stopping the whole file.
       */
      parts: Part[]
    }>(
      `select b.id, o.version, b.backup_name as name, b.size_bytes, b.record_counts,
         (select json_agg(p order by begins) from internal.backup_parts p where backup_id = b.id) as parts
       from internal.backup_companies join system_backups b on b.id = backup_id
       left join storage.objects o on o.bucket_id = b.storage_bucket and o.name = b.storage_path
       where order_id = $1 order by b.created_at`,
      [reading.order_id],
    )
    for (const company of rows) {
      if (!company.version) {
        missing.push(company.name)
        continue
      }
      size += Number(company.size_bytes)
      count(company.record_counts)
      // The parts cover neither the beginning nor the ending of a company's file, so what is
      // copied are lines of entries that fit into this list.
      for (const part of company.parts ?? []) {
        const piece = await readPart(files, company.version, part.begins, part.length)
        if (!piece) throw new Error(`The file of ${company.name} is gone.`)
        // Only the offset changes. The part keeps its company, and `begun_at` stays the time when
        // that company was read.
        parts.push({ ...part, begins: length })
        yield add(piece)
      }
    }
  }

  const version = await files.write(content())
  // A company's whole file lies under `company`, one with a branch under the branch's id, and the
  // platform's under `system/all`.
  const path = `${reading.customer_id ?? 'system'}/${job.branch_id ?? (reading.customer_id ? 'company' : 'all')}/${job.id}.json.gz`
  const metadata = {
    eTag: `"${hash.digest('hex')}"`,
    size: length,
    mimetype: 'application/gzip',
    cacheControl: 'no-store',
    lastModified: new Date().toISOString(),
    contentLength: length,
    httpStatusCode: 200,
  }
  try {
    await db.transaction(async (sql) => {
      // Comes first, so that a server which lost the reading records nothing.
      await hold(sql, reading)
      await sql.query(
        'insert into storage.objects (id, bucket_id, name, version, metadata) values ($1, $2, $3, $4, $5::jsonb)',
        [randomUUID(), BUCKET, path, version, JSON.stringify(metadata)],
      )
      await addBackup(sql, reading, job, {
        tables_included: Object.keys(counts),
        record_counts: counts,
        size_bytes: size,
        compressed_bytes: length,
        status: missing.length > 0 ? 'partial' : 'completed',
        notes: missing.length > 0 ? `Without ${missing.join(', ')}: the files are gone` : null,
        storage_bucket: BUCKET,
        storage_path: path,
      })
      await sql.query(
        `insert into internal.backup_parts (backup_id, begins, length, company_id, rows, begun_at)
         select $1, begins, length, company_id, rows, begun_at
         from json_to_recordset($2::json) as part (begins bigint, length integer, company_id uuid, rows integer, begun_at timestamptz)`,
        [job.id, JSON.stringify(parts)],
      )
      // Noted so that the platform's file can take it in. Files of branches and terminals aren't,
      // since their rows are in the company's file already.
      if (job.scope === 'customer') {
        await sql.query('insert into internal.backup_companies values ($1, $2)', [reading.order_id, job.id])
      }
      await sql.query('delete from internal.backup_jobs where id = $1', [job.id])
    })
  } catch (error) {
    // The file store takes no part in the transaction, so the written file has to be removed by
    // hand.
    await files.remove([version])
    throw error
  }
}

/** What it covers may have been deleted since it was ordered. */
async function addBackup(
  sql: Sql,
  reading: Reading,
  job: Job,
  about: Record<string, unknown>,
): Promise<void> {
  // So it is on record who ordered it.
  await sql.query(`select set_config('request.jwt.claims', $1, true)`, [
    JSON.stringify({ sub: reading.ordered_by ?? undefined, role: 'service_role' }),
  ])
  // The subselects give null for a company, branch or terminal that no longer exists. Columns that
  // `about` doesn't name become null as well, as with a failed backup that has no file.
  await sql.query(
    `insert into system_backups (
       id, customer_id, branch_id, terminal_id, backup_name, backup_scope, tables_included, record_counts, size_bytes,
       compressed_bytes, status, notes, storage_bucket, storage_path)
     select $1, (select id from customers where id = $2), (select id from branches where id = $3),
       (select id from terminals where id = $4), $5, $6, tables_included, record_counts, size_bytes, compressed_bytes, status,
       notes, storage_bucket, storage_path
     from jsonb_populate_record(null::system_backups, $7::jsonb)`,
    [
      job.id,
      reading.customer_id,
      job.branch_id,
      job.terminal_id,
      reading.name,
      job.scope,
      JSON.stringify(about),
    ],
  )
}

/** Notes it, and after the last attempt says so in the list. False when it isn't known whether anything is wrong. */
async function failed(db: Database, reading: Reading, error: Error): Promise<boolean> {
  const { rows } = await db.query<{ failures: number }>(
    'update internal.backup_readings set failures = failures + 1 where id = $1 and holder = $2 returning failures',
    [reading.id, reading.holder],
  )
  // No row means that somebody else holds the reading by now, and then this failure doesn't count.
  if (!rows[0] || rows[0].failures < ATTEMPTS) return false
  console.error('A backup failed:', error)
  await db.transaction(async (sql) => {
    // Only jobs still open are listed as failed; files finished before the failure stay in the
    // list as they are.
    const { rows: jobs } = await sql.query<Job>(
      'select id, scope, branch_id, terminal_id from internal.backup_jobs where reading_id = $1',
      [reading.id],
    )
    for (const job of jobs) {
      await addBackup(sql, reading, job, { status: 'failed', notes: `FAILED — ${error.message}` })
    }
    await sql.query('delete from internal.backup_readings where id = $1', [reading.id])
  })
  return true
}
