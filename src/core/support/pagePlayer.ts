import 'rrweb/dist/style.css'

/** Loaded with the first mirror that somebody watches. It plays what `pageRecorder.ts` has recorded. */
export { Replayer } from 'rrweb'
