/* Written by "npm run backend:types". */
export { default as overview } from './overview'
