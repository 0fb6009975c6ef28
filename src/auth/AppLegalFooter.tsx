const OWNER: string = import.meta.env.VITE_OWNER_NAME ?? 'Tillora'
const PHONE: string | undefined = import.meta.env.VITE_OWNER_PHONE

/** Who stands behind the application, along the foot of a page. */
export function AppLegalFooter() {
  return (
    <footer className="flex flex-wrap justify-center gap-x-4 gap-y-1 px-4 py-5 text-muted-foreground text-xs">
      <span>
        © {new Date().getFullYear()} {OWNER}
      </span>
      {PHONE && (
        <a href={`tel:${PHONE.replace(/[^\d+]/g, '')}`} className="focus-ring rounded-sm hover:underline">
          {PHONE}
        </a>
      )}
    </footer>
  )
}
