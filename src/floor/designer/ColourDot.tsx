export const ColourDot = ({ colour }: { colour: string | null }) => (
  <span
    aria-hidden
    className="size-2.5 shrink-0 rounded-full"
    style={{ backgroundColor: colour ?? undefined }}
  />
)
