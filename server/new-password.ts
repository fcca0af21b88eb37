// Gives somebody who forgot their password a first one again, also while the server runs: `npm run password CODE`.
import { codeOfTyped, hasColleague } from './company/colleagues'
import { openExisting } from './core/database'
import { readSettings } from './core/settings'
import { reasonOf, StartFailure } from './core/start-failure'
import { forgetFailures } from './accounts/password-check'
import { fileIn, handOut } from './setup/first-passwords'

try {
  // The first two arguments are Node and the script. Without a code, the empty text is looked up
  // like any other.
  const [typed = ''] = process.argv.slice(2)
  const { dataFolder } = readSettings(process.env)
  const db = openExisting(dataFolder)
  const code = codeOfTyped(db, typed)
  // Checked before anything is written, so a mistyped code changes no password.
  if (!hasColleague(db, code))
    throw new StartFailure(`Nobody has the code "${code}". Name one of people.json: npm run password CODE`)
  await handOut(db, dataFolder, [code])
  forgetFailures(db, code)
  db.close()
  // Names the file and not the password, which therefore does not stay in the terminal.
  console.info(
    `${code} has a new password in ${fileIn(dataFolder)}, and chooses another one at the next sign-in`,
  )
} catch (error) {
  console.error(reasonOf(error) ?? error)
  process.exitCode = 1
}
