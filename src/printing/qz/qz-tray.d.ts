/**
 * Types the package as unknown, so loadQzConnector has to cast it.
 */
declare module 'qz-tray' {
  const qz: unknown
  export default qz
}
