import { spawnSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

/**
 * A browser records its films in pieces, without their length: Firefox then shows "0:01" and lets nobody skip ahead. Made
 * whole, they are the same pictures.
 */
export function wholeVideo(recorded: Buffer): Buffer {
  const folder = mkdtempSync(join(tmpdir(), 'tillora-film-'))
  const [pieces, whole] = [join(folder, 'pieces.mp4'), join(folder, 'whole.mp4')]
  try {
    writeFileSync(pieces, recorded)
    const { status } = spawnSync('ffmpeg', [
      ...['-v', 'error', '-i', pieces, '-c', 'copy'],
      ...['-movflags', '+faststart', whole],
    ])
    if (status !== 0) throw new Error('No film without ffmpeg (Debian: apt-get install ffmpeg).')
    return readFileSync(whole)
  } finally {
    rmSync(folder, { recursive: true })
  }
}
