import type { ReactNode } from 'react'
import { useLocation } from 'react-router'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { FootBar } from '@/ui/page/FootBar'
import { PageHeader } from '@/ui/page/PageHeader'
import { useLeaveGuard } from '@/ui/record/useLeaveGuard'

/** What a user's row opens in place of the list, named by the address. */
export type UserPart = 'permissions' | 'branches'

/** The list of users, as the address names it, without what was opened in it. */
function useListAddress(): string {
  const { pathname, search } = useLocation()
  const params = new URLSearchParams(search)
  params.delete('id')
  params.delete('part')
  return `${pathname}?${params}`
}

interface UserEditorProps {
  title: string
  userName: string
  isChanged: boolean
  isSaving: boolean
  /** Why it can't be saved yet. */
  missing?: string | false
  saveLabel: string
  onSave: () => void
  onDiscard: () => void
  children: ReactNode
}

/** What one user may do, in place of the list that he was chosen from. */
export function UserEditor(props: UserEditorProps) {
  const { title, userName, isChanged, isSaving, missing, children } = props
  useLeaveGuard(isChanged)
  return (
    <>
      <PageHeader back={{ to: useListAddress(), label: 'Users' }} title={title} subtitle={userName} />
      <fieldset disabled={isSaving} className="grid grid-cols-1 gap-6 max-sm:pb-14">
        {children}
      </fieldset>
      <FootBar className={cn('-mx-4 lg:-mx-6 max-sm:mx-0', !isChanged && 'max-sm:hidden')}>
        <p className="mr-auto min-w-0">{isChanged && (missing || 'Not saved yet')}</p>
        {isChanged && (
          <Button variant="ghost" disabled={isSaving} onClick={props.onDiscard}>
            Discard
          </Button>
        )}
        <Button disabled={!isChanged || isSaving || Boolean(missing)} onClick={props.onSave}>
          {isSaving ? 'Saving...' : props.saveLabel}
        </Button>
      </FootBar>
    </>
  )
}
