import { Clock } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useNavigate } from 'react-router'
import { groupBy } from '@/shared/groupBy'
import { CommandGroup, CommandItem, CommandPalette } from '@/ui/layers/CommandPalette'
import { onOpenModulePalette } from './modulePaletteState'
import { findItems, type PaletteItem, paletteItems } from './paletteItems'
import { pushRecentModule, type RecentModule, readRecentModules } from './storedModules'
import { useNavigation } from './useNavigation'

/** Every page by its name, for whoever has a keyboard or knows the word. */
export function ModulePalette() {
  const [open, setOpen] = useState(false)
  const [typed, setTyped] = useState('')

  useEffect(() => {
    function onKeyDown(event: KeyboardEvent) {
      // In this order: a form that the browser fills in sends a keydown without a key.
      if (!(event.ctrlKey || event.metaKey) || event.shiftKey || event.key.toLowerCase() !== 'k') return
      event.preventDefault()
      setTyped('')
      setOpen((before) => !before)
    }
    const stopListening = onOpenModulePalette(() => {
      setTyped('')
      setOpen(true)
    })
    window.addEventListener('keydown', onKeyDown)
    return () => {
      stopListening()
      window.removeEventListener('keydown', onKeyDown)
    }
  }, [])

  return (
    <CommandPalette
      open={open}
      onOpenChange={setOpen}
      search={typed}
      onSearch={setTyped}
      title="Command Menu"
      placeholder="Search modules... (e.g. Products, GRV, Cash Up)"
      empty="No modules found."
    >
      <Modules typed={typed} onDone={() => setOpen(false)} />
    </CommandPalette>
  )
}

/** Mounted with the open dialog, so that the recent pages are read afresh each time. */
function Modules({ typed, onDone }: { typed: string; onDone: () => void }) {
  const navigate = useNavigate()
  const { entries, canOpen } = useNavigation()
  const [recent] = useState(readRecentModules)
  const reachable = recent.filter(({ path }) => canOpen(path))

  function choose(module: RecentModule) {
    pushRecentModule(module)
    onDone()
    navigate(module.path)
  }

  const rowOf = (item: PaletteItem, hint?: string) => (
    <CommandItem
      key={item.path}
      icon={item.icon}
      match={`${item.title} ${item.group}`}
      hint={hint}
      onSelect={() => choose(item)}
    >
      {item.title}
    </CommandItem>
  )
  const pages = paletteItems(entries)
  if (typed.trim()) return findItems(pages, typed).map((item) => rowOf(item, item.group))

  return (
    <>
      {reachable.length > 0 && (
        <CommandGroup heading="Recent">
          {reachable.map((module) => (
            <CommandItem
              key={module.path}
              icon={Clock}
              match={`recent ${module.title} ${module.group}`}
              hint={module.group}
              onSelect={() => choose(module)}
            >
              {module.title}
            </CommandItem>
          ))}
        </CommandGroup>
      )}
      {[...groupBy(pages, ({ group }) => group || 'Quick Access')].map(([name, items]) => (
        <CommandGroup key={name} heading={name}>
          {items.map((item) => rowOf(item))}
        </CommandGroup>
      ))}
    </>
  )
}
