/*
 * Brings a visitors' page to life: hydrates its finished HTML with the component that `data-page`
 * names.
 */
import { hydrateRoot } from 'react-dom/client'
import './visitors.css'
import { VISITORS_PAGES } from './pages'
import { VisitorsPage } from './VisitorsPage'

const root = document.getElementById('root')!
void VISITORS_PAGES[root.dataset.page!]!().then((Page) => hydrateRoot(root, <VisitorsPage Page={Page} />))
