import { PERMISSION_CATALOGUE } from '@/frame/permissions/permissionCatalogue'
import { Button } from '@/ui/Button'
import { Checkbox } from '@/ui/fields/Checkbox'
import { Field } from '@/ui/fields/Field'
import { Badge } from '@/ui/figures/Badge'
import { Accordion, AccordionContent, AccordionItem, AccordionTrigger } from '@/ui/page/Accordion'

interface PermissionGroupsProps {
  /** May hold keys that the catalogue no longer has: they stay. */
  permissions: readonly string[]
  onChange: (permissions: string[]) => void
  search?: string
  startOpen?: boolean
}

const GROUP_KEYS = PERMISSION_CATALOGUE.map(({ key }) => key)

/** The whole catalogue to tick off, group by group. */
export function PermissionGroups({ permissions, onChange, search = '', startOpen }: PermissionGroupsProps) {
  const ticked = new Set(permissions)
  const sought = search.trim() ? search.toLowerCase() : ''

  function tick(keys: readonly string[], isOn: boolean) {
    const others = permissions.filter((key) => !keys.includes(key))
    onChange(isOn ? [...others, ...keys] : others)
  }

  return (
    <Accordion type="multiple" defaultValue={startOpen ? GROUP_KEYS : []}>
      {PERMISSION_CATALOGUE.map((group) => {
        const keys = group.permissions.map(({ value }) => value)
        const found = group.permissions.filter(
          ({ value, label }) => value.includes(sought) || label.toLowerCase().includes(sought),
        )
        if (found.length === 0) return null
        const count = keys.filter((key) => ticked.has(key)).length
        return (
          <AccordionItem key={group.key} value={group.key}>
            <AccordionTrigger>
              <span className="mr-auto">{group.label}</span>
              <Badge variant={count === keys.length ? 'default' : count > 0 ? 'secondary' : 'outline'}>
                {count}/{keys.length}
              </Badge>
            </AccordionTrigger>
            <AccordionContent>
              <div className="mb-3 flex gap-2">
                <Button size="sm" variant="outline" onClick={() => tick(keys, true)}>
                  Select All
                </Button>
                <Button size="sm" variant="outline" onClick={() => tick(keys, false)}>
                  Deselect All
                </Button>
              </div>
              <div className="grid grid-cols-[repeat(auto-fill,minmax(min(100%,14rem),1fr))] gap-x-4 gap-y-2.5">
                {found.map(({ value, label }) => (
                  <Field key={value} inline label={label}>
                    {(aria) => (
                      <Checkbox
                        {...aria}
                        checked={ticked.has(value)}
                        onCheckedChange={(isOn) => tick([value], isOn === true)}
                      />
                    )}
                  </Field>
                ))}
              </div>
            </AccordionContent>
          </AccordionItem>
        )
      })}
    </Accordion>
  )
}
