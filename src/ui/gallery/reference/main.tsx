import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { createRoot } from 'react-dom/client'
import { createHashRouter, Navigate, Route, RouterProvider, Routes, useParams } from 'react-router'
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

/** A record is named behind its list's address. */
function OpenProduct() {
  return <Navigate to={`/product?id=${useParams().id}`} replace />
}

function Pages() {
  return (
    <Frame>
      <Routes>
        <Route path="/products" element={<ProductList />} />
        <Route path="/plain-list" element={<PlainList />} />
        <Route path="/products/:id" element={<OpenProduct />} />
        <Route path="/product" element={<ProductRecord />} />
        <Route path="/deliveries/:id" element={<Navigate to="/delivery?id=4127" replace />} />
        <Route path="/delivery" element={<Delivery />} />
        <Route path="/reports" element={<SalesReport />} />
        <Route path="/reports/output" element={<ReportOutput />} />
        <Route path="*" element={<BranchDay />} />
      </Routes>
    </Frame>
  )
}

createRoot(document.getElementById('root')!).render(
  <QueryClientProvider client={new QueryClient()}>
    <NotifierArea />
    <RouterProvider router={createHashRouter([{ path: '*', Component: Pages }])} />
  </QueryClientProvider>,
)
