import { createRoot } from 'react-dom/client'
import '@/ui/theme.css'
import { installFastTapLock } from '@/ui/fastTap'
import { Gallery } from '@/ui/gallery/Gallery'

installFastTapLock(() => window.location.pathname)
createRoot(document.getElementById('root')!).render(<Gallery />)
