import { memo } from 'react'
import { notify } from '@/ui/layers/toast'
import { Section } from '@/ui/page/Section'
import { FixtureShape } from '../drawing/FixtureShape'
import { FIXTURE_CATALOGUE } from '../drawing/fixtures'
import { FIXTURE_PALETTE } from './palette'

const PREVIEW = { width: 28, height: 22 }

export function FixturePalette({ onAdd }: { onAdd: (type: string) => void }) {
  return (
    <Section title="Fixtures" className="flex min-h-24 flex-col">
      <div className="grid gap-3 overflow-y-auto overscroll-contain pr-1">
        {FIXTURE_PALETTE.map(({ heading, fixtures }) => (
          <div key={heading}>
            <h3 className="mb-1 text-muted-foreground text-xs">{heading}</h3>
            <div className="grid grid-cols-2 gap-1">
              {Object.entries(fixtures).map(([type, label]) => (
                <button
                  key={type}
                  type="button"
                  className="focus-ring flex min-h-control-sm min-w-0 items-center gap-2 rounded-md border px-1.5 text-left text-xs hover:bg-muted"
                  onClick={() => {
                    onAdd(type)
                    notify.success(`${label} added`)
                  }}
                >
                  <span className="grid w-7 shrink-0 place-items-center">
                    <Preview type={type} />
                  </span>
                  <span className="truncate">{label}</span>
                </button>
              ))}
            </div>
          </div>
        ))}
      </div>
    </Section>
  )
}

/** Twenty drawings that stay as they are, while a table follows the finger beside them. */
const Preview = memo(function Preview({ type }: { type: string }) {
  const { width, height } = FIXTURE_CATALOGUE[type]!
  return (
    <FixtureShape
      type={type}
      width={Math.min(width, PREVIEW.width)}
      height={Math.min(height, PREVIEW.height)}
    />
  )
})
