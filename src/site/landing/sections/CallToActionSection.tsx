export function CallToActionSection(_props: { onDemoOpen: () => void }) {
  return null
}
