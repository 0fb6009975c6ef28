import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { useAuth } from '@/core/session/AuthProvider'
import { dateTime, money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { Field } from '@/ui/fields/Field'
import { NumberField } from '@/ui/fields/NumberField'
import { Textarea } from '@/ui/fields/Textarea'
import { Facts } from '@/ui/page/Facts'
import { LoadError } from '@/ui/page/LoadError'
import { Section } from '@/ui/page/Section'
import { Skeleton } from '@/ui/page/Skeleton'
import { useSave } from '@/ui/record/useSave'
import { closeDrawer, type OfficeDrawer, openDrawer, readOwnDrawer } from './officeDrawer'

const REFRESH = ['cash_register_sessions']

export function CashRegisterSession({ branchId }: { branchId: string }) {
  const userId = useAuth().user?.id
  const { data, error, refetch } = useQuery({
    queryKey: ['cash_register_sessions', 'own', branchId, userId],
    queryFn: () => readOwnDrawer(branchId, userId!),
    enabled: Boolean(userId),
  })
  if (!userId) return null
  if (data) return <OpenDrawer key={data.id} drawer={data} />
  return (
    <Section title="Open Cash Register Session">
      {data === null && <NewDrawer branchId={branchId} userId={userId} />}
      {data === undefined && !error && <Skeleton className="h-24" />}
      {data === undefined && error && <LoadError what="Your session" error={error} onRetry={refetch} />}
    </Section>
  )
}

function NewDrawer({ branchId, userId }: { branchId: string; userId: string }) {
  const [balance, setBalance] = useState<number | null>(0)
  const opening = useSave(() => openDrawer(branchId, userId, balance ?? 0), {
    success: ({ session_number }) => ({
      title: 'Session Opened',
      description: `Session ${session_number} started successfully`,
    }),
    failure: 'Error',
    refresh: REFRESH,
  })
  return (
    <div className="grid max-w-sm gap-3">
      <Field label="Opening Balance">
        {(aria) => (
          <NumberField
            {...aria}
            prefix="R"
            min={0}
            value={balance}
            onValueChange={setBalance}
            placeholder="0.00"
          />
        )}
      </Field>
      <Button variant="outline" disabled={opening.isPending} onClick={() => opening.mutate()}>
        Open Session
      </Button>
    </div>
  )
}

function OpenDrawer({ drawer }: { drawer: OfficeDrawer }) {
  const [balance, setBalance] = useState<number | null>(null)
  const [notes, setNotes] = useState('')
  const closing = useSave(() => closeDrawer(drawer.id, balance!, notes), {
    success: { title: 'Session Closed', description: 'Cash register session closed successfully' },
    failure: 'Error',
    refresh: REFRESH,
  })
  return (
    <Section title={`Active Session: ${drawer.session_number}`}>
      <div className="grid max-w-sm gap-3">
        <Facts
          facts={[
            { label: 'Opening Balance', value: money(drawer.opening_balance) },
            { label: 'Opened At', value: dateTime(drawer.opened_at) },
          ]}
        />
        <Field label="Closing Balance">
          {(aria) => (
            <NumberField
              {...aria}
              prefix="R"
              min={0}
              value={balance}
              onValueChange={setBalance}
              placeholder="0.00"
            />
          )}
        </Field>
        <Field label="Notes">
          {(aria) => (
            <Textarea
              {...aria}
              value={notes}
              onValueChange={setNotes}
              placeholder="Add any notes about this session..."
            />
          )}
        </Field>
        <Button
          variant="outline"
          // A drawer that nobody counted isn't empty.
          disabled={closing.isPending || balance === null}
          onClick={() => closing.mutate()}
        >
          Close Session
        </Button>
      </div>
    </Section>
  )
}
