import { useMutation, useQueryClient } from '@tanstack/react-query'
import { causeOf, failureText } from '@/shared/failures/failures'
import { notify, type Said } from '@/ui/layers/toast'

export interface SaveOptions<Input, Result> {
  /** What to say when it is done: "Terminal deleted". */
  success?: Said | ((result: Result, input: Input) => Said)
  /** Stands over what went wrong: "Failed to delete terminal". A second line stands before it. */
  failure?: string | { title: string; description: string }
  /** The first words of the queries that show what was changed: `['products', 'branch-products']`. */
  refresh?: readonly string[]
  onSaved?: (result: Result, input: Input) => unknown
  /** Returns true where it has shown the failure itself. */
  onFailed?: (error: Error) => boolean
}

/** After these, what stands on the screen may be wrong: the request may have landed, or somebody else was first. */
const LEAVES_DOUBT = ['line', 'server', 'changed']

export function sayDone(said: Said): void {
  if (typeof said === 'string') return void notify.success(said)
  const { title, ...rest } = said
  notify.success(title, rest)
}

function sayFailed(error: Error, failure: SaveOptions<unknown, unknown>['failure']): void {
  const reason = failureText(error)
  if (!failure) notify.error(error)
  else if (typeof failure === 'string') notify.error(failure, { description: reason })
  else notify.error(failure.title, { description: `${failure.description}: ${reason}` })
}

/** One change to the backend, from a button or a form: says how it went, and has its lists read again. */
export function useSave<Input = void, Result = unknown>(
  save: (input: Input) => Promise<Result>,
  { success, failure, refresh = [], onSaved, onFailed }: SaveOptions<Input, Result>,
) {
  const client = useQueryClient()
  const readAgain = () => Promise.all(refresh.map((key) => client.invalidateQueries({ queryKey: [key] })))
  const saving = useMutation({
    mutationFn: save,
    async onSuccess(result, input) {
      if (success) sayDone(typeof success === 'function' ? success(result, input) : success)
      await onSaved?.(result, input)
      await readAgain()
    },
    onError(error) {
      if (!onFailed?.(error)) sayFailed(error, failure)
      if (LEAVES_DOUBT.includes(causeOf(error))) void readAgain()
    },
  })
  /** The same for who waits for it, such as marked rows: `false` when it failed, which has been said by then. */
  const attempt = (input: Input): Promise<boolean> =>
    saving.mutateAsync(input).then(
      () => true,
      () => false,
    )
  return { ...saving, attempt }
}
