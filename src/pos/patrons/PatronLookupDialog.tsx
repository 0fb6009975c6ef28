import { useQueryClient } from '@tanstack/react-query'
import { useState } from 'react'
import type { Place } from '@/core/place'
import { readTerminalSession } from '@/device/terminalSession'
import type { SelectedPatron } from '@/sale/saleSnapshot'
import { Dialog, DialogContent, DialogDescription, DialogHeader, DialogTitle } from '@/ui/layers/Dialog'
import { PatronSearch } from './PatronSearch'
import { hasNumber, NO_MEMBER, RegisterMember } from './RegisterMember'

interface PatronLookupDialogProps {
  /** The company; empty while the terminal has none. */
  tenantId: string
  open: boolean
  onOpenChange: (open: boolean) => void
  onPatronSelect: (patron: SelectedPatron) => void
}

/** Finds whom the sale is for, or registers him. What was typed stands there again at the next opening. */
export function PatronLookupDialog({
  tenantId,
  open,
  onOpenChange,
  onPatronSelect,
}: PatronLookupDialogProps) {
  const [text, setText] = useState('')
  const [member, setMember] = useState(NO_MEMBER)
  const [isRegistering, setRegistering] = useState(false)
  const queries = useQueryClient()
  const place = placeOf(tenantId)

  function select(patron: SelectedPatron) {
    onPatronSelect(patron)
    onOpenChange(false)
  }
  function leaveForm() {
    setMember(NO_MEMBER)
    setRegistering(false)
  }

  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent
        className="h-[42rem] max-w-3xl"
        onOpenAutoFocus={(event) => {
          event.preventDefault()
          // The last customer's number is replaced by the first key.
          ;(event.currentTarget as HTMLElement).querySelector('input')?.select()
        }}
      >
        <DialogHeader>
          <DialogTitle>{isRegistering ? 'Register New Member' : 'Loyalty Member Lookup'}</DialogTitle>
          <DialogDescription>
            {isRegistering
              ? 'Enter member details to register them for loyalty rewards'
              : 'Search for an existing member or register a new one'}
          </DialogDescription>
        </DialogHeader>
        {isRegistering ? (
          <RegisterMember
            place={place}
            member={member}
            onChange={setMember}
            onCancel={leaveForm}
            onRegistered={(patron) => {
              void queries.invalidateQueries({ queryKey: ['patron-search'] })
              leaveForm()
              select(patron)
            }}
          />
        ) : (
          <PatronSearch
            place={place}
            text={text}
            onTextChange={setText}
            onSelect={select}
            onCardRead={(patron) => {
              setText('')
              select(patron)
            }}
            onRegister={(text) => {
              if (text !== undefined) setMember({ ...member, [fieldFor(text)]: text })
              setRegistering(true)
            }}
          />
        )}
      </DialogContent>
    </Dialog>
  )
}

/** Members are looked for by any of these, and a name in the place of the number would be stored as one. */
function fieldFor(text: string): keyof typeof NO_MEMBER {
  if (text.includes('@')) return 'email'
  return hasNumber(text) ? 'phone' : 'name'
}

/** Null on a device that belongs to no company: there is nobody to find. */
function placeOf(tenantId: string): Place | null {
  const session = readTerminalSession()
  if (!tenantId || !session?.branch_id) return null
  return { tenantId, branchId: session.branch_id, terminalId: session.terminal_id }
}
