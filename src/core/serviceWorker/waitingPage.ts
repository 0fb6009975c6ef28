/** How the page asks for the line: by an address that no worker answers. */
export const SITE_PROBE = '/?_vc='

/**
 * Stands where a device has neither a line nor the application. Nothing else has arrived, so it has all that it needs in
 * itself, and it opens what was asked for as soon as the site answers.
 */
export const waitingPage = `<!doctype html>
<html lang="en-ZA">
<head>
<meta charset="UTF-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>Tillora - waiting for the connection</title>
<style>
body { min-height: 100vh; margin: 0; display: grid; place-content: center; padding: 24px; box-sizing: border-box;
  text-align: center; font: 16px/1.5 system-ui, sans-serif; color: #1f2937; background: #f8fafc }
h1 { margin: 0 0 8px; font-size: 24px }
p { margin: 0 auto 8px; max-width: 30em }
button { justify-self: center; margin-top: 16px; min-height: 48px; padding: 0 24px; border: 0; border-radius: 8px;
  font: inherit; font-weight: 600; color: #fff; background: #1d4ed8 }
</style>
</head>
<body>
<h1>Waiting for the connection</h1>
<p>Tillora opens by itself as soon as the internet is back. Leave this page open.</p>
<p>Sales that are kept on this device are safe.</p>
<button type="button">Try now</button>
<script>
const look = async () => {
  try {
    const { status } = await fetch('${SITE_PROBE}' + Date.now(), { cache: 'no-store', signal: AbortSignal.timeout(10000) })
    if (status < 400) location.reload()
  } catch {}
}
document.querySelector('button').onclick = () => location.reload()
addEventListener('online', look)
setInterval(look, 3000)
</script>
</body>
</html>`
