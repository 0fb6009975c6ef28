/*
 * Lets the signed-in user lay out the kitchen slip, bar slip and cash-up report for a branch or
 * for the whole company, with a live paper preview. DesignerPage settles whose design it is, and
 * RecordPage reads it and hands the result to the form. The form holds the unsaved blocks and
 * width, and both the block list and the preview are fed from those watched values, so an edit
 * shows on paper before it is saved. The save also takes the stored state that was read with the
 * design.
 */
import { RotateCcw } from 'lucide-react'
import { useDeferredValue, useMemo } from 'react'
import { Button } from '@/ui/Button'
import { FormField } from '@/ui/fields/Form'
import { NumberField } from '@/ui/fields/NumberField'
import { SegmentedToggle } from '@/ui/fields/SegmentedToggle'
import { notify } from '@/ui/layers/toast'
import { RecordPage } from '@/ui/record/OpenedRecord'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import {
  DEFAULT_SLIP_WIDTH,
  DEFAULT_TEMPLATES,
  type SlipType,
  type TemplateBlock,
} from '../templates/slipTemplates'
import { BlockList } from './BlockList'
import { DesignerPage, type DesignPlace, reachOfDesign } from './DesignerPage'
import { PaperPreview } from './PaperPreview'
import {
  FIELDS,
  type FoundSlip,
  readSlipDesign,
  SLIP_NAMES,
  sampleSlip,
  saveSlipDesign,
  slipSchemaOf,
} from './slipDesign'
import { useAddressChoice } from './useAddressChoice'

const TITLE = 'Document Designer'
/**
 * Object.entries gives its keys as plain strings, hence the cast. The choices stand in the order
 * in which SLIP_NAMES lists them.
 */
const TYPES = Object.entries(SLIP_NAMES).map(([value, label]) => ({ value: value as SlipType, label }))

/**
 * Which slip is open is held up here and not in the form, because a change of slip means another
 * record to read, another schema and another set of fields.
 */
export default function DocumentDesigner() {
  const [type, choose] = useAddressChoice<SlipType>('slip', ['kitchen', 'bar', 'cashup'])
  return (
    <DesignerPage title={TITLE} nowhere="Select a customer to manage document templates">
      {(place) => {
        const { owner, userId } = place
        // The id names both the slip and its owner, as a design belongs to that pair: the
        // company's kitchen slip is "kitchen null". The query key names the tenant but neither of
        // the two, so the id is what tells one design from another here.
        return (
          <RecordPage
            id={`${type} ${owner.branchId}`}
            name="slip"
            title={TITLE}
            queryKey={['print_document_templates', owner.tenantId]}
            read={() => readSlipDesign(owner, type, userId)}
          >
            {(found) =>
              found && (
                <SlipForm
                  found={found}
                  place={place}
                  type={type}
                  choice={<SegmentedToggle options={TYPES} value={type} onChange={choose} />}
                />
              )
            }
          </RecordPage>
        )
      }}
    </DesignerPage>
  )
}

interface SlipFormProps {
  found: FoundSlip
  place: DesignPlace
  type: SlipType
  choice: React.ReactNode
}

/**
 * Schema, save and success message all follow the type, so the record in `found` must have been
 * read for the same type and owner.
 */
function SlipForm({ found, place, type, choice }: SlipFormProps) {
  const { design, stored, mayChange } = found
  const form = useRecordForm({
    schema: slipSchemaOf(type),
    record: design,
    save: saveSlipDesign(place.owner, type, stored),
    success: `${SLIP_NAMES[type]} saved`,
    failure: 'Save failed',
  })
  // Watching redraws the form on each change to the blocks. The cast merely changes how TypeScript
  // sees them; nothing is checked or converted when it runs.
  const blocks = form.watch('blocks') as unknown as readonly TemplateBlock[]
  const width = form.watch('paper_width')
  return (
    <RecordForm
      form={form}
      title={TITLE}
      subtitle={
        <>
          Design every printed document — kitchen slips, bar slips, and cash-up reports — with a live preview.{' '}
          <strong>{reachOfDesign(place, found)}</strong>
        </>
      }
      readOnly={!mayChange}
    >
      <section className="grid grid-cols-1 gap-x-12 gap-y-6 py-5 lg:grid-cols-[minmax(0,40rem)_minmax(0,22rem)]">
        <div className="grid min-w-0 grid-cols-1 content-start gap-4">
          {choice}
          <div className="flex items-start justify-between gap-4">
            <FormField
              control={form.control}
              name="paper_width"
              label="Width (chars)"
              hint={`${DEFAULT_SLIP_WIDTH} fit on paper of 58mm, 48 on 80mm`}
              className="max-w-64 grow"
            >
              {(field) => <NumberField {...field} decimals={0} placeholder={String(DEFAULT_SLIP_WIDTH)} />}
            </FormField>
            <Button
              variant="outline"
              className="mt-5"
              onClick={() => {
                // The spread gives the form an array of its own in place of the shared default
                // list. Marked dirty, the reset counts as a change waiting to be saved; the paper
                // width stays as typed.
                form.setValue('blocks', [...DEFAULT_TEMPLATES[type]] as never, { shouldDirty: true })
                notify.info('Reset to default layout — click Save to persist')
              }}
            >
              <RotateCcw /> Reset
            </Button>
          </div>
          <FormField control={form.control} name="blocks" label="Blocks">
            {({ id, ref, onValueChange }) => (
              <BlockList
                id={id}
                missingRef={ref}
                blocks={blocks}
                onChange={(next) => onValueChange(next as never)}
                fields={FIELDS[type]}
              />
            )}
          </FormField>
        </div>
        <SlipPreview type={type} blocks={blocks} width={width} />
      </section>
    </RecordForm>
  )
}

/**
 * Deferring the props as one value lets typing go ahead of the drawing, and keeps type, blocks and
 * width from the same moment together.
 */
function SlipPreview(props: { type: SlipType; blocks: readonly TemplateBlock[]; width: number | null }) {
  const { type, blocks, width } = useDeferredValue(props)
  const commands = useMemo(() => sampleSlip(type, blocks, width), [type, blocks, width])
  // An empty width or 0 counts as the default, which is narrow: 32 columns and a note of 58mm. One
  // character above the default already gives 48 columns and 80mm.
  const isNarrow = (width || DEFAULT_SLIP_WIDTH) <= DEFAULT_SLIP_WIDTH
  return (
    <PaperPreview
      title="Live preview"
      commands={commands}
      columns={isNarrow ? 32 : 48}
      note={`On paper of ${isNarrow ? 58 : 80}mm`}
    />
  )
}
