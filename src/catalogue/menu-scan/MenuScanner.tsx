import { useState } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useAuth } from '@/core/session/AuthProvider'
import { markOnboardingStep } from '@/frame/onboarding/checklist'
import { useMayManage } from '@/frame/permissions/useMayManage'
import { Progress } from '@/ui/figures/Progress'
import { PageHeader } from '@/ui/page/PageHeader'
import { useSave } from '@/ui/record/useSave'
import { PRODUCT_QUERIES } from '../products/products'
import { UnlistedProducts } from '../products/UnlistedProducts'
import { useMenuLock } from '../products/useMenuLock'
import { ChooseMenu } from './ChooseMenu'
import { Imported } from './Imported'
import { MenuReview } from './MenuReview'
import { importMenu, type MenuScanResult, readMenu } from './menuScan'

/** Whoever shows what was imported reads it again. */
const REFRESHED = [...PRODUCT_QUERIES, 'product_categories', 'department_groups', 'modifier_groups']

export default function MenuScanner() {
  const { context } = usePortalContext()
  const { user } = useAuth()
  const { tenantId = '', branchId } = context
  const { mayManage, isAsking } = useMayManage('manage_products', tenantId)
  const { locked } = useMenuLock(tenantId)
  const [percent, setPercent] = useState(0)
  const [menu, setMenu] = useState<MenuScanResult | null>(null)

  const reading = useSave((file: File) => readMenu(file, tenantId, setPercent), {
    success: ({ products, departments, modifier_groups: choices, note }) => ({
      title: `Extracted ${products.length} products, ${departments.length} departments, ${choices.length} modifier groups`,
      description: note,
    }),
    onSaved: setMenu,
  })
  const importing = useSave((reviewed: MenuScanResult) => importMenu(context, reviewed), {
    success: ({ products, departments, modifier_groups: choices }) =>
      `Imported ${products} products, ${departments} departments, ${choices} modifier groups`,
    failure: 'Import failed',
    refresh: REFRESHED,
    onSaved({ products }) {
      if (user && products > 0) void markOnboardingStep(user.id, 'add_product')
    },
  })

  function begin() {
    importing.reset()
    setMenu(null)
  }

  if (reading.isPending) {
    return (
      <Working
        title="Processing Menu..."
        note="AI is analyzing your menu image. This may take 15-30 seconds."
        percent={percent}
      />
    )
  }
  if (importing.isPending) {
    return (
      <Working
        title="Importing Menu Data..."
        note="Creating departments, products, and modifiers in your system."
        percent={null}
      />
    )
  }
  if (importing.data) {
    return (
      <>
        <Imported summary={importing.data} onAgain={begin} />
        {!branchId && <UnlistedProducts tenantId={tenantId} />}
      </>
    )
  }
  if (menu) {
    return (
      <MenuReview menu={menu} onChange={setMenu} onCancel={begin} onImport={() => importing.mutate(menu)} />
    )
  }
  return <ChooseMenu disabled={!tenantId || locked || !(mayManage || isAsking)} onChoose={reading.mutate} />
}

interface WorkingProps {
  title: string
  note: string
  /** Null where nobody can tell how far it is. */
  percent: number | null
}

function Working({ title, note, percent }: WorkingProps) {
  return (
    <>
      <PageHeader title={title} />
      <div role="status" className="grid max-w-[40rem] gap-3">
        <p className="text-muted-foreground">{note}</p>
        <Progress label={title} value={percent} />
        {percent !== null && <p className="text-muted-foreground text-xs tabular-nums">{percent}%</p>}
      </div>
    </>
  )
}
