import { useQuery } from '@tanstack/react-query'
import { useEffect } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { ReportExportRegistry } from '@/frame/output/exportRegistry'
import { generationTime } from '@/frame/output/paperLook'
import { keptBooksOf } from './books'

interface BookPaper {
  /** Of the element that is printed. */
  id: string
  title: string
  bookId: string
  /** Of the book's stores, the one that the figures are of. */
  store?: string
  subtitle?: string
  period?: string
}

/** Heads a paper with whose figures it holds: a company may keep several books. */
export function useBookPaper({ id, title, bookId, store, subtitle, period }: BookPaper): void {
  const { tenantName } = usePortalContext().context
  const { data: books } = useQuery(keptBooksOf(undefined))
  const book = books?.find((each) => each.id === bookId)?.name
  const branch = store ?? (book === tenantName ? undefined : book)
  useEffect(() => {
    ReportExportRegistry.setMeta(id, {
      ...{ title, subtitle, organisation: tenantName, branch, period },
      generatedAt: generationTime(),
    })
  }, [id, title, subtitle, tenantName, branch, period])
}
