import { useLocation } from 'react-router'

/** The academy's address with one thing chosen anew: what is read has an entry in the browser's history. */
export function useAcademyPath(): (key: 'article' | 'category', id: string | null) => string {
  const { pathname, search } = useLocation()
  return (key, id) => {
    const params = new URLSearchParams(search)
    if (id) params.set(key, id)
    else params.delete(key)
    return `${pathname}?${params}`
  }
}
