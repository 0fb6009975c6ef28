import { createRoot } from 'react-dom/client'
import '@/ui/theme.css'

createRoot(document.getElementById('root')!).render(
  <main className="p-6">
    <h1 className="text-2xl font-semibold">Tillora</h1>
  </main>,
)
