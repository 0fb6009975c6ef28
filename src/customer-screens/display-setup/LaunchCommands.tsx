import { Copy, Download } from 'lucide-react'
import { copyText, downloadFile } from '@/shared/files'
import { Button } from '@/ui/Button'
import { notify } from '@/ui/layers/toast'
import { type Launch, type LaunchFile, type LaunchSystem, launchCommand } from './launchFiles'

const SYSTEMS: { system: LaunchSystem; title: string; name: string }[] = [
  { system: 'chrome', title: 'Windows — Chrome', name: 'Chrome' },
  { system: 'edge', title: 'Windows — Edge', name: 'Edge' },
  { system: 'macos', title: 'macOS — Chrome', name: 'macOS' },
]

async function copy(name: string, command: string) {
  if (await copyText(command)) notify.success(`${name} command copied`)
  else notify.error('Copy failed')
}

interface LaunchCommandsProps {
  launch: Launch
  file: LaunchFile
  /** What happens after every reboot from then on. */
  done: string
}

/** The commands that open a page by themselves on the right monitor, and how Windows runs one at every start. */
export function LaunchCommands({ launch, file, done }: LaunchCommandsProps) {
  return (
    <>
      <ul className="grid grid-cols-1 gap-4">
        {SYSTEMS.map(({ system, title, name }) => {
          const command = launchCommand(system, launch)
          return (
            <li key={system} className="min-w-0">
              <div className="mb-1.5 flex items-center gap-2">
                <h3 className="grow font-medium">{title}</h3>
                {system === 'chrome' && (
                  <Button size="sm" variant="outline" onClick={() => downloadFile(file.name, file.content)}>
                    <Download /> Download .bat
                  </Button>
                )}
                <Button
                  size="sm"
                  variant="outline"
                  aria-label={`Copy the ${name} command`}
                  onClick={() => copy(name, command)}
                >
                  <Copy /> Copy
                </Button>
              </div>
              <code className="wrap-anywhere block select-text rounded-md bg-muted px-3 py-2 text-xs">
                {command}
              </code>
            </li>
          )
        })}
      </ul>
      <div>
        <h3 className="font-medium">Make it auto-start on boot (Windows):</h3>
        <ol className="mt-1 grid list-inside list-decimal gap-1">
          <li>Click "Download .bat" above</li>
          <li>Press Win+R, type shell:startup, press Enter</li>
          <li>Drop the .bat file into that folder</li>
          <li>{done}</li>
        </ol>
      </div>
    </>
  )
}
