/*
 * Shows the cart's lines with a course to pick for each, beside a card per course that sends its
 * lines to the kitchen. The cart stays with the caller: a choice goes out through `onChooseCourse`
 * and shows once a changed cart comes back in. Courses are worked out from that cart at each
 * render. Firing one course or all of them goes through the same function, which locks choosing
 * and firing until `onFire` settles.
 */
import { Check } from 'lucide-react'
import { useState } from 'react'
import type { CartLine } from '@/sale/cart/cartLine'
import { quantityText } from '@/sale/cart/typedQuantity'
import { counted } from '@/shared/counted'
import { Button } from '@/ui/Button'
import { Badge } from '@/ui/figures/Badge'
import { Dialog, DialogBody, DialogContent, DialogHeader, DialogTitle } from '@/ui/layers/Dialog'
import { TAKES_NO_SCANS } from '../grid/useScannerKeys'
import { NumberKeys } from '../order/NumberKeys'
import { SHEET } from '../payment/sheet'
import { COURSES, type Course, courseOf, coursesOf, isSent } from './courses'

interface CourseFiringProps {
  cart: CartLine[]
  onChooseCourse: (line: CartLine, course: number) => void
  /** Resolves when the kitchen knows of the lines, or can't be told. */
  onFire: (lines: CartLine[]) => Promise<void>
}

/** Puts the dishes of a table into courses, and has them cooked one after the other. */
export function CourseFiringDialog({
  open,
  onOpenChange,
  ...props
}: CourseFiringProps & { open: boolean; onOpenChange: (open: boolean) => void }) {
  // Closing takes `Courses` off the page with its state, so `isBusy` starts as false at the next
  // opening.
  if (!open) return null
  return (
    <Dialog open onOpenChange={onOpenChange}>
      <DialogContent {...TAKES_NO_SCANS} className={SHEET} holdsPage={false} aria-describedby={undefined}>
        <DialogHeader>
          <DialogTitle className="text-3xl leading-9 tracking-tight">Course Firing</DialogTitle>
        </DialogHeader>
        <DialogBody className="flex flex-col overflow-hidden sm:pr-2 sm:pb-2">
          <Courses {...props} close={() => onOpenChange(false)} />
        </DialogBody>
      </DialogContent>
    </Dialog>
  )
}

function Courses({ cart, onChooseCourse, onFire, close }: CourseFiringProps & { close: () => void }) {
  // One flag for the whole dialog: while a course is being fired, no line can change its course
  // and no second course can be fired. Close stays usable.
  const [isBusy, setIsBusy] = useState(false)
  // Follows the cart, so a line moves to another card as soon as its course changes there. With no
  // courses at all `every` gives true below, which disables Fire All Courses too.
  const courses = coursesOf(cart)
  async function fire(lines: CartLine[]) {
    setIsBusy(true)
    // `finally` frees the buttons also when `onFire` rejects; without it the dialog would stay
    // locked until it is closed.
    await onFire(lines).finally(() => setIsBusy(false))
  }
  return (
    <div className="grid min-h-0 flex-1 grid-cols-[1fr_18rem] grid-rows-[1fr_auto] max-sm:flex max-sm:flex-col gap-x-6 gap-y-4">
      <section className="flex min-h-0 flex-col gap-2">
        <h3 className="font-medium">Assign items to courses:</h3>
        <ul className="min-h-0 overflow-y-auto overscroll-contain">
          {cart.map((line) => (
            <li
              key={line.key}
              className="flex flex-wrap items-center justify-end gap-x-3 border-hairline border-b py-1"
            >
              <span className="min-w-40 flex-1 break-words leading-5">
                <span className="font-medium">{line.name}</span> ×
                {quantityText(line.quantity, line.typedUnit)}
              </span>
              <NumberKeys
                numbers={COURSES}
                value={courseOf(line)}
                label={(number) => `Course ${number}: ${line.name}`}
                disabled={isBusy || isSent([line])}
                onChoose={(course) => onChooseCourse(line, course)}
              />
            </li>
          ))}
        </ul>
      </section>
      <section className="flex min-h-0 flex-col gap-2">
        <h3 className="font-medium">Fire courses to kitchen:</h3>
        <ul className="grid min-h-0 gap-2 overflow-y-auto overscroll-contain">
          {courses.map((course) => (
            <CourseCard key={course.number} course={course} isBusy={isBusy} fire={() => fire(course.lines)} />
          ))}
        </ul>
      </section>
      <Button variant="outline" className="h-18 justify-self-start px-8 text-lg" onClick={close}>
        Close
      </Button>
      <Button
        className="h-18 text-xl"
        disabled={isBusy || courses.every((course) => course.isSent)}
        onClick={() => fire(cart)}
      >
        Fire All Courses
      </Button>
    </div>
  )
}

/**
 * The card goes by `isSent` of the whole course, while the pickers look at each line by itself
 * with `isSent([line])`. The visible word on the button doesn't say which course it is for, so its
 * label adds the number: `Fire course 2`, and `Course 2 sent` afterwards.
 */
function CourseCard({ course, isBusy, fire }: { course: Course; isBusy: boolean; fire: () => void }) {
  const { number, lines, isSent } = course
  return (
    <li className="grid gap-2 rounded-lg border p-3">
      <div className="flex items-center gap-2">
        <Badge variant={isSent ? 'secondary' : 'outline'} className="text-sm">
          Course {number}
        </Badge>
        <span className="text-muted-foreground text-sm">{counted(lines.length, 'item')}</span>
        <Button
          variant="outline"
          className="ml-auto w-24"
          aria-label={isSent ? `Course ${number} sent` : `Fire course ${number}`}
          disabled={isBusy || isSent}
          onClick={fire}
        >
          {isSent && <Check aria-hidden />}
          {isSent ? 'Sent' : 'Fire'}
        </Button>
      </div>
      <ul className="text-sm leading-5">
        {lines.map((line) => (
          <li key={line.key}>
            {quantityText(line.quantity, line.typedUnit)}× {line.name}
          </li>
        ))}
      </ul>
    </li>
  )
}
