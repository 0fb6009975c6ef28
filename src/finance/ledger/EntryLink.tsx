import { useOpenEntry } from './ledgerLinks'

/** Opens a journal entry over the list in which it stands. */
export function EntryLink({ id, children }: { id: string; children: string }) {
  const openEntry = useOpenEntry()
  return (
    <button
      type="button"
      className="focus-ring rounded-sm text-left underline underline-offset-4"
      onClick={() => openEntry(id)}
    >
      {children}
    </button>
  )
}
