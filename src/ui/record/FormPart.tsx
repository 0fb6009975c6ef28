import { type ReactNode, useMemo, useRef } from 'react'
import { type RecordFrame, RecordFrameContext } from './frame'

/** A `RecordForm` among other things on a page. What it saves is read again by the `refresh` of its form. */
export function FormPart({ children }: { children: ReactNode }) {
  const guard = useRef<RecordFrame['guard']['current']>(null)
  const frame = useMemo(
    (): RecordFrame => ({ kind: 'page', isPart: true, guard, onSaved: () => {}, leave: () => {} }),
    [],
  )
  return <RecordFrameContext value={frame}>{children}</RecordFrameContext>
}
