import { createRoot } from 'react-dom/client'
import { HashRouter, Route, Routes } from 'react-router'
import '@/ui/theme.css'
import { BranchDay } from '@/ui/gallery/reference/BranchDay'
import { Delivery } from '@/ui/gallery/reference/Delivery'
import { Frame } from '@/ui/gallery/reference/Frame'
import { PlainList } from '@/ui/gallery/reference/PlainList'
import { ProductList } from '@/ui/gallery/reference/ProductList'
import { ProductRecord } from '@/ui/gallery/reference/ProductRecord'
import { ReportOutput } from '@/ui/gallery/reference/ReportOutput'
import { SalesReport } from '@/ui/gallery/reference/SalesReport'
import { NotifierArea } from '@/ui/ToastAreas'

document.documentElement.classList.toggle('dark', new URLSearchParams(location.search).has('dark'))

createRoot(document.getElementById('root')!).render(
  <HashRouter>
    <NotifierArea />
    <Frame>
      <Routes>
        <Route path="/products" element={<ProductList />} />
        <Route path="/plain-list" element={<PlainList />} />
        <Route path="/products/:id" element={<ProductRecord />} />
        <Route path="/deliveries/:id" element={<Delivery />} />
        <Route path="/reports" element={<SalesReport />} />
        <Route path="/reports/output" element={<ReportOutput />} />
        <Route path="*" element={<BranchDay />} />
      </Routes>
    </Frame>
  </HashRouter>,
)
