/*
 * Shows the kitchen's open lines as order cards and sends the cook's bumps on their way. Lines
 * come from two sources, the board's own reading and the relay, and are merged into one list that
 * feeds the cards, the counts and the sounds. A bump goes back to the source of its line: relayed
 * ones to the relay, the others straight to a save. The relay can later hand bumps over to be
 * saved, and those run through the same `change` function. A link in place of a signed-in user is
 * passed along to both reading and saving.
 */
import { RefreshCw, Volume2, VolumeX } from 'lucide-react'
import { type ReactNode, useEffect, useMemo, useState, useSyncExternalStore } from 'react'
import { useOnline } from '@/core/connectivity/useOnline'
import { useAuth } from '@/core/session/AuthProvider'
import { canSound, onSoundChange } from '@/shared/alertAudio'
import { clockTime } from '@/shared/clockTime'
import { counted } from '@/shared/counted'
import type { KitchenBump } from '@/shared/kitchenMove'
import { Button } from '@/ui/Button'
import { notify } from '@/ui/layers/toast'
import { useSave } from '@/ui/record/useSave'
import { useTillDensity } from '@/ui/touch/density'
import { keepAwake } from '@/ui/touch/keepAwake'
import { useBoardLines } from './boardLines'
import {
  isStale,
  type KitchenBoardItem,
  ordersOf,
  type StationLink,
  updateKitchenItemStatus,
} from './kitchenLines'
import { useNewOrderChime, useOverdueAlarm } from './kitchenSounds'
import { OrderCard } from './OrderCard'
import { OrderColumns } from './OrderColumns'
import { useRelayLines } from './relayLines'
import { useClock } from './useClock'

interface KitchenBoardProps {
  branchId: string
  /** Without one the board shows the whole branch. */
  stationId?: string
  /**
   * Both rights default to true, so a board opened from a link has them; a caller with signed-in
   * staff must pass what the person really holds.
   */
  canBump?: boolean
  canCancel?: boolean
  /** Opened from a station's link: nobody is signed in, and the board asks in the link's name. */
  kdsToken?: string
  /** Called when the backend doesn't accept the link any more. */
  onLinkRefused?: () => void
  /** Stands in the place of the board's heading, and says the same. */
  children?: ReactNode
}

/** What a kitchen works from: one card an order, the longest waiting first. */
export function KitchenBoard({
  branchId,
  stationId,
  canBump = true,
  canCancel = true,
  kdsToken,
  onLinkRefused,
  children,
}: KitchenBoardProps) {
  useTillDensity()
  useEffect(keepAwake, [])
  const userId = useAuth().user?.id
  // Memoised so that the hooks below get the same object until a part of it changes. A token
  // without a station makes no link, and the board then works in the user's name.
  const link = useMemo(
    (): StationLink | undefined =>
      kdsToken && stationId ? { branchId, stationId, token: kdsToken } : undefined,
    [branchId, stationId, kdsToken],
  )
  const board = useBoardLines(branchId, stationId, link)
  // The one way to the server for a bump, used by a direct tap and by the relay alike. It takes
  // the stations from the latest reading and carries the user, the link, or neither.
  const change = (line: KitchenBoardItem, bump: KitchenBump) =>
    updateKitchenItemStatus({ line, bump, stations: board.stations, userId, link })
  const relay = useRelayLines({
    branchId,
    stationId,
    lines: board.lines,
    mayAsk: !link,
    // Bumps the relay has kept for a line that can now be saved.
    async onBumpLater(line, bumps) {
      try {
        // One after another, in the order given, since a later status builds on an earlier one.
        // With two bumps, the second is sent once the first has succeeded; if the first fails, the
        // second is dropped.
        for (const bump of bumps) await change(line, bump)
      } catch (error) {
        // Caught here, so the relay sees no failure and the cook gets a message instead.
        notify.error(error)
      }
      // Runs after success and failure alike, so the cards show what the server really holds, even
      // when only part of the bumps went through.
      void board.readAgain()
    },
  })
  // The line objects are kept as they are, not copied; `bumpLine` depends on that to recognise a
  // relayed line.
  const lines = useMemo(() => [...board.lines, ...relay.relayed], [board.lines, relay.relayed])
  const now = useClock()
  const sound = useSoundSetting()
  const isOffline = !useOnline()
  useNewOrderChime(lines, sound.isOn)
  useOverdueAlarm(lines, now, sound.isOn)
  // In an effect, because the callback makes the parent check the link again, and a parent must
  // not be changed while its child renders.
  useEffect(() => {
    if (board.isLinkRefused) onLinkRefused?.()
  }, [board.isLinkRefused, onLinkRefused])

  const saving = useSave(
    ({ line, bump }: { line: KitchenBoardItem; bump: KitchenBump }) => change(line, bump),
    {
      refresh: ['order_items'],
      success: {
        title: 'Status updated',
        description: 'Order item has been updated',
        // One message, however fast the cook is.
        id: 'kitchen-status',
      },
      failure: 'Error',
    },
  )
  // Relayed lines are recognised by identity, so the card must hand back the very object it was
  // given. For the other lines a second tap is ignored while the save of that same line is
  // running: a double tap on one item bumps it once, yet a tap on the next item goes through at
  // once.
  const bumpLine = (line: KitchenBoardItem, bump: KitchenBump) => {
    if (relay.relayed.includes(line)) relay.bump(line.id, bump)
    else if (!saving.isPending || saving.variables.line.id !== line.id) saving.mutate({ line, bump })
  }

  // Orders are counted here, not lines: one order with three stale lines adds 1. The "Active
  // Items" figure in the header counts lines.
  const stale = ordersOf(lines.filter((line) => isStale(line, now))).length
  const waiting = relay.relayed.length
  return (
    <div className="flex h-full min-h-0 flex-col bg-foreground/12">
      <header className="flex min-h-16 shrink-0 flex-wrap items-center gap-2 bg-card px-4 py-2">
        {children}
        <h1 className={children ? 'sr-only' : 'mr-4 font-semibold text-2xl'}>Kitchen Display</h1>
        <Button
          variant="outline"
          title={sound.isOn && sound.isHeard ? 'Mute alerts' : 'Enable alerts'}
          onClick={() => {
            // The touch itself brings back what the browser has taken away.
            if (!sound.isOn || sound.isHeard) sound.toggle()
          }}
        >
          {sound.isOn && sound.isHeard ? <Volume2 aria-hidden /> : <VolumeX aria-hidden />}
          {sound.isOn ? (sound.isHeard ? 'Sound on' : 'Tap for sound') : 'Muted'}
        </Button>
        <Button
          variant="outline"
          title="Hard refresh / pull latest"
          onClick={() => {
            // The message appears at once and doesn't wait for the reading; a failed reading shows
            // in the header as "Not updated since".
            void board.readAgain()
            notify('Refreshed', { description: 'Pulling latest orders…' })
          }}
        >
          <RefreshCw aria-hidden />
          Refresh
        </Button>
        <div className="ml-auto flex flex-wrap items-center justify-end gap-x-6 text-xl tabular-nums">
          {isOffline && <p className="font-semibold text-warning">Offline — relay active</p>}
          {board.outdatedSince !== null && (
            <p role="alert" className="font-semibold text-destructive">
              {board.outdatedSince
                ? `Not updated since ${clockTime(new Date(board.outdatedSince))}`
                : 'The orders could not be read'}
            </p>
          )}
          {waiting > 0 && <p>{counted(waiting, 'relay item')}</p>}
          {stale > 0 && (
            <p className="font-semibold text-destructive motion-safe:animate-pulse">
              {`${counted(stale, 'stale order')} (>10 min)`}
            </p>
          )}
          <p>{lines.length} Active Items</p>
        </div>
      </header>
      <main className="min-h-0 flex-1 overflow-y-auto p-3 [overflow-anchor:none]">
        <OrderColumns
          cards={ordersOf(lines).map(([saleId, ofOrder]) => [
            saleId,
            <OrderCard
              key={saleId}
              lines={ofOrder}
              now={now}
              canBump={canBump}
              canCancel={canCancel}
              changingId={saving.isPending ? saving.variables.line.id : undefined}
              onBump={bumpLine}
            />,
          ])}
        />
        {lines.length === 0 && (board.isLoading || board.outdatedSince === null) && (
          <p className="py-24 text-center text-2xl text-muted-foreground">
            {board.isLoading ? 'Loading kitchen orders...' : 'No active orders in the kitchen'}
          </p>
        )}
      </main>
    </div>
  )
}

const SOUND_KEY = 'kds-sound-enabled'

/**
 * Keeps two things apart: what the cook has chosen, and whether the browser lets the page sound at
 * present. The button needs both, for a board can be switched on and still be silent until it is
 * touched.
 */
function useSoundSetting() {
  // Anything but the stored word "false" means on, so a device that has stored nothing starts with
  // sound.
  const [isOn, setIsOn] = useState(() => localStorage.getItem(SOUND_KEY) !== 'false')
  const isHeard = useSyncExternalStore(onSoundChange, canSound)
  return {
    isOn,
    isHeard,
    // Stored as text because localStorage holds nothing else; the "false" written here is the word
    // looked for at the next start.
    toggle() {
      localStorage.setItem(SOUND_KEY, String(!isOn))
      setIsOn(!isOn)
    },
  }
}
