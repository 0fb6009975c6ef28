/*
 * Shows the enterprise page within the application and lends the document its title and
 * description while mounted.
 */
import { useEffect } from 'react'
import { SiteInApplication } from '@/core/site/SiteInApplication'
import { Enterprise } from './Enterprise'
import { ENTERPRISE_DESCRIPTION, ENTERPRISE_TITLE } from './enterpriseHead'

/**
 * Creates the tag if the document has none, so the caller has an element to write to. A tag made
 * here stays in the head afterwards.
 */
function descriptionElement(): HTMLMetaElement {
  const known = document.querySelector<HTMLMetaElement>('meta[name="description"]')
  if (known) return known
  const made = document.createElement('meta')
  made.name = 'description'
  document.head.append(made)
  return made
}

/** Inside the application. Visitors who come straight to its address get it as a page by itself. */
export default function EnterprisePage() {
  useEffect(() => {
    // Read before being overwritten, since the cleanup puts these values back.
    const title = document.title
    const element = descriptionElement()
    const description = element.content
    document.title = ENTERPRISE_TITLE
    element.content = ENTERPRISE_DESCRIPTION
    return () => {
      document.title = title
      element.content = description
    }
  }, [])

  return (
    <SiteInApplication>
      <Enterprise />
    </SiteInApplication>
  )
}
