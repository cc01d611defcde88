// `npm test`: types, lint, formatting and the build side by side, then all tests. CI runs this, and then checks the packages.
import { execFile, spawnSync } from 'node:child_process'
import { findFirefox } from '../test/firefox.ts'
import { hasRadicale } from '../test/radicale.ts'
import { installWhereAllowed } from './system-packages.ts'

const CHECKS: [name: string, command: string, ...args: string[]][] = [
  ['Types', 'node', 'tools/types.ts'],
  ['Lint', 'oxlint', '--deny-warnings'],
  ['Unused code', 'knip'],
  ['Formatting', 'prettier', '--check', '--log-level=warn', '.'],
  ['Build', 'node', 'tools/build.ts', '--web', '--gallery'],
]
const shell = process.platform === 'win32'

/** Prints a check's output in one piece when it has ended. Returns the name of a check that has failed. */
const run = ([name, command, ...args]: (typeof CHECKS)[number]) =>
  new Promise<string | undefined>((resolve) => {
    const start = Date.now()
    execFile(command, args, { shell, maxBuffer: Infinity }, (error, stdout, stderr) => {
      const seconds = ((Date.now() - start) / 1000).toFixed(1)
      const output = stdout + stderr || (error?.message ?? '')
      console.log(`\n${name} ${error ? 'failed' : 'passed'} after ${seconds} s\n${output}`.trimEnd())
      resolve(error ? name : undefined)
    })
  })

// A real CalDAV server. Without it one test says that it was skipped.
if (!hasRadicale()) installWhereAllowed('Radicale', 'radicale')
// Without it the tests that play in Firefox say that they were skipped.
if (!findFirefox()) installWhereAllowed('Firefox', 'firefox-esr')

const failed = (await Promise.all(CHECKS.map(run))).filter(Boolean)
if (failed.length) {
  console.error(`\nFailed: ${failed.join(', ')}. The tests were not started.`)
  process.exit(1)
}

console.log('\nTests')
const { status } = spawnSync('vitest', ['run', '--reporter=dot', ...process.argv.slice(2)], { stdio: 'inherit', shell })
process.exit(status ?? 1)
