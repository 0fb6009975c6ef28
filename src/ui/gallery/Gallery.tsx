import { useLayoutEffect, useState } from 'react'
import { Button } from '@/ui/Button'
import { Basics } from '@/ui/gallery/Basics'
import { Fields } from '@/ui/gallery/Fields'
import { Overlays } from '@/ui/gallery/Overlays'
import { SampleForm } from '@/ui/gallery/SampleForm'
import { Showing } from '@/ui/gallery/Showing'

/** As a company's settings write them over the theme. */
const COMPANY_COLOURS = {
  Default: null,
  Butchery: { '--primary': '0 72% 51%', '--ring': '0 72% 51%', '--accent': '0 30% 95%' },
  Bakery: {
    '--primary': '38 95% 55%',
    '--ring': '38 95% 55%',
    '--accent': '38 60% 93%',
    '--radius': '1.5rem',
  },
  Night: {
    '--primary': '48 96% 53%',
    '--background': '230 30% 10%',
    '--foreground': '0 0% 96%',
    '--card-foreground': '0 0% 96%',
    '--popover-foreground': '0 0% 96%',
    '--card': '230 28% 14%',
    '--popover': '230 28% 14%',
    '--border': '230 20% 26%',
    '--input': '230 20% 26%',
    '--accent': '230 20% 22%',
    '--secondary': '230 20% 22%',
  },
  Broken: { '--primary': 'blue', '--background': 'white' },
  Forest: { '--primary': '142 76% 36%', '--ring': '142 76% 36%', '--accent': '140 30% 94%' },
} as const

type Company = keyof typeof COMPANY_COLOURS

export function Gallery() {
  const asked = new URLSearchParams(window.location.search)
  const [dark, setDark] = useState(asked.has('dark'))
  const [till, setTill] = useState(asked.has('till'))
  const [company, setCompany] = useState<Company>((asked.get('company') as Company | null) ?? 'Default')

  useLayoutEffect(() => {
    const root = document.documentElement
    root.classList.toggle('dark', dark)
    if (till) root.dataset.density = 'till'
    else delete root.dataset.density
    root.removeAttribute('style')
    for (const [name, value] of Object.entries(COMPANY_COLOURS[company] ?? {})) {
      root.style.setProperty(name, value)
    }
  }, [dark, till, company])

  return (
    <>
      <header className="sticky top-0 z-10 flex flex-wrap items-center gap-2 border-b bg-card px-4 py-2">
        <h1 className="mr-auto font-semibold text-lg">Controls</h1>
        <Button asChild variant="link" size="sm">
          <a href="./office.html">Page widgets</a>
        </Button>
        <Button asChild variant="link" size="sm">
          <a href="./full.html">Full screens</a>
        </Button>
        <Button variant="outline" size="sm" aria-pressed={dark} onClick={() => setDark(!dark)}>
          {dark ? 'Dark' : 'Light'}
        </Button>
        <Button variant="outline" size="sm" aria-pressed={till} onClick={() => setTill(!till)}>
          {till ? 'Till' : 'Back office'}
        </Button>
        {(Object.keys(COMPANY_COLOURS) as Company[]).map((name) => (
          <Button
            key={name}
            variant={name === company ? 'secondary' : 'ghost'}
            size="sm"
            onClick={() => setCompany(name)}
          >
            {name}
          </Button>
        ))}
      </header>
      <main className="mx-auto grid max-w-5xl gap-10 p-4 pb-24 sm:p-6">
        <Basics />
        <Fields />
        <SampleForm />
        <Showing />
        <Overlays />
      </main>
    </>
  )
}
