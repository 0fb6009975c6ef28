import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest'
import { type Backend, clientFor, newTenant, startServerBackend, startTestBackend } from '../testing'

describe.runIf(process.env.DATABASE_URL)('on a Postgres server', () => {
  let backend: Backend
  beforeAll(async () => {
    backend = await startServerBackend()
  })
  afterAll(() => backend.close())

  it('signs people in and keeps them apart as the embedded database does', async () => {
    const tenant = await newTenant(backend)
    const client = await clientFor(backend)
    const { data } = await client.auth.signInWithPassword(tenant.people.cashier)
    expect(data.user?.id).toBe(tenant.people.cashier.id)
  })

  it('ends a statement that takes too long', async () => {
    const { rows } = await backend.context.db.query('show statement_timeout')
    expect(rows).toEqual([{ statement_timeout: '20s' }])
  })

  it('hands out the same values as the embedded database', async () => {
    const query = `select 5::int8 a, 1.25::numeric b, date '2027-01-01' c, timestamptz '2027-01-01 10:00+02' d,
      time '10:00' e, interval '1 day 2 hours' f, '{"a":[1]}'::jsonb g, array[1.5, null]::numeric[] h,
      array[date '2027-01-01'] i, array['a,b', null] j, true k, null::text l, '{}'::int8[] m`
    const embedded = await startTestBackend()
    const expected = await embedded.context.db.query(query)
    await embedded.close()
    expect(await backend.context.db.query(query)).toEqual(expected)
  })

  it('does not report as saved what a swallowed error has undone', async () => {
    const lost = backend.context.db.transaction((sql) => sql.query('select 1 / 0').catch(() => 'fine'))
    await expect(lost).rejects.toMatchObject({ code: '25P02' })
  })

  it('outlives a connection that is cut while somebody works with it', async () => {
    const { db } = backend.context
    const cut = db.transaction(async (sql) => {
      const { rows } = await sql.query<{ pid: number }>('select pg_backend_pid() as pid')
      await db.query('select pg_terminate_backend($1)', [rows[0]!.pid])
      // The end arrives between two queries.
      await new Promise((resolve) => setTimeout(resolve, 200))
      return sql.query('select 1')
    })
    await expect(cut).rejects.toThrow()
    expect((await db.query('select 2 as left')).rows).toEqual([{ left: 2 }])
  })

  it('hears notices again after its connection was cut', async () => {
    const heard: string[] = []
    const { db } = backend.context
    const stop = await db.listen('trial', (payload) => heard.push(payload))
    await db.query(`select pg_notify('trial', 'first')`)
    await vi.waitFor(() => expect(heard).toEqual(['first']))
    await db.query(`select pg_terminate_backend(pid) from pg_stat_activity where query like 'listen%'`)
    await vi.waitFor(async () => {
      await db.query(`select pg_notify('trial', 'second')`)
      expect(heard).toContain('second')
    }, 5000)
    await stop()
  })
})
