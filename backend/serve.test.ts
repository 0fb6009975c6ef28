import { type ExecFileException, execFile } from 'node:child_process'
import { randomBytes } from 'node:crypto'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { afterAll, afterEach, beforeAll, describe, expect, it } from 'vitest'
import type { Database } from './db/database'
import { PROJECT_DIR } from './db/files'
import { openServer } from './db/server'
import { inviteFirstOperator } from './firstOperator'
import { type Backend, startBackend } from './server'

const run = promisify(execFile)
const PLAIN = { PATH: process.env.PATH, HOME: process.env.HOME }

it('names all settings that are missing in one message', async () => {
  const env = { ...PLAIN, TILLORA_PUBLIC_URL: 'http://till.example', MAIL_FROM: 'till@shop.example' }
  const { stderr } = (await run(process.execPath, ['--import', 'tsx/esm', 'backend/serve.ts'], {
    cwd: PROJECT_DIR,
    env,
  }).catch((error) => error)) as ExecFileException & { stderr: string }
  expect(stderr.match(/^ {2}\w+(?=:)/gm)?.map((name) => name.trim())).toEqual([
    'TILLORA_PUBLIC_URL',
    'MAIL_URL',
    'OPERATOR_EMAIL',
    'VITE_TURNSTILE_SITE_KEY',
    'TURNSTILE_SECRET_KEY',
    'SMS_GATEWAY_URL',
  ])
})

describe.runIf(process.env.DATABASE_URL)("a shop's own server", () => {
  const name = `shop_${randomBytes(6).toString('hex')}`
  const asSuperuser = new URL(process.env.DATABASE_URL ?? 'postgres://none')
  const ours = new URL(asSuperuser)
  ours.pathname = `/${name}`
  ours.username = name
  let server: Database
  let dataDir: string
  let backend: Backend | undefined

  beforeAll(async () => {
    server = await openServer(asSuperuser.href)
    await server.exec(`create role ${name} login`)
    await server.query(`create database ${name} owner ${name}`)
    dataDir = mkdtempSync(join(tmpdir(), 'shop-'))
  })
  afterEach(async () => {
    await backend?.close()
    backend = undefined
  })
  afterAll(async () => {
    for (const database of [name, `${name}_again`]) await server.exec(`drop database if exists ${database}`)
    await server.exec(`drop owned by ${name}; drop role ${name}`)
    await server.close()
    rmSync(dataDir, { recursive: true })
  })

  const start = async (url: URL, folder: string) => {
    const settings = { DATABASE_URL: url.href, TILLORA_PUBLIC_URL: 'https://till.example' }
    backend = await startBackend({ port: 0, dataDir: folder, settings, purpose: 'business', say: () => {} })
    return backend
  }
  const grant = async (lines: string) => {
    for (const line of lines.match(/^ {2}.*;/gm) ?? []) await server.exec(line)
  }

  it('says what a superuser has to do once, and invites its operator until he has come in', async () => {
    const refusal: Error = await start(ours, dataDir).then(
      () => expect.unreachable(),
      (error) => error,
    )
    expect(refusal.message).toContain('grant set on parameter session_replication_role')
    await grant(refusal.message)
    const { context } = await start(ours, dataDir)
    // A slip of the pen; then the right one, whose link runs out.
    expect(await inviteFirstOperator(context, 'ower@shop.example')).toBe(true)
    expect(await inviteFirstOperator(context, 'Owner@shop.example')).toBe(true)
    expect(await inviteFirstOperator(context, 'Owner@shop.example')).toBe(false)
    await context.db.query('update auth.one_time_tokens set expires_at = now()')
    expect(await inviteFirstOperator(context, 'owner@shop.example')).toBe(true)
    const { rows } = await context.db.query('select recipient, body from internal.outbox order by id')
    const body = expect.stringContaining('https://till.example/')
    expect(rows).toEqual(
      ['ower', 'owner', 'owner'].map((name) => ({ recipient: `${name}@shop.example`, body })),
    )
    expect((await context.db.query('select email from auth.users')).rows).toEqual([
      { email: 'owner@shop.example' },
    ])
    await context.db.query('update auth.users set email_confirmed_at = now()')
    expect(await inviteFirstOperator(context, 'other@shop.example')).toBe(false)
    expect((await context.db.query('select from customers')).rows).toEqual([])
    await context.db.query(`update internal.deployment set schema_fingerprint = 'of the last release'`)
  })

  it('keeps its data when a release changes the schema, also what a forgotten process writes meanwhile', async () => {
    const forgotten = await openServer(ours.href)
    let isMoving = true
    const write = async (written: number[]) => {
      while (isMoving) {
        const { rows } = await forgotten.query<{ id: number }>(
          `insert into internal.outbox (kind, recipient, body) values ('sms', '+27825550142', '') returning id`,
        )
        written.push(rows[0]!.id)
      }
      return written
    }
    const writing = write([])
    const { context } = await start(ours, dataDir)
    isMoving = false
    const written = await writing
    await forgotten.close()
    const { rows } = await context.db.query<{ id: number }>(
      `select id from internal.outbox where kind = 'sms' order by id`,
    )
    expect(rows.map(({ id }) => id)).toEqual(written)
    expect((await context.db.query('select email from profiles')).rows).toEqual([
      { email: 'owner@shop.example' },
    ])
  })

  it('comes back from its backup, in another database and folder', async () => {
    const backups = join(dataDir, '../', `${name}-backups`)
    const env = { ...PLAIN, DATABASE_URL: ours.href, TILLORA_DATA_DIR: dataDir }
    const { stdout } = await run('scripts/backup.sh', [backups], { cwd: PROJECT_DIR, env })
    const again = new URL(ours)
    again.pathname = `/${name}_again`
    await server.query(`create database ${name}_again owner ${name}`)
    const folder = `${dataDir}-again`
    const restored = { ...env, DATABASE_URL: again.href, TILLORA_DATA_DIR: folder }
    try {
      await run('scripts/restore.sh', [stdout.trim()], { cwd: PROJECT_DIR, env: restored })
      const { context } = await start(again, folder)
      const { rows } = await context.db.query(
        'select email, role from profiles join user_roles on user_id = profiles.id',
      )
      expect(rows).toEqual([{ email: 'owner@shop.example', role: 'super_admin' }])
      const occupied = run('scripts/restore.sh', [stdout.trim()], { cwd: PROJECT_DIR, env: restored })
      await expect(occupied).rejects.toThrow("isn't empty")
    } finally {
      for (const place of [backups, folder]) rmSync(place, { recursive: true, force: true })
    }
  })
})
