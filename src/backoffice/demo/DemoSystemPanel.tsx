import {
  BarChart3,
  ChefHat,
  FlaskConical,
  Loader2,
  type LucideIcon,
  Package,
  RefreshCw,
  ShoppingCart,
  Trash2,
  Users,
  Warehouse,
} from 'lucide-react'
import { useState } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { DEMO_BUSINESS_TYPES, type DemoBusinessType } from '@/shared/businessTypes'
import { Button } from '@/ui/Button'
import { State } from '@/ui/figures/State'
import { Card, CardAction, CardContent, CardDescription, CardHeader, CardTitle } from '@/ui/page/Card'
import { PageHeader } from '@/ui/page/PageHeader'
import { BusinessTypeField } from './BusinessTypeField'
import {
  useCreateDemonstration,
  useDeleteDemonstration,
  useDemonstration,
  useDemoSwitch,
  useResetDemonstration,
} from './useDemonstration'

const DEMO_MODULE_TILES: readonly (readonly [LucideIcon, string, string])[] = [
  [ShoppingCart, 'POS & Sales', 'Process orders, payments, receipts'],
  [Package, 'Products & Menu', 'Full catalogue with photos & recipes'],
  [Warehouse, 'Stock & Inventory', 'GRVs, transfers, stocktakes'],
  [BarChart3, 'Finance & GL', 'Journal entries, VAT, reports'],
  [ChefHat, 'Kitchen (KDS)', 'Live kitchen ticket management'],
  [Users, 'Staff & Permissions', 'Invite users, assign roles'],
]

export default function DemoSystemPanel({ embedded = false }: { embedded?: boolean }) {
  const { exists } = useDemonstration()
  return (
    <>
      {!embedded && (
        <PageHeader
          title="Demo System"
          subtitle="Demo branches for training and testing. Your real branch data is never affected."
        />
      )}
      <div className="grid w-full max-w-4xl gap-4">
        {exists === true && <DemoReady />}
        {exists === false && <NewDemo />}
      </div>
    </>
  )
}

function NewDemo() {
  const { mayChange } = useDemonstration()
  const { context } = usePortalContext()
  const [type, setType] = useState<DemoBusinessType>('restaurant')
  const { create, isCreating, progress } = useCreateDemonstration()
  const { label } = DEMO_BUSINESS_TYPES.find(({ value }) => value === type)!
  return (
    <Card>
      <CardHeader>
        <CardTitle>Create Demo Branches</CardTitle>
        <CardDescription>
          Select your business type and we'll create demo branches under this customer with relevant menu
          items, product photos, sales history, stock, financial records, and more.
        </CardDescription>
      </CardHeader>
      <CardContent className="grid gap-4">
        <BusinessTypeField className="max-w-sm" value={type} onChange={setType} disabled={isCreating} />
        <p className="text-muted-foreground">
          The demo will create branches pre-loaded with {label.toLowerCase()} products, photos, and operations
          data.
        </p>
        <Contents />
        {!context.tenantId && <p>Choose a client in the header first. The demo is made for that one.</p>}
        {context.tenantId && !mayChange ? (
          <p>Whoever runs the whole company can create them.</p>
        ) : (
          <Button className="justify-self-start" disabled={isCreating} onClick={() => create(type)}>
            {isCreating ? <Loader2 className="animate-spin" /> : <FlaskConical />}
            <span aria-live="polite">{progress ?? `Create Demo ${label} Branches`}</span>
          </Button>
        )}
      </CardContent>
    </Card>
  )
}

function DemoReady() {
  const { isDemoMode } = usePortalContext()
  const { mayChange } = useDemonstration()
  const switchTo = useDemoSwitch()
  const { reset, isResetting } = useResetDemonstration(
    'products, photos, sales history, stock, and finance records',
  )
  const { remove, isDeleting } = useDeleteDemonstration()
  const [state, aim] = isDemoMode
    ? ['off', 'view your real branches']
    : ['on', 'explore the demo environment']
  return (
    <>
      <Card>
        <CardHeader>
          <CardTitle>Demo Branches Ready</CardTitle>
          <CardDescription>
            Demo branches are ready with products, photos, sales history, stock, finance data, and more.
            Toggle demo mode {state} to {aim}.
          </CardDescription>
          <CardAction>
            <State>Active</State>
          </CardAction>
        </CardHeader>
        <CardContent className="flex flex-wrap gap-2">
          {!isDemoMode && (
            <Button onClick={() => void switchTo(true)}>
              <FlaskConical />
              Switch to Demo Mode
            </Button>
          )}
          {mayChange && (
            <Button variant="outline" disabled={isResetting} onClick={() => void reset()}>
              <RefreshCw className={isResetting ? 'animate-spin' : undefined} />
              Reset Demo Data
            </Button>
          )}
          {/* The header has it where there is room. */}
          {mayChange && (
            <Button
              variant="outline"
              className="md:hidden"
              disabled={isDeleting}
              onClick={() => void remove()}
            >
              <Trash2 className={isDeleting ? 'animate-pulse' : undefined} />
              Delete Demo Data
            </Button>
          )}
        </CardContent>
      </Card>
      <Card>
        <CardContent>
          <Contents />
        </CardContent>
      </Card>
    </>
  )
}

function Contents() {
  return (
    <section className="grid gap-3">
      <h3 className="font-medium">What's included in the demo</h3>
      <ul className="grid gap-3 sm:grid-cols-2 lg:grid-cols-3">
        {DEMO_MODULE_TILES.map(([Icon, label, line]) => (
          <li key={label} className="flex gap-3 rounded-md border p-3">
            <Icon aria-hidden className="size-5 shrink-0 text-muted-foreground" />
            <div>
              <p className="font-medium">{label}</p>
              <p className="text-muted-foreground text-sm">{line}</p>
            </div>
          </li>
        ))}
      </ul>
    </section>
  )
}
