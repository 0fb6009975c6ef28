/** Loaded with the first mirror only. Its events are played by `pagePlayer.ts`. */
export { record } from 'rrweb'
