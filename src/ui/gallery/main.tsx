import { createRoot } from 'react-dom/client'
import '@/ui/theme.css'
import { Gallery } from '@/ui/gallery/Gallery'
import { installFastTapLock } from '@/ui/touch/fastTap'

installFastTapLock(() => window.location.pathname)
createRoot(document.getElementById('root')!).render(<Gallery />)
