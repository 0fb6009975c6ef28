import { useEffect, useState } from 'react'

/** Becomes true once the page has all it needs: for parts that nobody waits for. */
export function usePageLoaded(): boolean {
  const [loaded, setLoaded] = useState(false)
  useEffect(() => {
    const note = () => setLoaded(true)
    if (document.readyState === 'complete') note()
    window.addEventListener('load', note)
    return () => window.removeEventListener('load', note)
  }, [])
  return loaded
}
