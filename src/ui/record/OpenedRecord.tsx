import { useQuery } from '@tanstack/react-query'
import { Fragment, type ReactNode, useMemo, useRef } from 'react'
import { capitalised } from '@/shared/capitals'
import { DialogBody, DialogHeader, DialogTitle } from '@/ui/layers/Dialog'
import { LoadError } from '@/ui/page/LoadError'
import { PageHeader } from '@/ui/page/PageHeader'
import { Skeleton } from '@/ui/page/Skeleton'
import { FormDialog, type FormDialogProps } from './FormDialog'
import { type RecordFrame, RecordFrameContext, useRecordFrame } from './frame'
import { NotHere } from './NotHere'
import { RecordBody } from './RecordBody'
import { NEW, useOpenRecord } from './useOpenRecord'

/** What the database says of a cut or mistyped id in an address. */
const NO_ID = '22P02'

interface OpenedRecordProps<Row> {
  /** What it is, for people: "product". */
  name: string
  /** Begins with the word under which lists of it are read, and names the company or branch. */
  queryKey: readonly [string, ...unknown[]]
  /** Null for a record that isn't there, or that isn't for who asks. */
  read: (id: string) => PromiseLike<Row | null>
  /** Gets null for a new record. Holds a `RecordForm`. */
  children: (record: Row | null) => ReactNode
}

/** Opens the record that the address names in a dialog over its list. */
export function RecordDialog<Row>({
  as,
  className,
  ...props
}: OpenedRecordProps<Row> & Pick<FormDialogProps, 'as' | 'className'>) {
  const { id, close } = useOpenRecord()
  const [lists] = props.queryKey
  const refresh = useMemo(() => [lists], [lists])
  return (
    <FormDialog open={id !== null} onClose={close} as={as} className={className} refresh={refresh}>
      {id && <Opened key={id} id={id} {...props} />}
    </FormDialog>
  )
}

type Standing =
  /** One of a list, named by the address. */
  | { back: { to: string; label: string }; id?: undefined; title?: undefined }
  /** The only one of its kind, such as the company: there is no list to go back to. */
  | { back?: undefined; id: string; title: string }

/** A record that has the page to itself. */
export function RecordPage<Row>({ back, id: onlyId, ...props }: OpenedRecordProps<Row> & Standing) {
  const { id: openedId, settle, close } = useOpenRecord()
  const id = onlyId ?? openedId
  const [lists] = props.queryKey
  const { to, label } = back ?? {}
  const guard = useRef<RecordFrame['guard']['current']>(null)
  const latest = useRef({ settle, close })
  latest.current = { settle, close }
  const frame = useMemo(
    (): RecordFrame => ({
      kind: 'page',
      back: to && label ? { to, label } : undefined,
      guard,
      refresh: [lists],
      // The only one of its kind isn't named by the address.
      onSaved: (id, isNew) => isNew && !onlyId && latest.current.settle(id),
      leave: () => latest.current.close(),
    }),
    [to, label, lists, onlyId],
  )
  if (!id) return null
  return (
    <RecordFrameContext value={frame}>
      <Opened key={id} id={id} {...props} />
    </RecordFrameContext>
  )
}

function Opened<Row>({
  id,
  name,
  title = capitalised(name),
  queryKey,
  read,
  children,
}: OpenedRecordProps<Row> & { id: string; title?: string }) {
  const isNew = id === NEW
  const { data, error, refetch } = useQuery({
    queryKey: [...queryKey, 'one', id],
    queryFn: async () => {
      try {
        return await read(id)
      } catch (error) {
        if ((error as { code?: unknown }).code === NO_ID) return null
        throw error
      }
    },
    enabled: !isNew,
  })
  if (isNew) return <Fragment>{children(null)}</Fragment>
  if (data) return <Fragment>{children(data)}</Fragment>
  if (data === null) {
    return (
      <Bare title={title}>
        <NotHere name={name} />
      </Bare>
    )
  }
  if (error) {
    return (
      <Bare title={title}>
        <LoadError what={`The ${name}`} error={error} onRetry={refetch} />
      </Bare>
    )
  }
  return (
    <Bare title={title}>
      <div className="grid gap-4 py-5">
        {['first', 'second', 'third'].map((place) => (
          <Skeleton key={place} className="h-control max-w-[40rem]" />
        ))}
      </div>
    </Bare>
  )
}

/** The frame of a record without the record. */
function Bare({ title, children }: { title: string; children: ReactNode }) {
  const { kind, back } = useRecordFrame()
  if (kind === 'page') {
    return (
      <>
        <PageHeader back={back} title={title} />
        <RecordBody>{children}</RecordBody>
      </>
    )
  }
  return (
    <>
      <DialogHeader>
        <DialogTitle>{title}</DialogTitle>
      </DialogHeader>
      <DialogBody>{children}</DialogBody>
    </>
  )
}
