import { useQuery } from '@tanstack/react-query'
import { clockTime } from '@/shared/clockTime'
import { attend, isRegisteredTerminal, ON_SHIFT } from '@/terminal/attendance/staffClock'
import { Avatar } from '@/ui/figures/Avatar'

/** Between two sign-ins of a busy hour hardly anybody comes or goes. */
const FRESH_FOR_MS = 60_000

/** The faces of who is at work. Offline it keeps showing the last that it was told. */
export function OnShift() {
  const { data: people = [] } = useQuery({
    queryKey: ON_SHIFT,
    queryFn: async () => (await attend()).onShift,
    enabled: isRegisteredTerminal(),
    staleTime: FRESH_FOR_MS,
  })
  return (
    // Keeps its place while it is empty: on an upright tablet the keypad stands below it.
    <section
      aria-labelledby="on-shift"
      className="mt-4 grid min-h-34 grid-rows-[auto_minmax(0,1fr)] content-start gap-3 low:mt-0 not-beside:[@media(height<60rem)]:hidden beside:min-h-0 beside:w-full"
    >
      <h2 id="on-shift" hidden={people.length === 0} className="text-muted-foreground text-sm">
        On shift
      </h2>
      {/* However many they are, the keypad stays where it is. */}
      <ul className="flex max-w-[calc(100vw-2rem)] gap-x-2 gap-y-4 overflow-x-auto overscroll-contain beside:flex-wrap beside:overflow-y-auto">
        {people.map(({ id, full_name, avatar_url, clock_in }) => (
          <li key={id} className="grid w-18 shrink-0 justify-items-center gap-1 text-center">
            <Avatar
              name={full_name || 'Staff'}
              src={avatar_url}
              className="size-14 bg-foreground/8 text-foreground text-lg"
            />
            <span className="w-full truncate text-sm">{(full_name || 'Staff').split(' ')[0]}</span>
            <span className="text-muted-foreground text-xs tabular-nums">{clockTime(clock_in)}</span>
          </li>
        ))}
      </ul>
    </section>
  )
}
