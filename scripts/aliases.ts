import { fileURLToPath } from 'node:url'

const folder = (name: string) => fileURLToPath(new URL(`../${name}`, import.meta.url))

/** How the programs import across folders. `tsconfig.json` says the same to the compiler. */
export const alias = { '@': folder('web'), '@shell': folder('shell'), '@common': folder('common') }

/** All that a development server hands out: what the clients are built from, and nothing of a company beside it. */
export const servedFiles = { allow: [...Object.values(alias), folder('node_modules')] }
