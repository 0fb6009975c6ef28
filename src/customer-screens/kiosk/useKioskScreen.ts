import { useEffect, useLayoutEffect } from 'react'
import { useTillDensity } from '@/ui/touch/density'
import { keepAwake } from '@/ui/touch/keepAwake'

/** As large as on a 10-inch tablet at least. A tall screen is looked at from further away, and all of it grows alike. */
const TEXT_SIZE = 'max(16px, calc((100vw + 100vh) / 133))'

/** Makes the whole page one that is read and touched standing. */
export function useKioskScreen(): void {
  useTillDensity()
  useEffect(keepAwake, [])
  useLayoutEffect(() => {
    const { style } = document.documentElement
    style.fontSize = TEXT_SIZE
    return () => void style.removeProperty('font-size')
  }, [])
}
