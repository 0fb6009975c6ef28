import { useQuery } from '@tanstack/react-query'
import { type FormEvent, useState } from 'react'
import { callServerFunction } from '@/core/serverFunctions'
import { rememberWhoSetsUp } from '@/frame/onboarding/whoSetsUp'
import { isEasyPin } from '@/shared/easyPin'
import { Button } from '@/ui/Button'
import { Field } from '@/ui/fields/Field'
import { Input } from '@/ui/fields/Input'
import { Dialog, DialogContent, DialogDescription, DialogHeader, DialogTitle } from '@/ui/layers/Dialog'
import { Card } from '@/ui/page/Card'
import { useSave } from '@/ui/record/useSave'
import { agreesToReset } from '../terminals/agreesToReset'
import { CredentialsView } from '../terminals/CredentialsView'
import { type IssuedCredentials, resetTerminalPassword, type Terminal } from '../terminals/terminals'
import { useCredentialsMail } from '../terminals/useCredentialsMail'
import { useLaunch } from '../terminals/useLaunch'
import { readFirstTill } from './firstTill'

/** The till that came with the company, and the code that lets its owner in there. */
export function FirstTillCard({ tenantId, userId }: { tenantId: string; userId: string }) {
  const { data } = useQuery({
    queryKey: ['terminals', 'first', tenantId, userId],
    queryFn: () => readFirstTill(tenantId, userId),
    // Products are added on another page.
    staleTime: 0,
  })
  if (!data?.terminal) return null
  return (
    <Card className="grid gap-3 p-4">
      <div>
        <h2 className="font-semibold text-base">Your first till</h2>
        <p className="text-muted-foreground text-sm">
          {!data.hasCode ? (
            'Whoever sells enters a code of their own. Choose yours.'
          ) : !data.hasProducts ? (
            'It is ready. Add a product before you open it.'
          ) : (
            <>
              It is ready.{' '}
              <span className="max-sm:hidden">
                Open it here, or sign it in on the device that stands at your counter.
              </span>
              <span className="sm:hidden">This screen is too narrow for it: use a tablet or a computer.</span>
            </>
          )}
        </p>
      </div>
      {data.hasCode ? (
        <TillDoors terminal={data.terminal} isReady={data.hasProducts} userId={userId} />
      ) : (
        <TillCodeForm userId={userId} />
      )}
    </Card>
  )
}

const DIGITS = 4

function TillCodeForm({ userId }: { userId: string }) {
  const [pin, setPin] = useState('')
  const [fault, setFault] = useState<string>()
  const save = useSave(() => callServerFunction('manage-user', { action: 'set_pin', userId, pin }), {
    success: 'Your till code is saved',
    refresh: ['terminals'],
    onFailed(error) {
      setFault(error.message)
      return true
    },
  })

  function submit(event: FormEvent) {
    event.preventDefault()
    if (pin.length !== DIGITS) return setFault(`Enter ${DIGITS} digits`)
    if (isEasyPin(pin)) return setFault('This PIN is too easy to guess (e.g. 0000, 1234)')
    save.mutate()
  }

  return (
    <form noValidate onSubmit={submit}>
      <Field label="Your till code" hint="4 digits, which you enter at the till" error={fault}>
        {(aria) => (
          <div className="flex gap-2">
            <Input
              {...aria}
              className="w-32 tabular-nums tracking-widest"
              inputMode="numeric"
              autoComplete="off"
              value={pin}
              onValueChange={(text) => {
                setPin(text.replace(/\D/g, '').slice(0, DIGITS))
                setFault(undefined)
              }}
            />
            <Button type="submit" disabled={save.isPending}>
              Save code
            </Button>
          </div>
        )}
      </Field>
    </form>
  )
}

type TillDoorsProps = { terminal: Terminal; isReady: boolean; userId: string }

function TillDoors({ terminal, isReady, userId }: TillDoorsProps) {
  const launch = useLaunch()
  const [issued, setIssued] = useState<IssuedCredentials | null>(null)
  const mail = useCredentialsMail(issued)
  const issue = useSave(() => resetTerminalPassword(terminal), {
    failure: 'The username and password could not be made',
    refresh: ['terminals'],
    onSaved: setIssued,
  })

  function openHere() {
    rememberWhoSetsUp(userId)
    return launch(terminal)
  }

  async function showCredentials() {
    if (await agreesToReset(terminal)) issue.mutate()
  }

  return (
    <div className="flex flex-wrap gap-2">
      {/* On a phone the order covers the products. */}
      <Button className="max-sm:hidden" disabled={!isReady} onClick={openHere}>
        Open the till here
      </Button>
      <Button variant="outline" disabled={issue.isPending} onClick={showCredentials}>
        Sign in on another device
      </Button>
      <Dialog open={issued !== null} onOpenChange={(isOpen) => !isOpen && setIssued(null)}>
        {issued && (
          <DialogContent onInteractOutside={(event) => event.preventDefault()}>
            <DialogHeader>
              <DialogTitle>Sign your till in</DialogTitle>
              <DialogDescription>
                On the device at your counter, open {location.host}/terminal-login and enter these.
              </DialogDescription>
            </DialogHeader>
            <CredentialsView credentials={issued} mail={mail} onSaved={() => setIssued(null)} />
          </DialogContent>
        )}
      </Dialog>
    </div>
  )
}
