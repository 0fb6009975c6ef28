import {
  Banknote,
  Package,
  Plus,
  Receipt,
  ShoppingCart,
  Tag,
  TriangleAlert,
  Truck,
  Users,
} from 'lucide-react'
import { useState } from 'react'
import { Route, Routes } from 'react-router'
import { ActionTile } from '@/ui/ActionTile'
import { Button } from '@/ui/Button'
import { Card } from '@/ui/Card'
import { EmptyState } from '@/ui/EmptyState'
import { ErrorState } from '@/ui/ErrorState'
import { ProductTable } from '@/ui/gallery/ProductTable'
import { makeProducts } from '@/ui/gallery/products'
import { PageHeader } from '@/ui/PageHeader'
import { StatCard } from '@/ui/StatCard'
import { TabbedSections } from '@/ui/TabbedSections'
import { notify, toast } from '@/ui/toast'

const PRODUCTS = makeProducts(10_000)

function Products() {
  const [products, setProducts] = useState(PRODUCTS)
  return (
    <>
      <PageHeader
        title="Products"
        subtitle="What you sell, its prices and its stock"
        actions={
          <Button
            variant="outline"
            onClick={() => {
              const added = makeProducts(3).map((row, n) => ({ ...row, id: `new-${products.length + n}` }))
              setProducts((now) => [...added, ...now])
            }}
          >
            Reload with three more
          </Button>
        }
      />
      <ProductTable
        products={products}
        markedActions={[
          { label: 'Count', onSelect: (marked) => toast({ title: `${marked.length} products` }) },
        ]}
        onOpen={(product) => toast({ title: product.name, description: `Barcode ${product.code}` })}
      />
    </>
  )
}

function Stats() {
  return (
    <div className="grid grid-cols-2 gap-3 xl:grid-cols-4">
      <StatCard
        label="Sales today"
        value="R 48 210.50"
        icon={Banknote}
        trend={{ value: 12.48, label: 'vs last Friday' }}
        tooltip="All completed sales since the trading day began, with VAT."
        onClick={() => toast({ title: 'Sales today' })}
      />
      <StatCard
        label="Receipts"
        value={314}
        icon={Receipt}
        color="info"
        trend={{ value: -2.345, label: 'vs prev' }}
      />
      <StatCard label="Low stock" value={18} icon={TriangleAlert} color="warning" sub="6 are out of stock" />
      <StatCard label="Refunds" value="R 342.00" icon={Users} color="destructive" sub="3 of 314 receipts" />
    </div>
  )
}

function Widgets() {
  return (
    <>
      <PageHeader
        title="Attention needed"
        subtitle="Two tills have not synced today"
        actions={<Button variant="outline">Refresh</Button>}
      />
      <Stats />
      <div className="grid grid-cols-3 gap-3 sm:grid-cols-[repeat(5,7rem)]">
        <ActionTile icon={Plus} label="New sale" variant="primary" />
        <ActionTile icon={Package} label="Add product" />
        <ActionTile icon={Truck} label="Receive stock" variant="success" />
        <ActionTile icon={Tag} label="Price labels" variant="warning" />
        <ActionTile icon={ShoppingCart} label="Purchase order" />
      </div>
      <TabbedSections
        tabs={[
          {
            value: 'open',
            label: 'Open orders',
            icon: <ShoppingCart />,
            badge: 12,
            content: <EmptyOrders />,
          },
          { value: 'late', label: 'Late', badge: 0, content: <p>Nothing is late.</p> },
          { value: 'done', label: 'Received', content: <p>Received orders</p> },
        ]}
      />
      <div className="flex flex-wrap gap-2">
        <Button
          variant="outline"
          onClick={() => toast({ title: 'Success', description: 'Category created successfully' })}
        >
          Message
        </Button>
        <Button
          variant="outline"
          onClick={() =>
            toast({ title: 'Error', description: 'Failed to save category', variant: 'destructive' })
          }
        >
          Failure
        </Button>
        <Button variant="outline" onClick={() => notify.success('Sale suspended — recover from Held Orders')}>
          Notify
        </Button>
        <Button
          variant="outline"
          onClick={() =>
            notify.error('The slip was not printed', {
              description: 'The sale is saved. Check the paper, then print it again.',
              action: { label: 'Print again', onClick: () => {} },
            })
          }
        >
          Notify failure
        </Button>
        <Button
          variant="outline"
          onClick={() => notify.warning('Add items to the cart before sending to kitchen')}
        >
          Notify warning
        </Button>
        <Button variant="outline" onClick={() => notify.loading('Downloading offline cache…')}>
          Notify loading
        </Button>
      </div>
    </>
  )
}

function EmptyOrders() {
  return (
    <Card>
      <EmptyState
        icon={Truck}
        title="No purchase orders yet"
        description="An order tells a supplier what to deliver, and the branch what to expect."
        steps={['Choose a supplier', 'Add what runs low', 'Send the order']}
        action={{ label: 'New purchase order', onClick: () => {} }}
      />
    </Card>
  )
}

function States() {
  return (
    <>
      <PageHeader title="No bar and no inset" />
      <Card>
        <ErrorState
          title="The day's sales could not be loaded"
          safe="Every sale is saved on the tills."
          advice="Check the connection, then try again."
          onRetry={() => new Promise((resolve) => setTimeout(resolve, 1500))}
          detail="PGRST301: JWT expired (request 7f1c2a90, 2027-01-01T08:12:44Z)"
        />
      </Card>
      <ProductTable products={[]} />
      <div className="h-80">
        <ProductTable products={PRODUCTS} fill />
      </div>
    </>
  )
}

function Failed() {
  return (
    <>
      <ProductTable products={undefined} error={new Error('Failed to fetch')} onRetry={() => {}} />
      <ProductTable products={PRODUCTS.slice(0, 6)} error={new Error('Failed to fetch')} onRetry={() => {}} />
    </>
  )
}

export function OfficePages() {
  return (
    <Routes>
      <Route path="/widgets" element={<Widgets />} />
      <Route path="/states" element={<States />} />
      <Route path="/loading" element={<ProductTable products={undefined} />} />
      <Route path="/failed" element={<Failed />} />
      <Route path="*" element={<Products />} />
    </Routes>
  )
}
