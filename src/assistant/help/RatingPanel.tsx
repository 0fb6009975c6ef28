import { Mail, Star, Ticket } from 'lucide-react'
import { useState } from 'react'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'

const STARS = [1, 2, 3, 4, 5]

interface RatingPanelProps {
  onSkip: () => void
  onSubmit: (rating: number) => void
  onEmail: () => void
  onTicket: () => void
}

/** Between two conversations: what was the last one worth? */
export function RatingPanel({ onSkip, onSubmit, onEmail, onTicket }: RatingPanelProps) {
  const [rating, setRating] = useState(0)
  const [pointedAt, setPointedAt] = useState(0)
  return (
    <div className="grid grow content-center justify-items-center gap-4 p-4">
      <h3 className="font-semibold">How did Zippi do?</h3>
      <fieldset className="flex" onMouseLeave={() => setPointedAt(0)}>
        <legend className="sr-only">Rating</legend>
        {STARS.map((star) => (
          <button
            key={star}
            type="button"
            aria-label={`${star} of 5`}
            aria-pressed={rating === star}
            className="focus-ring rounded-md p-2"
            onMouseEnter={() => setPointedAt(star)}
            onClick={() => setRating(star)}
          >
            <Star
              aria-hidden
              className={cn(
                'size-7',
                star <= (pointedAt || rating) ? 'fill-current' : 'text-muted-foreground',
              )}
            />
          </button>
        ))}
      </fieldset>
      <div className="flex gap-2">
        <Button variant="outline" onClick={onSkip}>
          Skip
        </Button>
        <Button disabled={!rating} onClick={() => onSubmit(rating)}>
          Submit & New Chat
        </Button>
      </div>
      <div className="flex gap-2">
        <Button variant="ghost" size="sm" onClick={onEmail}>
          <Mail />
          Email Transcript
        </Button>
        <Button variant="ghost" size="sm" onClick={onTicket}>
          <Ticket />
          Create Ticket
        </Button>
      </div>
    </div>
  )
}
