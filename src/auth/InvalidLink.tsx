/*
 * Fills the sign-in frame with the caller's title and text and a single button that leads to
 * `/auth`.
 */
import { useNavigate } from 'react-router'
import { Button } from '@/ui/Button'
import { AuthFrame } from './AuthFrame'

export function InvalidLink({ button, ...texts }: { title: string; text: string; button: string }) {
  const navigate = useNavigate()
  return (
    <AuthFrame {...texts}>
      <Button size="lg" className="w-full" onClick={() => navigate('/auth')}>
        {button}
      </Button>
    </AuthFrame>
  )
}
