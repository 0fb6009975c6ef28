export default function Positions() {
  return null
}
