/*
 * Tries the live channels from outside, through the client library and, where that is too
 * well-behaved, over bare sockets. One backend, one table with row rules and two persons are
 * shared by the tests, so those that write orders use ids of their own. They cover table changes,
 * broadcasts, presence, and how connections begin and end. That something was not heard is mostly
 * shown by order: a later message has arrived, and the list still lacks the earlier one.
 */
import { connect } from 'node:net'
import type { RealtimeChannel, SupabaseClient } from '@supabase/supabase-js'
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest'
import { WebSocket } from 'ws'
import { actAs } from '../identity'
import {
  type Backend,
  clientFor,
  newPerson,
  type Person,
  serviceClient,
  startServerBackend,
  startTestBackend,
} from '../testing'
import { findTables, readableQuery } from './tables'

/**
 * Written into the lobby policy below and into a token later; the two must agree.
 */
const WATCHER = '00000000-0000-4000-8000-0000000000aa'

let backend: Backend
let anna: Person
let ben: Person
const clients: SupabaseClient[] = []

beforeAll(async () => {
  // Notices and locks are a server's own matter, so these rules are tried there too.
  backend = await (process.env.DATABASE_URL ? startServerBackend() : startTestBackend())
  // Each person may read only their own orders. Of the private channels, a desk is heard and
  // written by its owner, and notices can be heard by any signed-in person but written by none. In
  // the lobby all of them may tell their presence, while only the watcher sees it.
  await backend.context.db.exec(`
    create table live_orders (
      id int primary key, owner uuid not null, status text, price numeric(10, 2), tags text[], note text, due timestamptz
    );
    alter table live_orders enable row level security, replica identity full;
    create policy own on live_orders using (owner = auth.uid());
    grant all on live_orders to authenticated;
    alter publication supabase_realtime add table live_orders;
    create policy hear on realtime.messages for select to authenticated
      using (realtime.topic() = 'desk-' || auth.uid() or realtime.topic() = 'notices');
    create policy send on realtime.messages for insert to authenticated
      with check (realtime.topic() = 'desk-' || auth.uid());
    create policy lobby_heard on realtime.messages for select to authenticated
      using (realtime.topic() = 'lobby' and (extension = 'broadcast' or auth.uid() = '${WATCHER}'));
    create policy lobby_told on realtime.messages for insert to authenticated
      with check (realtime.topic() = 'lobby' and extension = 'presence');
  `)
  anna = await newPerson(backend, 'cashier')
  ben = await newPerson(backend, 'cashier')
})
afterAll(async () => {
  await Promise.all(clients.map((client) => client.removeAllChannels()))
  await backend.close()
})

async function signIn(person?: Person): Promise<SupabaseClient> {
  const client = await clientFor(backend, person)
  clients.push(client)
  return client
}

/**
 * Gives the first status only: a promise settles once, so later changes of state go unseen here. A
 * refusal reads like "CHANNEL_ERROR: Unauthorized".
 */
function join(channel: RealtimeChannel): Promise<string> {
  return new Promise((resolve) => {
    channel.subscribe((status, error) => resolve(error ? `${status}: ${error.message}` : status))
  })
}

interface Heard {
  eventType: string
  new: Record<string, unknown>
  old: Record<string, unknown>
}

/** Collects what a person hears about the table. */
async function follow(person: Person, filter?: string, event: '*' | 'INSERT' = '*'): Promise<Heard[]> {
  const heard: Heard[] = []
  const channel = (await signIn(person))
    .channel(`orders ${filter}`)
    .on(
      'postgres_changes' as never,
      { event, schema: 'public', table: 'live_orders', filter } as never,
      (change: Heard) => {
        heard.push(change)
      },
    )
  // The server subscribes to the table before it answers the join, so rows written from here on
  // are heard.
  expect(await join(channel)).toBe('SUBSCRIBED')
  return heard
}

/**
 * Only the first "http" is replaced, which turns https into wss as well.
 */
const socketAddress = (key = backend.anonKey) =>
  `${backend.url.replace('http', 'ws')}/realtime/v1/websocket?vsn=2.0.0&apikey=${key}`

const run = (text: string, ...params: unknown[]) => backend.context.db.query(text, params)
/**
 * A deletion has no new row, so its id comes from the old one.
 */
const told = (heard: Heard[]) =>
  heard.map((change) => `${change.eventType} ${change.new.id ?? change.old.id}`)

describe('table changes', () => {
  it('reach only those who may read the row, in the types that a query gives', async () => {
    // Ben's three filters each fit Anna's row at some time: by its owner, by its price of 12.5,
    // and by its status once it is held.
    const [byAnna, byBen, ...guesses] = await Promise.all([
      follow(anna),
      follow(ben),
      ...[`owner=eq.${anna.id}`, 'price=gt.12', 'status=neq.open'].map((filter) => follow(ben, filter)),
    ])
    // Far more than a Postgres notification can carry, so the row has to come from the table of
    // changes and not from the notice itself.
    const note = 'x'.repeat(50_000)
    await run(
      `insert into live_orders values (1, $1, 'open', 12.5, '{a,b}', $2, '2027-01-01T08:00:00Z'), (2, $3, 'open', 1, null, null, null)`,
      anna.id,
      note,
      ben.id,
    )
    await run(`update live_orders set status = 'held' where id = 1`)
    // Had this update been told, Anna would hear a second UPDATE 1 and the lists below would not
    // fit.
    await expect(
      backend.context.db.transaction(async (sql) => {
        await sql.query(`update live_orders set status = 'never committed'`)
        throw new Error('undone')
      }),
    ).rejects.toThrow('undone')
    // Whether a row may be read is looked up in the table, so it must not be deleted before both
    // changes are told.
    await vi.waitFor(() => expect(byAnna).toHaveLength(2))
    await run('delete from live_orders where id = 1')

    await vi.waitFor(() => expect(told(byAnna)).toEqual(['INSERT 1', 'UPDATE 1', 'DELETE 1']))
    expect(byAnna[0]!.new).toEqual({
      id: 1,
      owner: anna.id,
      status: 'open',
      price: 12.5,
      tags: ['a', 'b'],
      note,
      due: '2027-01-01T08:00:00+00:00',
    })
    expect(byAnna[1]!.old.status).toBe('open')
    // Of a deleted row nobody can tell who might have read it: the neighbour learns its key and nothing more.
    await vi.waitFor(() => expect(told(byBen)).toEqual(['INSERT 2', 'DELETE 1']))
    expect(byBen[1]!.old).toEqual({ id: 1 })
    // Nor by asking for rows that hold this or more; whoever knows an id already follows what belongs to it.
    expect(guesses.map(told)).toEqual([['DELETE 1'], [], []])
  })

  it('reach a filtered channel also when the row leaves what the filter describes', async () => {
    const [open, cheap, listed, added] = await Promise.all([
      follow(anna, 'status=eq.open'),
      follow(anna, 'price=lte.10.0,status=neq.gone'),
      follow(anna, 'status=in.(held,"a,b")'),
      follow(anna, undefined, 'INSERT'),
    ])
    await run(`insert into live_orders values (10, $1, 'open', 10.00), (11, $1, 'a,b', 10.01)`, anna.id)
    // Row 10 stops being open here: the old row still fits, so the first channel hears it. The
    // next update fits neither before nor after, and that channel hears nothing.
    await run(`update live_orders set status = 'done' where id = 10`)
    await run(`update live_orders set price = 3 where id = 10`)
    // Of these four, only the cheap channel hears the last update, so its arrival means that the
    // others have had their turn. A price of 10.00 is within 10.0, and 10.01 is not.
    await vi.waitFor(() => expect(told(cheap)).toEqual(['INSERT 10', 'UPDATE 10', 'UPDATE 10']))
    expect(told(open)).toEqual(['INSERT 10', 'UPDATE 10'])
    expect(told(listed)).toEqual(['INSERT 11'])
    expect(told(added)).toEqual(['INSERT 10', 'INSERT 11'])
  })

  it('leave the channel standing when one of its tables can not be followed', async () => {
    const problems: string[] = []
    const heard: unknown[] = []
    const channel = (await signIn(anna)).channel('mixed')
    for (const options of [{ table: 'no_such_table' }, { table: 'live_orders', filter: 'no_column=eq.1' }]) {
      channel.on('postgres_changes', { event: '*', schema: 'public', ...options }, () => {})
    }
    channel
      .on('postgres_changes', { event: '*', schema: 'public', table: 'live_orders' }, (change) =>
        heard.push(change),
      )
      .on('system', {}, ({ status, message }) => status === 'error' && problems.push(message))
    expect(await join(channel)).toBe('SUBSCRIBED')
    await run(`insert into live_orders values (20, $1)`, anna.id)
    await vi.waitFor(() => expect(heard).toHaveLength(1))
    expect(problems).toEqual([expect.stringContaining('no_such_table'), expect.stringContaining('no_column')])
  })

  // Anybody can send them: the library's own clients never do.
  it('go on for everybody after requests that make no sense', async () => {
    const heard = await follow(anna)
    const socket = new WebSocket(socketAddress())
    await new Promise((opened) => socket.on('open', opened))
    const table = { schema: 'public', table: 'live_orders' }
    // The first lacks an event, the second is no object, and the third has a number where a list
    // of columns belongs.
    const postgres_changes = [table, null, { ...table, event: '*', select: 5 }]
    socket.send(JSON.stringify(['1', '1', 'realtime:odd', 'phx_join', { config: { postgres_changes } }]))
    // The join reply is the first message, sent before the system messages about the problems.
    const reply = await new Promise((answered) => socket.once('message', (data) => answered(String(data))))
    expect(
      JSON.parse(String(reply))[4].response.postgres_changes.map(({ id }: { id: number }) => id),
    ).toEqual([-1, -1, -1])
    // Anna's earlier subscription still works, so the bad requests were turned away before they
    // joined the others.
    await run('insert into live_orders values (25, $1)', anna.id)
    await vi.waitFor(() => expect(told(heard)).toEqual(['INSERT 25']))
    socket.close()
  })

  it('are looked up by their keys, however long the table is', async () => {
    await backend.context.db.transaction(async (sql) => {
      const [table] = await findTables(sql, 'public', 'live_orders')
      await actAs(sql, { role: 'authenticated', userId: anna.id, claims: { sub: anna.id } })
      // It is short here, so reading all of it would do.
      await sql.query('set local enable_seqscan = off')
      // Explain only plans the query, so an empty list of changes will do.
      const { rows } = await sql.query(`explain ${readableQuery(table!)}`, ['[]'])
      // An index condition on the key means that rows are fetched by it; a mere filter would read
      // the whole table.
      expect(JSON.stringify(rows)).toContain('Index Cond: (id = c.key_0)')
    })
  })

  it('cost nothing in a table that nobody follows', async () => {
    await run('create table unheard (id int primary key)')
    await run('insert into unheard select generate_series(1, 10)')
    const { rows } = await run(
      `select (select count(*) from pg_trigger where tgrelid = 'unheard'::regclass) as triggers,
         (select count(*) from realtime.changes where table_id = 'unheard'::regclass) as changes`,
    )
    expect(rows).toEqual([{ triggers: 0, changes: 0 }])
  })
})

describe('broadcasts', () => {
  it('reach the others in a channel, the sender only when asked, and come by HTTP too', async () => {
    const heard: unknown[] = []
    const listener = (await signIn())
      .channel('till')
      .on('broadcast', { event: 'sync' }, (m) => heard.push(m.payload))
    const sender = (await signIn())
      .channel('till', { config: { broadcast: { ack: true, self: true } } })
      .on('broadcast', { event: '*' }, ({ payload }) => heard.push(['self', payload]))
    expect(await Promise.all([join(listener), join(sender)])).toEqual(['SUBSCRIBED', 'SUBSCRIBED'])
    expect(await sender.send({ type: 'broadcast', event: 'sync', payload: { name: 'Café' } })).toBe('ok')
    await vi.waitFor(() => expect(heard).toHaveLength(2))
    expect(heard).toContainEqual({ name: 'Café' })
    expect(heard).toContainEqual(['self', { name: 'Café' }])

    // This client never joins, so both of its messages go by HTTP. The library warns when send
    // falls back to that, hence the silenced console.
    const absent = (await signIn()).channel('till')
    expect(await absent.httpSend('sync', { at: 1 })).toEqual({ success: true })
    vi.spyOn(console, 'warn').mockImplementation(() => {})
    expect(await absent.send({ type: 'broadcast', event: 'sync', payload: { at: 2 } })).toBe('ok')
    // Over HTTP no member counts as the sender, so both hear both messages: 2 from before and 4
    // more make 6.
    await vi.waitFor(() => expect(heard).toHaveLength(6))
    expect(heard).toContainEqual({ at: 2 })
  })

  it('stay private where a rule says who may hear and who may send', async () => {
    const config = { private: true, broadcast: { ack: true } }
    const heard: unknown[] = []
    // The inner broadcast replaces the one from config whole, so this channel hears itself but
    // asks for no receipts.
    const desk = (await signIn(anna)).channel(`desk-${anna.id}`, {
      config: { ...config, broadcast: { self: true } },
    })
    desk.on('broadcast', { event: 'hi' }, ({ payload }) => heard.push(payload))
    expect(await join(desk)).toBe('SUBSCRIBED')

    const stranger = await signIn(ben)
    expect(await join(stranger.channel(`desk-${anna.id}`, { config }))).toMatch(
      /^CHANNEL_ERROR: Unauthorized/,
    )
    await expect(
      (await signIn(ben)).channel(`desk-${anna.id}`, { config }).httpSend('hi', { from: 'ben' }),
    ).rejects.toThrow('permissions to write')
    // The same name without the flag is another channel, not a way around the rule.
    const namesake = (await signIn(ben)).channel(`desk-${anna.id}`, { config: { broadcast: { ack: true } } })
    expect(await join(namesake)).toBe('SUBSCRIBED')
    expect(await namesake.send({ type: 'broadcast', event: 'hi', payload: { from: 'ben' } })).toBe('ok')
    const notices = (await signIn(ben)).channel('notices', { config })
    expect(await join(notices)).toBe('SUBSCRIBED')
    expect(await notices.send({ type: 'broadcast', event: 'hi', payload: {} })).toBe('error')

    // Anna sends last. When her message is the only one in the list, Ben's on the public namesake
    // never got in.
    await desk.send({ type: 'broadcast', event: 'hi', payload: { from: 'anna' } })
    await vi.waitFor(() => expect(heard).toEqual([{ from: 'anna' }]))
  })
})

describe('presence', () => {
  const shown = (channel: RealtimeChannel) =>
    Object.values(channel.presenceState<{ at: string }>())
      .flat()
      .map(({ at }) => at)

  it('shows who is in a channel, and tells of each change until a member leaves or loses its line', async () => {
    const hall = (client: SupabaseClient, key: string) =>
      client.channel('hall', { config: { presence: { key, enabled: true } } })
    const [first, second, third] = [await signIn(anna), await signIn(anna), await signIn(ben)]
    // Office and phone share one key, like two tabs of the same person, and must still come and go
    // separately.
    const [office, phone, late] = [hall(first, 'anna'), hall(second, 'anna'), hall(third, 'ben')]
    expect([await join(office), await join(phone)]).toEqual(['SUBSCRIBED', 'SUBSCRIBED'])
    expect(await office.track({ at: 'office' })).toBe('ok')
    await phone.track({ at: 'phone' })

    const told: string[] = []
    late.on('presence', { event: 'join' }, ({ newPresences }) =>
      told.push(...newPresences.map(({ at }) => `+${at}`)),
    )
    late.on('presence', { event: 'leave' }, ({ leftPresences }) =>
      told.push(...leftPresences.map(({ at }) => `-${at}`)),
    )
    await join(late)
    // Only now does the newcomer have the full state; changes from here on come as differences.
    await vi.waitFor(() => expect(shown(late)).toEqual(['office', 'phone']))
    await office.track({ at: 'till' })
    await first.removeChannel(office)
    // Here the whole connection ends instead of one channel being left, and phone must vanish all
    // the same.
    await second.realtime.disconnect()
    await late.track({ at: 'door' })
    await late.untrack()
    await vi.waitFor(() =>
      expect(told).toEqual(['+office', '+phone', '+till', '-office', '-till', '-phone', '+door', '-door']),
    )
  })

  it('is told and seen in a private channel by whom its rules name', async () => {
    const lobby = async (token?: string) => {
      // With a token the client has no person signed in: the watcher is only an id in that token
      // and in the policy.
      const client = await signIn(token ? undefined : anna)
      if (token) await client.realtime.setAuth(token)
      return client.channel('lobby', { config: { private: true, presence: { key: 'x', enabled: true } } })
    }
    const member = await lobby()
    const watcher = await lobby(await backend.context.signToken({ sub: WATCHER, role: 'authenticated' }, 60))
    expect([await join(member), await join(watcher)]).toEqual(['SUBSCRIBED', 'SUBSCRIBED'])
    expect(await member.track({ at: 'desk' })).toBe('ok')
    await vi.waitFor(() => expect(shown(watcher)).toEqual(['desk']))
    // The member may tell its presence but not see any, its own included.
    expect(shown(member)).toEqual([])

    const notices = (await signIn(ben)).channel('notices', { config: { private: true } })
    await join(notices)
    expect(await notices.track({ at: 'desk' })).toBe('error')
  })
})

describe('connections', () => {
  it('follow the newest token of a channel, and end it with the last', async () => {
    const client = await signIn()
    const heard: Heard[] = []
    const states: string[] = []
    const claims = { sub: anna.id, role: 'authenticated' }
    await client.realtime.setAuth(await backend.context.signToken(claims, 60))
    const channel = client
      .channel('expiring')
      .on(
        'postgres_changes' as never,
        { event: 'INSERT', schema: 'public', table: 'live_orders' } as never,
        (change: Heard) => {
          heard.push(change)
        },
      )
    // The promise settles at the first status, while the list goes on collecting the later ones.
    await new Promise((joined) => channel.subscribe((status) => joined(states.push(status))))
    await client.realtime.setAuth(await backend.context.signToken({ ...claims, sub: ben.id }, 2))
    // The server sends no reply to a newer token, so there is nothing to wait for but time.
    await new Promise((passed) => setTimeout(passed, 200))
    await run('insert into live_orders values (30, $1), (31, $2)', anna.id, ben.id)
    await vi.waitFor(() => expect(told(heard)).toEqual(['INSERT 31']))
    await vi.waitFor(() => expect(states).toEqual(['SUBSCRIBED', 'CHANNEL_ERROR']), 4000)
    // Ben could read this row, so it goes unheard only because the channel has ended.
    await run('insert into live_orders values (32, $1)', ben.id)
    await new Promise((passed) => setTimeout(passed, 200))
    expect(heard).toHaveLength(1)
  })

  it('are refused at an address that is none, and the process lives on', async () => {
    const { hostname, port } = new URL(backend.url)
    const socket = connect(Number(port), hostname)
    // A path of two slashes can't be parsed as an address, and ordinary clients would not send it,
    // so the request is written by hand.
    socket.write('GET // HTTP/1.1\r\nHost: x\r\nConnection: Upgrade\r\nUpgrade: websocket\r\n\r\n')
    // Without resume the answer would stay unread and the close might never be seen.
    await new Promise((closed) => socket.on('close', closed).resume())
    expect(await join((await signIn()).channel('after'))).toBe('SUBSCRIBED')
  })

  it('are refused without a key, and cut when the client stops reading', async () => {
    const stranger = new WebSocket(socketAddress('wrong'))
    expect(await new Promise((failed) => stranger.on('error', failed))).toMatchObject({
      message: expect.stringContaining('401'),
    })

    const deaf = new WebSocket(socketAddress())
    await new Promise((opened) => deaf.on('open', opened))
    deaf.send(JSON.stringify(['1', '1', 'realtime:flood', 'phx_join', {}]))
    await new Promise((answered) => deaf.once('message', answered))
    deaf.pause()
    const sender = serviceClient(backend)
    const closed = new Promise((resolve) => deaf.on('close', resolve))
    const page = 'x'.repeat(3_000_000)
    // Twelve pages of 3 MB make 36 MB, well over the backlog of 16 MiB that the server allows,
    // with room for what the network buffers hold.
    for (let sent = 0; sent < 12; sent++) await sender.channel('flood').httpSend('page', { page })
    // A paused socket wouldn't notice that it was cut.
    deaf.resume()
    // Code 1006 means that the line went without a closing handshake, which is how terminate ends
    // it.
    expect(await closed).toBe(1006)
  })
})
