import { Ellipsis } from 'lucide-react'
import { type ComponentProps, type ReactNode, useEffect, useId, useRef } from 'react'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { DialogBody, DialogDescription, DialogFooter, DialogHeader, DialogTitle } from '@/ui/layers/Dialog'
import { Menu, MenuContent, MenuTrigger } from '@/ui/layers/Menu'
import { type MenuActions, MenuItems } from '@/ui/layers/menuActions'
import { FootBar } from '@/ui/page/FootBar'
import { PageHeader } from '@/ui/page/PageHeader'
import { useRecordFrame } from './frame'
import { RecordBody } from './RecordBody'
import type { RecordFormState } from './useRecordForm'

interface RecordFormProps {
  form: RecordFormState
  /** The record's name. */
  title: string
  /** One fact beside the name. */
  subtitle?: ReactNode
  /** A `State`. */
  state?: ReactNode
  /** The one main action of a page, such as "Receive". While something is unsaved, that is Save. */
  action?: ReactNode
  /** What else can be done with the record, behind "...". */
  menu?: MenuActions
  /** `Facts` that are only read. */
  aside?: ReactNode
  /** A `TabsList`, where a record has more fields than fit on a page. */
  tabs?: ReactNode
  /**
   * Stands in place of the fields, which keep what was typed: a part of the record that is saved by itself, and may hold
   * forms of its own.
   */
  instead?: ReactNode
  /** For whoever may see the record and not change it. */
  readOnly?: boolean
  saveLabel?: string
  /** While it saves. */
  savingLabel?: string
  /** Holds Save back while something is missing without which there is nothing to save; a text says on it what. */
  incomplete?: boolean | string
  /** Fields, or `FormSection`s with fields. */
  children: ReactNode
}

const FIELDS = 'grid grid-cols-1 gap-4 has-[>section]:gap-0'
/** Sections and documents see to their own width; bare fields would run across the whole page. */
const ON_PAGE =
  'not-has-[>:is(section,dl,[data-lines])]:max-w-[40rem] not-has-[>:is(section,dl,[data-lines])]:py-5'

/** What may only be read must be easy to read, and an example in an empty field would pass for its value. */
const READ_ONLY = cn(
  '[&_:is(input,textarea,button):disabled]:cursor-default [&_:is(input,textarea,button):disabled]:opacity-100',
  '[&_label:has(:disabled)]:opacity-100',
  '[&_:is(input,textarea):disabled]:border-transparent [&_:disabled::placeholder]:text-transparent [&_textarea]:resize-none',
  // The stars of what must be filled in.
  '[&_label_span[aria-hidden]]:hidden',
)
const FIRST_FIELD = ':is(input, select, textarea, button):enabled'

/** The inside of a record, in a page or in a dialog: its name, its fields, and Save. */
export function RecordForm(props: RecordFormProps) {
  const { form, readOnly, instead, children } = props
  const frame = useRecordFrame()
  const id = useId()
  useEffect(() => {
    frame.guard.current = form.mayLeave
    return () => {
      frame.guard.current = null
    }
  }, [frame, form.mayLeave])
  const fields = useRef<HTMLFormElement>(null)
  useEffect(() => {
    // While the record was read, the dialog had nothing but its closing button to give the focus to.
    const dialog = fields.current?.closest('[role=dialog]')
    if (dialog?.contains(document.activeElement)) {
      fields.current?.querySelector<HTMLElement>(FIRST_FIELD)?.focus()
    }
  }, [])
  const Layout = frame.kind === 'page' ? PageLayout : DialogLayout
  return (
    <Layout {...props} formId={id}>
      <form
        ref={fields}
        id={id}
        noValidate
        hidden={Boolean(instead)}
        onSubmit={(event) => {
          event.preventDefault()
          // A dialog that opened out of another form is no part of it.
          event.stopPropagation()
          // In focus again, it shows what there is to choose.
          const unchosen = event.currentTarget.querySelector<HTMLElement>('[data-unchosen]')
          if (unchosen) unchosen.focus()
          else void form.submit()
        }}
      >
        <fieldset
          disabled={readOnly}
          className={cn(FIELDS, frame.kind === 'page' && ON_PAGE, readOnly && READ_ONLY)}
        >
          {children}
        </fieldset>
      </form>
      {instead}
    </Layout>
  )
}

type LayoutProps = RecordFormProps & { formId: string }

function PageLayout({
  form,
  title,
  subtitle,
  state,
  action,
  menu,
  aside,
  tabs,
  formId,
  ...rest
}: LayoutProps) {
  const { back, isPart, inCard } = useRecordFrame()
  const { readOnly, saveLabel = 'Save', savingLabel = 'Saving...', incomplete, children } = rest
  const isWaiting = !readOnly && (form.isDirty || form.isNew)
  const actions = (
    <>
      <RecordMenu actions={menu} />
      {!isWaiting && !inCard && action}
    </>
  )
  const foot = readOnly ? (
    inCard && action
  ) : (
    <>
      <p className="mr-auto">
        {isWaiting && (
          <span className="font-semibold">{form.isNew ? 'Not saved yet' : counted(form.changeCount)}</span>
        )}
        {form.hasFaults && (
          <span className="text-muted-foreground max-sm:hidden">. Look at what is marked red.</span>
        )}
      </p>
      {form.isDirty && (
        <Button variant="ghost" disabled={form.isSaving} onClick={form.discard}>
          Discard
        </Button>
      )}
      {inCard && action}
      <Button
        type="submit"
        form={formId}
        disabled={!isWaiting || form.isSaving || Boolean(incomplete)}
        {...saying(incomplete)}
      >
        {form.isSaving ? savingLabel : saveLabel}
      </Button>
    </>
  )
  return (
    <>
      {!isPart && (
        <>
          <PageHeader back={back} title={title} subtitle={subtitle} state={state} actions={actions} />
          {tabs}
        </>
      )}
      <RecordBody
        className={cn(
          'grid grid-cols-1 gap-x-12 gap-y-6',
          !inCard && 'max-sm:pb-14',
          // A document's facts bring a line of their own.
          '[&>form>fieldset>dl:first-child]:border-t-0',
          aside && 'xl:grid-cols-[minmax(0,52rem)_minmax(0,17rem)] xl:justify-between',
        )}
      >
        {isPart && <PartHeader title={title} subtitle={subtitle} state={state} actions={actions} />}
        {isPart && tabs}
        {children}
        {aside && <aside className="grid content-start gap-8 py-5 max-xl:border-t">{aside}</aside>}
        {inCard && foot && (
          <div className="-mt-6 flex flex-wrap items-center gap-2 border-t py-3">{foot}</div>
        )}
      </RecordBody>
      {!inCard && foot && (
        // A phone has its shortcuts there until something waits.
        <FootBar className={cn('-mx-4 lg:-mx-6 max-sm:mx-0', !isWaiting && 'max-sm:hidden')}>{foot}</FootBar>
      )}
    </>
  )
}

function PartHeader({ title, subtitle, state, actions }: ComponentProps<typeof PageHeader>) {
  return (
    <div className="col-span-full -mb-6 flex items-baseline gap-4 pt-3">
      <div className="min-w-0 grow">
        <h2 className="font-semibold">{title}</h2>
        {subtitle && <p className="text-muted-foreground text-xs">{subtitle}</p>}
      </div>
      {state}
      {actions}
    </div>
  )
}

/** A closed button hears of no pointer, unless it has something to say. */
const saying = (incomplete: RecordFormProps['incomplete']) =>
  typeof incomplete === 'string' && incomplete
    ? { title: incomplete, className: 'disabled:pointer-events-auto' }
    : {}

const counted = (changes: number) => (changes === 1 ? '1 change' : `${changes} changes`)

function DialogLayout({
  form,
  title,
  subtitle,
  state,
  action,
  menu,
  aside,
  tabs,
  formId,
  ...rest
}: LayoutProps) {
  const { leave } = useRecordFrame()
  const { readOnly, saveLabel = 'Save', savingLabel = 'Saving...', incomplete, children } = rest
  return (
    <>
      <DialogHeader>
        <div className="flex items-center gap-3">
          <DialogTitle>{title}</DialogTitle>
          {state}
        </div>
        {subtitle && <DialogDescription>{subtitle}</DialogDescription>}
      </DialogHeader>
      {tabs && <div className="flex shrink-0 px-4 pb-3 sm:px-6">{tabs}</div>}
      <DialogBody>
        {children}
        {aside && <aside className="mt-6 grid gap-8 border-t pt-5">{aside}</aside>}
      </DialogBody>
      <DialogFooter>
        <div className="sm:mr-auto">
          <RecordMenu actions={menu} />
        </div>
        {!readOnly && action}
        <Button variant="outline" disabled={form.isSaving} onClick={leave}>
          {readOnly ? 'Close' : 'Cancel'}
        </Button>
        {readOnly && action}
        {!readOnly && (
          <Button
            type="submit"
            form={formId}
            disabled={form.isSaving || Boolean(incomplete) || !(form.isDirty || form.isNew)}
            {...saying(incomplete)}
          >
            {form.isSaving ? savingLabel : saveLabel}
          </Button>
        )}
      </DialogFooter>
    </>
  )
}

function RecordMenu({ actions = [] }: { actions?: MenuActions }) {
  const offered = actions.filter((action) => !!action)
  if (offered.length === 0) return null
  return (
    <Menu>
      <MenuTrigger asChild>
        <Button variant="outline" size="icon" aria-label="More">
          <Ellipsis />
        </Button>
      </MenuTrigger>
      <MenuContent align="end">
        <MenuItems actions={offered} />
      </MenuContent>
    </Menu>
  )
}
