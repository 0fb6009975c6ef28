import { createRoot } from 'react-dom/client'
import { HashRouter } from 'react-router'
import '@/ui/theme.css'
import { Office } from '@/ui/gallery/Office'
import { NotifierArea, ToastArea } from '@/ui/layers/ToastAreas'
import { installFastTapLock } from '@/ui/touch/fastTap'

installFastTapLock(() => window.location.pathname)
const asked = new URLSearchParams(window.location.search)
document.documentElement.classList.toggle('dark', asked.has('dark'))
if (asked.has('till')) document.documentElement.dataset.density = 'till'

createRoot(document.getElementById('root')!).render(
  <>
    <ToastArea />
    <NotifierArea />
    <HashRouter>
      <Office />
    </HashRouter>
  </>,
)
