import { fileURLToPath } from 'node:url'

const folder = (name: string) => fileURLToPath(new URL(`../${name}`, import.meta.url))

/** How the programs import across folders. `tsconfig.json` says the same to the compiler. */
export const alias = { '@': folder('web'), '@shell': folder('shell'), '@common': folder('common') }

/** What both development servers hold to. */
export const development = {
  strictPort: true,
  // What the clients are built from, and nothing of a company beside it.
  fs: { allow: [...Object.values(alias), folder('node_modules')] },
  // As the platform server has it for its own pages.
  headers: { 'content-security-policy': "frame-ancestors 'self'" },
}
