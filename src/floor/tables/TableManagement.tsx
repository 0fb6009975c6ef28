import { useAuth } from '@/core/session/AuthProvider'
import { isManagerRole } from '@/frame/permissions/useMayManage'
import { PageHeader } from '@/ui/page/PageHeader'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@/ui/page/Tabs'
import { LEADS_AWAY, useAddress } from '@/ui/useAddress'
import { FloorPlanDesigner } from '../designer/FloorPlanDesigner'
import { TableList } from './TableList'

const TITLE = 'Table Management'

/** The tables of a branch: drawn where they stand, and as a list. */
export default function TableManagement({ branchId }: { branchId: string }) {
  const [params, change] = useAddress()
  if (!isManagerRole(useAuth().userRole)) {
    return (
      <>
        <PageHeader title={TITLE} />
        <TableList branchId={branchId} mayEdit={false} />
      </>
    )
  }
  return (
    <Tabs
      value={params.get('view') ?? 'plan'}
      // An unsaved layout goes with its tab.
      onValueChange={(view) => change((now) => now.set('view', view), LEADS_AWAY)}
    >
      <PageHeader
        title={TITLE}
        // On their line the whole floor fits on a small screen.
        actions={
          <TabsList>
            <TabsTrigger value="plan">Floor Plan</TabsTrigger>
            <TabsTrigger value="list">List View</TabsTrigger>
          </TabsList>
        }
      />
      <TabsContent value="plan">
        <FloorPlanDesigner branchId={branchId} />
      </TabsContent>
      <TabsContent value="list">
        <TableList branchId={branchId} mayEdit />
      </TabsContent>
    </Tabs>
  )
}
