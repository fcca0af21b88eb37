import { fileURLToPath } from 'node:url'

const folder = (name: string) => fileURLToPath(new URL(`../${name}`, import.meta.url))

/** How the client imports across folders. `tsconfig.json` says the same to the compiler. */
export const alias = { '@': folder('web'), '@common': folder('common') }
