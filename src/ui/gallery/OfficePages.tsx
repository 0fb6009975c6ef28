import { Banknote, ClipboardList, Package, Receipt, RotateCcw, ShoppingCart, Tag, Truck } from 'lucide-react'
import { useState } from 'react'
import { Route, Routes } from 'react-router'
import { Button } from '@/ui/Button'
import { CountCard } from '@/ui/figures/CountCard'
import { StatCard, StatRow } from '@/ui/figures/StatCard'
import { ProductTable } from '@/ui/gallery/ProductTable'
import { makeProducts } from '@/ui/gallery/products'
import { notify, toast } from '@/ui/layers/toast'
import { ActionTile } from '@/ui/page/ActionTile'
import { Card } from '@/ui/page/Card'
import { EmptyState } from '@/ui/page/EmptyState'
import { ErrorState } from '@/ui/page/ErrorState'
import { MenuTabs } from '@/ui/page/MenuTabs'
import { PageHeader } from '@/ui/page/PageHeader'
import { Group } from '@/ui/page/Section'
import { TabbedSections } from '@/ui/page/TabbedSections'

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

function Figures() {
  return (
    <StatRow>
      <StatCard
        label="Sales today"
        icon={Banknote}
        color="success"
        value="R48 210.50"
        trend={{ value: 12.5, label: 'vs last Friday' }}
        to="/sales"
      />
      <StatCard
        label="Receipts"
        icon={Receipt}
        value={314}
        trend={{ value: -2.3 }}
        tooltip="Completed sales, refunds apart."
      />
      <StatCard label="Low stock" icon={Package} color="warning" value={18} sub="6 are out of stock" />
      <CountCard
        label="Refunds"
        icon={RotateCcw}
        color="destructive"
        count={undefined}
        sub="of 314 receipts"
      />
    </StatRow>
  )
}

function Widgets() {
  return (
    <>
      <PageHeader
        icon={<Truck />}
        eyebrow="Stores · Sync"
        accent="alert"
        title="Attention needed"
        subtitle="Two tills have not synced today"
        actions={<Button variant="outline">Refresh</Button>}
      />
      <Figures />
      <Group title="Quick Actions">
        <div className="grid grid-cols-2 gap-3 sm:grid-cols-4">
          <ActionTile icon={Truck} label="Receive Stock" variant="primary" onClick={() => {}} />
          <ActionTile icon={ClipboardList} label="Start Count" onClick={() => {}} />
          <ActionTile icon={Tag} label="Push Prices" variant="success" onClick={() => {}} />
          <ActionTile icon={RotateCcw} label="Refund" variant="warning" onClick={() => {}} />
        </div>
      </Group>
      <ManyParts />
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

function ManyParts() {
  const [part, setPart] = useState('orders')
  return (
    <MenuTabs
      label="Parts"
      value={part}
      onValueChange={setPart}
      groups={[
        { label: 'Orders', tabs: [{ value: 'orders', label: 'Orders' }] },
        {
          label: 'Reports',
          tabs: [
            { value: 'sales', label: 'Sales' },
            { value: 'stock', label: 'Stock' },
          ],
        },
      ]}
    />
  )
}
