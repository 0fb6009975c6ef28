import { useEffect, useState } from 'react'

const TYPING_PAUSE_MS = 200

/** A value once nobody has changed it for a moment: only what stands at the end of typing is worth a request. */
export function useSettled<Value>(value: Value, pauseMs = TYPING_PAUSE_MS): Value {
  const [settled, settle] = useState(value)
  useEffect(() => {
    const timer = setTimeout(() => settle(value), pauseMs)
    return () => clearTimeout(timer)
  }, [value, pauseMs])
  return settled
}
