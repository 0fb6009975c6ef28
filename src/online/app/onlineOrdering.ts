/*
 * Turns a branch's online ordering rows from four tables into one editable object, checks it and
 * sends it back in a single procedure call. Reading fills gaps with default values. Saving checks
 * nothing itself, so faultsOf has to run before it. The storedAt of the read must travel along
 * unchanged, since the save passes it on as read_at.
 */
import { backendClient } from '@/core/backendClient'
import type { Json } from '@/core/database.types'
import { newId } from '@/shared/ids'

/**
 * The place in this list is the day's number: reading matches it with day_of_week and saving sends
 * it back as such. Another order would give each moved day the hours of a different one.
 */
export const DAYS_OF_WEEK = [
  'Sunday',
  'Monday',
  'Tuesday',
  'Wednesday',
  'Thursday',
  'Friday',
  'Saturday',
] as const

export interface OnlineDay {
  isClosed: boolean
  opensAt: string
  closesAt: string
  isOnline: boolean
  firstOnline: string
  /** Exclusive. */
  lastOnline: string
  /** Null for the branch's own number. */
  maxOrders: number | null
  /** Nobody has ever saved hours for it: what stands there is a suggestion. */
  isSuggested: boolean
}

export interface BlockedPeriod {
  /**
   * Stays on this side: saving sends a block's day, times and label without it.
   */
  id: string
  day: number
  startsAt: string
  endsAt: string
  label: string
}

export interface OnlineOrdering {
  /** When it was stored; null where nobody has yet. A backend of an earlier release doesn't say it. */
  storedAt: string | null | undefined
  isEnabled: boolean
  /**
   * A null prep or cut-off time is checked and saved as 0, whereas a null slot interval or order
   * count is a fault.
   */
  prepMinutes: number | null
  cutoffMinutes: number | null
  slotMinutes: number | null
  ordersPerSlot: number | null
  /** Sunday first. */
  days: OnlineDay[]
  blocks: BlockedPeriod[]
}

/** Times of the day come with their seconds. */
const clock = (time: string | null, otherwise: string) => time?.slice(0, 5) || otherwise

/** Half of it must not be taken for the whole: what is missing would be saved as if somebody had removed it. */
export async function readOnlineOrdering(branchId: string): Promise<OnlineOrdering> {
  // Each query throws on its own error and Promise.all rejects with the first, so the object is
  // built from four answers or not at all.
  const [{ data: settings }, { data: hours }, { data: windows }, { data: blocks }] = await Promise.all([
    backendClient
      .from('branch_online_order_settings')
      .select()
      .eq('branch_id', branchId)
      .maybeSingle()
      .throwOnError(),
    backendClient.from('branch_trading_hours').select().eq('branch_id', branchId).throwOnError(),
    backendClient
      .from('branch_collection_time_slots')
      .select()
      .eq('branch_id', branchId)
      .order('starts_at')
      .throwOnError(),
    backendClient
      .from('branch_collection_blocked_ranges')
      .select()
      .eq('branch_id', branchId)
      .order('day_of_week')
      .order('starts_at')
      .throwOnError(),
  ])
  return {
    storedAt: settings ? settings.updated_at : null,
    isEnabled: settings?.is_enabled === true,
    prepMinutes: settings?.prep_time_minutes ?? 20,
    cutoffMinutes: settings?.cutoff_minutes ?? 15,
    slotMinutes: settings?.slot_interval_minutes ?? 15,
    ordersPerSlot: settings?.default_max_orders_per_slot ?? 5,
    days: DAYS_OF_WEEK.map((_, day) => {
      // A day without a row gets 08:00 to 17:00, counts as open and is marked as suggested.
      const open = hours.find(({ day_of_week }) => day_of_week === day)
      // Still sorted by start, as the query ordered them, so the first window gives the day's
      // start and the last its end. Windows of 09:00–11:00 and 14:00–16:00 read as 09:00 to 16:00,
      // with the first one's order limit, and one enabled window is enough to put the day online.
      const online = windows.filter(({ day_of_week }) => day_of_week === day)
      return {
        isClosed: open?.is_closed === true,
        opensAt: clock(open?.opens_at ?? null, '08:00'),
        closesAt: clock(open?.closes_at ?? null, '17:00'),
        isOnline: online.some(({ is_enabled }) => is_enabled),
        firstOnline: clock(online[0]?.starts_at ?? null, '08:00'),
        lastOnline: clock(online.at(-1)?.ends_at ?? null, '16:00'),
        maxOrders: online[0]?.max_orders ?? null,
        isSuggested: !open,
      }
    }),
    blocks: blocks.map(({ id, day_of_week, starts_at, ends_at, label }) => ({
      id,
      day: day_of_week,
      startsAt: clock(starts_at, ''),
      endsAt: clock(ends_at, ''),
      label: label ?? '',
    })),
  }
}

export const newBlock = (): BlockedPeriod => ({
  id: newId(),
  day: 1,
  startsAt: '13:00',
  endsAt: '14:00',
  label: '',
})

/**
 * Null, NaN and fractions fail along with numbers out of range: 7.5 is refused between 5 and 120,
 * while both limits themselves pass.
 */
const isWithin = (value: number | null, least: number, most: number) =>
  value !== null && Number.isInteger(value) && value >= least && value <= most

/** An empty time is before nothing. */
const isBefore = (one: string, other: string) => one !== '' && one < other

/**
 * An empty list means that no fault was found. Closed days are passed over whatever their times
 * say, and a blocked period is checked for its own start and end, not against trading hours or
 * other periods.
 */
export function faultsOf({ days, blocks, ...settings }: OnlineOrdering): string[] {
  const faults: (string | false)[] = [
    !isWithin(settings.slotMinutes, 5, 120) && 'Slot interval must be between 5 and 120 minutes.',
    !isWithin(settings.ordersPerSlot, 1, 100) && 'Default orders per slot must be between 1 and 100.',
    Math.min(settings.prepMinutes ?? 0, settings.cutoffMinutes ?? 0) < 0 &&
      'Prep and cut-off minutes cannot be negative.',
    ...days.flatMap((day, place) => (day.isClosed ? [] : faultsOfDay(day, DAYS_OF_WEEK[place]!))),
    ...blocks.map(
      ({ startsAt, endsAt }, place) =>
        !isBefore(startsAt, endsAt) && `Blocked period ${place + 1}: start must be before end.`,
    ),
  ]
  return faults.filter((fault) => fault !== false)
}

function faultsOfDay(day: OnlineDay, name: string): (string | false)[] {
  const { opensAt, closesAt, firstOnline, lastOnline, maxOrders } = day
  // Text comparison puts times in order because they are zero-padded to HH:MM. With opening at
  // 08:00, a window from 07:30 is outside; one that ends exactly at closing time is inside.
  const isOutside = firstOnline < opensAt || lastOnline > closesAt
  return [
    !isBefore(opensAt, closesAt) && `${name}: opening time must be before closing time.`,
    ...(day.isOnline
      ? [
          !isBefore(firstOnline, lastOnline) && `${name}: the online window must open before it ends.`,
          isOutside && `${name}: online collection times must sit inside trading hours.`,
          maxOrders !== null && !isWithin(maxOrders, 1, 100) && `${name}: orders per slot must be 1–100.`,
        ]
      : []),
  ]
}

/** Refused once somebody else has saved it since it was read. */
export async function saveOnlineOrdering(branchId: string, ordering: OnlineOrdering): Promise<void> {
  // Days and blocks go as whole lists, not as changes. The isSuggested mark is left out, so
  // suggested hours are sent just like saved ones. A refusal by the procedure rejects the promise
  // through throwOnError.
  await backendClient
    .rpc('save_branch_online_ordering', {
      p_branch_id: branchId,
      p_settings: {
        is_enabled: ordering.isEnabled,
        prep_time_minutes: ordering.prepMinutes ?? 0,
        cutoff_minutes: ordering.cutoffMinutes ?? 0,
        slot_interval_minutes: ordering.slotMinutes,
        default_max_orders_per_slot: ordering.ordersPerSlot,
        read_at: ordering.storedAt,
      } as Json,
      p_hours: ordering.days.map((day, day_of_week) => ({
        day_of_week,
        is_closed: day.isClosed,
        opens_at: day.opensAt,
        closes_at: day.closesAt,
        first_online: day.firstOnline,
        last_online: day.lastOnline,
        online_enabled: day.isOnline,
        max_orders: day.maxOrders,
      })),
      p_blocks: ordering.blocks.map(({ day, startsAt, endsAt, label }) => ({
        day_of_week: day,
        starts_at: startsAt,
        ends_at: endsAt,
        label: label.trim() || null,
      })),
    })
    .throwOnError()
}
