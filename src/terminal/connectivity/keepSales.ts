/** Tablets of this maker call themselves computers. */
const isTablet = () => navigator.maxTouchPoints > 1

/** What makes this browser keep unsent sales for good. It decides by itself, and asks nobody. */
export function howToKeepSales(): string {
  const { userAgent } = navigator
  const isComputer = /Macintosh/.test(userAgent) && !isTablet()
  // Every browser on its phones and tablets is the same one beneath.
  if (/iPhone|iPad|iPod/.test(userAgent) || /Macintosh.*Version\/.*Safari/.test(userAgent)) {
    const way = isComputer ? 'File, then Add to Dock' : 'Share, then Add to Home Screen'
    return `Safari deletes them once the till wasn’t used for seven days. Choose ${way}, and open the till from there.`
  }
  if (/Firefox/.test(userAgent))
    return 'Allow Tillora to store data when Firefox asks, and don’t clear the browser’s data.'
  return 'Install Tillora from the browser’s menu, open the till from there, and don’t clear the browser’s data.'
}
