/*
 * Checks the parts of a support session one by one: which screen a page counts as, what an agent's
 * input may do, when a lost side counts as gone, when a secret field is open, which left-over
 * sessions are ended, and how page events are batched. Time is fake throughout, so each limit is
 * tested from both sides by advancing the clock. The server call is replaced by a spy, and
 * realtime channels and browser locks by small objects that record or imitate just what the tests
 * need.
 */
import type { RealtimeChannel } from '@supabase/supabase-js'
import { render } from '@testing-library/react'
import { useState } from 'react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { Guest, OwnLine } from '@/core/support/ownLine'
import { type RemoteInput, watchOtherSide } from '@/core/support/remoteSupport'
import { watchConnection } from '@/core/support/screenShare'
import { startMirrorStream } from './mirrorStream'
import { applyRemoteInput } from './remoteInput'
import { watchSecrets } from './secrets'
import { supportDeviceFor } from './supportDevice'
import { endLeftOver, startSession } from './supportSession'

/**
 * Hoisted because `vi.mock` is moved above the imports, and its factory needs this spy to exist by
 * then. It answers every request with an empty object.
 */
const asked = vi.hoisted(() => vi.fn(async (..._: unknown[]) => ({})))
vi.mock('@/core/serverFunctions', async (original) => ({
  ...(await original<object>()),
  callServerFunction: asked,
}))

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
  localStorage.clear()
  // A PIN field left in the body by one test would make the next one start with a secret open.
  document.body.replaceChildren()
})

it('knows which screen a page is', () => {
  const keys = (...pages: string[]) =>
    pages.map((page) => {
      const [path, search = ''] = page.split('?')
      const device = supportDeviceFor(path!, search)
      return device && `${device.deviceKey} ${device.label}`
    })
  // The first two have no terminal session yet, `/kds/b1` lacks a station, and the pair code `%20`
  // is empty once trimmed.
  expect(keys('/pos', '/kiosk', '/dashboard', '/kitchen', '/kds/b1', '/customer-display?pair=%20')).toEqual(
    Array(6).fill(null),
  )
  // The empty terminal code makes the labels fall back to the first eight characters of the id,
  // `01234567`.
  localStorage.setItem('terminal_session', JSON.stringify({ terminal_id: '0123456789', terminal_code: '' }))
  expect(keys('/pos', '/kiosk', '/kds/b1/station-123', '/customer-display?pair=%20ab12%20')).toEqual([
    'pos:0123456789 POS · 01234567',
    'kiosk:0123456789 Kiosk · 01234567',
    'kds:b1:station-123 KDS · station-',
    'display:AB12 Customer Display · AB12',
  ])
})

/**
 * A controlled input that upper-cases: `thandi` can only become `THANDI` if the agent's text goes
 * through React's change handler and not just into the DOM.
 */
function Page({ onClick }: { onClick: () => void }) {
  const [name, setName] = useState('')
  return (
    <>
      <a href="#away">
        <b id="in-link">Away</b>
        <span data-remote-block>
          <b id="twice">Door</b>
        </span>
      </a>
      <button type="button" onClick={onClick}>
        <svg id="drawing" />
      </button>
      <input id="name" value={name} onChange={(event) => setName(event.target.value.toUpperCase())} />
    </>
  )
}

it('does what an agent does, but not to what is protected', () => {
  const clicked = vi.fn()
  render(<Page onClick={clicked} />)
  const scrolled = vi.spyOn(window, 'scrollTo').mockImplementation(() => {})
  // A target is judged by what surrounds it too: `#in-link` is refused for its link, and `#twice`,
  // inside both a link and a blocked span, for the span. `>>` is no valid selector and must count
  // as not found instead of throwing. `#drawing` is an SVG, so its click has to reach the button
  // around it.
  const cases: [Partial<RemoteInput>, object][] = [
    [
      { kind: 'click', selector: '#in-link' },
      { blocked: true, reason: 'selector_blocked:a[href]' },
    ],
    [
      { kind: 'click', selector: '#twice' },
      { blocked: true, reason: 'selector_blocked:[data-remote-block]' },
    ],
    [
      { kind: 'click', selector: '#nobody' },
      { applied: false, reason: 'target_not_found' },
    ],
    [
      { kind: 'click', selector: '>>' },
      { applied: false, reason: 'target_not_found' },
    ],
    [
      { kind: 'drag' as 'click', selector: '#name' },
      { applied: false, reason: 'unknown_kind' },
    ],
    [{ kind: 'click', selector: '#drawing' }, { applied: true }],
    [{ kind: 'text', selector: '#name', value: 'thandi' }, { applied: true }],
    [{ kind: 'scroll', x: 0, y: 40 }, { applied: true }],
  ]
  for (const [input, result] of cases) {
    expect(applyRemoteInput({ ts: 0, ...input } as RemoteInput), JSON.stringify(input)).toMatchObject(result)
  }
  // While somebody types a PIN, the agent's copy stands still.
  const pad = document.createElement('input')
  // Sets an empty `data-secret` attribute, which is enough to match `SECRET_FIELDS`. The same
  // click on `#drawing` that was applied above is now blocked, so `clicked` stays at one call.
  pad.dataset.secret = ''
  document.body.append(pad)
  expect(applyRemoteInput({ kind: 'click', selector: '#drawing', ts: 0 })).toMatchObject({ blocked: true })
  expect(clicked).toHaveBeenCalledOnce()
  expect(document.querySelector('#name')).toHaveValue('THANDI')
  expect(scrolled).toHaveBeenCalledOnce()
})

it('gives a line time to heal, and nobody who is gone more than half a minute', () => {
  const lost = vi.fn()
  const watch = watchConnection(lost)
  watch.changed('disconnected')
  vi.advanceTimersByTime(14_000)
  // Coming back after 14 seconds cancels the countdown; the second break starts a new one, which
  // runs its full 15 seconds.
  watch.changed('connected')
  vi.advanceTimersByTime(60_000)
  expect(lost).not.toHaveBeenCalled()
  watch.changed('disconnected')
  vi.advanceTimersByTime(15_000)
  expect(lost).toHaveBeenCalledExactlyOnceWith('disconnected')

  let there: object = {}
  // Reads `there` anew on each call, so assigning to the variable is how somebody enters or
  // leaves.
  const channel = { state: 'joined', presenceState: () => there } as unknown as RealtimeChannel
  const [agentGone, deviceGone] = [vi.fn(), vi.fn()]
  // The first argument is the side that watches, not the one watched: `device` waits for the
  // agent, `agent` for the device.
  watchOtherSide('device', () => channel, agentGone)
  watchOtherSide('agent', () => channel, deviceGone)
  vi.advanceTimersByTime(20_000)
  there = { agent: [] }
  vi.advanceTimersByTime(60_000)
  expect(agentGone).not.toHaveBeenCalled()
  there = {}
  // Absence counts from when the agent was last there: 25 seconds are still allowed, 35 are not.
  // The 20 seconds before he came don't add to it.
  vi.advanceTimersByTime(25_000)
  expect(agentGone).not.toHaveBeenCalled()
  vi.advanceTimersByTime(10_000)
  expect(agentGone).toHaveBeenCalledOnce()
  // The screen has never come: somebody may still be asking himself whether to allow it.
  expect(deviceGone).not.toHaveBeenCalled()
})

it('knows while somebody types a secret, and for a moment after', async () => {
  const told: boolean[] = []
  const stop = watchSecrets((isOpen) => told.push(isOpen))
  const field = document.createElement('input')
  document.body.append(field)
  await vi.advanceTimersByTimeAsync(1000)
  expect(told).toEqual([false])
  field.type = 'password'
  // Advancing by nothing still lets pending microtasks run, and a `MutationObserver` reports in
  // one of those.
  await vi.advanceTimersByTimeAsync(0)
  expect(told).toEqual([false, true])
  field.remove()
  // The field is gone, but the page counts as secret for 500 ms more: still so at 400, over at
  // 600.
  await vi.advanceTimersByTimeAsync(400)
  expect(told).toEqual([false, true])
  await vi.advanceTimersByTimeAsync(200)
  expect(told).toEqual([false, true, false])
  stop()
})

it('ends what a closed window has left open, and nothing that another one still shows', async () => {
  const held = new Set<string>()
  vi.stubGlobal('navigator', {
    locks: {
      // Imitates the two ways in which locks are asked for. With options, the callback gets null
      // if the name is held; without them, the name is taken and stays in `held` until the test
      // clears it, even when the callback has finished.
      async request(name: string, ...rest: unknown[]) {
        const work = rest.at(-1) as (lock: object | null) => unknown
        if (rest.length === 2) return work(held.has(name) ? null : {})
        held.add(name)
        await work({})
      },
    },
  })
  const till = { identity: {}, screenRequests: 'support-screen-req:pos:1' } as OwnLine
  const kitchen = { identity: {}, screenRequests: 'support-screen-req:kds:1:2' } as OwnLine
  await startSession(till, 'shown')
  // Forgets the call that started the session, so that only calls for its end are counted.
  asked.mockClear()
  await endLeftOver(till)
  expect(asked).not.toHaveBeenCalled()
  // Stands for the window being closed: its lock is gone, while its entry in the store remains.
  // The kitchen screen then finds that entry but leaves it alone, as it was written for another
  // screen.
  held.clear()
  await endLeftOver(kitchen)
  expect(asked).not.toHaveBeenCalled()
  await endLeftOver(till)
  // The first call has removed the entry, so this one finds nothing and the end is told once.
  await endLeftOver(till)
  const end = { sessionId: 'shown', step: 'end', outcome: 'ended', reason: 'device_restarted' }
  expect(asked).toHaveBeenCalledExactlyOnceWith('support-session', end, expect.anything())
  vi.unstubAllGlobals()
})

it('streams a page in batches from when the agent is there, and the rest before it says goodbye', async () => {
  const sent: string[] = []
  const hear: Record<string, (message: object) => void> = {}
  const channel = {
    state: 'joined',
    socket: { isConnected: () => true },
    presenceState: () => ({ agent: [] }),
    track: async () => {},
    // Keeps the callback by type so that the test can play the server, and returns the channel
    // because calls to `on` are chained.
    on(type: string, _: object, callback: (message: object) => void) {
      hear[type] = callback
      return channel
    },
    send: ({ event, payload }: { event: string; payload: { batch?: unknown[] } }) =>
      sent.push(`${event} ${payload.batch?.length ?? ''}`.trim()),
  }
  const join = (guest: Guest) => {
    guest.enter(channel as unknown as RealtimeChannel)
    guest.onOpen?.(channel as unknown as RealtimeChannel)
    return () => void sent.push('left')
  }
  // Does nothing until the recorder is started; from then on it is the stream's own function, and
  // the test uses it as the page's events.
  let emit = (_: object) => {}
  const record = vi.fn((options: { emit: typeof emit }) => {
    emit = options.emit
    return () => {}
  })
  const nothing = () => {}
  const stream = startMirrorStream({ join } as unknown as OwnLine, {
    sessionId: 's1',
    recorder: { record } as never,
    onInput: nothing,
    onBye: nothing,
    onGone: nothing,
    onTooLarge: nothing,
  })
  expect(record).not.toHaveBeenCalled()
  // Recording waits for this join message; that the presence state already lists an agent has not
  // started it.
  hear.presence!({ key: 'agent' })
  emit({})
  await vi.advanceTimersByTimeAsync(399)
  expect(sent).toEqual([])
  await vi.advanceTimersByTimeAsync(1)
  expect(sent).toEqual(['events 1'])
  // These 35 events leave as batches of 30 and 5, both ahead of `bye` and of leaving the channel.
  // The event emitted after `stop` adds nothing.
  for (let event = 0; event < 35; event++) emit({})
  await vi.advanceTimersByTimeAsync(0)
  stream.stop()
  emit({})
  await vi.advanceTimersByTimeAsync(1000)
  expect(sent).toEqual(['events 1', 'events 30', 'events 5', 'bye', 'left'])
})
