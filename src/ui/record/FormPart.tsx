import { type ReactNode, useMemo, useRef } from 'react'
import { type RecordFrame, RecordFrameContext } from './frame'
import { type CloseGuard, mayClose } from './useLeaveGuard'

interface FormPartProps {
  /** Where the page asks before it puts something else in its place. */
  guard?: CloseGuard
  /** Once nothing is lost by it. */
  onLeave?: () => void
  /** One of several forms on a page: its buttons stand in its own card, not at the foot of the window. */
  inCard?: boolean
  children: ReactNode
}

/** A `RecordForm` among other things on a page. What it saves is read again by the `refresh` of its form. */
export function FormPart({ guard: given, onLeave, inCard, children }: FormPartProps) {
  const own: CloseGuard = useRef(null)
  const guard = given ?? own
  const latest = useRef(onLeave)
  latest.current = onLeave
  const frame = useMemo(
    (): RecordFrame => ({
      kind: 'page',
      isPart: true,
      inCard,
      guard,
      onSaved: () => {},
      async leave() {
        if (latest.current && (await mayClose(guard))) latest.current()
      },
    }),
    [guard, inCard],
  )
  return <RecordFrameContext value={frame}>{children}</RecordFrameContext>
}
