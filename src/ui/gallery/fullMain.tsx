import { createRoot } from 'react-dom/client'
import { HashRouter } from 'react-router'
import '@/ui/theme.css'
import { installFastTapLock } from '@/ui/fastTap'
import { FullScreens } from '@/ui/gallery/FullScreens'

installFastTapLock(() => window.location.pathname)
document.documentElement.classList.toggle('dark', new URLSearchParams(window.location.search).has('dark'))

createRoot(document.getElementById('root')!).render(
  <HashRouter>
    <FullScreens />
  </HashRouter>,
)
