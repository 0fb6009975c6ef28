import { useQuery } from '@tanstack/react-query'
import { ChevronLeft, Clock, Palmtree, ReceiptText, User, Users, UserX } from 'lucide-react'
import type { ReactNode } from 'react'
import { Link } from 'react-router'
import { PageSkeleton } from '@/core/routes/PageSkeleton'
import { useAuth } from '@/core/session/AuthProvider'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Ground } from '@/ui/ground'
import { EmptyState } from '@/ui/page/EmptyState'
import { LoadError } from '@/ui/page/LoadError'
import { PageHeading } from '@/ui/page/PageHeading'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@/ui/page/Tabs'
import { LEADS_AWAY, useAddress } from '@/ui/useAddress'
import { MyLeave } from '../leave/MyLeave'
import { MyTeam } from '../leave/MyTeam'
import { MyPayslips } from './MyPayslips'
import { MyProfile } from './MyProfile'
import { MyTimesheets } from './MyTimesheets'
import { type OwnRecord, ownRecordOf } from './ownRecord'

/** What people see of their own employment. Most of them open it on a phone. */
export default function EmployeePortalPage() {
  const { user } = useAuth()
  const userId = user?.id ?? ''
  const { data: record, error, refetch } = useQuery({ ...ownRecordOf(userId), enabled: userId !== '' })
  if (record) return <Portal record={record} />
  if (!error && record === undefined) return <PageSkeleton />
  return (
    <Frame title="Employee Portal">
      {error ? (
        <LoadError what="Your employee record" error={error} onRetry={refetch} />
      ) : (
        <EmptyState
          icon={UserX}
          title="No employee record linked"
          description="Your account isn't linked to an HR employee profile yet. Please contact your HR administrator."
        />
      )}
    </Frame>
  )
}

interface FrameProps {
  title: string
  subtitle?: string
  children: ReactNode
}

const Frame = ({ title, subtitle, children }: FrameProps) => (
  <main className="mx-auto flex min-h-dvh max-w-5xl flex-col gap-5 p-4 pb-[calc(var(--foot)+2rem)] sm:p-6">
    <header className="flex items-center gap-1">
      <Button asChild variant="ghost" size="icon" aria-label="Back to the back office" className="-ml-2.5">
        <Link to="/dashboard">
          <ChevronLeft aria-hidden />
        </Link>
      </Button>
      <div className="min-w-0">
        <PageHeading className="truncate font-semibold text-xl">{title}</PageHeading>
        {subtitle && <p className="truncate text-muted-foreground">{subtitle}</p>}
      </div>
    </header>
    <Ground value="page">{children}</Ground>
  </main>
)

const FIRST_TAB = 'payslips'

const tabsOf = (record: OwnRecord) => [
  { value: 'profile', label: 'Profile', icon: User, content: <MyProfile record={record} /> },
  { value: FIRST_TAB, label: 'Payslips', icon: ReceiptText, content: <MyPayslips employeeId={record.id} /> },
  { value: 'leave', label: 'Leave', icon: Palmtree, content: <MyLeave employee={record} /> },
  { value: 'timesheets', label: 'Timesheets', icon: Clock, content: <MyTimesheets employeeId={record.id} /> },
  ...(record.leads
    ? [{ value: 'team', label: 'Team', icon: Users, content: <MyTeam employeeId={record.id} /> }]
    : []),
]

/** On a phone the tabs stand where the thumb of the holding hand reaches them. */
const THUMB_BAR = cn(
  'max-sm:fixed max-sm:inset-x-0 max-sm:bottom-0 max-sm:z-30 max-sm:h-(--foot) max-sm:flex-nowrap max-sm:rounded-none',
  'max-sm:border-t max-sm:bg-card max-sm:p-1 print:hidden',
)
const THUMB_KEY = cn(
  'max-sm:h-full max-sm:min-w-0 max-sm:grow max-sm:basis-0 max-sm:flex-col max-sm:gap-0.5 max-sm:px-0 max-sm:text-xs',
  'max-sm:font-normal max-sm:shadow-none! max-sm:data-[state=active]:font-semibold max-sm:[&_svg]:size-5',
)

function Portal({ record }: { record: OwnRecord }) {
  const [params, change] = useAddress()
  const tabs = tabsOf(record)
  const open = tabs.find(({ value }) => value === params.get('tab'))?.value ?? FIRST_TAB
  const place = [record.hr_positions?.title || 'Employee', record.hr_departments?.name, record.branches?.name]
  return (
    <Frame
      title={`Hello, ${record.preferred_name || record.first_name}`}
      subtitle={place.filter(Boolean).join(' · ')}
    >
      <Tabs value={open} onValueChange={(tab) => change((next) => next.set('tab', tab), LEADS_AWAY)}>
        <TabsList data-thumb-bar className={THUMB_BAR}>
          {tabs.map(({ value, label, icon: Icon }) => (
            <TabsTrigger key={value} value={value} className={THUMB_KEY}>
              <Icon aria-hidden />
              <span>
                <span className="max-sm:sr-only">My </span>
                {label}
              </span>
            </TabsTrigger>
          ))}
        </TabsList>
        {tabs.map(({ value, content }) => (
          <TabsContent key={value} value={value}>
            {content}
          </TabsContent>
        ))}
      </Tabs>
    </Frame>
  )
}
