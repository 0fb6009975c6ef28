import { QueryClientProvider } from '@tanstack/react-query'
import { createRoot } from 'react-dom/client'
import { HashRouter } from 'react-router'
import '@/ui/theme.css'
import { PortalProvider } from '@/core/portal/PortalProvider'
import { queryClient } from '@/core/routes/queryClient'
import { AuthProvider } from '@/core/session/AuthProvider'
import { FullScreens } from '@/ui/gallery/FullScreens'
import { fillHouse } from '@/ui/gallery/FullTill'
import { ToastArea } from '@/ui/layers/ToastAreas'
import { installFastTapLock } from '@/ui/touch/fastTap'

installFastTapLock(() => window.location.pathname)
document.documentElement.classList.toggle('dark', new URLSearchParams(window.location.search).has('dark'))
await fillHouse()

createRoot(document.getElementById('root')!).render(
  <QueryClientProvider client={queryClient}>
    <HashRouter>
      <AuthProvider>
        <PortalProvider>
          <FullScreens />
          <ToastArea />
        </PortalProvider>
      </AuthProvider>
    </HashRouter>
  </QueryClientProvider>,
)
