/*
 * Judges from a branch's settings, trading hours and collection windows whether collection times
 * can be offered there. schedulingOf reads the branches together with their related rows and hands
 * each to evaluateSchedulingReadiness, which works on its input alone and needs no server. Issues
 * decide whether a branch is ready; warnings are passed on beside them. The small helpers then sum
 * up several results or put day numbers into words.
 */
import { backendClient } from '@/core/backendClient'
import { readByIds } from '@/core/readPages'
import type { Row } from '@/core/writes'

type Settings = Pick<
  Row<'branch_online_order_settings'>,
  'is_enabled' | 'slot_interval_minutes' | 'default_max_orders_per_slot'
>
type TradingDay = Pick<Row<'branch_trading_hours'>, 'day_of_week' | 'is_closed'>
type CollectionWindow = Pick<
  Row<'branch_collection_time_slots'>,
  'day_of_week' | 'is_enabled' | 'starts_at' | 'ends_at'
>

/**
 * Lists that are null or left out count as empty and missing settings as not configured, so a
 * branch that nobody has set up gets a list of issues instead of an error.
 */
export interface SchedulingInput {
  branchId: string
  branchName: string
  branchCode?: string | null
  settings: Partial<Settings> | null
  tradingHours?: readonly TradingDay[] | null
  collectionWindows?: readonly CollectionWindow[] | null
  blockedRanges?: readonly unknown[] | null
}

/** Whether members can choose a time to collect at a branch. Days are numbered from Sunday. */
export interface SchedulingReadiness {
  branchId: string
  branchName: string
  branchCode: string | null
  acceptsOnlineOrders: boolean
  hasTradingHours: boolean
  openTradingDays: number[]
  hasEnabledCollectionWindows: boolean
  enabledWindowDays: number[]
  /** Windows that run from midnight to midnight: nobody collects at three in the morning. */
  placeholderWindowDays: number[]
  slotIntervalMinutes: number | null
  defaultMaxOrdersPerSlot: number | null
  blockedPeriodCount: number
  ready: boolean
  /** What keeps the branch from being ready. */
  issues: string[]
  /** What somebody should know all the same. */
  warnings: string[]
}

/**
 * Text isn't converted: '15' becomes null and is reported as not configured, not as out of range.
 */
const numberOf = (value: unknown) => (typeof value === 'number' ? value : null)

/**
 * Names each day once, in numeric order: rows for days 3, 1 and 1 give [1, 3]. The sort works on a
 * new array and leaves the rows as they were.
 */
const daysOf = (rows: readonly { day_of_week: number }[]) =>
  [...new Set(rows.map(({ day_of_week }) => day_of_week))].sort((one, other) => one - other)

/**
 * Reads the leading hours and minutes and ignores what follows: '23:59:00' gives 1439. Missing or
 * differently shaped text gives null, by way of the empty array that replaces a failed match.
 */
function minutesOf(time: string | null | undefined): number | null {
  const [, hours, minutes] = /^(\d{1,2}):(\d{2})/.exec(time ?? '') ?? []
  // Tests the matched texts, not their numbers, so midnight passes: '0:00' gives 0, not null.
  return hours && minutes ? Number(hours) * 60 + Number(minutes) : null
}

const LAST_MINUTE = 23 * 60 + 59

function isFullDayWindow({ starts_at, ends_at }: CollectionWindow): boolean {
  const [start, end] = [minutesOf(starts_at), minutesOf(ends_at)]
  // An end beyond the last minute counts too: '24:00' gives 1440. A start that can't be read is
  // null, not 0, and so never makes a full day.
  return start === 0 && end !== null && end >= LAST_MINUTE
}

const isWhole = (value: number, least: number, most: number) =>
  Number.isInteger(value) && value >= least && value <= most

export function evaluateSchedulingReadiness(input: SchedulingInput): SchedulingReadiness {
  const hours = input.tradingHours ?? []
  // Windows that are off drop out here, so they neither count as enabled nor cause the full-day
  // warning.
  const windows = (input.collectionWindows ?? []).filter(({ is_enabled }) => is_enabled === true)
  // A day is closed only where is_closed is true; a single open row is enough to list its day.
  const openTradingDays = daysOf(hours.filter(({ is_closed }) => is_closed !== true))
  const enabledWindowDays = daysOf(windows)
  const placeholderWindowDays = daysOf(windows.filter(isFullDayWindow))
  const acceptsOnlineOrders = input.settings?.is_enabled === true
  const interval = numberOf(input.settings?.slot_interval_minutes)
  const capacity = numberOf(input.settings?.default_max_orders_per_slot)

  // Each entry is a message or false, and the filter keeps the messages in this order. The
  // conditional entries report one cause at a time: no hours at all isn't also called closed, and
  // a missing interval isn't also called out of range. An interval of 4 or 7.5 gets the range
  // message.
  const issues = [
    hours.length === 0
      ? 'No trading hours saved for this branch — collection times cannot be validated.'
      : openTradingDays.length === 0 &&
        'Every saved trading day is marked closed — no collection times can be offered.',
    windows.length === 0 && 'No enabled online collection windows.',
    interval === null
      ? 'Slot interval not configured.'
      : !isWhole(interval, 5, 120) && 'Slot interval must be a whole number between 5 and 120 minutes.',
    capacity === null
      ? 'Default orders per slot not configured.'
      : !isWhole(capacity, 1, 100) && 'Default orders per slot must be a whole number between 1 and 100.',
  ].filter((issue) => issue !== false)
  // These leave ready untouched, so a branch with online ordering switched off can still be ready.
  const warnings = [
    placeholderWindowDays.length > 0 &&
      'Some collection windows run the full day (00:00–23:59) — these look like temporary test values.',
    !acceptsOnlineOrders && 'This branch is not currently accepting app or web orders.',
  ].filter((warning) => warning !== false)

  return {
    branchId: input.branchId,
    branchName: input.branchName,
    branchCode: input.branchCode ?? null,
    acceptsOnlineOrders,
    hasTradingHours: hours.length > 0,
    openTradingDays,
    hasEnabledCollectionWindows: windows.length > 0,
    enabledWindowDays,
    placeholderWindowDays,
    slotIntervalMinutes: interval,
    defaultMaxOrdersPerSlot: capacity,
    blockedPeriodCount: input.blockedRanges?.length ?? 0,
    ready: issues.length === 0,
    issues,
    warnings,
  }
}

/** Without a branch nothing is ready. */
export const allChecksReady = (results: readonly { ready: boolean }[]) =>
  results.length > 0 && results.every(({ ready }) => ready)

const WEEKDAYS = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat']

/**
 * Days [1, 3] give 'Mon, Wed'. No days join to an empty text, which becomes 'None'.
 */
export const formatWeekdays = (days: readonly number[]) =>
  days.map((day) => WEEKDAYS[day]).join(', ') || 'None'

/** Of the branches that a company's app takes orders for. */
export const schedulingOf = (customerId: string, branchIds: readonly string[]) => ({
  queryKey: ['branch_online_order_settings', 'readiness', customerId, branchIds],
  enabled: branchIds.length > 0,
  async queryFn() {
    // Rows are read a range at a time, so their order must not waver between reads. The id settles
    // it for branches of the same name, which could otherwise be skipped or read twice.
    const branches = await readByIds(branchIds, (ids, from, to) =>
      backendClient
        .from('branches')
        .select(
          `id, name, code,
          settings:branch_online_order_settings(is_enabled, slot_interval_minutes, default_max_orders_per_slot),
          tradingHours:branch_trading_hours(day_of_week, is_closed),
          collectionWindows:branch_collection_time_slots(day_of_week, is_enabled, starts_at, ends_at),
          blockedRanges:branch_collection_blocked_ranges(id)`,
        )
        .eq('customer_id', customerId)
        .in('id', ids)
        .order('name')
        .order('id')
        .range(from, to),
    )
    // The aliases in the select are the field names of SchedulingInput, which lets the related
    // rows be spread straight in. An alias renamed on its own would no longer reach the check.
    return branches.map(({ id, name, code, ...scheduling }) =>
      evaluateSchedulingReadiness({ branchId: id, branchName: name, branchCode: code, ...scheduling }),
    )
  },
})
