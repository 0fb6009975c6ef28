/*
 * Opens a station's board from the ids in the path and the token in the query, without a signed-in
 * user. The link is first checked by a server function, and the answer decides between a refusal,
 * a connection error, a waiting text and the board. The check repeats at a pace that depends on
 * the last answer. When the board itself finds the link refused, it calls the same check again,
 * and a refusal then takes the board's place.
 */
import { useQuery } from '@tanstack/react-query'
import { useParams, useSearchParams } from 'react-router'
import { callServerFunction } from '@/core/serverFunctions'
import { day } from '@/shared/officeText'
import { ErrorState } from '@/ui/page/ErrorState'
import { KitchenBoard } from './KitchenBoard'
import type { StationLink } from './kitchenLines'
import { useClock } from './useClock'

/**
 * Keyed by the reason the server function gives. `access_denied` must stay, for it also answers
 * reasons that are not listed here.
 */
const REFUSALS: Record<string, { title: string; text: string }> = {
  rate_limited: {
    title: 'Access Blocked',
    text: 'Too many failed access attempts. Please wait 15 minutes before trying again.',
  },
  token_expired: {
    title: 'Token Expired',
    text: 'This KDS link has expired. Please ask your manager to regenerate it from station management.',
  },
  access_denied: {
    title: 'Access Denied',
    text: 'Invalid or expired KDS access token. Please regenerate the link from station management.',
  },
}

/** A kitchen's screen on which nobody signs in: whoever has the station's link may use it. */
export default function KdsTokenPage() {
  const { branchId, stationId } = useParams()
  const token = useSearchParams()[0].get('token')
  // An empty token counts as missing too, so an incomplete link is not sent to the server and
  // costs no attempt.
  if (!branchId || !stationId || !token) {
    return (
      <Message
        title="Invalid KDS URL"
        text="This URL is missing required parameters. Please use the link from Kitchen Station management."
      />
    )
  }
  return <StationScreen link={{ branchId, stationId, token }} />
}

/** How soon a screen that was opened without a line tries again. */
const TRY_AGAIN_MS = 10_000
/** A wrong token stays wrong, and would only be counted as another attempt. */
const ASK_AGAIN_MS: Record<string, number> = { token_expired: 60_000, rate_limited: 15 * 60_000 }

function StationScreen({ link }: { link: StationLink }) {
  const today = day(new Date(useClock()))
  // Retries are off because the interval below sets the pace; quick repeats of a failed call would
  // come on top of it.
  const { data, error, refetch } = useQuery({
    queryKey: ['kitchen-station-link', link],
    queryFn: () => callServerFunction('validate-kds-token', link),
    retry: false,
    refetchOnWindowFocus: 'always',
    // No answer yet: again after 10 seconds. Granted: the expression is false, so no more polling.
    // Expired: after 60 seconds, so a renewed link opens by itself. Rate limited: after 15
    // minutes, the wait the message asks for. Other refusals: false, and the screen rests until it
    // gets the focus again or is reloaded.
    refetchInterval: ({ state: { data } }) =>
      data === undefined ? TRY_AGAIN_MS : !data.granted && (ASK_AGAIN_MS[data.reason ?? ''] ?? false),
  })
  if (data && !data.granted) {
    const { title, text } = REFUSALS[data.reason ?? ''] ?? REFUSALS.access_denied!
    return <Message title={title} text={text} />
  }
  // Only for a screen that has had no answer so far. If a later check fails, the query keeps its
  // earlier data, and a running board stays up through a lost connection.
  if (!data && error) {
    return (
      <Centred>
        <ErrorState
          title="This kitchen screen could not be opened"
          safe="Nothing was changed."
          advice="Check the internet connection. The screen opens by itself once there is one."
          onRetry={refetch}
        />
      </Centred>
    )
  }
  if (!data) {
    return (
      <Centred>
        <p role="status">Validating KDS access...</p>
      </Centred>
    )
  }
  return (
    <div className="flex h-dvh flex-col">
      <div className="flex h-9 shrink-0 items-center gap-2 border-b bg-card px-4 text-base">
        <span aria-hidden className="size-2.5 rounded-full bg-success motion-safe:animate-pulse" />
        <p className="font-semibold">{data.station_name}</p>
        <p className="ml-auto text-muted-foreground">KDS • {today}</p>
      </div>
      <KitchenBoard
        branchId={link.branchId}
        stationId={link.stationId}
        kdsToken={link.token}
        onLinkRefused={refetch}
      />
    </div>
  )
}

const Centred = ({ children }: { children: React.ReactNode }) => (
  <div className="grid min-h-dvh place-content-center bg-card p-6 text-center">{children}</div>
)

function Message({ title, text }: { title: string; text: string }) {
  return (
    <Centred>
      <h1 className="font-semibold text-2xl">{title}</h1>
      <p className="mt-2 max-w-md text-balance text-muted-foreground">{text}</p>
    </Centred>
  )
}
