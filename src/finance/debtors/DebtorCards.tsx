interface Card {
  label: string
  value: string
  /** Where it leads. */
  hint: string
  onClick: () => void
}

/** The figures over the lists. Each opens the list that it counts. */
export function DebtorCards({ cards }: { cards: readonly Card[] }) {
  return (
    <div className="grid grid-cols-2 gap-x-6 gap-y-3 sm:grid-cols-3">
      {cards.map(({ label, value, hint, onClick }) => (
        <button
          key={label}
          type="button"
          aria-label={hint}
          onClick={onClick}
          className="focus-ring min-w-0 rounded-sm py-1 text-left hover:bg-muted/60 max-sm:first:col-span-2"
        >
          <span className="block text-muted-foreground">{label}</span>
          <span className="wrap-anywhere block font-semibold text-xl tabular-nums leading-8 sm:text-[1.75rem] sm:leading-10">
            {value}
          </span>
        </button>
      ))}
    </div>
  )
}
