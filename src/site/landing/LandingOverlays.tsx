interface LandingOverlaysProps {
  tourOpen: boolean
  onTourClose: () => void
  videoOpen: boolean
  onVideoOpenChange: (open: boolean) => void
}

/** What lies above the page. Its files come when somebody opens it. */
export function LandingOverlays(_props: LandingOverlaysProps) {
  return null
}
